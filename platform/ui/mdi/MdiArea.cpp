#include "platform/ui/mdi/MdiArea.h"

#include "platform/qt.h"
#include "platform/ui/frames/FramePeer.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/mdi/CaptionButtons.h"
#include "platform/ui/menus/MenuBar.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/window/NonClient.h"

#include <algorithm>
#include <cmath>
#include <tuple>

static const bool s_registered = [] {
    RegisterWindowClass("MDIClient", {CS_DBLCLKS, COLOR_APPWORKSPACE, 0});
    return true;
}();

bool MdiArea::Create(DWORD scrollBars) {
    return s_registered
           && CWnd::Create("MDIClient", "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN | (scrollBars & (WS_HSCROLL | WS_VSCROLL)), {},
                           &m_frame, AFX_IDW_PANE_FIRST);
}

static CMDIChildWnd* AsChildFrame(CWnd* window) { return dynamic_cast<CMDIChildWnd*>(window); }
static ChildFramePeer* PeerOf(const CMDIChildWnd* child) { return child ? dynamic_cast<ChildFramePeer*>(child->Peer()) : nullptr; }

CMDIChildWnd* MdiArea::Active() const { return AsChildFrame(FromWindowHandle(m_active)); }

std::vector<CMDIChildWnd*> MdiArea::Frames(bool alsoHidden) const {
    std::vector<CMDIChildWnd*> frames;
    for (CWnd* child : GetChildren())
        if (CMDIChildWnd* frame = AsChildFrame(child); frame && (alsoHidden || (frame->GetStyle() & WS_VISIBLE))) frames.push_back(frame);
    return frames;
}

// ---- Activation

static void UpdateAll(CWnd& window) {
    const HWND self = window.m_hWnd;
    window.UpdateWindow();
    if (!CWnd::FromWindowHandle(self)) return;
    std::vector<HWND> children;
    for (CWnd* child : window.GetChildren()) children.push_back(child->m_hWnd);
    for (HWND child : children)
        if (CWnd* still = CWnd::FromWindowHandle(child)) UpdateAll(*still);
}

void MdiArea::Activate(CMDIChildWnd* child, bool keepSize) {
    CMDIChildWnd* old = Active();
    if (old == child) {
        if (child && child->GetWindow(GW_HWNDPREV)) child->BringWindowToTop();
        return;
    }
    const HWND window = child ? child->m_hWnd : 0, before = m_active;
    const bool maximize = old && old->IsZoomed() && !keepSize && child && !child->IsIconic();
    m_active = window;
    if (old) {
        old->SendMessage(WM_NCACTIVATE, FALSE);
        if (m_active != window) return; // a handler has chosen another one
        if (FromWindowHandle(before)) ::SendMessage(before, WM_MDIACTIVATE, before, LPARAM(window));
    }
    if (m_active != window) return;
    if (maximize && PeerOf(child)) {
        PeerOf(child)->SetState(SW_SHOWMAXIMIZED);
        if (FromWindowHandle(window)) UpdateAll(*child); // it comes up finished
    }
    if (child && FromWindowHandle(window)) {
        child->BringWindowToTop();
        for (const auto& [message, wParam, lParam] :
             {std::tuple(UINT(WM_NCACTIVATE), WPARAM(TRUE), LPARAM(0)), {WM_MDIACTIVATE, before, LPARAM(window)}, {WM_CHILDACTIVATE, 0, 0}})
            if (m_active == window) ::SendMessage(window, message, wParam, lParam);
    }
    if (m_active == window) m_frame.ShowChildMenu();
    if (!old || !child) Invalidate(); // the text of the empty area comes or goes
}

