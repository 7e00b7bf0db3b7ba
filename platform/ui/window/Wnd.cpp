#include "platform/ui/include/Wnd.h"

#include "platform/core/include/Bus.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/TypedNumber.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/window/Gallery.h"
#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/LayerMessages.h"
#include "platform/ui/window/SurfacePeer.h"

#include <QApplication>

#include <algorithm>
#include <unordered_map>

static const int kMarks[4] = {};
const CWnd* const CWnd::wndTop = reinterpret_cast<const CWnd*>(&kMarks[0]);
const CWnd* const CWnd::wndBottom = reinterpret_cast<const CWnd*>(&kMarks[1]);
const CWnd* const CWnd::wndTopMost = reinterpret_cast<const CWnd*>(&kMarks[2]);
const CWnd* const CWnd::wndNoTopMost = reinterpret_cast<const CWnd*>(&kMarks[3]);

static std::unordered_map<std::string, WindowClass>& Classes() {
    static auto& classes = *new std::unordered_map<std::string, WindowClass>;
    return classes;
}

void RegisterWindowClass(const std::string& name, const WindowClass& details) {
    RegisterClass(name);
    Classes()[name] = details;
}

std::unique_ptr<WindowPeer> CWnd::MakePeer(const CREATESTRUCT&) { return std::make_unique<SurfacePeer>(*this); }

BOOL CWnd::PreCreateWindow(CREATESTRUCT&) { return TRUE; }

BOOL CWnd::Create(const std::string& windowClass, const std::string& title, DWORD style, const CRect& rect, CWnd* parent, UINT id,
                  DWORD exStyle, void* params) {
    if (m_hWnd || !qApp) return FALSE;
    CREATESTRUCT create{params, id,         parent ? parent->m_hWnd : 0, rect.left, rect.top, rect.Width(), rect.Height(), style, exStyle,
                        title,  windowClass};
    if (!PreCreateWindow(create)) return FALSE;

    WindowPeer* above = WindowPeer::Of(create.hwndParent);
    const bool child = create.style & WS_CHILD;
    if (child && !above) return FALSE;
    m_peer = MakePeer(create).release();
    WindowPeer& peer = *m_peer;
    Attach(NewWindowHandle(this, create.lpszClass, create.lpszName));
    const HWND window = peer.m_handle = m_hWnd;
    peer.style = create.style & ~(WS_VISIBLE | WS_MINIMIZE | WS_MAXIMIZE);
    peer.exStyle = create.dwExStyle;
    peer.id = create.id;
    peer.windowClass = create.lpszClass;
    if (auto it = Classes().find(create.lpszClass); it != Classes().end()) peer.classDetails = it->second;
    if (child) {
        peer.parent = above;
        above->children.insert(above->children.begin(), &peer);
    } else
        peer.owner = create.hwndParent;

    QWidget* around = child ? above->ChildArea() : above ? above->Widget()->window() : nullptr;
    peer.Adopt(peer.MakeWidget(create, around));
    if (child && !(create.style & WS_VISIBLE)) peer.m_widget->hide(); // else the toolkit shows it with its parent
    peer.m_text = create.lpszName;
    CRect place{CPoint{create.x, create.y}, CSize{create.cx, create.cy}};
    if (!child && place.IsRectEmpty()) { // anywhere, but not across two screens
        const CRect screen = GetMonitorRect(GetCursorPos());
        place = CRect(screen.CenterPoint(), {0, 0});
        place.InflateRect(screen.Width() / 3, screen.Height() / 3);
    }
    peer.MoveTo(place);
    peer.normal = place;
    peer.SetText(create.lpszName);
    if (create.style & WS_DISABLED) peer.Enabled(false);
    peer.Created();

    if (::SendMessage(window, WM_CREATE, 0, LPARAM(&create)) == -1) {
        if (FromWindowHandle(window) == this) DestroyWindow();
        return FALSE;
    }
    if (WindowPeer::Of(window) != &peer || !peer.TellPlace(true, true)) return FALSE;
    if (create.style & WS_MAXIMIZE)
        ShowWindow(SW_SHOWMAXIMIZED);
    else if (create.style & WS_MINIMIZE)
        ShowWindow(SW_SHOWMINIMIZED);
    else if (create.style & WS_VISIBLE)
        ShowWindow(child ? SW_SHOWNA : SW_SHOW);
    return WindowPeer::Of(window) == &peer;
}

BOOL CWnd::DestroyWindow() {
    if (!m_peer) return CMsgWnd::DestroyWindow();
    if (m_subclassed) return m_subclassed->DestroyWindow();
    if (m_peer->destroying) return FALSE;
    TakeDown();
    return TRUE;
}

