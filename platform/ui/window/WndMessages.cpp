// From messages to the virtual functions of CWnd, and back: the body of each function asks for the default of the message at hand.
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/window/WindowPeer.h"

struct CWnd::InHand {
    InHand(CWnd& w, UINT m, WPARAM wp, LPARAM lp) : wnd(&w), message(m), wParam(wp), lParam(lp), outer(top) { top = this; }
    ~InHand() { top = outer; }
    InHand(const InHand&) = delete;
    InHand& operator=(const InHand&) = delete;
    CWnd* wnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    LRESULT result = 0;
    InHand* outer;
    static thread_local InHand* top;
};
thread_local CWnd::InHand* CWnd::InHand::top = nullptr;

struct CWnd::Notices {
    struct Bound {
        UINT first, last;
        int code;
        std::shared_ptr<std::function<BOOL(NMHDR&, LRESULT&)>> handler;
    };
    struct Reflected {
        int code;
        std::shared_ptr<std::function<BOOL(NMHDR*, LRESULT&)>> handler;
    };
    std::vector<Bound> bound;
    std::vector<Reflected> reflected;
};

CWnd::CWnd() = default;

CWnd::~CWnd() {
    m_dying = true;
    if (m_subclassed) UnsubclassWindow();
    if (m_peer) DestroyWindow();
}

void CWnd::BindNotify(UINT first, UINT last, int code, std::function<BOOL(NMHDR&, LRESULT&)> handler) {
    if (!m_notices) m_notices = std::make_unique<Notices>();
    m_notices->bound.push_back({first, last, code, std::make_shared<std::function<BOOL(NMHDR&, LRESULT&)>>(std::move(handler))});
}

void CWnd::BindReflect(int code, std::function<BOOL(NMHDR*, LRESULT&)> handler) {
    if (!m_notices) m_notices = std::make_unique<Notices>();
    m_notices->reflected.push_back({code, std::make_shared<std::function<BOOL(NMHDR*, LRESULT&)>>(std::move(handler))});
}

BOOL CWnd::Reflect(int code, NMHDR* notice, LRESULT& result) {
    if (!m_notices || m_dying) return FALSE;
    for (auto it = m_notices->reflected.rbegin(); it != m_notices->reflected.rend(); ++it)
        if (it->code == code) {
            const auto handler = it->handler;
            return (*handler)(notice, result);
        }
    return FALSE;
}

LRESULT CWnd::Default() {
    InHand* hand = InHand::top;
    while (hand && hand->wnd != this) hand = hand->outer;
    if (!hand) return 0;
    return hand->result = DefWindowProc(hand->message, hand->wParam, hand->lParam);
}

LRESULT CWnd::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    if (m_subclassedBy && !m_skipSubclass) return m_subclassedBy->WindowProc(message, wParam, lParam);
    m_skipSubclass = false;
    if (m_dying) return DefWindowProc(message, wParam, lParam);
    InHand hand(*this, message, wParam, lParam);
    LRESULT result = 0;
    return DispatchMessage(message, wParam, lParam, result) ? result : DispatchStandard(message, wParam, lParam);
}

LRESULT CWnd::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    if (m_subclassed) {
        m_subclassed->m_skipSubclass = true;
        return m_subclassed->WindowProc(message, wParam, lParam);
    }
    if (m_peer) return m_peer->Default(message, wParam, lParam);
    return message == WM_CLOSE && !m_hWnd ? 0 : CMsgWnd::DefWindowProc(message, wParam, lParam);
}

static CPoint PointOf(LPARAM lParam) { return {int16_t(LOWORD(uintptr_t(lParam))), int16_t(HIWORD(uintptr_t(lParam)))}; }
static CWnd* Window(uintptr_t handle) { return CWnd::FromWindowHandle(HWND(handle)); }

// Functions without an answer give that of the default, when they came to it.
// clang-format off
#define VOID_HANDLER(call) { call; return InHand::top ? InHand::top->result : 0; }
// clang-format on

