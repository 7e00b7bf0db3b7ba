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

void StoredPlacement::TakeFrom(const CWnd& window) {
    if (WINDOWPLACEMENT placement; window.GetWindowPlacement(placement)) m_placement.rcNormalPosition = placement.rcNormalPosition;
}

static void Place(CWnd& window, const CRect& rect, bool whole) {
    WINDOWPLACEMENT placement{.rcNormalPosition = rect};
    EnsurePlacementVisible(placement, whole);
    window.MoveWindow(placement.rcNormalPosition);
}

void StoredPlacement::ApplyTo(CWnd& window, bool whole) const {
    if (IsKnown()) Place(window, m_placement.rcNormalPosition, whole);
}

void StoredPlacement::MoveToCorner(CWnd& window) const {
    if (IsKnown()) Place(window, CRect(m_placement.rcNormalPosition.TopLeft(), window.GetWindowRect().Size()), true);
}
