// The base of charts, quote sheets and the other market views: guarded invalidation, and what the child frame tells of its place.
#pragma once
#include "platform/ui/include/Document.h"

class CQView : public CView {
public:
    void SafeInvalidate(BOOL erase = TRUE) {
        if (!m_bSuppressRedraw) Invalidate(erase);
    }
    void SafeInvalidateRect(const CRect& rect, BOOL erase = TRUE) {
        if (!m_bSuppressRedraw) InvalidateRect(rect, erase);
    }
    virtual void OnFrameSizeChanged(const WINDOWPOS&) {} // moved, sized, minimised, restored

    bool m_bSuppressRedraw = false; // while printing
};