void MdiArea::ActivateNext(bool backwards) {
    auto frames = Frames();
    if (frames.empty()) return;
    CMDIChildWnd* old = frames.front();
    // A minimized one would take the keys unseen, while another in front seems to have them.
    if (!std::ranges::all_of(frames, &CWnd::IsIconic))
        std::erase_if(frames, [old](const CMDIChildWnd* frame) { return frame != old && frame->IsIconic(); });
    if (frames.size() < 2) return;
    if (backwards) return Activate(frames.back());
    Activate(frames[1]);
    if (old->m_hWnd) old->SetWindowPos(wndBottom, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void MdiArea::Leaves(CMDIChildWnd& child) {
    if (m_active != child.m_hWnd) return;
    CMDIChildWnd* next = nullptr;
    for (CMDIChildWnd* frame : Frames())
        if (frame != &child && (!next || (next->IsIconic() && !frame->IsIconic()))) next = frame;
    if (child.IsIconic() && (!next || next->IsIconic())) return; // stays the active one
    Activate(next);
}

// The frame shows what a maximised child can't: its title and its buttons.
void MdiArea::StateChanged(CMDIChildWnd& child) {
    ArrangeMinimized();
    UpdateScrolling();
    if (&child == Active()) m_frame.ShowChildMenu();
}

void MdiArea::RedrawCorner() {
    const auto* frame = dynamic_cast<FramePeer*>(m_frame.Peer());
    if (QWidget* corner = frame && frame->Bar() ? frame->Bar()->cornerWidget() : nullptr) corner->update();
}

void MdiArea::SetEmptyText(const std::string& text) {
    m_emptyText = text;
    Invalidate();
}

void MdiArea::OnPaint() {
    CPaintDC dc(this);
    if (m_emptyText.empty() || !Frames().empty()) return;
    CRect place = GetClientRect(), text = place;
    const int height = dc.DrawText(m_emptyText, text, DT_CENTER | DT_WORDBREAK | DT_CALCRECT);
    place.top += std::max(0, place.Height() / 2 - height);
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextColor(ToColorRef(Colors().secondaryText));
    dc.DrawText(m_emptyText, place, DT_CENTER | DT_WORDBREAK);
}

// ---- Arranging

void MdiArea::RestoreAll() {
    for (CMDIChildWnd* frame : Frames())
        if (frame->IsZoomed() && PeerOf(frame)) PeerOf(frame)->SetState(SW_SHOWNORMAL);
}

static std::vector<CMDIChildWnd*> WithoutMinimized(std::vector<CMDIChildWnd*> frames) {
    std::erase_if(frames, [](const CMDIChildWnd* frame) { return frame->IsIconic(); });
    return frames;
}

void MdiArea::HideScrollBars() {
    const bool before = std::exchange(m_arranging, true);
    SCROLLINFO all;
    all.nMax = 0, all.nPage = 1;
    for (int bar : {int(SB_HORZ), int(SB_VERT)})
        if (GetStyle() & (WS_HSCROLL | WS_VSCROLL)) SetScrollInfo(bar, all);
    m_arranging = before;
}

// What minimised children leave free. Nothing will lie outside any more.
CRect MdiArea::FreeArea() {
    HideScrollBars();
    CRect free = GetClientRect();
    for (const CMDIChildWnd* frame : Frames())
        if (frame->IsIconic()) free.bottom = std::min(free.bottom, frame->Peer()->Place().top);
    return free;
}

void MdiArea::Tile(bool below) {
    RestoreAll();
    const auto frames = WithoutMinimized(Frames());
    const int count = int(frames.size());
    if (!count) return;
    const CRect free = FreeArea();
    const int across = std::max(int(std::sqrt(double(count))), 1); // so many lines; further windows go into the last ones
    int next = 0;
    for (int line = 0; line < across; ++line) {
        const int here = count / across + (line >= across - count % across ? 1 : 0);
        for (int i = 0; i < here; ++i) {
            const auto part = [](int length, int index, int of) { return length * index / of; };
            const CRect place = below ? CRect(part(free.Width(), line, across), part(free.Height(), i, here),
                                              part(free.Width(), line + 1, across), part(free.Height(), i + 1, here))
                                      : CRect(part(free.Width(), i, here), part(free.Height(), line, across),
                                              part(free.Width(), i + 1, here), part(free.Height(), line + 1, across));
            frames[size_t(next++)]->MoveWindow(place);
        }
    }
}

static int CascadeStep() { return GetSystemMetrics(SM_CYCAPTION) + GetSystemMetrics(SM_CYFRAME) + 1; }

static CRect CascadePlace(const CRect& free, int index) {
    const int step = CascadeStep(), width = free.Width() * 5 / 8, height = free.Height() * 5 / 8;
    const int rows = std::max((free.Height() - height) / step + 1, 1), columns = std::max((free.Width() - width) / step + 1, 1);
    return {CPoint{index % columns * step, index % rows * step}, CSize{std::max(width, 120), std::max(height, 80)}};
}

void MdiArea::Cascade() {
    RestoreAll();
    auto frames = WithoutMinimized(Frames());
    std::reverse(frames.begin(), frames.end());
    const CRect free = FreeArea();
    int index = 0;
    for (CMDIChildWnd* frame : frames) frame->MoveWindow(CascadePlace(free, index++));
}

CRect MdiArea::NextPlace() { return CascadePlace(GetClientRect(), m_opened++); }

// From the lower left corner on, a row above when the first is full. Those of a workspace are in the order in which they were saved.
void MdiArea::ArrangeMinimized() {
    const CRect client = GetClientRect();
    const CSize size = NonClient::SizeMinimized();
    const int across = std::max(client.Width() / size.cx, 1);
    auto frames = Frames();
    std::ranges::sort(frames, {}, [](const CWnd* frame) {
        const CPoint saved = frame->Peer()->placement.ptMinPosition;
        return std::tuple(-saved.y, saved.x, frame->m_hWnd);
    });
    int index = 0;
    for (CMDIChildWnd* frame : frames) {
        if (!frame->IsIconic()) continue;
        const CPoint at{index % across * size.cx, client.bottom - (index / across + 1) * size.cy};
        frame->SetWindowPos(nullptr, at.x, at.y, size.cx, size.cy, SWP_NOZORDER | SWP_NOACTIVATE);
        ++index;
    }
}

static CRect RestoredPlace(const CMDIChildWnd* frame) { return frame->IsZoomed() ? frame->Peer()->normal : frame->Peer()->Place(); }

// Children that fill the area go on filling it when a toolbar comes or goes. Edges that lay together still do.
void MdiArea::KeepFilled(CSize before, CSize now) {
    if (before.cx <= 0 || before.cy <= 0 || now.cx <= 0 || now.cy <= 0) return;
    const QRect area(0, 0, before.cx, before.cy);
    auto inside = WithoutMinimized(Frames());
    std::erase_if(inside, [&](const CMDIChildWnd* frame) { return !area.contains(ToQt(RestoredPlace(frame))); });
    QRegion free(area);
    for (const CMDIChildWnd* frame : inside) free -= ToQt(RestoredPlace(frame));
    if (!free.isEmpty()) return;
    // Cut off, the edges would wander with each change.
    const auto fitted = [](int edge, int from, int to) { return (edge * to + from / 2) / from; };
    for (CMDIChildWnd* frame : inside) {
        const CRect old = RestoredPlace(frame);
        const CRect place(fitted(old.left, before.cx, now.cx), fitted(old.top, before.cy, now.cy), fitted(old.right, before.cx, now.cx),
                          fitted(old.bottom, before.cy, now.cy));
        if (frame->IsZoomed())
            frame->Peer()->normal = place;
        else
            frame->MoveWindow(place);
    }
}

void MdiArea::FitFilled() {
    HideScrollBars();
    const CSize now = GetClientRect().Size();
    const auto frames = Frames(), open = WithoutMinimized(frames);
    CRect reach;
    for (const CMDIChildWnd* frame : open) reach.UnionRect(reach, RestoredPlace(frame));
    // Where they end a little before the edge, toolbars stood. More room, or room for minimised ones, is left on purpose.
    constexpr int kTwoToolbars = 80;
    const int bars = open.size() == frames.size() ? kTwoToolbars : 0;
    const auto before = [&](int edge, int length) { return edge < length - bars ? length : edge; };
    KeepFilled({before(reach.right, now.cx), before(reach.bottom, now.cy)}, now);
    UpdateScrolling();
}

void MdiArea::OnSize(UINT kind, int cx, int cy) {
    CWnd::OnSize(kind, cx, cy);
    const CSize before = std::exchange(m_size, GetWindowRect().Size());
    if (!m_arranging) KeepFilled(before, m_size);
    for (CMDIChildWnd* frame : Frames())
        if (frame->IsZoomed()) frame->SetWindowPos(nullptr, 0, 0, cx, cy, SWP_NOZORDER | SWP_NOACTIVATE);
    ArrangeMinimized();
    UpdateScrolling();
}

// ---- Scrolling

// The range reaches from the first pixel of any child to the last; what is seen is the page in it.
void MdiArea::UpdateScrolling() {
    if (m_arranging || !(GetStyle() & (WS_HSCROLL | WS_VSCROLL))) return;
    m_arranging = true;
    const auto frames = Frames();
    const bool filled = std::any_of(frames.begin(), frames.end(), [](const CWnd* frame) { return frame->IsZoomed(); });
    const auto reach = [&](CRect area) {
        for (CMDIChildWnd* frame : frames)
            if (!filled && !frame->IsIconic()) area.UnionRect(area, frame->Peer()->Place());
        return area;
    };
    const CRect whole({}, GetWindowRect().Size()); // with the place of the scroll bars, which must not be there for their own sake
    if (reach(whole) == whole) HideScrollBars();
    const CRect all = reach(GetClientRect());
    for (int bar : {int(SB_HORZ), int(SB_VERT)}) {
        const CRect client = GetClientRect();
        SCROLLINFO info;
        info.nMin = bar == SB_HORZ ? all.left : all.top;
        info.nMax = (bar == SB_HORZ ? all.right : all.bottom) - 1;
        info.nPage = UINT(std::max(bar == SB_HORZ ? client.Width() : client.Height(), 0));
        info.nPos = 0;
        SetScrollInfo(bar, info);
    }
    m_arranging = false;
}

void MdiArea::Scroll(int bar, UINT code) {
    SCROLLINFO info;
    GetScrollInfo(bar, info);
    const int last = GetScrollLimit(bar), page = int(info.nPage);
    int to = info.nPos;
    switch (code) {
    case SB_LINEUP: to -= 24; break;
    case SB_LINEDOWN: to += 24; break;
    case SB_PAGEUP: to -= page; break;
    case SB_PAGEDOWN: to += page; break;
    case SB_TOP: to = info.nMin; break;
    case SB_BOTTOM: to = last; break;
    case SB_THUMBPOSITION: to = info.nTrackPos; break; // the children follow when the thumb is let go
    default: return;
    }
    const int by = std::clamp(to, info.nMin, std::max(last, info.nMin)); // the shown part begins at 0
    if (!by) return;
    m_arranging = true;
    for (CMDIChildWnd* frame : Frames(true))
        if (!frame->IsIconic()) {
            const CRect place = frame->Peer()->Place();
            frame->SetWindowPos(nullptr, place.left - (bar == SB_HORZ ? by : 0), place.top - (bar == SB_VERT ? by : 0), 0, 0,
                                SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        }
    m_arranging = false;
    UpdateScrolling();
}

void MdiArea::OnHScroll(UINT code, UINT, CWnd*) { Scroll(SB_HORZ, code); }
void MdiArea::OnVScroll(UINT code, UINT, CWnd*) { Scroll(SB_VERT, code); }

LRESULT MdiArea::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_SETFOCUS)
        if (CMDIChildWnd* active = Active()) active->SetFocus();
    return CWnd::DefWindowProc(message, wParam, lParam);
}

// ---- The peer of a child

static MdiArea* AreaOf(const CWnd& child) {
    auto* frame = dynamic_cast<CMDIFrameWnd*>(child.GetParentFrame());
    return frame ? static_cast<MdiArea*>(frame->MDIClient()) : nullptr;
}

LRESULT ChildFramePeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND self = m_handle;
    const LRESULT result = SurfacePeer::Default(message, wParam, lParam);
    const bool inMenuBar = message == WM_NCPAINT && shown == SW_SHOWMAXIMIZED;
    if (message != WM_WINDOWPOSCHANGED && message != WM_SETTEXT && !inMenuBar) return result;
    auto* child = Of(self) ? dynamic_cast<CMDIChildWnd*>(&Wnd()) : nullptr;
    if (MdiArea* area = child ? AreaOf(*child) : nullptr) {
        if (inMenuBar)
            area->RedrawCorner();
        else if (message == WM_WINDOWPOSCHANGED)
            area->UpdateScrolling();
        else if (child == area->Active())
            area->StateChanged(*child);
    }
    return result;
}

