// The painters of bars, candles and histograms.
#include "ravolt/panes/RecordWalk.h"

namespace {

// Figures one bar width wide around their columns.
struct BarBox {
    int raw, width, half; // raw: 0 for the thinnest
    explicit BarBox(const CDataPane& pane)
        : raw(pane.GetHScale() ? pane.GetHScale()->GetBarWidth() : 0), width(std::max(raw, 1)), half(width / 2) {}
    CRect At(int x, int top, int bottom) const { return {x - half, top, x - half + width, bottom}; }
    void Fill(CDC& dc, int x, int a, int b, const CBrush& brush) const { dc.FillRect(At(x, std::min(a, b), std::max(a, b) + 1), &brush); }
};

struct Prices {
    double open, high, low, close;
    bool hasRange, hasEnds;
    Prices(const RecordWalk& walk, const TRecSetCurve& curve, int32_t record)
        : hasRange(walk.Read(record, curve.m_ixHigh, high) && walk.Read(record, curve.m_ixLow, low)),
          hasEnds(walk.Read(record, curve.m_ixOpen, open) && walk.Read(record, curve.m_ixClose, close)) {
        if (hasRange && high < low) std::swap(high, low); // feeds and files may say so
    }
};

// What a filter has cut off a bar: from its high to the unfiltered one, and below.
void DrawFiltered(CDC& dc, const RecordWalk& walk, const TRecSetCurve& curve, int32_t record, const Prices& prices, const CRect& bar,
                  const CBrush& brush) {
    double high, low;
    if (walk.Read(record, curve.m_ixFilterHigh, high) && prices.high < high)
        dc.FillRect({bar.left, walk.Y(high), bar.right, bar.top}, &brush);
    if (walk.Read(record, curve.m_ixFilterLow, low) && prices.low > low)
        dc.FillRect({bar.left, bar.bottom, bar.right, walk.Y(low) + 1}, &brush);
}

// Records that the user has selected stand out.
CBrush Marked(const CDataPane& pane, int32_t record, const CBrush& brush) {
    COLORREF color = brush.Color();
    return pane.GetView().m_selection.Apply(record, color) ? CBrush(color) : brush;
}

} // namespace

void CDataPane::DrawOHLCBars(CDC& dc, TRecSetCurve* curve, COLORREF up, COLORREF down, COLORREF filtered) {
    if (!curve) return;
    DrawSplits(dc, *curve);
    const CBrush rising(up), falling(down), cut(filtered);
    const BarBox box(*this);
    const int room = std::max(GetHScale()->GetBarSpacing() - box.width, 0); // the ticks leave a pixel to the next bar
    constexpr int kThickestTick = 3;                                        // thicker ones would cover other prices than their own
    const int thickness = std::min(box.width, kThickestTick);
    const RecordWalk walk(*this, curve->GetTRecordSet(), box.width + room);
    walk.Bars([&](int32_t record, int x) {
        const Prices prices(walk, *curve, record);
        if (!prices.hasRange || !prices.hasEnds) return;
        const CRect bar = box.At(x, walk.Y(prices.high), walk.Y(prices.low) + thickness);
        DrawFiltered(dc, walk, *curve, record, prices, bar, cut);
        const CBrush brush = Marked(*this, record, prices.open <= prices.close ? rising : falling);
        dc.FillRect(bar, &brush);
        const auto drawTick = [&](int left, int right, double price) {
            const int top = std::clamp(walk.Y(price) - thickness / 2, bar.top, bar.bottom - thickness);
            dc.FillRect({left, top, right, top + thickness}, &brush);
        };
        drawTick(bar.left - std::max(room - 1, 0) / 2, bar.left, prices.open);
        drawTick(bar.right, bar.right + room / 2, prices.close);
    });
}

void CDataPane::DrawCandles(CDC& dc, TRecSetCurve* curve, COLORREF outline, COLORREF down, COLORREF up, COLORREF filtered) {
    if (!curve) return;
    DrawSplits(dc, *curve);
    const CBrush line(outline), cut(filtered), falling(down), rising(up);
    const CBrush& fallingLine = down == GetChartBackColor() ? line : falling; // a falling candle is of one colour, unless hollow
    const BarBox box(*this);
    const int reach = std::clamp((GetHScale()->GetBarSpacing() - 2) / 2, 0, box.raw + 1); // a body leaves a pixel to its neighbour
    const bool thin = (box.raw == 0 || reach == 0) && down != GetChartBackColor() && up != GetChartBackColor();
    const int wick = reach < 7 ? 1 : 3, wickLeft = -wick / 2; // odd like the body, so that it stands in the middle
    const RecordWalk walk(*this, curve->GetTRecordSet(), reach + 1);
    walk.Bars([&](int32_t record, int x) {
        const Prices prices(walk, *curve, record);
        if (!prices.hasRange) return;
        const CRect bar(x + wickLeft, walk.Y(prices.high), x + wickLeft + wick, walk.Y(prices.low) + 1);
        DrawFiltered(dc, walk, *curve, record, prices, bar, cut);
        const bool falls = prices.hasEnds && prices.open > prices.close;
        const CBrush edge = Marked(*this, record, falls ? fallingLine : line), fill = Marked(*this, record, falls ? falling : rising);
        dc.FillRect(bar, &edge);
        if (!prices.hasEnds) return;
        const int open = walk.Y(prices.open), close = walk.Y(prices.close);
        const CRect body(x - reach, std::min(open, close), x + reach + 1, std::max(open, close) + 1);
        dc.FillRect(body, thin ? &fill : &edge);
        if (!thin && reach > 0 && body.Height() > 2) dc.FillRect({body.left + 1, body.top + 1, body.right - 1, body.bottom - 1}, &fill);
    });
}

