#include "platform/qt.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/controls/TabWidget.h"
#include "platform/ui/include/SmallCtrls.h"

namespace {

constexpr int kPadding = 8; // between the card's edge and the page

class TabPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;
    QWidget* MakeWidget(const CREATESTRUCT&, QWidget* around) override {
        auto* tabs = new TabWidget(around);
        tabs->onWish = [this](int tab) { Choose(tab); };
        return tabs;
    }
    TabWidget& Tabs() const { return *static_cast<TabWidget*>(Widget()); }

    void Choose(int tab) { // the window around may refuse
        NMHDR notice;
        LRESULT refused = 0;
        if (!Notify(TCN_SELCHANGING, notice, &refused) || refused) return;
        Tabs().SetCurrent(tab);
        Notify(TCN_SELCHANGE, notice);
    }
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        return message == WM_GETDLGCODE ? LRESULT(DLGC_WANTARROWS) : ControlPeer::Default(message, wParam, lParam);
    }
    UINT ColorKind() const override { return CTLCOLOR_STATIC; }
};

TabWidget* TabsOf(const CTabCtrl& tabs) {
    TabPeer* peer = PeerOf<TabPeer>(tabs);
    return peer ? &peer->Tabs() : nullptr;
}
TabWidget* TabsOf(const CTabCtrl& tabs, int index) { // null unless there is such a tab
    TabWidget* widget = TabsOf(tabs);
    return widget && index >= 0 && index < int(widget->Tabs().size()) ? widget : nullptr;
}

} // namespace

std::unique_ptr<WindowPeer> CTabCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<TabPeer>(*this); }
bool CTabCtrl::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("SysTabControl32", "", style | WS_CHILD, rect, parent, id);
}

int CTabCtrl::InsertItem(int index, const std::string& text, LPARAM data) {
    TabWidget* tabs = TabsOf(*this);
    return tabs ? tabs->Insert(index, ToQt(text), data) : -1;
}

int CTabCtrl::GetItemCount() const { return TabsOf(*this) ? int(TabsOf(*this)->Tabs().size()) : 0; }
int CTabCtrl::GetCurSel() const { return TabsOf(*this) ? TabsOf(*this)->Current() : -1; }
int CTabCtrl::SetCurSel(int index) {
    const int old = GetCurSel();
    if (TabWidget* tabs = TabsOf(*this, index)) tabs->SetCurrent(index);
    return old;
}

std::string CTabCtrl::GetItemText(int index) const {
    const TabWidget* tabs = TabsOf(*this, index);
    return tabs ? FromQt(tabs->Tabs()[size_t(index)].text) : "";
}
bool CTabCtrl::GetItemRect(int index, CRect& rect) const {
    const TabWidget* tabs = TabsOf(*this, index);
    if (!tabs) return false;
    const QRect& place = tabs->Tabs()[size_t(index)].rect;
    rect = {place.left(), place.top(), place.right() + 1, place.bottom() + 1};
    return true;
}

int CTabCtrl::GetRowsHeight(int width) const { return TabsOf(*this) ? TabsOf(*this)->RowsHeight(width) : 0; }
