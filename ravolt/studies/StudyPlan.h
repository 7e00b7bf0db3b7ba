// What a study shows with given settings: what it asks the client library for, and which lines it makes of the answer. Drawing, hit test,
// markers, range and cursor lines are walks over its curves (StudyInstance).
#pragma once
#include "platform/ui/include/DC.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

class CDataPane;
class TRecordSet;

struct ValueRange {
    double min, max;
    ValueRange With(const ValueRange& other) const { return {std::min(min, other.min), std::max(max, other.max)}; }
};

struct StudyLevel { // a line across the pane
    double value;
    COLORREF color;
    int width;
    bool shown = true;
};

struct StudyCurve {
    enum Use : unsigned { kDrawn = 1, kMarked = 2, kScaled = 4, kHit = 8, kAll = 15 }; // marked: its last value stands on the scale
    using Painter = std::function<void(CDataPane& pane, CDC& dc, TRecordSet* set, int16_t field)>;

    StudyCurve(std::string name, COLORREF lineColor, int lineWidth = 1) : field(std::move(name)), color(lineColor), width(lineWidth) {}

    // clang-format off
    StudyCurve Shown(bool shown, unsigned otherwise = 0) && { if (!shown) uses &= otherwise; return std::move(*this); }
    StudyCurve Only(unsigned kept) && { uses &= kept; return std::move(*this); }
    StudyCurve Reported(bool reported, std::string title) && { if (reported) cursorTitle = std::move(title); return std::move(*this); }
    StudyCurve Style(int penStyle) && { style = penStyle; return std::move(*this); }
    StudyCurve Falling(COLORREF other) && { fallingColor = other; return std::move(*this); }
    StudyCurve Times(double times) && { factor = times; return std::move(*this); }
    StudyCurve Under(int layers = 1) && { depth = layers; return std::move(*this); }
    StudyCurve Of(size_t index) && { request = index; return std::move(*this); }
    StudyCurve PaintedBy(Painter other) && { painter = std::move(other); return std::move(*this); }
    // clang-format on
    StudyCurve AsHistogram(bool histogram = true) &&;

    std::string field;
    COLORREF color;
    int width;
    int style = PS_SOLID;
    std::optional<COLORREF> fallingColor;
    unsigned uses = kAll;
    std::string cursorTitle; // empty: not in the cursor window
    double factor = 1;       // its values are so many times the field's
    int depth = 0;           // deeper curves are drawn first
    size_t request = 0;
    Painter painter; // none: a line
};

StudyCurve ErrorMarks(size_t request = 0); // bars across the pane at the records that an indicator flags

struct StudyPlan {
    std::string title = {};
    std::vector<std::string> requests = {}; // without the interval; none: the curves are fields of the chart's own bars
    int offset = 0;                         // by which the indicator shifts its values
    int warmUp = 0;                         // records that are asked for left of the chart
    std::vector<StudyLevel> levels = {};
    std::vector<StudyCurve> curves = {}; // in the order of markers and cursor lines

    std::optional<ValueRange> range = {}; // while there are no values
    bool fixedRange = false;              // and also when there are
    std::function<ValueRange(ValueRange values)> fitRange = {};
    bool standsOnBottom = false;       // no margin below its lowest value
    bool reachesWholePane = false;     // a changed record changes the picture beyond its column
    COLORREF invertedWhenSelected = 0; // these bits of the colours
};
