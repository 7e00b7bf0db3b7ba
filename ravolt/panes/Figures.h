// What a drawing looks like on one pane, cut to the sheet on which ChartAxes lays it out. Painting, hit test and the area to repaint all
// read it, so they can't disagree.
#pragma once
#include "ravolt/panes/ChartAxes.h"

#include <vector>

class Figures {
public:
    static constexpr int kReach = 5;    // of a click, in pixels from the edge of what is drawn
    static constexpr int kNoPoint = -1; // a handle that only tells of the selection

    struct Stroke { // connected lines
        CPen pen;
        uint32_t first, count; // of Points()
        CRect box;
        int piece;
        // Of an arc: the whole ellipse, and radials to the arc's ends. On a fine screen its points would show as corners.
        CRect ellipse{};
        CPoint start{}, end{};
    };
    struct Text {
        std::string text;
        CPoint at; // top left
        CRect box; // cuts it
        COLORREF color;
        int degrees;
        int piece;
    };
    struct Hit {
        int piece;
        double distance;
    };

    void Reset(const CRect& sheet);
    void AddSegment(Place a, Place b, const CPen& pen, int piece);
    // Quarters count counter-clockwise from the right; negative radii mirror them.
    void AddArc(Place centre, double radiusX, double radiusY, int quarters, const CPen& pen, int piece);
    void AddText(Text text);
    void AddHandle(Place at, int penWidth, int point);
    void SetArea(const CRect& area, int margin);          // of a drawing that paints itself, up to the margin around it
    bool IsNear(Place place, double dx, double dy) const; // to the sheet
    void FollowView() { m_followsView = true; }           // a scroll changes more than the place
    bool FollowsView() const { return m_followsView; }
    void PutUnder(const CRect& pane, int shift); // when all is there, and after each scroll; from the sheet's own place

    void Draw(CDC& dc, const CRect& paint) const; // handles in the context's text colour
    std::optional<Hit> HitTest(CPoint point) const;
    int PointAt(CPoint point) const;           // whose handle is nearest and within reach, else kNoPoint
    std::vector<CRect> SelectionMarks() const; // in the pane: the handles, or a frame of its own
    const CRect& Bounds() const { return m_bounds; }
    const CRect& Area() const { return m_area; }
    const std::vector<Stroke>& Strokes() const { return m_strokes; }
    const std::vector<CPoint>& Points() const { return m_points; }
    const std::vector<Text>& Texts() const { return m_texts; }

private:
    struct Handle {
        CPoint at;
        int half; // of its side
        int point;
    };
    struct Arc;
    void AddLine(Place a, Place b, const CPen& pen, int piece); // continues the last stroke where it can
    void AddArcPart(const Arc& arc, double from, double to, Place a, Place b);
    void AddChord(const Arc& arc, double from, double to, Place a, Place b);
    void Cover(const CRect& box);
    void DrawStroke(CDC& dc, const Stroke& stroke, const CRect& paint) const;

    CRect m_bounds, m_sheet, m_pane, m_area;
    int m_shift = 0;
    bool m_followsView = false;
    std::vector<Stroke> m_strokes;
    std::vector<CPoint> m_points;
    std::vector<Text> m_texts;
    std::vector<Handle> m_handles;
};

inline bool Overlap(const CRect& a, const CRect& b) { return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom; }
double DistanceToSegment(CPoint point, CPoint a, CPoint b); // which are two places
CPoint ToPixel(Place place);                                // places that are far outside every pane stay so
