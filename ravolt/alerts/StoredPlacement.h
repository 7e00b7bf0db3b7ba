// Where an alert window stood last, as its state file keeps it.
#pragma once
#include "platform/ui/include/WndTypes.h"

class CWnd;
class StreamData;

class StoredPlacement {
public:
    void Read(StreamData& stream);
    void Write(StreamData& stream) const;
    void TakeFrom(const CWnd& window);
    bool IsKnown() const { return !m_placement.rcNormalPosition.IsRectEmpty(); }

    // Both keep the window on the desktop, wholly or by a corner, and do nothing while no place is known.
    void ApplyTo(CWnd& window, bool whole) const;
    void MoveToCorner(CWnd& window) const; // wholly, and it keeps its size

private:
    WINDOWPLACEMENT m_placement;
};