LRESULT CWnd::DispatchStandard(UINT message, WPARAM w, LPARAM l) {
    const UINT low = LOWORD(w), high = HIWORD(w);
    switch (message) {
    case WM_CREATE: return OnCreate(*reinterpret_cast<CREATESTRUCT*>(l));
    case WM_DESTROY: VOID_HANDLER(OnDestroy())
    case WM_NCDESTROY: VOID_HANDLER(OnNcDestroy())
    case WM_CLOSE: OnClose(); return 0; // the window may be gone
    case WM_SIZE: VOID_HANDLER(OnSize(UINT(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l))))
    case WM_MOVE: VOID_HANDLER(OnMove(PointOf(l).x, PointOf(l).y))
    case WM_SHOWWINDOW: VOID_HANDLER(OnShowWindow(BOOL(w), UINT(l)))
    case WM_ENABLE: VOID_HANDLER(OnEnable(BOOL(w)))
    case WM_WINDOWPOSCHANGING: VOID_HANDLER(OnWindowPosChanging(*reinterpret_cast<WINDOWPOS*>(l)))
    case WM_WINDOWPOSCHANGED: VOID_HANDLER(OnWindowPosChanged(*reinterpret_cast<WINDOWPOS*>(l)))
    case WM_SIZING: VOID_HANDLER(OnSizing(UINT(w), *reinterpret_cast<CRect*>(l)))
    case WM_MOVING: VOID_HANDLER(OnMoving(UINT(w), *reinterpret_cast<CRect*>(l)))
    case WM_ENTERSIZEMOVE: VOID_HANDLER(OnEnterSizeMove())
    case WM_EXITSIZEMOVE: VOID_HANDLER(OnExitSizeMove())
    case WM_GETMINMAXINFO: VOID_HANDLER(OnGetMinMaxInfo(*reinterpret_cast<MINMAXINFO*>(l)))
    case WM_ACTIVATE: VOID_HANDLER(OnActivate(low, Window(uintptr_t(l)), high != 0))
    case WM_ACTIVATEAPP: VOID_HANDLER(OnActivateApp(BOOL(w), DWORD(l)))
    case WM_CHILDACTIVATE: VOID_HANDLER(OnChildActivate())
    case WM_MOUSEACTIVATE: return OnMouseActivate(Window(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l)));
    case WM_SETFOCUS: VOID_HANDLER(OnSetFocus(Window(w)))
    case WM_KILLFOCUS: VOID_HANDLER(OnKillFocus(Window(w)))
    case WM_CAPTURECHANGED: VOID_HANDLER(OnCaptureChanged(Window(uintptr_t(l))))
    case WM_CANCELMODE: VOID_HANDLER(OnCancelMode())
    case WM_GETDLGCODE: return OnGetDlgCode();
    case WM_KEYDOWN: VOID_HANDLER(OnKeyDown(UINT(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l))))
    case WM_KEYUP: VOID_HANDLER(OnKeyUp(UINT(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l))))
    case WM_CHAR: VOID_HANDLER(OnChar(UINT(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l))))
    case WM_SYSKEYDOWN: VOID_HANDLER(OnSysKeyDown(UINT(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l))))
    case WM_SYSKEYUP: VOID_HANDLER(OnSysKeyUp(UINT(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l))))
    case WM_SYSCHAR: VOID_HANDLER(OnSysChar(UINT(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l))))
    case WM_LBUTTONDOWN: VOID_HANDLER(OnLButtonDown(UINT(w), PointOf(l)))
    case WM_LBUTTONUP: VOID_HANDLER(OnLButtonUp(UINT(w), PointOf(l)))
    case WM_LBUTTONDBLCLK: VOID_HANDLER(OnLButtonDblClk(UINT(w), PointOf(l)))
    case WM_RBUTTONDOWN: VOID_HANDLER(OnRButtonDown(UINT(w), PointOf(l)))
    case WM_RBUTTONUP: VOID_HANDLER(OnRButtonUp(UINT(w), PointOf(l)))
    case WM_RBUTTONDBLCLK: VOID_HANDLER(OnRButtonDblClk(UINT(w), PointOf(l)))
    case WM_MBUTTONDOWN: VOID_HANDLER(OnMButtonDown(UINT(w), PointOf(l)))
    case WM_MBUTTONUP: VOID_HANDLER(OnMButtonUp(UINT(w), PointOf(l)))
    case WM_MBUTTONDBLCLK: VOID_HANDLER(OnMButtonDblClk(UINT(w), PointOf(l)))
    case WM_MOUSEMOVE: VOID_HANDLER(OnMouseMove(UINT(w), PointOf(l)))
    case WM_MOUSEWHEEL: return OnMouseWheel(low, short(high), PointOf(l));
    case WM_MOUSELEAVE: VOID_HANDLER(OnMouseLeave())
    case WM_SETCURSOR: return OnSetCursor(Window(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l)));
    case WM_CONTEXTMENU: VOID_HANDLER(OnContextMenu(Window(w), PointOf(l)))
    case WM_HELP: return OnHelpInfo(*reinterpret_cast<HELPINFO*>(l));
    case WM_HSCROLL: VOID_HANDLER(OnHScroll(low, high, Window(uintptr_t(l))))
    case WM_VSCROLL: VOID_HANDLER(OnVScroll(low, high, Window(uintptr_t(l))))
    case WM_PAINT: VOID_HANDLER(OnPaint())
    case WM_ERASEBKGND: return OnEraseBkgnd(*reinterpret_cast<CDC*>(w));
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC: {
        CWnd* control = Window(uintptr_t(l));
        return control ? LRESULT(OnCtlColor(*reinterpret_cast<CDC*>(w), *control, message - WM_CTLCOLOREDIT + CTLCOLOR_EDIT)) : 0;
    }
    case WM_DRAWITEM: VOID_HANDLER(OnDrawItem(UINT(w), *reinterpret_cast<DRAWITEMSTRUCT*>(l)))
    case WM_MEASUREITEM: VOID_HANDLER(OnMeasureItem(UINT(w), *reinterpret_cast<MEASUREITEMSTRUCT*>(l)))
    case WM_COMPAREITEM: return OnCompareItem(UINT(w), *reinterpret_cast<COMPAREITEMSTRUCT*>(l));
    case WM_SYSCOLORCHANGE: VOID_HANDLER(OnSysColorChange())
    case WM_DISPLAYCHANGE: VOID_HANDLER(OnDisplayChange(UINT(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l))))
    case WM_DROPFILES: VOID_HANDLER(OnDropFiles(*reinterpret_cast<std::vector<std::string>*>(w)))
    case WM_INITMENU: VOID_HANDLER(OnInitMenu(*reinterpret_cast<CMenu*>(w)))
    case WM_INITMENUPOPUP: VOID_HANDLER(OnInitMenuPopup(*reinterpret_cast<CMenu*>(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l))))
    case WM_MENUSELECT: VOID_HANDLER(OnMenuSelect(low, high, reinterpret_cast<CMenu*>(l)))
    case WM_ENTERIDLE: VOID_HANDLER(OnEnterIdle(UINT(w), Window(uintptr_t(l))))
    case WM_QUERYENDSESSION: return OnQueryEndSession();
    case WM_ENDSESSION: VOID_HANDLER(OnEndSession(BOOL(w)))
    case WM_NCPAINT: VOID_HANDLER(OnNcPaint())
    case WM_NCACTIVATE: return OnNcActivate(BOOL(w));
    case WM_NCCALCSIZE: VOID_HANDLER(OnNcCalcSize(BOOL(w), *reinterpret_cast<CRect*>(l)))
    case WM_NCHITTEST: return OnNcHitTest(PointOf(l));
    case WM_NCMOUSEMOVE: VOID_HANDLER(OnNcMouseMove(UINT(w), PointOf(l)))
    case WM_NCLBUTTONDOWN: VOID_HANDLER(OnNcLButtonDown(UINT(w), PointOf(l)))
    case WM_NCLBUTTONUP: VOID_HANDLER(OnNcLButtonUp(UINT(w), PointOf(l)))
    case WM_NCLBUTTONDBLCLK: VOID_HANDLER(OnNcLButtonDblClk(UINT(w), PointOf(l)))
    case WM_NCRBUTTONDOWN: VOID_HANDLER(OnNcRButtonDown(UINT(w), PointOf(l)))
    case WM_NCRBUTTONUP: VOID_HANDLER(OnNcRButtonUp(UINT(w), PointOf(l)))
    case WM_NCMBUTTONDOWN: VOID_HANDLER(OnNcMButtonDown(UINT(w), PointOf(l)))
    case WM_SYSCOMMAND: VOID_HANDLER(OnSysCommand(UINT(w), l))
    case WM_COMMAND: return OnCommandNotice(low, l ? int(int16_t(high)) : CN_COMMAND, Window(uintptr_t(l))) ? TRUE : Default();
    case WM_NOTIFY: {
        LRESULT result = 0;
        return OnNotifyNotice(UINT(w), *reinterpret_cast<NMHDR*>(l), result) ? result : Default();
    }
    }
    return Default();
}
#undef VOID_HANDLER

