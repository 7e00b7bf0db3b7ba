#include "ravolt/alerts/StoredPlacement.h"

#include "ECommon/StreamData.h"
#include "platform/ui/include/Wnd.h"
#include "ravolt/base/Program.h"

#include <bit>

using PlacementBytes = std::array<uint8_t, sizeof(WINDOWPLACEMENT)>;

void StoredPlacement::Read(StreamData& stream) {
    PlacementBytes bytes;
    stream.GetByte(bytes.data(), uint32_t(bytes.size()));
    m_placement = {.rcNormalPosition = std::bit_cast<WINDOWPLACEMENT>(bytes).rcNormalPosition};
    EnsurePlacementVisible(m_placement, false);
}

void StoredPlacement::Write(StreamData& stream) const {
    const auto bytes = std::bit_cast<PlacementBytes>(m_placement);
    stream.PutByte(bytes.data(), uint32_t(bytes.size()));
}

CRect InsideOf(const CWnd& window) {
    CRect inside = window.GetClientRect();
    window.ClientToScreen(inside);
    return inside;
}

void StoredPlacement::TakeFrom(const CWnd& window) {
    if (!window.IsIconic() && !window.IsZoomed()) m_placement.rcNormalPosition = InsideOf(window);
}

static void Place(CWnd& window, CRect rect) {
    const CRect outside = window.GetWindowRect(), inside = InsideOf(window);
    rect.InflateRect(inside.left - outside.left, inside.top - outside.top, outside.right - inside.right, outside.bottom - inside.bottom);
    WINDOWPLACEMENT placement{.rcNormalPosition = rect};
    EnsurePlacementVisible(placement, true);
    if (placement.rcNormalPosition != outside) window.MoveWindow(placement.rcNormalPosition);
}

void StoredPlacement::ApplyTo(CWnd& window) const {
    if (!IsKnown()) return;
    CRect desktop;
    GetDesktopRect(desktop);
    const CRect& stored = m_placement.rcNormalPosition;
    Place(window, {stored.TopLeft(), CSize(std::min(stored.Width(), desktop.Width()), std::min(stored.Height(), desktop.Height()))});
}

void StoredPlacement::MoveToCorner(CWnd& window) const {
    if (IsKnown()) Place(window, CRect(m_placement.rcNormalPosition.TopLeft(), window.GetClientRect().Size()));
}