// The window hears of its end before its children, and goes after them.
void CWnd::TakeDown() {
    gallery::KeepDialog(*this);
    WindowPeer& peer = *m_peer;
    const HWND window = m_hWnd;
    peer.destroying = true;
    if (GetCapture() && (GetCapture() == &peer.Wnd() || IsChild(GetCapture()))) ReleaseCapture();
    if (!peer.parent) WithdrawWindow(window);
    const HWND nextActive = !peer.parent && peer.m_widget && peer.m_widget->isActiveWindow() ? peer.owner : 0;
    // While it still shows: once it is gone the desktop would choose, perhaps a window that leaves the keys to others.
    if (CWnd* next = FromWindowHandle(nextActive); next && peer.visible && next->IsWindowVisible()) next->SetActiveWindow();
    if (peer.m_widget) peer.m_widget->hide();
    peer.visible = false;

    std::vector<HWND> owned;
    for (QWidget* top : QApplication::topLevelWidgets())
        if (WindowPeer* other = WindowPeer::Of(top); other && other->owner && !other->destroying) {
            WindowPeer* owner = WindowPeer::Of(other->owner);
            if (owner && (owner == &peer || IsChild(&owner->Wnd()))) owned.push_back(other->Handle());
        }
    for (HWND other : owned)
        if (CWnd* wnd = FromWindowHandle(other)) wnd->DestroyWindow();

    ::SendMessage(window, WM_DESTROY);
    while (WindowPeer::Of(window) == &peer && !peer.children.empty()) {
        WindowPeer* last = peer.children.back();
        if (last->destroying) { // somebody further out is at it
            std::erase(peer.children, last);
        } else
            last->m_made->TakeDown();
    }
    if (WindowPeer::Of(window) != &peer) return;
    ::SendMessage(window, WM_NCDESTROY);
    if (WindowPeer::Of(window) != &peer) return;

    CWnd* front = m_subclassedBy;
    m_subclassedBy = nullptr;
    Detach();
    m_peer = nullptr;
    peer.Retire();
    if (CWnd* next = FromWindowHandle(nextActive); next && next->IsWindowVisible()) next->SetActiveWindow();
    if (front) {
        front->m_subclassed = nullptr;
        front->m_peer = nullptr;
        front->m_hWnd = 0;
    }
    if (CWinApp* app = AfxGetApp(); app && (app->m_pMainWnd == this || (front && app->m_pMainWnd == front))) {
        app->m_pMainWnd = nullptr;
        PostQuitMessage(0);
    }
    if (front) front->PostNcDestroy();
    PostNcDestroy();
}

bool CWnd::SubclassWindow(CWnd& existing) {
    if (m_hWnd || !existing.m_peer || existing.m_subclassedBy) return false;
    m_subclassed = &existing;
    existing.m_subclassedBy = this;
    m_hWnd = existing.m_hWnd;
    m_peer = existing.m_peer;
    m_peer->m_front = this;
    return true;
}

void CWnd::UnsubclassWindow() {
    if (!m_subclassed) return;
    m_subclassed->m_subclassedBy = nullptr;
    m_peer->m_front = m_subclassed;
    m_subclassed = nullptr;
    m_peer = nullptr;
    m_hWnd = 0;
}

CWnd* CWnd::FromWindowHandle(HWND window) {
    WindowPeer* peer = WindowPeer::Of(window);
    return peer ? &peer->Wnd() : nullptr;
}

static CWnd* WndOf(const WindowPeer* peer) { return peer ? &peer->Wnd() : nullptr; }

CWnd* CWnd::GetParent() const {
    if (!m_peer) return nullptr;
    return m_peer->parent ? WndOf(m_peer->parent) : FromWindowHandle(m_peer->owner);
}

CWnd* CWnd::SetParent(CWnd* parent) {
    if (!m_peer || !parent || !parent->m_peer || !m_peer->m_widget) return nullptr;
    CWnd* old = GetParent();
    if (m_peer->parent) std::erase(m_peer->parent->children, m_peer);
    m_peer->parent = parent->m_peer;
    m_peer->owner = 0;
    parent->m_peer->children.insert(parent->m_peer->children.begin(), m_peer);
    m_peer->m_widget->setParent(parent->m_peer->ChildArea());
    m_peer->MoveTo(m_peer->known);
    m_peer->m_widget->setVisible(m_peer->visible);
    return old;
}

CWnd* CWnd::GetOwner() const { return m_peer && m_peer->owner ? FromWindowHandle(m_peer->owner) : GetParent(); }
void CWnd::SetOwner(CWnd* owner) {
    if (m_peer) m_peer->owner = owner ? owner->m_hWnd : 0;
}

