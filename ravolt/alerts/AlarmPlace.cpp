#include "ravolt/alerts/AlarmPlace.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Paths.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "ravolt/alerts/StoredPlacement.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/StreamBlock.h"

#include <algorithm>

constexpr int kTitleBar = 32; // at most
constexpr CSize kSameCorner{kTitleBar - 1, kTitleBar - 1};

static StoredPlacement s_placement;
static HWND s_list = 0;
static int s_expandedWidth = 0;
static std::vector<HWND> s_open, s_unasked; // the second are some of the first

static std::string StatePath() { return PathJoin(GetUserFolder(), "AlertDialog.dat"); }

// From the first window's corner to one that none has, so that one sees at least how many there are.
static CPoint StepDown(CSize size, const CRect& screen, const std::vector<CRect>& taken) {
    const CPoint top = screen.TopLeft() + CSize(0, kTitleBar); // the desktop draws it above the rectangle
    const CSize room{std::max(screen.right - top.x - size.cx, 1), std::max(screen.bottom - top.y - size.cy, 1)};
    const CPoint start = taken.front().TopLeft() - top;
    CPoint corner = taken.front().TopLeft();
    const auto isTaken = [&](const CRect& other) { return other.TopLeft().IsNear(corner, kSameCorner); };
    for (int down = kTitleBar; down <= int(taken.size()) * kTitleBar && std::ranges::any_of(taken, isTaken); down += kTitleBar)
        corner = top + CSize((start.x + down) % room.cx, (start.y + down) % room.cy);
    return corner;
}

// What the next one leaves in sight. Over another it would hide what has happened, and take the target that he is about to type there.
// One that fires now leaves the alert list so, too, and where he works, unless that is maximized: it comes over it then.
static std::vector<CRect> Taken(bool isAsked) {
    std::vector<CRect> taken;
    const auto leave = [&](const CWnd* window) {
        if (window && window->IsWindowVisible() && !window->IsIconic() && !window->IsZoomed()) taken.push_back(InsideOf(*window));
    };
    for (const HWND dialog : s_open) leave(CWnd::FromWindowHandle(dialog));
    if (isAsked) return taken;
    leave(CWnd::FromWindowHandle(s_list));
    if (const CWnd* active = CWnd::GetActiveWindow(); active != Frame().GetFrameWindow()) leave(active);
    return taken;
}

void LeaveListInSight(const CWnd& list) { s_list = list.m_hWnd; }

static std::optional<int> FreeLeft(const CRect& wanted, const std::vector<CRect>& taken) {
    const CRect screen = GetMonitorRect(wanted.CenterPoint());
    std::vector<int> lefts{wanted.left};
    for (const CRect& other : taken) lefts.insert(lefts.end(), {other.left - wanted.Width(), other.right});
    for (int& left : lefts) left = std::clamp(left, screen.left, std::max(screen.right - wanted.Width(), screen.left));
    const auto covered = [&](int left) { // of another's width
        int most = 0;
        for (const CRect& other : taken)
            if (CRect both; both.IntersectRect(CRect(CPoint{left, wanted.top}, wanted.Size()), other)) most = std::max(most, both.Width());
        return most;
    };
    const int left = std::ranges::min(lefts, {}, covered);
    return covered(left) < wanted.Width() / 16 ? std::optional(left) : std::nullopt;
}

bool IsRoomForFired(int headlineWidth) {
    constexpr size_t kMany = 5;
    constexpr int kBesideHeadline = 60; // the margins of the dialog and its card
    if (s_unasked.empty()) return true;
    CRect next = InsideOf(*CWnd::FromWindowHandle(s_unasked.front()));
    int widest = std::max(headlineWidth + kBesideHeadline, AlarmPlace::s_expanded ? s_expandedWidth : 0);
    for (const HWND dialog : s_unasked) widest = std::max(widest, InsideOf(*CWnd::FromWindowHandle(dialog)).Width());
    next.right = next.left + widest;
    return s_unasked.size() < kMany && FreeLeft(next, Taken(false));
}

void LoadAlertDialogState() {
    s_placement = {};
    AlarmPlace::s_expanded = Prefs().m_bAlarmDialogExpansion;
    StreamData stream;
    if (!stream.Open(StatePath(), false)) return;
    const StreamBlock block(stream);
    s_placement.Read(stream);
    AlarmPlace::s_expanded = stream.GetLong(AlarmPlace::s_expanded);
}

void SaveAlertDialogState() {
    if (!s_placement.IsKnown()) return;
    SaveStream(StatePath(), "The place of the alert dialog", [](StreamData& stream) {
        const StreamBlock block(stream);
        s_placement.Write(stream);
        stream.PutLong(AlarmPlace::s_expanded);
    });
}

bool AlarmPlace::IsKnown() { return s_placement.IsKnown(); }

void AlarmPlace::Open(bool isAsked) {
    s_placement.MoveToCorner(m_dialog);
    if (!IsKnown()) s_placement.TakeFrom(m_dialog);
    MoveAside(isAsked);
    if (!isAsked) LeaveMouse();
    Fitted();
    m_corner = m_dialog.GetWindowRect().TopLeft();
    s_open.push_back(m_dialog.m_hWnd);
    if (!isAsked) s_unasked.push_back(m_dialog.m_hWnd);
}

void AlarmPlace::MoveAside(bool isAsked) {
    const std::vector<CRect> taken = Taken(isAsked);
    if (taken.empty()) return;
    const CRect now = m_dialog.GetWindowRect();
    const std::optional<int> free = FreeLeft(now, taken);
    const CPoint corner = free ? CPoint{*free, now.top} : StepDown(now.Size(), GetMonitorRect(now.CenterPoint()), taken);
    m_dialog.SetWindowPos(nullptr, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// The desktop keeps a click on the title, and what lies below never hears of it. The dialog itself hands it on.
void AlarmPlace::LeaveMouse() {
    constexpr int kBeside = 8; // of a hand that isn't quite at rest
    const CRect now = m_dialog.GetWindowRect();
    const CPoint mouse = GetCursorPos();
    const int below = mouse.y + kTitleBar + kBeside, above = mouse.y - kBeside;
    if (mouse.x < now.left || mouse.x >= now.right || now.top <= above || now.top >= below) return;
    const int top = above - kTitleBar >= GetMonitorRect(mouse).top ? above : below;
    m_dialog.SetWindowPos(nullptr, now.left, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void AlarmPlace::Fitted() {
    if (s_expanded) s_expandedWidth = m_dialog.GetClientRect().Width();
}

// The desktop, too, may move it a little as it opens.
void AlarmPlace::Moved() {
    if (const CPoint now = m_dialog.GetWindowRect().TopLeft();
        m_corner && m_dialog.IsWindowVisible() && !now.IsNear(*m_corner, kSameCorner)) {
        s_placement.TakeFrom(m_dialog);
        m_corner = now;
    }
}

void AlarmPlace::Leave() {
    std::erase(s_open, m_dialog.m_hWnd);
    std::erase(s_unasked, m_dialog.m_hWnd);
}
