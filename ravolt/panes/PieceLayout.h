// Turns one piece of a drawing into figures: its line, arc or ellipse, and its labels. Lives for that moment.
#pragma once
#include "ravolt/panes/Figures.h"

class PieceLayout {
public:
    struct Piece {
        const CChartLine& line;
        int index;
        BarIndex bar1, bar2;
        COLORREF color, labelColor;
        BarIndex barsFromOrigin; // what the label "Bars" tells
    };
    // The drawing's first piece has the label codes.
    PieceLayout(Figures& figures, const ChartAxes& axes, const CChartLine& first, const Piece& piece);
    void AddFigures();
    void AddHandles();

private:
    enum Side { kBefore, kAround, kAfter }; // where a label lies from its place: left or above, centred, right or below
    void AddSegment(Place a, Place b) { m_figures.AddSegment(a, b, m_pen, m_piece.index); }
    void AddEndlessLine();
    void AddLevel();
    bool HasLabelAtEnd() const;
    double InView(double left, double levelEnd, int width);
    void AddLevelLabel(double right);
    void AddTimeLine();
    void AddEllipse();
    bool AddLabel(int code, Place at, Side across, Side down, CSize aside, int degrees = 0); // false when it finds no place
    std::optional<CRect> FreePlace(CRect box, CSize aside, int degrees) const;
    std::string LabelText(int code) const;
    std::string PriceText() const;

    Figures& m_figures;
    const ChartAxes& m_axes;
    const CChartLine &m_first, &m_line;
    const Piece& m_piece;
    CPen m_pen;
    Place m_a, m_b; // of the anchors, on the sheet
    int m_half;     // of the pen
};