CWnd* CWnd::GetTopLevelParent() const {
    WindowPeer* peer = m_peer;
    while (peer && peer->parent) peer = peer->parent;
    return WndOf(peer);
}

CFrameWnd* CWnd::GetParentFrame() const {
    for (CWnd* wnd = GetParent(); wnd; wnd = wnd->GetParent())
        if (CFrameWnd* frame = wnd->AsFrameWnd()) return frame;
    return nullptr;
}

CFrameWnd* CWnd::GetTopLevelFrame() const {
    CFrameWnd* frame = const_cast<CWnd*>(this)->AsFrameWnd();
    if (!frame) frame = GetParentFrame();
    while (frame && frame->GetParentFrame()) frame = frame->GetParentFrame();
    return frame;
}

CWnd* CWnd::GetDlgItem(UINT id) const {
    if (m_peer)
        for (WindowPeer* child : m_peer->children)
            if (child->id == id) return WndOf(child);
    return nullptr;
}

CWnd* CWnd::GetDescendantWindow(UINT id) const {
    if (CWnd* direct = GetDlgItem(id)) return direct;
    if (m_peer)
        for (WindowPeer* child : m_peer->children)
            if (CWnd* found = child->Wnd().GetDescendantWindow(id)) return found;
    return nullptr;
}

UINT CWnd::GetDlgCtrlID() const { return m_peer ? m_peer->id : 0; }

CWnd* CWnd::GetWindow(int relation) const {
    if (!m_peer) return nullptr;
    if (relation == GW_CHILD) return m_peer->children.empty() ? nullptr : WndOf(m_peer->children.front());
    if (relation == GW_OWNER) return FromWindowHandle(m_peer->owner);
    if (!m_peer->parent) return nullptr;
    const auto& siblings = m_peer->parent->children;
    const auto at = std::find(siblings.begin(), siblings.end(), m_peer);
    if (at == siblings.end()) return nullptr;
    if (relation == GW_HWNDPREV) return at == siblings.begin() ? nullptr : WndOf(*(at - 1));
    return at + 1 == siblings.end() ? nullptr : WndOf(*(at + 1));
}

std::vector<CWnd*> CWnd::GetChildren() const {
    std::vector<CWnd*> children;
    if (m_peer)
        for (WindowPeer* child : m_peer->children) children.push_back(WndOf(child));
    return children;
}

bool CWnd::IsChild(const CWnd* window) const {
    if (!m_peer || !window) return false;
    for (const WindowPeer* peer = window->m_peer ? window->m_peer->parent : nullptr; peer; peer = peer->parent)
        if (peer == m_peer) return true;
    return false;
}

CWnd* CWnd::ChildWindowFromPoint(CPoint client) const {
    if (!m_peer || !GetClientRect().PtInRect(client)) return nullptr;
    for (WindowPeer* child : m_peer->children)
        if (child->visible && child->Place().PtInRect(client)) return WndOf(child);
    return &m_peer->Wnd();
}

BOOL CWnd::ShowWindow(int how) {
    if (!m_peer) return FALSE;
    WindowPeer& peer = *m_peer;
    const HWND window = m_hWnd;
    const bool was = peer.visible, show = how != SW_HIDE;
    if (was != show && !peer.Send(WM_SHOWWINDOW, show, 0)) return was;
    if (CWnd* focus = GetFocus(); !show && focus && peer.parent && (focus == &peer.Wnd() || IsChild(focus))) peer.parent->Wnd().SetFocus();
    if (WindowPeer::Of(window) != &peer) return was;
    peer.Show(how);
    if (WindowPeer::Of(window) != &peer) return was;
    peer.PlaceChanged();
    if (WindowPeer::Of(window) == &peer) peer.Publish();
    return was;
}

bool CWnd::IsWindowVisible() const { return m_peer && m_peer->IsShown(); }
bool CWnd::IsIconic() const { return m_peer && m_peer->shown == SW_SHOWMINIMIZED; }
bool CWnd::IsZoomed() const { return m_peer && m_peer->shown == SW_SHOWMAXIMIZED; }

BOOL CWnd::EnableWindow(BOOL enable) {
    if (!m_peer) return FALSE;
    const BOOL wasDisabled = (m_peer->style & WS_DISABLED) != 0;
    if (wasDisabled != !enable) {
        m_peer->style ^= WS_DISABLED;
        if (!enable && GetCapture() == &m_peer->Wnd()) ReleaseCapture();
        m_peer->Enabled(enable);
        m_peer->Send(WM_ENABLE, WPARAM(enable), 0);
    }
    return wasDisabled;
}

