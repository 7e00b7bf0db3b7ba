#include "platform/ui/include/ListCtrl.h"

#include "platform/core/include/Text.h"
#include "platform/ui/controls/ListCtrlPeer.h"
#include "platform/ui/drawing/CursorShape.h"

#include <QHeaderView>
#include <QScrollBar>

#include <algorithm>

std::unique_ptr<WindowPeer> CListCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<ListCtrlPeer>(*this); }

bool CListCtrl::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("SysListView32", "", style | WS_CHILD, rect, parent, id);
}

static ListCtrlPeer* TableOf(const CListCtrl& list) { return PeerOf<ListCtrlPeer>(list); }

// ---- Columns

void CListCtrl::SetExtendedStyle(DWORD style) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer) return;
    peer->exStyles = style;
    peer->View()->header()->setSectionsMovable(style & LVS_EX_HEADERDRAGDROP);
    peer->View()->viewport()->update();
}

int CListCtrl::InsertColumn(int index, const std::string& heading, int format, int width) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer) return -1;
    index = std::clamp(index, 0, int(peer->rows.columns.size()));
    peer->rows.InsertColumn(index, {heading, format & 3});
    peer->automatic.insert(peer->automatic.begin() + index, width < 0);
    if (width >= 0) peer->View()->header()->resizeSection(index, width);
    peer->FitAutomatic();
    return index;
}

bool CListCtrl::DeleteColumn(int index) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || index < 0 || index >= int(peer->rows.columns.size())) return false;
    peer->rows.RemoveColumn(index);
    peer->automatic.erase(peer->automatic.begin() + index);
    return true;
}

int CListCtrl::GetColumnWidth(int column) const { return TableOf(*this) ? TableOf(*this)->View()->header()->sectionSize(column) : 0; }

bool CListCtrl::SetColumnWidth(int column, int width) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || column < 0 || column >= int(peer->rows.columns.size())) return false;
    peer->automatic[size_t(column)] = false;
    if (width >= 0)
        peer->View()->header()->resizeSection(column, width);
    else {
        peer->View()->resizeColumnToContents(column);
        if (width == -2)
            peer->View()->header()->resizeSection(column,
                                                  std::max(GetColumnWidth(column), peer->View()->header()->sectionSizeHint(column)));
    }
    return true;
}

CHeaderCtrl* CListCtrl::GetHeaderCtrl() { return TableOf(*this) ? TableOf(*this)->header.get() : nullptr; }

void CListCtrl::SetImageList(CImageList* images) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer) return;
    peer->images = images;
    if (images) peer->View()->setIconSize({images->ImageSize().cx, images->ImageSize().cy});
    peer->View()->viewport()->update();
}

// ---- Rows

int CListCtrl::InsertItem(int index, const std::string& text, int image) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || peer->rows.IsVirtual()) return -1;
    QuietChange quiet(*peer);
    return peer->rows.Insert(index, {{text}, image});
}

bool CListCtrl::DeleteItem(int item) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || !peer->rows.At(item)) return false;
    if (!peer->Tell(LVN_DELETEITEM, item) || !peer->rows.At(item)) return true;
    QuietChange quiet(*peer);
    peer->rows.Remove(item);
    return true;
}

bool CListCtrl::DeleteAllItems() {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer) return false;
    if (!peer->rows.IsVirtual())
        for (int i = 0; i < peer->rows.Count(); ++i)
            if (!peer->Tell(LVN_DELETEITEM, i)) return true;
    QuietChange quiet(*peer);
    peer->rows.Clear();
    return true;
}

int CListCtrl::GetItemCount() const { return TableOf(*this) ? TableOf(*this)->rows.Count() : 0; }

void CListCtrl::SetItemCount(int count) {
    if (ListCtrlPeer* peer = TableOf(*this); peer && peer->rows.IsVirtual()) {
        QuietChange quiet(*peer);
        peer->rows.SetVirtualCount(count);
    }
}

std::string CListCtrl::GetItemText(int item, int column) const { return TableOf(*this) ? TableOf(*this)->rows.Text(item, column) : ""; }

bool CListCtrl::SetItemText(int item, int column, const std::string& text) {
    ListCtrlPeer* peer = TableOf(*this);
    RowModel::Row* row = peer ? peer->rows.At(item) : nullptr;
    if (!row || column < 0 || column > 1000) return false;
    if (size_t(column) >= row->texts.size()) row->texts.resize(size_t(column) + 1);
    if (std::exchange(row->texts[size_t(column)], text) != text) peer->rows.RowChanged(item);
    return true;
}

