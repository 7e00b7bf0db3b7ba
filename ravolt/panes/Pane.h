// Areas within a window that draw themselves and get the mouse: scales, price and study panes. A pane knows a drawing context, its
// rectangle and its host; it has no window of its own and works on memory contexts too.
#pragma once
#include "platform/core/include/Geometry.h"
#include "platform/ui/include/DC.h"

class CWnd;

// The window that shows panes.
class PaneHost {
public:
    virtual CWnd* GetWnd() = 0;                           // for capture, cursors and messages; null while there is none
    virtual void InvalidateArea(const CRect& client) = 0; // gathered; one paint a turn follows
    virtual void ShortenPriceText(std::string&) const {}
    virtual std::string WithDecimals(std::string price, uint8_t /*priceType*/) const { return price; } // of a currency

protected:
    ~PaneHost() = default;
};

class CPane {
public:
    explicit CPane(PaneHost& parent) : m_parent(parent) {}
    virtual ~CPane() = default;
    CPane(const CPane&) = delete;
    CPane& operator=(const CPane&) = delete;

    // Mouse positions and rectangles are in the host's client coordinates.
    void SetRect(const CRect& rect); // then OnSize
    const CRect& GetRect() const { return m_rect; }
    const CRect& GetDataRect() const { return m_rectData; } // what the present or last paint covers
    bool ContainsPoint(CPoint point) const { return m_rect.PtInRect(point); }
    CPoint ToPanePoint(CPoint point) const { return point - m_rect.TopLeft(); }
    void Invalidate() { InvalidateRect(m_rect); }
    void InvalidateRect(const CRect& rect); // its part within the pane

    virtual void Draw(CDC& dc);                     // clipped to the pane, on the context's background colour
    bool HandleMouseMove(UINT flags, CPoint point); // true when the pane takes it, like the next two
    bool HandleLButtonDown(UINT flags, CPoint point);
    bool HandleLButtonUp(UINT flags, CPoint point); // wherever it happens while the pane has the mouse
    bool HasCapture() const;                        // of the mouse, and nobody has taken it away
    bool HasMouseVisited() const { return m_bMouseVisited; }
    virtual void AddLineAlert() {}

protected:
    virtual void DrawContents(CDC&) {}
    virtual void OnSize(int, int) {}
    virtual void OnMouseMove(UINT, CPoint) {}
    virtual void OnLButtonDown(UINT, CPoint) {}
    virtual void OnLButtonUp(UINT, CPoint) {}
    void CaptureMouse();
    void ReleaseMouse();

    PaneHost& m_parent;
    CRect m_rect, m_rectData;

private:
    bool m_bCapture = false, m_bMouseVisited = false;
};

// Tells a click from a drag.
class CDragTracker {
public:
    CDragTracker(int cx, int cy) : m_cxThreshold(cx), m_cyThreshold(cy) {}
    void Begin(CPoint point);
    bool HasMoved(CPoint point); // from the threshold on, until End
    bool GetOffset(int& dx, int& dy) const;
    void End() { m_bMoved = m_bArmed = false; }
    CPoint m_ptStart;

private:
    int m_cxThreshold, m_cyThreshold;
    int m_dx = 0, m_dy = 0;
    bool m_bMoved = false, m_bArmed = false;
};

// Draws a series on the scale of another one.
struct LinearTransform {
    double m_dScale = 1, m_dOffset = 0;
    double Apply(double value) const { return m_dScale * value + m_dOffset; }
};
