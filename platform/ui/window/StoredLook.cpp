#include "platform/ui/include/StoredLook.h"

#include "platform/ui/include/Wnd.h"

#include <algorithm>

void EnsureRectVisible(CRect& rect, const CRect& area, bool whole) {
    constexpr int kFarthest = 1 << 20; // a damaged place must not overflow
    constexpr int kGrip = 50;
    for (auto* edge : {&rect.left, &rect.top, &rect.right, &rect.bottom}) *edge = std::clamp<int>(*edge, -kFarthest, kFarthest);
    const int cx = whole ? rect.Width() : kGrip, cy = whole ? rect.Height() : kGrip;
    rect.OffsetRect(std::min(area.right - rect.left - cx, 0), 0);
    rect.OffsetRect(std::max(cx - (rect.right - area.left), 0), 0);
    rect.OffsetRect(0, std::min(area.bottom - rect.top - cy, 0));
    rect.OffsetRect(0, std::max(cy - (rect.bottom - area.top), 0));
}

void EnsurePlacementVisible(WINDOWPLACEMENT& placement, bool whole) {
    CRect desktop;
    GetDesktopRect(desktop);
    EnsureRectVisible(placement.rcNormalPosition, desktop, whole);
}

void ShowAsStored(CWnd& frame, WINDOWPLACEMENT placement) {
    placement.length = sizeof placement;
    if (placement.showCmd == SW_SHOWMINIMIZED)
        placement.showCmd = placement.flags & WPF_RESTORETOMAXIMIZED ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
    EnsurePlacementVisible(placement, true); // it may come from a wider screen
    frame.SetWindowPlacement(placement);
}

LOGFONT SafeFont(LOGFONT font) {
    constexpr int kTallest = 200;
    font.lfFaceName[sizeof font.lfFaceName - 1] = 0;
    font.lfHeight = std::clamp(font.lfHeight, -kTallest, kTallest);
    return font;
}
