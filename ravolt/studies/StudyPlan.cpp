#include "ravolt/studies/StudyPlan.h"

#include "ravolt/panes/DataPane.h"

StudyCurve StudyCurve::AsHistogram(bool histogram) && {
    if (histogram)
        painter = [fill = color](CDataPane& pane, CDC& dc, TRecordSet* set, int16_t ix) { pane.DrawHistogram(dc, set, ix, fill); };
    return std::move(*this);
}

StudyCurve ErrorMarks(size_t request) {
    constexpr int kDeepest = 9;
    const auto paint = [](CDataPane& pane, CDC& dc, TRecordSet* set, int16_t field) { pane.DrawMarkerLines(dc, set, field); };
    return StudyCurve("Error", 0).Only(StudyCurve::kDrawn).Under(kDeepest).Of(request).PaintedBy(paint);
}