void CDataPane::DrawHighLowHistogram(CDC& dc, TRecordSet* set, int16_t high, int16_t low, int16_t close, COLORREF above, COLORREF below) {
    if (high < 0 || low < 0 || close < 0) return;
    const CBrush upper(above), lower(below);
    const BarBox box(*this);
    const RecordWalk walk(*this, set, box.width);
    const int zero = walk.Y(0);
    walk.Bars([&](int32_t record, int x) {
        double top, bottom;
        if (!walk.Read(record, high, top) || !walk.Read(record, low, bottom)) return;
        if (walk.Y(top) < zero) box.Fill(dc, x, walk.Y(top), zero, upper);
        if (walk.Y(bottom) > zero) box.Fill(dc, x, zero, walk.Y(bottom), lower);
    });
}

// One bar a record from zero to the field's value; `choose` gives its brush, or null for none.
template <class F> static void Histogram(CDC& dc, const CDataPane& pane, const TRecordSet* set, int16_t field, F choose) {
    if (field < 0) return;
    const BarBox box(pane);
    const RecordWalk walk(pane, set, box.width);
    const int zero = walk.Y(0);
    walk.Bars([&](int32_t record, int x) {
        double value;
        if (!walk.Read(record, field, value)) return;
        const int y = walk.Y(value);
        if (const CBrush* brush = choose(walk, record, y, zero)) box.Fill(dc, x, zero, y, *brush);
    });
}

void CDataPane::DrawHistogram(CDC& dc, TRecordSet* set, int16_t field, COLORREF color) {
    DrawSignedHistogram(dc, set, field, color, color);
}

void CDataPane::DrawSignedHistogram(CDC& dc, TRecordSet* set, int16_t field, COLORREF above, COLORREF below) {
    const CBrush upper(above), lower(below);
    Histogram(dc, *this, set, field, [&](const RecordWalk&, int32_t, int y, int zero) { return y < zero ? &upper : &lower; });
}

void CDataPane::DrawComparedHistogram(CDC& dc, TRecordSet* set, int16_t field, int16_t a, int16_t b, const COLORREF (&colors)[4]) {
    const CBrush brushes[] = {CBrush(colors[0]), CBrush(colors[1]), CBrush(colors[2]), CBrush(colors[3])};
    Histogram(dc, *this, set, field, [&](const RecordWalk& walk, int32_t record, int, int) -> const CBrush* {
        double first, second;
        if (!walk.Read(record, a, first) || !walk.Read(record, b, second)) return nullptr;
        return &brushes[(first < 0 ? 2 : 0) + (first < second ? 1 : 0)];
    });
}

// Bars that the pane cuts off have colours of their own: in mode 0 none, in mode 1 the same in another shade.
void CDataPane::DrawVolumeHistogram(CDC& dc, TRecordSet* set, int16_t field, int16_t a, int16_t b, COLORREF up, COLORREF down,
                                    COLORREF clippedUp, COLORREF clippedDown, int clipMode) {
    constexpr COLORREF kShade = 0x383838;
    if (clipMode == 0 || clipMode == 1) {
        clippedUp = up ^ (clipMode ? kShade : 0);
        clippedDown = down ^ (clipMode ? kShade : 0);
    }
    const CBrush brushes[] = {CBrush(up), CBrush(down), CBrush(clippedUp), CBrush(clippedDown)};
    Histogram(dc, *this, set, field, [&](const RecordWalk& walk, int32_t record, int y, int zero) {
        double first, second;
        const bool falls = walk.Read(record, a, first) && walk.Read(record, b, second) && second < first;
        const bool clipped = y < zero ? y < m_rect.top : y > zero && zero >= m_rect.bottom;
        return &brushes[(clipped ? 2 : 0) + (falls ? 1 : 0)];
    });
}

void CDataPane::DrawStateBlocks(CDC& dc, TRecordSet* set, int16_t state, COLORREF color2, COLORREF color3) {
    if (state < 0) return;
    const CBrush second(color2), third(color3);
    const RecordWalk walk(*this, set, 1);
    walk.Bars([&](int32_t record, int x) {
        double value;
        if (!walk.Read(record, state, value) || (int(value) != 2 && int(value) != 3)) return;
        dc.FillRect({x - 1, m_rect.bottom - 20, x + 1, m_rect.bottom}, int(value) == 2 ? &second : &third);
    });
}
