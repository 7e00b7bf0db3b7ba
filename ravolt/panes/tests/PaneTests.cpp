// The price pane: what is painted where, what is painted again when data change, and what the mouse does.
#include "ECommon/StreamData.h"
#include "platform/core/include/Text.h"
#include "ravolt/panes/RecordWalk.h"
#include "ravolt/panes/Study.h"
#include "ravolt/panes/StudyPane.h"
#include "tests/support/TestChart.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

#include <functional>
#include <thread>

using testing::ElementsAre;

namespace {

// Draws whatever the test wants and has one last value an instance.
class ScriptedStudy : public CStudy {
public:
    static constexpr int kType = 9001;
    explicit ScriptedStudy(CDataPane& pane) : CStudy(kType, pane) {}
    std::function<void(CDC&)> draw;
    std::vector<double> values;
    uint8_t priceType = kPriceDecimal2;
    double max = 0, min = 0;
    int32_t parameter = 0;
    std::string requested;

    int GetInstanceCount() const override { return int(values.size()); }
    std::string GetTitle() const override { return "Scripted"; }
    void Draw(CDC& dc) override {
        if (draw) draw(dc);
    }
    StudyResult PropertiesCanBeImmediate(bool) override { return kStudyCancelled; }
    void GetValueRange(double& high, double& low, const ScaleInfo&) const override {
        if (max) high = max, low = min;
    }
    void Request(const std::string& expr, bool) override { requested = expr; }
    void SetNRecs(int) override {}
    void Scroll(int32_t) override {}
    bool GetLastDouble(int instance, double& value, uint8_t& type, LinearTransform&) const override {
        value = values[size_t(instance)];
        type = priceType;
        return true;
    }
    bool GetLegendColors(int, COLORREF& text, COLORREF& back) const override {
        text = 0;
        back = 0x00FFFF;
        return true;
    }
    void AddCursorLabels(int32_t, std::vector<CursorLabel>&) const override {}
    void Save(StreamData& stream) const override {
        stream.PutLong(m_type);
        const int block = stream.OpenBlock();
        stream.PutLong(parameter);
        stream.CloseBlock(block);
    }
    void Load(StreamData& stream) override {
        const int block = stream.OpenBlock();
        parameter = stream.GetLong();
        stream.CloseBlock(block);
    }
};
const StudyMaker maker(ScriptedStudy::kType,
                       [](CDataPane& pane) -> std::unique_ptr<CStudy> { return std::make_unique<ScriptedStudy>(pane); });

ScriptedStudy& AddStudy(TestChart& chart) {
    PaneStudies& studies = chart.Price().Studies();
    return static_cast<ScriptedStudy&>(*studies.List()[size_t(studies.AddStudyOfType(ScriptedStudy::kType))]);
}

std::vector<ScriptedRecords::Record> BarsWithGaps() {
    auto bars = ScriptedRecords::Bars(250);
    for (size_t i = 0; i < bars.size(); ++i) {
        bars[i].push_back(double(2 + i / 9 % 4));                                    // a state
        bars[i].insert(bars[i].end(), {i == 200 ? 1 : ScriptedRecords::kNone, 2});   // a split
        if (i % 11 < 3 || i > 240) bars[i][4] = bars[i][5] = ScriptedRecords::kNone; // and records without a value
    }
    return bars;
}

// Whatever part is painted alone, it looks as it does in a whole paint.
TEST(Painting, PartsLookLikeTheWhole) {
    struct Case {
        std::string name;
        int style;
        std::function<void(CDC&, TestChart&)> draw;
    };
    const COLORREF colors[4] = {0xFF, 0xFF00, 0xFF0000, 0x808080};
    const int16_t open = 0, high = 1, close = 3, gappy = 4, state = 5;
    const auto set = [](TestChart& c) { return c.GetMainRecordSet(); };
    const LinearTransform down{1, -0.3}, near{0.00001, 49.8};
    const std::vector<Case> cases = {
        {"bars", kStyleBar, {}},
        {"candles", kStyleCandle, {}},
        {"line", kStyleLine, {}},
        {"histogram", kStyleHistogram, {}},
        {"curve", 4, [&](CDC& dc, TestChart& c) { c.Price().DrawCurve(dc, set(c), gappy, 0xFF, 3, near); }},
        {"dashes", 4, [&](CDC& dc, TestChart& c) { c.Price().DrawStyledCurve(dc, set(c), high, PS_DASH, 0xFF, 1, down); }},
        {"dotted states", 4,
         [&](CDC& dc, TestChart& c) { c.Price().DrawStateLine(dc, nullptr, set(c), close, state, PS_DOT, colors, 1, down); }},
        {"two colours", 4, [&](CDC& dc, TestChart& c) { c.Price().DrawFieldCurve(dc, nullptr, set(c), high, 0, 0xFF, 0xFF00, 1, down); }},
        {"steps", 4, [&](CDC& dc, TestChart& c) { c.Price().DrawStepCurve(dc, set(c), gappy, 0xFF, 1, near); }},
        {"state line", 4, [&](CDC& dc, TestChart& c) { c.Price().DrawStateLine(dc, nullptr, set(c), close, state, 0, colors, 2, down); }},
        {"state steps", 4, [&](CDC& dc, TestChart& c) { c.Price().DrawStateStepCurve(dc, set(c), close, state, 0, colors, 1, down); }},
        {"state dots", 4, [&](CDC& dc, TestChart& c) { c.Price().DrawStateDots(dc, set(c), close, state, colors, 3, down); }},
        {"state blocks", 4, [&](CDC& dc, TestChart& c) { c.Price().DrawStateBlocks(dc, set(c), state, 0xFF, 0xFF00); }},
        {"markers", 4, [&](CDC& dc, TestChart& c) { c.Price().DrawMarkerLines(dc, set(c), gappy); }},
        {"percents", 4,
         [&](CDC& dc, TestChart& c) {
             c.Price().DrawCurve(dc, set(c), close, 0xFF, 1, {0.996, 0});
         }},
        {"average", 4,
         [&](CDC& dc, TestChart& c) {
             c.Price().DrawAveragedCurves(dc, {{set(c), high, {}}, {set(c), open, down}}, 0xFF, 2);
         }},
        {"volume", 4, [&](CDC& dc, TestChart& c) { c.Price().DrawVolumeHistogram(dc, set(c), close, open, close, 0xFF, 0xFF00, 0, 0, 1); }},
    };
    for (const Case& c : cases)
        for (const int spacing : {1, 4, 13}) {
            TestChart chart({420, 260});
            chart.records.fields = {"Open", "High", "Low", "Close", "Gappy", "State", "CorpActsN", "CorpActsD"};
            chart.m_nChartStyle = c.style;
            while (chart.m_pHScale->GetBarSpacing() < spacing) chart.m_pHScale->IncreaseSpacing();
            while (chart.m_pHScale->GetBarSpacing() > spacing) chart.m_pHScale->DecreaseSpacing();
            if (c.draw) AddStudy(chart).draw = [&](CDC& dc) { c.draw(dc, chart); };
            chart.Show(BarsWithGaps());
            chart.PaintAll();
            const auto whole = chart.Pixels();
            for (const CRect& part :
                 {CRect(100, 0, 101, 260), {37, 40, 60, 200}, {200, 90, 420, 91}, {330, 10, 352, 250}, {0, 0, 9, 260}}) {
                chart.Spoil(part);
                chart.invalid = {part};
                chart.PaintInvalid();
                EXPECT_TRUE(chart.Pixels() == whole) << c.name << ", spacing " << spacing << ", from column " << part.left;
            }
        }
}

TEST(Painting, PricesStandWhereTheScaleSays) {
    TestChart chart;
    chart.m_bGrid = 0;
    chart.Show({{50, 51, 49, 50.5, 1}, {50.5, 50.8, 49.5, 49.7, 1}});
    for (const auto& [style, spacing] : {std::pair(kStyleBar, 12), {kStyleCandle, 12}, {kStyleBar, 100}}) {
        while (chart.m_pHScale->GetBarSpacing() < spacing) chart.m_pHScale->IncreaseSpacing();
        chart.m_nChartStyle = style;
        chart.PaintAll();
        const CVScalePane& scale = *chart.Price().GetVScale();
        const int x = chart.m_pHScale->XFromIndex(-1), next = chart.m_pHScale->XFromIndex(0);
        const auto column = [&](int at) { // first and last painted row
            int top = 0, bottom = scale.GetRect().bottom - 1;
            while (top < bottom && chart.At(at, top) == chart.m_crBack) ++top;
            while (bottom > top && chart.At(at, bottom) == chart.m_crBack) --bottom;
            return std::pair(top, bottom);
        };
        EXPECT_EQ(column(x).first, scale.YFromValue(51));
        EXPECT_NEAR(column(x).second, scale.YFromValue(49), 3); // an open or close there is as thick
        EXPECT_EQ(chart.At(x, scale.YFromValue(50.2)), chart.m_crUp);
        EXPECT_EQ(chart.At(next, scale.YFromValue(50.2)), chart.m_crDown);
    }
}

// One changed bar costs its columns and the price's marker; a new high costs a new scale.
TEST(Painting, OnlyWhatHasChangedIsPaintedAgain) {
    TestChart chart;
    chart.Show(ScriptedRecords::Bars(300));
    chart.PaintInvalid();
    const CRect& pane = chart.Price().GetRect();
    const auto invalidWidth = [&] {
        int width = 0;
        for (const CRect& rect : chart.invalid) width = std::max(width, rect.left < pane.right ? rect.Width() : 0);
        return width;
    };
    auto bar = chart.records.Last();
    bar[3] = bar[1];
    chart.records.ChangeLast(bar);
    EXPECT_GT(invalidWidth(), 0);
    EXPECT_LT(invalidWidth(), 20);
    chart.PaintInvalid();

    bar[1] = bar[3] = 60;
    chart.records.ChangeLast(bar);
    EXPECT_TRUE(chart.invalid.empty()); // not due yet
    std::this_thread::sleep_for(std::chrono::milliseconds(340));
    chart.Price().CheckRescale(); // the chart's timer
    EXPECT_EQ(invalidWidth(), pane.Width());
    chart.PaintInvalid();
    EXPECT_EQ(chart.Price().GetVScale()->GetInfo().dMax, 60);
    const auto painted = chart.Pixels();
    chart.PaintAll();
    EXPECT_TRUE(chart.Pixels() == painted);
}

TEST(Painting, MarkersOfStudiesStandBesideEachOther) {
    TestChart chart;
    chart.Show(ScriptedRecords::Bars(300));
    const double last = chart.records.Last()[3];
    AddStudy(chart).values = {last, last + 0.01, last - 0.01, 1000, -1000};
    chart.PaintAll();
    const CRect& scale = chart.Price().GetVScale()->GetRect();
    int yellow = 0, runs = 0;
    for (int y = scale.top; y < scale.bottom; ++y) {
        const bool is = chart.At(scale.right - 2, y) == 0x00FFFF;
        runs += is && (y == scale.top || chart.At(scale.right - 2, y - 1) != 0x00FFFF);
        yellow += is;
    }
    EXPECT_EQ(yellow, 5 * chart.m_sizeVScale.cy);
    EXPECT_EQ(runs, 4); // top, bottom, and on both sides of the price
}

TEST(Painting, LongMarkersFitTheScale) {
    TestChart chart;
    chart.Show(ScriptedRecords::Bars(300));
    ScriptedStudy& study = AddStudy(chart);
    study.values = {130.315265};
    study.priceType = kPriceDecimal2 + 4;
    int widest = 0;
    study.draw = [&](CDC& dc) { widest = chart.Price().GetVScale()->GetMaxLabelWidth(dc); };
    for (int i = 0; i < 2; ++i) chart.PaintAll(); // the first makes the markers
    EXPECT_GT(widest, 0);
    EXPECT_LT(widest, chart.Price().GetVScale()->GetRect().Width());
}

TEST(Painting, MarkersOfAnIndicatorShareTheirDecimals) {
    TestChart chart;
    chart.Show(ScriptedRecords::Bars(300));
    CDataPane& pane = *chart.m_arrPanes.emplace_back(std::make_unique<CStudyPane>(chart, 0, ScriptedStudy::kType));
    const CRect prices = chart.Price().GetRect(), scale = chart.Price().GetVScale()->GetRect();
    pane.SetRect({0, prices.bottom - 100, prices.right, prices.bottom});
    pane.GetVScale()->SetRect({scale.left, prices.bottom - 100, scale.right, prices.bottom});
    auto& study = static_cast<ScriptedStudy&>(*pane.Studies().List().front());
    study.priceType = 44; // with more decimals for smaller values
    int widest = 0;
    study.draw = [&](CDC& dc) { widest = pane.GetVScale()->GetMaxLabelWidth(dc); };
    const auto widthOf = [&](std::vector<double> values) {
        study.values = std::move(values);
        for (int i = 0; i < 2; ++i) chart.PaintAll(); // the first makes the markers
        return widest;
    };
    EXPECT_EQ(widthOf({0.16, -0.00003}), widthOf({0.16, 0.16}));
    EXPECT_GT(widthOf({0.00003, 0.00003}), widthOf({0.16, 0.16}));
}

TEST(StudyPane, GivesItsValuesMostOfALowPane) {
    TestChart chart;
    chart.Show(ScriptedRecords::Bars(300));
    CDataPane& pane = *chart.m_arrPanes.emplace_back(std::make_unique<CStudyPane>(chart, 0, ScriptedStudy::kType));
    auto& study = static_cast<ScriptedStudy&>(*pane.Studies().List().front());
    study.max = 95;
    study.min = 5;
    for (const int height : {12, 23, 40, 100}) {
        pane.SetRect({0, 0, 500, height});
        pane.GetVScale()->SetRect({500, 0, 600, height});
        chart.PaintAll();
        const int top = pane.GetVScale()->YFromValue(study.max), bottom = pane.GetVScale()->YFromValue(study.min);
        EXPECT_TRUE(top >= 0 && bottom < height && 2 * (bottom - top) >= height) << height << ": " << top << " to " << bottom;
        EXPECT_EQ(top > chart.m_sizeLabel.cy, height >= 40) << "below the title where there is room";
    }
}

TEST(PricePane, ScalesToCloseForLinesAndToStudiesWhenWanted) {
    TestChart chart;
    chart.Show({{50, 60, 40, 51, 1}, {51, 55, 45, 52, 1}});
    ScriptedStudy& study = AddStudy(chart);
    study.max = 70;
    study.min = 45;
    ScaleInfo info;
    const auto range = [&](int mode) {
        EXPECT_TRUE(chart.Price().GetScaleInfo(info, mode));
        return std::pair(info.dMin, info.dMax);
    };
    EXPECT_EQ(range(1), std::pair(40.0, 70.0));
    EXPECT_EQ(range(2), std::pair(40.0, 60.0));
    chart.m_nChartStyle = kStyleLine;
    EXPECT_EQ(range(2), std::pair(51.0, 52.0));
}

TEST(PricePane, DrawsTicksByTheirPrice) {
    TestChart chart({900, 480}, ETime::kTicks);
    chart.records.fields = {"Price", "Size"};
    std::vector<ScriptedRecords::Record> ticks;
    for (const auto& bar : ScriptedRecords::Bars(800)) ticks.push_back({bar[3], bar[4]});
    chart.Show(ticks);
    chart.PaintInvalid();
    for (const int32_t record : {-5, -60}) {
        const double price = ticks[ticks.size() - 1 + size_t(record)][0];
        EXPECT_EQ(chart.At(chart.m_pHScale->XFromIndex(record), chart.Price().GetVScale()->YFromValue(price)), chart.m_crUp);
    }
    EXPECT_FALSE(chart.m_pHScale->Labels().empty());
    EXPECT_FALSE(chart.m_pHScale->m_majorGrid.empty());
}

TEST(PricePane, DragsBarsAndScrollsBack) {
    TestChart chart;
    chart.Show(ScriptedRecords::Bars(1000));
    chart.PaintInvalid();
    CBarPane& pane = chart.Price();
    pane.HandleLButtonDown(0, {300, 100});
    pane.HandleMouseMove(0, {307, 107});
    EXPECT_EQ(chart.m_pHScale->GetBarOffset(), 0); // still a click
    pane.HandleMouseMove(0, {307, 160});
    EXPECT_EQ(chart.m_pHScale->GetBarOffset(), 0); // a pull down
    pane.HandleMouseMove(0, {340, 100});
    EXPECT_EQ(chart.m_pHScale->GetBarOffset(), -10);
    int32_t first = 0, last = 0;
    chart.GetMainRecordSet()->GetRecRange(&first, &last);
    EXPECT_EQ(last, -10);
    EXPECT_TRUE(chart.m_bDragScrolling);
    pane.HandleLButtonUp(0, {-50, -50});
    EXPECT_FALSE(chart.m_bDragScrolling);
    pane.HandleMouseMove(0, {400, 100});
    EXPECT_EQ(chart.m_pHScale->GetBarOffset(), -10);
}

TEST(PricePane, TellsWhatIsUnderTheCursor) {
    TestChart chart;
    chart.Show({{50, 51, 49, 50.5, 1}, {50.5, 50.8, 49.5, 49.7, 1}});
    chart.PaintInvalid();
    chart.m_bCursorTracking = true;
    CBarPane& pane = chart.Price();
    const auto moveTo = [&](int32_t record, double value) {
        pane.HandleMouseMove(0, {chart.m_pHScale->XFromIndex(record), pane.GetVScale()->YFromValue(value)});
        std::vector<CursorLabel> labels;
        pane.AddCursorLabels(pane.GetCursorRecord(), labels);
        std::map<std::string, std::string> texts;
        for (CursorLabel& label : labels) texts[label.m_szTitle] = label.m_bTextSet ? label.m_szText : label.FormatDWord().m_szText;
        return texts;
    };
    auto texts = moveTo(-1, 50);
    EXPECT_EQ(texts["Open"], "50.00");
    EXPECT_EQ(texts["High"], "51.00");
    EXPECT_EQ(texts["Close"], "50.50");
    EXPECT_EQ(texts["Csr %"], "0.0");
    texts = moveTo(0, 50.5);
    EXPECT_EQ(texts["Close"], "49.70");
    EXPECT_EQ(texts["Csr %"], "1.0");
    EXPECT_EQ(texts["# Bars"], "1");
    const int y = pane.GetVScale()->YFromValue(50.5);
    pane.GetVScale()->SetAutoScale(false);
    pane.GetVScale()->Scroll(-1); // other prices come under a mouse that rests
    pane.KeepCursorUnder({5, y});
    std::vector<CursorLabel> labels;
    pane.AddCursorLabels(0, labels);
    EXPECT_NEAR(std::stod(labels[0].m_szText), 51.5, 0.02);
    chart.PaintInvalid();
    EXPECT_EQ(chart.At(5, y), chart.m_crCursor);
    pane.ClearCursor(true);
    chart.PaintInvalid();
    EXPECT_NE(chart.At(5, y), chart.m_crCursor);
}

TEST(PricePane, LayoutsSurviveWhatNobodyKnows) {
    const std::string path = TestHome::Folder() + "pane.lay";
    {
        TestChart chart;
        AddStudy(chart).parameter = 42;
        chart.Price().SetHeightPercent(75);
        StreamData out;
        ASSERT_TRUE(out.Open(path, true));
        out.OpenBlock();
        chart.Price().Save(out);
        // The same again with a study and a drawing of a later program, and counts that are too high
        out.PutLong(1);
        int block = out.OpenBlock();
        out.PutLong(0);
        out.PutLong(33);
        out.CloseBlock(block);
        block = out.OpenBlock();
        out.PutLong(1 << 30);
        out.PutLong(777);
        const int unknown = out.OpenBlock();
        out.PutString("later");
        out.CloseBlock(unknown);
        AddStudy(chart).parameter = 43;
        chart.Price().Studies().List().back()->Save(out);
        out.CloseBlock(block);
        block = out.OpenBlock();
        out.PutLong(0);
        out.CloseBlock(block);
        out.PutLong(12345);
        ASSERT_TRUE(out.Commit());
    }
    StreamData in;
    ASSERT_TRUE(in.Open(path, false));
    in.OpenBlock();
    for (const auto& [height, parameter] : {std::pair(75, 42), {33, 43}}) {
        TestChart chart;
        EXPECT_EQ(in.GetLong(), 1); // the kind of the pane
        chart.Price().Load(in, 400);
        EXPECT_EQ(chart.Price().GetHeightPercent(), height);
        auto* study = static_cast<ScriptedStudy*>(chart.Price().Studies().FindStudy(ScriptedStudy::kType));
        ASSERT_TRUE(study);
        EXPECT_EQ(study->parameter, parameter);
    }
    EXPECT_EQ(in.GetLong(), 12345);
}

TEST(LevelLabels, MoveBesideEachOther) {
    TestChart chart;
    CLabelRectArray labels;
    labels.SetPane(chart.Price());
    const CRect place(10, 10, 60, 22);
    const int right = chart.Price().GetRect().right;
    for (int i = 0; i < 40; ++i) labels.AddLabel({place, {-5, 16}, {5000, 16}, "Weekly Pivot"});
    EXPECT_EQ(labels.GetLabel(1)->rect, CRect(60, 10, 110, 22));
    EXPECT_EQ(labels.GetLabel(0)->from.x, 0);
    EXPECT_EQ(labels.GetLabel(0)->to.x, right);
    EXPECT_LE(labels.GetLabel(labels.GetCount() - 1)->rect.right, right);
}

TEST(HitTester, FindsOutlines) {
    const CHitTesterEllipse tester;
    const CRect box(100, 100, 300, 200);
    for (const auto& [point, hit] : {std::pair(CPoint{200, 100}, true),
                                     {{100, 150}, true},
                                     {{304, 150}, true},
                                     {{200, 150}, false},
                                     {{110, 105}, false},
                                     {{200, 110}, false},
                                     {{271, 115}, true}})
        EXPECT_EQ(tester.HitTest(box, point, 0), hit) << point.x << ", " << point.y;
    for (const auto& [point, hit] : {std::pair(CPoint{50, 3}, true), {{50, -4}, true}, {{50, 4}, false}, {{50, -5}, false}})
        EXPECT_EQ(CHitTesterEllipse::PtOnLineSeg({0, 0}, {100, 0}, point, 0), hit) << point.y;
    EXPECT_FALSE(CHitTesterEllipse::PtOnLineSeg({0, 0}, {0, 100}, {0, 50}, 0));
}

TEST(Selection, MarksRecords) {
    CSelectionSet selection;
    bool added = false;
    EXPECT_TRUE(selection.Toggle(7, true, &added) && added);
    EXPECT_FALSE(selection.Toggle(7, true, &added) || added);
    COLORREF color = 0xFFFFFF;
    EXPECT_TRUE(selection.Apply(7, color));
    EXPECT_EQ(color, 0x888888u);
    EXPECT_TRUE(selection.Toggle(7, false));
    EXPECT_EQ(selection.GetCount(), 0);

    TestChart chart;
    chart.Show(ScriptedRecords::Bars(100));
    uint32_t begin = 0, end = 0;
    chart.GetMainRecordSet()->GetETime(-10, TRecordSet::OpenTime, &begin);
    chart.GetMainRecordSet()->GetETime(-5, TRecordSet::OpenTime, &end);
    CHighlightRange range;
    range.SetTimes(begin, end);
    EXPECT_TRUE(range.Update(chart.GetMainRecordSet()));
    EXPECT_FALSE(range.Update(chart.GetMainRecordSet())); // once
    color = 0xFFFFFF;
    EXPECT_TRUE(range.Apply(-5, color));
    EXPECT_EQ(color, 0xBBBBBBu);
    EXPECT_FALSE(range.Apply(-4, color));
}

} // namespace