bool CListCtrl::SetItemImage(int item, int image) {
    ListCtrlPeer* peer = TableOf(*this);
    RowModel::Row* row = peer ? peer->rows.At(item) : nullptr;
    if (!row) return false;
    row->image = image;
    peer->rows.RowChanged(item);
    return true;
}

LPARAM CListCtrl::GetItemData(int item) const {
    const RowModel::Row* row = TableOf(*this) ? TableOf(*this)->rows.At(item) : nullptr;
    return row ? row->data : 0;
}

bool CListCtrl::SetItemData(int item, LPARAM data) {
    RowModel::Row* row = TableOf(*this) ? TableOf(*this)->rows.At(item) : nullptr;
    if (row) row->data = data;
    return row;
}

UINT CListCtrl::GetItemState(int item, UINT mask) const {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || !peer->rows.Has(item)) return 0;
    UINT state = 0;
    if (peer->View()->selectionModel()->isRowSelected(item, {})) state |= LVIS_SELECTED;
    if (peer->View()->currentIndex().row() == item) state |= LVIS_FOCUSED;
    if (const RowModel::Row* row = peer->rows.At(item); row && (peer->exStyles & LVS_EX_CHECKBOXES))
        state |= row->checked ? 0x2000 : 0x1000;
    return state & mask;
}

bool CListCtrl::SetItemState(int item, UINT state, UINT mask) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || (item >= 0 && !peer->rows.Has(item))) return false;
    QItemSelectionModel* selection = peer->View()->selectionModel();
    if (item < 0) { // all of them
        if (mask & LVIS_SELECTED) state& LVIS_SELECTED ? peer->View()->selectAll() : selection->clearSelection();
        return true;
    }
    const QModelIndex index = peer->rows.index(item, 0);
    if ((mask & LVIS_FOCUSED) && (state & LVIS_FOCUSED)) selection->setCurrentIndex(index, QItemSelectionModel::NoUpdate);
    if (mask & LVIS_SELECTED) {
        const bool single = peer->style & LVS_SINGLESEL;
        selection->select(index, (state & LVIS_SELECTED ? single ? QItemSelectionModel::ClearAndSelect : QItemSelectionModel::Select
                                                        : QItemSelectionModel::Deselect)
                                     | QItemSelectionModel::Rows);
    }
    if (mask & LVIS_STATEIMAGEMASK) SetCheck(item, (state & LVIS_STATEIMAGEMASK) == 0x2000);
    return true;
}

bool CListCtrl::GetCheck(int item) const { return GetItemState(item, LVIS_STATEIMAGEMASK) == 0x2000; }
void CListCtrl::SetCheck(int item, BOOL checked) {
    if (TableOf(*this)) TableOf(*this)->Checked(item, checked);
}

int CListCtrl::GetNextItem(int after, int flags) const {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer) return -1;
    if (flags == LVNI_FOCUSED) {
        const int row = peer->View()->currentIndex().row();
        return row > after ? row : -1;
    }
    if (flags == LVNI_ALL) return peer->rows.Has(after + 1) ? after + 1 : -1;
    int next = -1; // by ranges: whoever asks on and on walks a long table only once
    for (const QItemSelectionRange& range : peer->View()->selectionModel()->selection())
        if (range.bottom() > after && (next < 0 || std::max(range.top(), after + 1) < next)) next = std::max(range.top(), after + 1);
    return next;
}

int CListCtrl::GetSelectedCount() const {
    int count = 0;
    if (ListCtrlPeer* peer = TableOf(*this))
        for (const QItemSelectionRange& range : peer->View()->selectionModel()->selection()) count += range.height();
    return count;
}

std::vector<RowRange> CListCtrl::GetSelection() const {
    std::vector<RowRange> ranges, joined;
    if (ListCtrlPeer* peer = TableOf(*this))
        for (const QItemSelectionRange& range : peer->View()->selectionModel()->selection())
            if (range.isValid()) ranges.push_back({range.top(), range.bottom()});
    std::ranges::sort(ranges, {}, &RowRange::first);
    for (const RowRange& range : ranges)
        if (!joined.empty() && range.first <= joined.back().last + 1)
            joined.back().last = std::max(joined.back().last, range.last);
        else
            joined.push_back(range);
    return joined;
}

int CListCtrl::GetSelectionMark() const { return TableOf(*this) ? TableOf(*this)->Anchor() : -1; }

