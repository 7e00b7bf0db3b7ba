// Where an alert window stood last, as its state file keeps it.
#pragma once
#include "platform/ui/include/WndTypes.h"

class CWnd;
class StreamData;

// On the desktop. A window gets the desktop's frame only once it is shown, so by its outside it would creep with each start.
CRect InsideOf(const CWnd& window);

class StoredPlacement {
public:
    void Read(StreamData& stream);
    void Write(StreamData& stream) const;
    void TakeFrom(const CWnd& window);
    bool IsKnown() const { return !m_placement.rcNormalPosition.IsRectEmpty(); }

    // Both keep the whole window on the desktop, which may have been wider, and do nothing while no place is known.
    void ApplyTo(CWnd& window) const;
    void MoveToCorner(CWnd& window) const; // it keeps its size

private:
    WINDOWPLACEMENT m_placement;
};
