#include "platform/qt.h"
#include "platform/ui/controls/ListCtrlPeer.h"
#include "platform/ui/drawing/PixelImage.h"

#include <QPixmap>

#include <algorithm>
#include <numeric>

bool RowModel::IsVirtual() const { return m_peer.style & LVS_OWNERDATA; }

std::string RowModel::Text(int row, int column) const {
    if (IsVirtual()) {
        NMLVDISPINFO info;
        info.iItem = row;
        info.iSubItem = column;
        m_peer.Notify(LVN_GETDISPINFO, info);
        return info.text;
    }
    if (!Has(row)) return "";
    const auto& texts = m_rows[size_t(row)].texts;
    return column >= 0 && size_t(column) < texts.size() ? texts[size_t(column)] : "";
}

int RowModel::Image(int row) const {
    if (!IsVirtual()) return Has(row) ? m_rows[size_t(row)].image : -1;
    NMLVDISPINFO info;
    info.iItem = row;
    m_peer.Notify(LVN_GETDISPINFO, info);
    return info.iImage;
}

int RowModel::Insert(int at, Row row) {
    const int count = Count();
    if (m_peer.style & LVS_SORTASCENDING)
        at = int(std::upper_bound(m_rows.begin(), m_rows.end(), row,
                                  [](const Row& a, const Row& b) { return CompareNoCase(a.texts[0], b.texts[0]) < 0; })
                 - m_rows.begin());
    at = std::clamp(at < 0 ? count : at, 0, count);
    beginInsertRows({}, at, at);
    m_rows.insert(m_rows.begin() + at, std::move(row));
    endInsertRows();
    return at;
}

void RowModel::Remove(int row) {
    beginRemoveRows({}, row, row);
    m_rows.erase(m_rows.begin() + row);
    endRemoveRows();
}

void RowModel::Clear() {
    beginResetModel();
    m_rows.clear();
    m_virtualCount = 0;
    endResetModel();
}

// The selection stays with the rows that are still there.
void RowModel::SetVirtualCount(int count) {
    const int old = m_virtualCount;
    count = std::max(count, 0);
    if (count > old) {
        beginInsertRows({}, old, count - 1);
        m_virtualCount = count;
        endInsertRows();
    } else if (count < old) {
        beginRemoveRows({}, count, old - 1);
        m_virtualCount = count;
        endRemoveRows();
    }
}

void RowModel::Sort(const std::function<int(LPARAM, LPARAM)>& compare) {
    std::vector<int> order(m_rows.size()), place(m_rows.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return compare(m_rows[size_t(a)].data, m_rows[size_t(b)].data) < 0; });
    Q_EMIT layoutAboutToBeChanged();
    std::vector<Row> sorted;
    sorted.reserve(m_rows.size());
    for (size_t i = 0; i < order.size(); ++i) {
        place[size_t(order[i])] = int(i);
        sorted.push_back(std::move(m_rows[size_t(order[i])]));
    }
    m_rows = std::move(sorted);
    const QModelIndexList from = persistentIndexList();
    QModelIndexList to;
    for (const QModelIndex& at : from) to << index(place[size_t(at.row())], at.column());
    changePersistentIndexList(from, to);
    Q_EMIT layoutChanged();
}

void RowModel::InsertColumn(int at, Column column) {
    beginInsertColumns({}, at, at);
    columns.insert(columns.begin() + at, std::move(column));
    endInsertColumns();
}

void RowModel::RemoveColumn(int at) {
    beginRemoveColumns({}, at, at);
    columns.erase(columns.begin() + at);
    for (Row& row : m_rows)
        if (size_t(at) < row.texts.size()) row.texts.erase(row.texts.begin() + at);
    endRemoveColumns();
}

static int AlignmentOf(int format) {
    return (format == LVCFMT_RIGHT ? Qt::AlignRight : format == LVCFMT_CENTER ? Qt::AlignHCenter : Qt::AlignLeft) | Qt::AlignVCenter;
}

QVariant RowModel::data(const QModelIndex& index, int role) const {
    if (!Has(index.row()) || index.column() >= columnCount()) return {};
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole: return ToQt(Text(index.row(), index.column()));
    case Qt::TextAlignmentRole: return AlignmentOf(columns[size_t(index.column())].format);
    case Qt::SizeHintRole:
        return QSize(m_peer.View()->fontMetrics().horizontalAdvance(ToQt(Text(index.row(), index.column()))) + 14, m_peer.RowHeight());
    case Qt::DecorationRole:
        if (index.column() || !m_peer.images) return {};
        if (const CBitmap* picture = m_peer.images->Image(Image(index.row()))) return QPixmap::fromImage(picture->Image()->Header().copy());
        return {};
    case Qt::CheckStateRole:
        if (index.column() || !(m_peer.exStyles & LVS_EX_CHECKBOXES) || IsVirtual()) return {};
        return m_rows[size_t(index.row())].checked ? Qt::Checked : Qt::Unchecked;
    }
    return {};
}

bool RowModel::setData(const QModelIndex& index, const QVariant& value, int role) {
    if (role == Qt::CheckStateRole) {
        m_peer.Checked(index.row(), value.toInt() == Qt::Checked);
        return true;
    }
    if (role != Qt::EditRole) return false;
    NMLVDISPINFO info;
    info.iItem = index.row();
    info.text = FromQt(value.toString());
    LRESULT taken = 0;
    if (!m_peer.Notify(LVN_ENDLABELEDIT, info, &taken) || !taken) return false;
    if (Row* row = At(index.row())) row->texts[0] = info.text, RowChanged(index.row());
    return true;
}

QVariant RowModel::headerData(int section, Qt::Orientation direction, int role) const {
    if (direction != Qt::Horizontal || section < 0 || section >= columnCount()) return {};
    if (role == Qt::DisplayRole) return ToQt(columns[size_t(section)].heading);
    if (role == Qt::TextAlignmentRole) return AlignmentOf(columns[size_t(section)].format);
    if (const CBitmap& image = columns[size_t(section)].image; role == Qt::DecorationRole && image.IsValid())
        return QPixmap::fromImage(image.Image()->Header().copy());
    return {};
}

Qt::ItemFlags RowModel::flags(const QModelIndex& index) const {
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemNeverHasChildren;
    if (!index.column() && (m_peer.exStyles & LVS_EX_CHECKBOXES)) flags |= Qt::ItemIsUserCheckable;
    if (!index.column() && (m_peer.style & LVS_EDITLABELS)) flags |= Qt::ItemIsEditable;
    return flags;
}