bool CWnd::IsWindowEnabled() const { return m_peer && !(m_peer->style & WS_DISABLED); }

void CWnd::BringWindowToTop() { SetWindowPos(wndTop, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE); }

bool CWnd::SetForegroundWindow() {
    CWnd* top = GetTopLevelParent();
    if (!top || !top->m_peer->m_widget) return false;
    if (top->IsIconic()) top->ShowWindow(SW_RESTORE);
    if (!top->m_peer) return false;
    top->m_peer->m_widget->raise();
    if (!LeavesKeys(*top->m_peer->m_widget)) top->m_peer->m_widget->activateWindow();
    return true;
}

void CWnd::FlashWindow(BOOL) {
    if (CWnd* top = GetTopLevelParent()) QApplication::alert(top->m_peer->m_widget);
}

void CWnd::SetWindowText(const std::string& text) { SendMessage(WM_SETTEXT, 0, LPARAM(text.c_str())); }
std::string CWnd::GetWindowText() const { return m_peer ? m_peer->Text() : ""; }
void CWnd::SetFont(CFont* font, BOOL redraw) { SendMessage(WM_SETFONT, WPARAM(font), redraw); }
CFont* CWnd::GetFont() const { return m_peer ? m_peer->font : nullptr; }
CIcon* CWnd::GetIcon() const { return m_peer ? m_peer->icons[1] : nullptr; }

BOOL CWnd::ModifyStyle(DWORD remove, DWORD add, UINT posFlags) {
    if (!m_peer) return FALSE;
    const DWORD old = GetStyle(), now = (old & ~remove) | add;
    if (now == old) return FALSE;
    m_peer->style = now & ~(WS_VISIBLE | WS_MINIMIZE | WS_MAXIMIZE);
    if ((old ^ now) & WS_VISIBLE) m_peer->visible = now & WS_VISIBLE; // only the mark, as callers do around changes
    m_peer->StyleChanged(old);
    if (posFlags) SetWindowPos(nullptr, 0, 0, 0, 0, posFlags | SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER);
    return TRUE;
}

DWORD CWnd::GetStyle() const {
    if (!m_peer) return 0;
    DWORD style = m_peer->style;
    if (m_peer->visible) style |= WS_VISIBLE;
    if (IsIconic()) style |= WS_MINIMIZE;
    if (IsZoomed()) style |= WS_MAXIMIZE;
    return style;
}

DWORD CWnd::GetExStyle() const { return m_peer ? m_peer->exStyle : 0; }

const std::string& CWnd::GetClassName() const {
    static const std::string none;
    return m_peer ? m_peer->windowClass : none;
}

void CWnd::SetRedraw(BOOL redraw) { SendMessage(WM_SETREDRAW, WPARAM(redraw)); }

void CWnd::DragAcceptFiles(BOOL accept) {
    if (m_peer && m_peer->m_widget) m_peer->m_widget->setAcceptDrops(accept);
}

void CWnd::SetDlgItemText(UINT id, const std::string& text) {
    if (CWnd* item = GetDlgItem(id)) item->SetWindowText(text);
}
std::string CWnd::GetDlgItemText(UINT id) const {
    CWnd* item = GetDlgItem(id);
    return item ? item->GetWindowText() : "";
}
void CWnd::SetDlgItemInt(UINT id, int value) { SetDlgItemText(id, std::to_string(value)); }

int CWnd::GetDlgItemInt(UINT id, bool* ok) const {
    const std::string text = Trim(GetDlgItemText(id));
    if (ok) *ok = !text.empty() && text.find_first_not_of("0123456789", text[0] == '-' ? 1 : 0) == std::string::npos && text != "-";
    return ParseInt(PlainNumber(text, NumberMarks::Whole).value_or(text));
}

LRESULT CWnd::SendDlgItemMessage(UINT id, UINT message, WPARAM wParam, LPARAM lParam) {
    CWnd* item = GetDlgItem(id);
    return item ? item->SendMessage(message, wParam, lParam) : 0;
}

int CWnd::MessageBox(const std::string& text, const std::string& caption, UINT type) { return AfxMessageBox(text, type, caption); }

void CWnd::CheckDlgButton(UINT id, UINT state) { SendDlgItemMessage(id, BM_SETCHECK, state); }
UINT CWnd::IsDlgButtonChecked(UINT id) const { return UINT(const_cast<CWnd*>(this)->SendDlgItemMessage(id, BM_GETCHECK)); }
void CWnd::CheckRadioButton(UINT first, UINT last, UINT checked) {
    for (UINT id = first; id <= last; ++id) CheckDlgButton(id, id == checked);
}