void ChildFramePeer::SetState(int state) {
    if (shown == state) return;
    if (state == SW_SHOWMINIMIZED) m_beforeMinimized = shown;
    const HWND self = m_handle;
    const CRect area = parent->Wnd().GetClientRect();
    CRect place = normal;
    if (state == SW_SHOWMAXIMIZED) place = area;
    if (state == SW_SHOWMINIMIZED) place = {CPoint{0, area.bottom - NonClient::SizeMinimized().cy}, NonClient::SizeMinimized()};
    const bool moved = place.TopLeft() != known.TopLeft();
    if ((shown == SW_SHOWMINIMIZED) != (state == SW_SHOWMINIMIZED))
        for (WindowPeer* inside : children) // there is no room for it
            if (inside->Widget()) inside->Widget()->setVisible(inside->visible && state != SW_SHOWMINIMIZED);
    shown = state;
    MoveTo(place);
    UpdateFrame();
    if (Of(self) != this || !TellPlace(moved, true)) return;
    auto* child = dynamic_cast<CMDIChildWnd*>(&Wnd());
    if (MdiArea* around = child ? AreaOf(*child) : nullptr) around->StateChanged(*child);
}

void ChildFramePeer::Show(int how) {
    auto* child = dynamic_cast<CMDIChildWnd*>(&Wnd());
    MdiArea* area = child ? AreaOf(*child) : nullptr;
    const HWND self = m_handle;
    if (!area) return SurfacePeer::Show(how);
    const bool was = visible, wasActive = child == area->Active(), wasMinimized = shown == SW_SHOWMINIMIZED;
    int state = shown;
    switch (how) {
    case SW_SHOWNORMAL: state = SW_SHOWNORMAL; break;
    case SW_RESTORE: state = shown == SW_SHOWMINIMIZED ? m_beforeMinimized : int(SW_SHOWNORMAL); break;
    case SW_SHOWMINIMIZED:
    case SW_MINIMIZE: state = SW_SHOWMINIMIZED; break;
    case SW_SHOWMAXIMIZED: state = SW_SHOWMAXIMIZED; break;
    }
    visible = how != SW_HIDE;
    // Restoring one that had handed its size around restores them all.
    if (shown == SW_SHOWMAXIMIZED && state == SW_SHOWNORMAL && was)
        for (CMDIChildWnd* other : area->Frames())
            if (other != child && other->IsZoomed())
                if (auto* peer = dynamic_cast<ChildFramePeer*>(other->Peer())) peer->SetState(SW_SHOWNORMAL);
    if (Of(self) != this) return;
    SetState(state);
    if (Of(self) != this) return;
    if (visible && !was) m_widget->show();
    if (!visible) m_widget->hide();
    if (!visible || state == SW_SHOWMINIMIZED)
        area->Leaves(*child);
    else if (how != SW_SHOWNA)
        area->Activate(child, how != SW_SHOW);
    if (Of(self) == this && wasActive && child == area->Active() && wasMinimized != (state == SW_SHOWMINIMIZED))
        ::SendMessage(self, WM_CHILDACTIVATE); // the keys go to its frame, or back to its view
    if (Of(self) == this && was != visible) area->StateChanged(*child);
}
