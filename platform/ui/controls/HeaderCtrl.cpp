#include "platform/ui/controls/HeaderPeer.h"

#include <algorithm>

QWidget* HeaderPeer::MakeWidget(const CREATESTRUCT&, QWidget*) {
    auto* list = dynamic_cast<ListCtrlPeer*>(parent);
    return list ? list->View()->header() : new QHeaderView(Qt::Horizontal);
}

void HeaderPeer::Created() {
    QObject::connect(View(), &QHeaderView::sectionClicked, [this](int column) { Tell(HDN_ITEMCLICK, column); });
    QObject::connect(View(), &QHeaderView::sectionHandleDoubleClicked, [this](int column) { Tell(HDN_DIVIDERDBLCLICK, column); });
    QObject::connect(View(), &QHeaderView::sectionMoved, [this](int column, int, int) { Tell(HDN_ENDDRAG, column); });
    QObject::connect(View(), &QHeaderView::sectionResized, [this](int column, int, int) {
        if (m_sized >= 0 || !IsKeyPressed(VK_LBUTTON)) return;
        m_sized = column;
        Tell(HDN_BEGINTRACK, column);
    });
    menuAfterRelease = true;
}

RowModel* HeaderPeer::Rows() const {
    auto* list = dynamic_cast<ListCtrlPeer*>(parent);
    return list ? &list->rows : nullptr;
}

void HeaderPeer::Tell(int code, int column) {
    NMHEADER notice;
    notice.iItem = column;
    Notify(code, notice);
}

void HeaderPeer::ShowMark() {
    const auto& columns = Rows()->columns;
    const auto marked = std::find_if(columns.begin(), columns.end(), [](const RowModel::Column& column) { return column.sortMark; });
    View()->setSortIndicatorShown(marked != columns.end());
    if (marked != columns.end())
        View()->setSortIndicator(int(marked - columns.begin()), marked->sortMark > 0 ? Qt::DescendingOrder : Qt::AscendingOrder);
}

LRESULT HeaderPeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND self = m_handle;
    if (message == WM_LBUTTONDOWN) m_sized = -1; // its window had grown under another press, such as the one that maximized it
    if (message == WM_LBUTTONUP) {
        ControlPeer::Default(message, wParam, lParam);
        if (const int column = Of(self) == this ? std::exchange(m_sized, -1) : -1; column >= 0) Tell(HDN_ENDTRACK, column);
        return 0;
    }
    if (message == WM_RBUTTONUP) {
        CPoint screen{int16_t(LOWORD(uintptr_t(lParam))), int16_t(HIWORD(uintptr_t(lParam)))};
        Wnd().ClientToScreen(screen);
        return ::SendMessage(self, WM_CONTEXTMENU, self, MAKELONG(WORD(screen.x), WORD(screen.y)));
    }
    return ControlPeer::Default(message, wParam, lParam);
}

std::unique_ptr<WindowPeer> CHeaderCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<HeaderPeer>(*this); }

static HeaderPeer* HeaderOf(const CHeaderCtrl& header) {
    auto* peer = PeerOf<HeaderPeer>(header);
    return peer && peer->Rows() ? peer : nullptr;
}

int CHeaderCtrl::GetItemCount() const { return HeaderOf(*this) ? HeaderOf(*this)->View()->count() : 0; }

std::string CHeaderCtrl::GetItemText(int column) const {
    return column >= 0 && column < GetItemCount() ? HeaderOf(*this)->Rows()->columns[size_t(column)].heading : "";
}

void CHeaderCtrl::SetSortMark(int column, int direction) {
    if (column < 0 || column >= GetItemCount()) return;
    HeaderOf(*this)->Rows()->columns[size_t(column)].sortMark = direction;
    HeaderOf(*this)->ShowMark();
}

void CHeaderCtrl::SetItemImage(int column, const CBitmap& image) {
    if (column < 0 || column >= GetItemCount()) return;
    RowModel& rows = *HeaderOf(*this)->Rows();
    rows.columns[size_t(column)].image = image;
    rows.ColumnChanged(column);
}

int CHeaderCtrl::HitTest(CPoint point) const { return HeaderOf(*this) ? HeaderOf(*this)->View()->logicalIndexAt(point.x) : -1; }
