#include "platform/qt.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/SmallCtrls.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QPainter>
#include <QTabBar>
#include <QVariant>

namespace {

constexpr int kPadding = 8; // between the card's edge and the page

class TabWidget : public QWidget {
public:
    explicit TabWidget(QWidget* parent) : QWidget(parent), bar(new QTabBar(this)) {
        bar->setDrawBase(false);
        bar->setExpanding(false);
        bar->setUsesScrollButtons(true);
        setFocusProxy(bar);
    }
    QSize sizeHint() const override { return {bar->sizeHint().width(), bar->sizeHint().height() + 80}; }
    QTabBar* const bar;

    void LayOut() {
        bar->setGeometry(0, 0, width(), bar->sizeHint().height());
        update();
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        DrawCard(painter, rect().adjusted(0, bar->height(), 0, 0));
    }
    void resizeEvent(QResizeEvent*) override { LayOut(); }
};

class TabPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;
    QWidget* MakeWidget(const CREATESTRUCT&, QWidget* around) override {
        auto* tabs = new TabWidget(around);
        QObject::connect(tabs->bar, &QTabBar::currentChanged, [this](int now) { Changed(now); });
        return tabs;
    }
    QTabBar* Bar() const { return static_cast<TabWidget*>(Widget())->bar; }

    // The window around may refuse; the old tab counts until it has agreed.
    void Changed(int now) {
        const int old = std::exchange(m_current, now);
        if (old < 0 || now < 0) return;
        m_current = old;
        NMHDR notice;
        LRESULT refused = 0;
        if (!Notify(TCN_SELCHANGING, notice, &refused)) return;
        if (refused) {
            QuietChange quiet(*this);
            m_current = -1; // back without questions
            Bar()->setCurrentIndex(old);
            return;
        }
        m_current = now;
        Notify(TCN_SELCHANGE, notice);
    }
    int Current() const { return m_current; }
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        return message == WM_GETDLGCODE ? LRESULT(DLGC_WANTARROWS) : ControlPeer::Default(message, wParam, lParam);
    }
    UINT ColorKind() const override { return CTLCOLOR_STATIC; }

private:
    int m_current = -1;
};

TabPeer* TabsOf(const CTabCtrl& tabs) { return PeerOf<TabPeer>(tabs); }

} // namespace

std::unique_ptr<WindowPeer> CTabCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<TabPeer>(*this); }
bool CTabCtrl::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("SysTabControl32", "", style | WS_CHILD, rect, parent, id);
}

int CTabCtrl::InsertItem(int index, const std::string& text, LPARAM data) {
    TabPeer* peer = TabsOf(*this);
    if (!peer) return -1;
    QuietChange quiet(*peer);
    const int at = peer->Bar()->insertTab(index, ToQt(text));
    peer->Bar()->setTabData(at, qlonglong(data));
    static_cast<TabWidget*>(peer->Widget())->LayOut();
    return at;
}

bool CTabCtrl::DeleteItem(int index) {
    TabPeer* peer = TabsOf(*this);
    if (!peer || index < 0 || index >= GetItemCount()) return false;
    QuietChange quiet(*peer);
    peer->Bar()->removeTab(index);
    return true;
}

int CTabCtrl::GetItemCount() const { return TabsOf(*this) ? TabsOf(*this)->Bar()->count() : 0; }
int CTabCtrl::GetCurSel() const { return TabsOf(*this) ? TabsOf(*this)->Current() : -1; }

int CTabCtrl::SetCurSel(int index) {
    TabPeer* peer = TabsOf(*this);
    if (!peer) return -1;
    QuietChange quiet(*peer);
    const int old = GetCurSel();
    peer->Bar()->setCurrentIndex(index);
    return old;
}

std::string CTabCtrl::GetItemText(int index) const { return TabsOf(*this) ? FromQt(TabsOf(*this)->Bar()->tabText(index)) : ""; }
void CTabCtrl::SetItemText(int index, const std::string& text) {
    if (TabsOf(*this)) TabsOf(*this)->Bar()->setTabText(index, ToQt(text));
}
LPARAM CTabCtrl::GetItemData(int index) const { return TabsOf(*this) ? LPARAM(TabsOf(*this)->Bar()->tabData(index).toLongLong()) : 0; }

void CTabCtrl::AdjustRect(BOOL larger, CRect& rect) const {
    if (!TabsOf(*this)) return;
    const int top = TabsOf(*this)->Bar()->sizeHint().height() + kPadding;
    if (larger)
        rect.InflateRect(kPadding, top, kPadding, kPadding);
    else
        rect.DeflateRect(kPadding, top, kPadding, kPadding);
}
