#include "ravolt/frame/WindowSequencer.h"

#include "ravolt/frame/WorkspaceDialogs.h"

#include <algorithm>

namespace {

constexpr UINT kLookMs = 300;

void Arrange(std::vector<CRect>& places, int arrangement) {
    const CRect first = places.front(), last = places.back();
    const auto sort = [&](auto edge) {
        std::stable_sort(places.begin(), places.end(), [&](const CRect& a, const CRect& b) { return edge(a) < edge(b); });
    };
    const auto align = [&](auto edge, bool horizontal) {
        for (CRect& place : places) {
            const int distance = edge(first) - edge(place);
            place.OffsetRect(horizontal ? distance : 0, horizontal ? 0 : distance);
        }
    };
    const auto resize = [&](const CRect& size) {
        for (CRect& place : places) place = {place.left, place.top, place.left + size.Width(), place.top + size.Height()};
    };
    switch (arrangement) {
    case kLeftToRight: return sort([](const CRect& r) { return r.left; });
    case kRightToLeft: return sort([](const CRect& r) { return -r.left; });
    case kTopToBottom: return sort([](const CRect& r) { return r.top; });
    case kBottomToTop: return sort([](const CRect& r) { return -r.top; });
    case kLeftEdges: return align([](const CRect& r) { return r.left; }, true);
    case kRightEdges: return align([](const CRect& r) { return r.right; }, true);
    case kTopEdges: return align([](const CRect& r) { return r.top; }, false);
    case kBottomEdges: return align([](const CRect& r) { return r.bottom; }, false);
    case kSizeOfFirst: return resize(first);
    case kSizeOfLast: return resize(last);
    }
}

} // namespace

CWindowSequencer& WindowSequencer() {
    static CWindowSequencer sequencer;
    return sequencer;
}

CWindowSequencer::~CWindowSequencer() {
    if (m_timer) KillThreadTimer(m_timer);
}

void CWindowSequencer::AddWindow(CWnd& child) {
    if (m_busy || std::find(m_windows.begin(), m_windows.end(), child.m_hWnd) != m_windows.end()) return;
    m_windows.push_back(child.m_hWnd);
    if (m_timer) KillThreadTimer(m_timer);
    m_timer = SetThreadTimer(kLookMs, [this] {
        if (!(GetKeyState(VK_CONTROL) & 0x8000)) Resequence();
    });
}

void CWindowSequencer::Resequence() {
    if (m_timer) KillThreadTimer(m_timer);
    m_timer = 0;
    std::erase_if(m_windows, [](HWND window) { return !CWnd::FromWindowHandle(window); });
    if (m_busy || m_windows.size() < 2) return;
    m_busy = true;
    const int arrangement = CDlgWindowArrange().DoModal();
    m_busy = false;
    std::erase_if(m_windows, [](HWND window) { return !CWnd::FromWindowHandle(window); });
    if (arrangement < kLeftToRight) m_windows.clear(); // the next clicks begin anew
    if (m_windows.empty()) return;

    std::vector<CRect> places;
    for (const HWND window : m_windows) places.push_back(CWnd::FromWindowHandle(window)->GetWindowRect());
    Arrange(places, arrangement);
    for (size_t i = 0; i < m_windows.size(); ++i) {
        CWnd* window = CWnd::FromWindowHandle(m_windows[i]);
        if (!window) continue;
        if (const CWnd* parent = window->GetParent()) parent->ScreenToClient(places[i]);
        window->MoveWindow(places[i]);
    }
    m_windows.clear();
}