void CListCtrl::SetSelection(const std::vector<RowRange>& ranges, int focused, int mark) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer) return;
    const RowModel& rows = peer->rows;
    QItemSelection wanted;
    for (const RowRange& range : ranges)
        if (rows.Has(range.first) && rows.Has(range.last))
            wanted.append({rows.index(range.first, 0), rows.index(range.last, rows.columnCount() - 1)});

    // A view that heard of the change would scroll to the focus, and compare every old range with every new one.
    QItemSelectionModel* selection = peer->View()->selectionModel();
    const QSignalBlocker unheard(selection);
    selection->reset();
    selection->select(wanted, QItemSelectionModel::Select);
    selection->select(QItemSelection(), QItemSelectionModel::Select); // now Ctrl+Shift adds to these rows instead of replacing them
    selection->setCurrentIndex(rows.index(focused, 0), QItemSelectionModel::NoUpdate);
    peer->AnchorAt(mark < 0 ? focused : mark);
    peer->View()->viewport()->update();
}

int CListCtrl::FindItem(int after, const std::string& text) const {
    for (int i = after + 1; i < GetItemCount(); ++i)
        if (CompareNoCase(GetItemText(i), text) == 0) return i;
    return -1;
}

bool CListCtrl::SortItems(std::function<int(LPARAM, LPARAM)> compare) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || peer->rows.IsVirtual()) return false;
    peer->rows.Sort(compare);
    return true;
}

// ---- Places

bool CListCtrl::EnsureVisible(int item) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || !peer->rows.Has(item)) return false;
    peer->View()->scrollTo(peer->rows.index(item, 0));
    return true;
}

int CListCtrl::GetTopIndex() const { return TableOf(*this) ? std::max(TableOf(*this)->View()->indexAt({1, 1}).row(), 0) : 0; }

void CListCtrl::SetTopIndex(int item) {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || !peer->rows.Count()) return;
    QScrollBar* sideways = peer->View()->horizontalScrollBar();
    const int offset = sideways->value();
    peer->View()->scrollTo(peer->rows.index(std::clamp(item, 0, peer->rows.Count() - 1), 0), QAbstractItemView::PositionAtTop);
    sideways->setValue(offset);
}

int CListCtrl::GetCountPerPage() const {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || !peer->rows.Count()) return 0;
    const int height = peer->View()->visualRect(peer->rows.index(GetTopIndex(), 0)).height();
    return height > 0 ? peer->View()->viewport()->height() / height : 0;
}

int CListCtrl::HitTest(CPoint point, int* column) const {
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer) return -1;
    const QModelIndex index = peer->View()->indexAt(peer->View()->viewport()->mapFrom(peer->View(), QPoint(point.x, point.y)));
    if (column) *column = std::max(index.column(), 0);
    return index.row();
}

bool CListCtrl::GetSubItemRect(int item, int column, CRect& rect) const {
    rect.SetRectEmpty();
    ListCtrlPeer* peer = TableOf(*this);
    if (!peer || !peer->rows.Has(item)) return false;
    const QRect at = peer->View()->visualRect(peer->rows.index(item, column)).translated(peer->View()->viewport()->pos());
    rect = {at.left(), at.top(), at.right() + 1, at.bottom() + 1};
    return true;
}

bool CListCtrl::GetItemRect(int item, CRect& rect) const {
    if (!GetSubItemRect(item, 0, rect)) return false;
    rect.right = rect.left + TableOf(*this)->View()->header()->length();
    return true;
}

void CListCtrl::RedrawItems(int first, int last) {
    if (ListCtrlPeer* peer = TableOf(*this); peer && peer->rows.Has(first) && peer->rows.columnCount())
        Q_EMIT peer->rows.dataChanged(peer->rows.index(first, 0),
                                      peer->rows.index(std::min(last, peer->rows.Count() - 1), peer->rows.columnCount() - 1));
}

void CListCtrl::SetEmptyText(const std::string& text) {
    if (ListCtrlPeer* peer = TableOf(*this); peer && std::exchange(peer->emptyText, text) != text) peer->View()->viewport()->update();
}

void CListCtrl::SetRowCursor(const CCursor* cursor) {
    if (ListCtrlPeer* peer = TableOf(*this)) peer->View()->viewport()->setCursor(cursor ? cursor->Shape()->cursor : QCursor());
}

static void SetColour(const CWnd& control, QPalette::ColorRole role, COLORREF color) {
    QWidget* widget = control.Peer() ? control.Peer()->Widget() : nullptr;
    if (!widget) return;
    QPalette own; // what is not set in it goes on following the desktop
    for (const auto known : {QPalette::Text, QPalette::Base})
        if (known != role && widget->palette().isBrushSet(QPalette::Active, known)) own.setBrush(known, widget->palette().brush(known));
    if (color != kNoColor) own.setColor(role, QColor(GetRValue(color), GetGValue(color), GetBValue(color)));
    widget->setPalette(own);
}

void CTreeCtrl::SetTextColor(COLORREF color) { SetColour(*this, QPalette::Text, color); }
void CTreeCtrl::SetBkColor(COLORREF color) { SetColour(*this, QPalette::Base, color); }
