#include "platform/ui/controls/ItemModel.h"

#include "platform/qt.h"

#include <QRegularExpression>

#include <algorithm>

void ItemModel::Change(int at, const std::function<void(Item&)>& change) {
    if (!Has(at)) return;
    change(m_items[size_t(at)]);
    Q_EMIT dataChanged(index(at), index(at));
}

int ItemModel::Insert(int at, Item item, const Less& less) {
    if (less)
        at = int(std::upper_bound(m_items.begin(), m_items.end(), item, less) - m_items.begin());
    else if (at < 0 || at > Count())
        at = Count();
    beginInsertRows({}, at, at);
    m_items.insert(m_items.begin() + at, std::move(item));
    endInsertRows();
    return at;
}

void ItemModel::Remove(int at) {
    beginRemoveRows({}, at, at);
    m_items.erase(m_items.begin() + at);
    endRemoveRows();
}

void ItemModel::Clear() {
    if (m_items.empty()) return;
    beginResetModel();
    m_items.clear();
    endResetModel();
}

int ItemModel::Find(int after, const std::string& start, bool whole) const {
    const int count = Count();
    if (after < -1 || after >= count) after = -1;
    for (int i = 1; i <= count; ++i) {
        const int at = (after + i) % count;
        const std::string_view text = At(at).text;
        if (CompareNoCase(whole ? text : text.substr(0, start.size()), start) == 0) return at;
    }
    return -1;
}

QVariant ItemModel::data(const QModelIndex& index, int role) const {
    if (role != Qt::DisplayRole || !Has(index.row())) return {};
    return ToQt(At(index.row()).text);
}

// Typing finds an entry by its beginning, else by that of a later word: "ADX" finds "Directional Movement (ADX)".
QModelIndexList ItemModel::match(const QModelIndex& start, int role, const QVariant& value, int hits, Qt::MatchFlags flags) const {
    constexpr int kWays = 15; // the flags' part that says how to compare
    const QModelIndexList found = QAbstractListModel::match(start, role, value, hits, flags);
    if (!found.isEmpty() || (int(flags) & kWays) != Qt::MatchStartsWith) return found;
    const QString word = QStringLiteral("\\b") + QRegularExpression::escape(value.toString());
    return QAbstractListModel::match(start, role, word, hits, (flags & ~Qt::MatchFlags(kWays)) | Qt::MatchRegularExpression);
}