BOOL CWnd::OnCommandNotice(UINT id, int code, CWnd* control) {
    // Its state may have changed since a menu or key offered it.
    if (!control && code == CN_COMMAND && !IsCommandEnabled(*this, id)) return TRUE;
    return OnCmdMsg(id, code);
}

BOOL CWnd::OnNotifyNotice(UINT id, NMHDR& notice, LRESULT& result) {
    if (!m_notices) return FALSE;
    for (auto it = m_notices->bound.rbegin(); it != m_notices->bound.rend(); ++it)
        if (it->code == notice.code && id >= it->first && id <= it->last) {
            const auto handler = it->handler;
            return (*handler)(notice, result);
        }
    return FALSE;
}

int CWnd::OnCreate(CREATESTRUCT&) { return int(Default()); }
void CWnd::OnDestroy() { Default(); }
void CWnd::OnNcDestroy() { Default(); }
void CWnd::OnClose() { Default(); }
void CWnd::OnSize(UINT, int, int) { Default(); }
void CWnd::OnMove(int, int) { Default(); }
void CWnd::OnShowWindow(BOOL, UINT) { Default(); }
void CWnd::OnEnable(BOOL) { Default(); }
void CWnd::OnWindowPosChanging(WINDOWPOS&) { Default(); }
void CWnd::OnWindowPosChanged(WINDOWPOS&) { Default(); }
void CWnd::OnSizing(UINT, CRect&) { Default(); }
void CWnd::OnMoving(UINT, CRect&) { Default(); }
void CWnd::OnEnterSizeMove() { Default(); }
void CWnd::OnExitSizeMove() { Default(); }
void CWnd::OnGetMinMaxInfo(MINMAXINFO&) { Default(); }
void CWnd::OnActivate(UINT, CWnd*, BOOL) { Default(); }
void CWnd::OnActivateApp(BOOL, DWORD) { Default(); }
void CWnd::OnChildActivate() { Default(); }
int CWnd::OnMouseActivate(CWnd*, UINT, UINT) { return int(Default()); }
void CWnd::OnSetFocus(CWnd*) { Default(); }
void CWnd::OnKillFocus(CWnd*) { Default(); }
void CWnd::OnCaptureChanged(CWnd*) { Default(); }
void CWnd::OnCancelMode() { Default(); }
UINT CWnd::OnGetDlgCode() { return UINT(Default()); }
void CWnd::OnKeyDown(UINT, UINT, UINT) { Default(); }
void CWnd::OnKeyUp(UINT, UINT, UINT) { Default(); }
void CWnd::OnChar(UINT, UINT, UINT) { Default(); }
void CWnd::OnSysKeyDown(UINT, UINT, UINT) { Default(); }
void CWnd::OnSysKeyUp(UINT, UINT, UINT) { Default(); }
void CWnd::OnSysChar(UINT, UINT, UINT) { Default(); }
void CWnd::OnLButtonDown(UINT, CPoint) { Default(); }
void CWnd::OnLButtonUp(UINT, CPoint) { Default(); }
void CWnd::OnLButtonDblClk(UINT, CPoint) { Default(); }
void CWnd::OnRButtonDown(UINT, CPoint) { Default(); }
void CWnd::OnRButtonUp(UINT, CPoint) { Default(); }
void CWnd::OnRButtonDblClk(UINT, CPoint) { Default(); }
void CWnd::OnMButtonDown(UINT, CPoint) { Default(); }
void CWnd::OnMButtonUp(UINT, CPoint) { Default(); }
void CWnd::OnMButtonDblClk(UINT, CPoint) { Default(); }
void CWnd::OnMouseMove(UINT, CPoint) { Default(); }
BOOL CWnd::OnMouseWheel(UINT, short, CPoint) { return BOOL(Default()); }
void CWnd::OnMouseLeave() { Default(); }
BOOL CWnd::OnSetCursor(CWnd*, UINT, UINT) { return BOOL(Default()); }
void CWnd::OnContextMenu(CWnd*, CPoint) { Default(); }
BOOL CWnd::OnHelpInfo(HELPINFO&) { return BOOL(Default()); }
void CWnd::OnHScroll(UINT, UINT, CWnd*) { Default(); }
void CWnd::OnVScroll(UINT, UINT, CWnd*) { Default(); }
void CWnd::OnPaint() { Default(); }
BOOL CWnd::OnEraseBkgnd(CDC&) { return BOOL(Default()); }
CBrush* CWnd::OnCtlColor(CDC&, CWnd&, UINT) { return reinterpret_cast<CBrush*>(Default()); }
void CWnd::OnDrawItem(UINT, DRAWITEMSTRUCT&) { Default(); }
void CWnd::OnMeasureItem(UINT, MEASUREITEMSTRUCT&) { Default(); }
int CWnd::OnCompareItem(UINT, COMPAREITEMSTRUCT&) { return int(Default()); }
void CWnd::OnSysColorChange() { Default(); }
void CWnd::OnDisplayChange(UINT, int, int) { Default(); }
void CWnd::OnDropFiles(const std::vector<std::string>&) { Default(); }
void CWnd::OnInitMenu(CMenu&) { Default(); }
void CWnd::OnInitMenuPopup(CMenu&, UINT, BOOL) { Default(); }
void CWnd::OnMenuSelect(UINT, UINT, CMenu*) { Default(); }
void CWnd::OnEnterIdle(UINT, CWnd*) { Default(); }
BOOL CWnd::OnQueryEndSession() { return BOOL(Default()); }
void CWnd::OnEndSession(BOOL) { Default(); }
void CWnd::OnNcPaint() { Default(); }
BOOL CWnd::OnNcActivate(BOOL) { return BOOL(Default()); }
void CWnd::OnNcCalcSize(BOOL, CRect&) { Default(); }
UINT CWnd::OnNcHitTest(CPoint) { return UINT(Default()); }
void CWnd::OnNcMouseMove(UINT, CPoint) { Default(); }
void CWnd::OnNcLButtonDown(UINT, CPoint) { Default(); }
void CWnd::OnNcLButtonUp(UINT, CPoint) { Default(); }
void CWnd::OnNcLButtonDblClk(UINT, CPoint) { Default(); }
void CWnd::OnNcRButtonDown(UINT, CPoint) { Default(); }
void CWnd::OnNcRButtonUp(UINT, CPoint) { Default(); }
void CWnd::OnNcMButtonDown(UINT, CPoint) { Default(); }
void CWnd::OnSysCommand(UINT, LPARAM) { Default(); }
CBrush* CWnd::OnReflectedCtlColor(CDC&, UINT) { return nullptr; }
