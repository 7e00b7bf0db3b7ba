// A drawing in bar numbers and prices, while its tool derives the other pieces from the user's points. Without axes only the prices are
// derived, and the pieces stay on their bars.
#pragma once
#include "ravolt/panes/Line.h"

struct Spot {
    BarIndex bar = 0;
    double price = 0;
    std::optional<CCharPoint> exact; // on the bar of a user's point it has that point's time, which may be finer than the bars
    Spot At(double otherPrice) const { return {bar, otherPrice, exact}; }
};

class Sketch {
public:
    Sketch(CLine& line, const ChartAxes* axes);

    const CChartLine& Piece(int index) const { return m_pieces[size_t(index)]; }
    bool IsShown(int index) const { return Piece(index).Has(CChartLine::kVisible); }
    void Set(int index, const Spot& from, const Spot& to);

    Spot a, b, c;        // the user's points
    Spot earlier, later; // of a and b

private:
    void Set(CCharPoint& anchor, const Spot& spot) const;
    std::vector<CChartLine>& m_pieces;
    const ChartAxes* m_axes;
};

BarIndex WholeBars(double bars); // cut toward zero
