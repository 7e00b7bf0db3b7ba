// What studies ask for, and what they make of the answer.
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/studies/ListStudy.h"
#include "ravolt/studies/overlays/ParabolicSar.h"
#include "ravolt/tests/StudyChart.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr UINT kOffset = 1035, kThickness = 1036, kColor = 1101;

struct PaneInside : CDataPane {
    static bool HasChanges(const CDataPane& pane) { return (pane.*&PaneInside::m_change).HasRecords(); }
};

struct Curves : testing::Test {
    Curves() { UseFactoryDefaults(); }
    StudyChart chart;

    std::vector<double> Markers(const CStudy& study) {
        std::vector<double> values;
        double value;
        uint8_t type;
        LinearTransform map;
        for (int i = 0; i < study.GetInstanceCount(); ++i)
            if (study.GetLastDouble(i, value, type, map)) values.push_back(value);
        return values;
    }
    void ExpectPiecesMakeTheWhole() {
        ASSERT_TRUE(PumpFor(20000, [&] { // panes look at their changes three times a second at most
            for (auto& pane : chart.m_arrPanes) pane->CheckRescale();
            chart.PaintInvalid();
            return std::ranges::none_of(chart.m_arrPanes, [](const auto& pane) { return PaneInside::HasChanges(*pane); });
        }));
        const std::vector<uint32_t> pieces = chart.Pixels();
        chart.PaintAll();
        const auto differs = int(std::ranges::mismatch(pieces, chart.Pixels()).in1 - pieces.begin()), width = chart.All().Width();
        ASSERT_EQ(differs, int(pieces.size())) << "at " << differs % width << ',' << differs / width;
    }
    double Bar(int32_t record, const char* field) {
        double value = 0;
        EXPECT_TRUE(chart.GetMainRecordSet()->GetRecDouble(record, chart.GetMainRecordSet()->GetFieldIx(field), &value));
        return value;
    }
    double Average(int32_t last, int length) {
        double sum = 0;
        for (int i = 0; i < length; ++i) sum += Bar(last - i, "Close");
        return sum / length;
    }
    CPoint PointAt(int32_t record, double price) {
        return {chart.m_pHScale->XFromIndex(record), chart.Price().GetVScale()->YFromValue(price)};
    }
};

} // namespace

TEST_F(Curves, RequestsTitlesAndCursorLines) {
    const struct {
        int type;
        const char *request, *title, *cursor;
        size_t markers;
    } cases[] = {
        {kMovingAverageStudy, "MA(%s,Close,10,0)", "Moving Average", "MA(10)", 1},
        {kBollingerStudy, "BB(%s,Close,20,2)", "Bollinger Bands", "BB(20,2)Up BB(20,2)Lo BB(20,2)Ba", 3},
        {kEnvelopeStudy, "MA(%s,Close,20,0)", "Envelope", "Env(20,10%,10%)Upper Env(20,10%,10%)Lower Env(20,10%,10%)Basis", 3},
        {kDonchianStudy, "PRC(%s,20,0)", "Donchian Channels", "DC(20)Up DC(20)Lo DC(20)Mid", 2},
        {kKeltnerStudy, "KE(%s,AvgHLC,10,0,2,0)", "Keltner Channel", "Ke(10)Up Ke(10)Lo Ke(10)Ba", 3},
        {kAdaptiveAverageStudy, "AMA(%s,Close,10,2,30)", "Adaptive Moving Average", "AMA(10,2,30)", 1},
        {kDailyPivotStudy, "PVT(%s,D,0,0,8,0,0,13,0,0,0.000000,0,0.000000,0,0.000000,0,0.000000,0,0.000000,0,0.000000,)", "Daily Pivot", "",
         0},
        {kWeeklyPivotStudy, "PVT(%s,W,0,0,8,0,0,13,0,1,0.000000,1,0.000000,1,0.000000,1,0.000000,1,0.000000,1,0.000000,)", "Weekly Pivot",
         "", 0},
        {kParabolicSarStudy, "PSAR(%s,Close,0.02,0.02,0.2,2,0,0,0.01)", "Parabolic SAR", "", 1},
        {kWaveStudy, "ZIG(%s,High,Low,20,1)", "Quorvel\x99 Fibonacci Pattern Finder", "", 0},
        {kVwapStudy, "VWAP(%s)", "VWAP", "VWAP()", 1},
        {kJmaStudy, "JMA(%s,Close,7,50,0)", "Jurik JMA", "JMA(7,50)", 1},
        {kFloatTurnoverStudy, "FTC(%s,100,0,50)", "Float Turnover Channel", "", 0}, // not on minutes
        {kVolumeAtPriceStudy, "%s", "Volume At Price", "", 0},
        {kStochasticStudy, "STOC(%s,14,3,1)", "Stochastic(14(1),3)", "%K(14,1) %D(3)", 2},
        {kMultiStochStudy, "STOC(%s,55,3,1)", "MultiStoch(14(1),3)", "%K(14,1) %D(3)", 2},
        {kStochRsiStudy, "SRSI(%s,14,14,1,1)", "StochRSI(14,14(1),1)", "%K(14,1) %D(1)", 2},
        {kTsvStudy, "TSV(%s,14,14,1,1)", "TSV(14,14(1),1)", "%K(14,1) %D(1)", 2},
        {kWilliamsStudy, "WMSR(%s,14,1)", "Williams %R(14,1)", "%R(14,1)", 1},
        {kRsiStudy, "RSI(%s,14)", "RSI(14)", "RSI(14)", 1},
        {kMoneyFlowStudy, "MFLOI(%s,14)", "Money Flow Index(14)", "MFI(14)", 1},
        {kMacdStudy, "MACD(%s,Close,12,26,9,0)", "MACD(12,26,9)", "MACD MACD Signal", 3},
        {kPpoStudy, "PPO(%s,Close,12,26,9,0)", "PPO(12,26,9)", "PPO PPO Signal", 3},
        {kMomentumStudy, "MOM(%s,Close,12,0)", "Momentum(12)", "Momo", 1},
        {kRocStudy, "MOM(%s,Close,12,1)", "ROC(12)", "ROC", 1},
        {kVelStudy, "VEL(%s,Close,12,0)", "Jurik VEL(12)", "VEL", 1},
        {kDmxStudy, "DMX(%s,14)", "Jurik DMX(14)", "DMX +DI -DI", 1},
        {kAdxStudy, "ADX(%s,14,14)", "Directional Movement (ADX)(14,14)", "ADX +DI -DI", 3},
        {kCciStudy, "CCI(%s,AvgHLC,20)", "CCI(20)", "CCI(20)", 1},
        {kCyclesStudy, "CYC(%s,AvgHLC,200,1,1)", "Orvane Cycles(200,1,1)", "Orvane Cycles(200,1,1)", 1},
        {kChoppinessStudy, "CHOP(%s,14)", "Choppiness(14)", "Chop", 1},
        {kAtrStudy, "ATR(%s,14,0)", "ATR(14,0)", "ATR(14,0)", 1},
        {kVolatilityStudy, "VOLAEVM(%s,14)", "VolaEVM(14)", "VolaEVM(14)", 1},
        {kObvStudy, "OBV(%s)", "On Balance Volume", "OBV", 1},
        {kAccumulationStudy, "ADI(%s)", "Accumulation Distribution", "ADI", 1},
    };
    for (const auto& [type, request, title, cursor, markers] : cases) {
        SCOPED_TRACE(title);
        for (const StudySetting& setting : FindStudyKind(type)->settings.Rows())
            if (const auto& row = setting.member.row;
                row && row->kind == DlgRow::kCheck && (row->text.starts_with("Report") || row->text.size() == 3))
                SetDefault(type, row->id, int64_t(1));
        const CStudy& study = chart.Add(type, nullptr, 10);
        EXPECT_EQ(chart.requests.back(), Format(request, "NYSE:XYZ") + ",1");
        EXPECT_EQ(study.GetTitle(), title);
        EXPECT_EQ(Markers(study).size(), markers);
        std::vector<CursorLabel> labels;
        study.AddCursorLabels(0, labels);
        std::string titles;
        for (const CursorLabel& label : labels) titles += " " + label.m_szTitle;
        EXPECT_EQ(Trim(titles), cursor);
    }
}

TEST_F(Curves, FollowTheChartEvenWhenAddedAfterItsLastTrade) {
    chart.Add(kEnvelopeStudy); // its indicator lives on, so the later request gets no report
    for (int i = 0; i < 5; ++i) chart.NewBar();
    SetDefault(kMovingAverageStudy, 1108, int64_t(20));
    const CStudy& average = chart.Add(kMovingAverageStudy);
    const auto near = [](double value) { return testing::DoubleNear(value, 1e-6); };
    EXPECT_THAT(Markers(average), ElementsAre(near(Average(5, 20))));
    chart.NewBar();
    chart.Trade(0.25);
    const double basis = Average(6, 20);
    EXPECT_THAT(Markers(*chart.Price().Studies().FindStudy(kEnvelopeStudy)),
                ElementsAre(near(basis * 1.1), near(basis * 0.9), near(basis)));
    chart.ScrollAndRefresh(-300);
    EXPECT_THAT(Markers(average), ElementsAre(near(Average(-294, 20))));
}

TEST_F(Curves, ReachBothEdgesWhenShiftedAndAreReadableOnADarkGround) {
    chart.m_crBack = kDarkGround;
    chart.m_bGrid = 0;
    SetDefault(kMovingAverageStudy, kOffset, int64_t(30));
    chart.Add(kMovingAverageStudy);
    chart.PaintAll();
    for (const int32_t record : {2 - chart.m_pHScale->ComputeNRecs(), -1}) {
        const CPoint point = PointAt(record, Average(record - 30, 10)); // bars may cover it there, but not between two of them
        std::vector<COLORREF> column;
        for (int y = point.y - 8; y <= point.y + 8; ++y) column.push_back(chart.At(point.x + 2, y));
        EXPECT_THAT(column, testing::Contains(ScreenShade(RGB(0, 0, 255), kDarkGround))) << record;
    }
}

TEST_F(Curves, MarkerOfAShiftedLineIsItsValueAtTheNewestBar) {
    SetDefault(kMovingAverageStudy, kOffset, int64_t(5));
    const CStudy& average = chart.Add(kMovingAverageStudy);
    chart.ScrollAndRefresh(8);
    ASSERT_GT(chart.m_pHScale->GetBarOffset(), 5);
    EXPECT_THAT(Markers(average), ElementsAre(testing::DoubleNear(Average(-5, 10), 1e-6)));
}

TEST_F(Curves, CrowdedMarkersKeepTheOrderOfTheirValues) {
    std::map<double, COLORREF, std::greater<>> byValue;
    auto& averages = static_cast<ListStudy&>(chart.Add(kMovingAverageStudy));
    averages.DeleteAllInstances();
    for (const int length : {4, 2, 7, 3, 6, 5}) {
        SetDefault(kMovingAverageStudy, 1108, int64_t(length));
        SetDefault(kMovingAverageStudy, kColor, int64_t(length));
        averages.Append(UserDefaults(averages.Kind()));
        byValue[Average(0, length)] = COLORREF(length);
    }
    chart.Price().Studies().RequestStudyData(averages);
    ASSERT_TRUE(PumpFor(10000, [&] { return Markers(averages).size() == byValue.size(); }));
    chart.PaintAll();
    std::vector<COLORREF> shown, wanted;
    const CRect& scale = chart.Price().GetVScale()->GetRect();
    for (int y = scale.top; y < scale.bottom; y += chart.m_sizeVScale.cy)
        if (const COLORREF color = chart.At(scale.right - 2, y); color <= 7) shown.push_back(color);
    for (const auto& [value, color] : byValue) wanted.push_back(color);
    EXPECT_EQ(shown, wanted);
}

TEST_F(Curves, PaintedPieceByPieceLookAsInAWholePaint) {
    SetDefault(kMovingAverageStudy, kThickness, int64_t(15));
    SetDefault(kDonchianStudy, kOffset, int64_t(-4));
    SetDefault(kVolumeStudy, 2066, int64_t(1));
    for (const int type : {kMovingAverageStudy, kDonchianStudy, kBollingerStudy, kMacdStudy, kRsiStudy}) chart.Add(type);
    chart.Add(kMovingAverageStudy, &chart.Add(kVolumeStudy).GetPane());
    for (int step = 0; step < 8; ++step) {
        if (step == 1) chart.Add(kParabolicSarStudy);
        if (step == 5)
            for (const int type : {kVolumeAtPriceStudy, kDailyPivotStudy, kWaveStudy}) chart.Add(type);
        chart.PaintInvalid();
        if (step % 4 == 3)
            chart.NewBar();
        else
            chart.Trade(step % 2 ? 0.15 : -0.2);
        SCOPED_TRACE(step);
        ExpectPiecesMakeTheWhole();
    }
}

TEST_F(Curves, PulledBackChartMovesOnWithItsMarkersAlsoOnAScaleSetByHand) {
    chart.Add(kVolumeStudy);
    chart.ScrollAndRefresh(-3 - chart.m_pHScale->GetBarOffset());
    chart.PaintAll();
    for (const bool automatic : {true, false}) {
        SCOPED_TRACE(automatic);
        chart.Price().GetVScale()->SetAutoScale(automatic);
        ExpectPiecesMakeTheWhole();
        chart.NewBar();
        ExpectPiecesMakeTheWhole();
    }
}

TEST_F(Curves, TheWaveUnderTheMouseIsThicker) {
    const PaneStudies& studies = chart.Price().Studies();
    chart.Add(kWaveStudy);
    chart.PaintAll();
    const std::vector<uint32_t> before = chart.Pixels();
    CPoint mouse = chart.Price().GetRect().CenterPoint();
    for (mouse.x = 0; chart.invalid.empty() && chart.Price().ContainsPoint(mouse); ++mouse.x) studies.Hover(mouse);
    ASSERT_FALSE(chart.invalid.empty());
    chart.PaintInvalid();
    EXPECT_NE(chart.Pixels(), before);
    ExpectPiecesMakeTheWhole();
    studies.Hover(mouse); // still on it
    EXPECT_TRUE(chart.invalid.empty());
    studies.Hover(CPoint{-1, mouse.y});
    chart.PaintInvalid();
    EXPECT_EQ(chart.Pixels(), before);
}

TEST_F(Curves, NearestLineIsSelectedHiddenAndDeleted) {
    PaneStudies& studies = chart.Price().Studies();
    chart.Add(kMovingAverageStudy);
    CurveStudy& envelope = chart.Add(kEnvelopeStudy);
    chart.PaintAll();
    const CPoint upper = PointAt(-20, Average(-20, 20) * 1.1);
    EXPECT_FALSE(studies.HitTest(upper + CPoint(0, 12)));
    EXPECT_TRUE(studies.HitTest(upper + CPoint(0, 11)) && studies.SelectedInstance(envelope) == 0);
    EXPECT_TRUE(studies.SelectStudyAt({0, 0})); // the right button keeps a selection

    const double widened = chart.Price().GetVScale()->GetInfo().dMax;
    ASSERT_TRUE(studies.HideSelectedInstance());
    EXPECT_TRUE(!studies.SelectedStudy() && Markers(envelope).empty() && !studies.HitTest(upper));
    chart.RefreshPanes(true);
    chart.PaintAll();
    EXPECT_LT(chart.Price().GetVScale()->GetInfo().dMax, widened * 0.95);

    EXPECT_TRUE(studies.SetAllInstancesHidden(false));
    studies.Select(envelope, 0);
    EXPECT_TRUE(studies.DeleteSelectedInstance() && studies.List().size() == 1 && !studies.DeleteSelectedInstance());
}

TEST_F(Curves, WhatIsNoCurveIsSelectedByItsLinesToo) {
    PaneStudies& studies = chart.Price().Studies();
    for (const int type : {kWaveStudy, kVolumeAtPriceStudy}) {
        const CurveStudy& study = chart.Add(type);
        chart.PaintAll();
        const std::vector<uint32_t> before = chart.Pixels();
        const CRect pane = chart.Price().GetRect();
        bool found = false;
        for (CPoint point = pane.CenterPoint(); !found && point.x > pane.left; --point.x) found = studies.HitTest(point);
        ASSERT_TRUE(found && studies.SelectedInstance(study) == 0) << type;
        chart.PaintAll();
        EXPECT_NE(chart.Pixels(), before) << type;
        studies.ClearSelection();
        chart.PaintAll();
        EXPECT_EQ(chart.Pixels(), before) << type;
        studies.Select(*studies.FindStudy(type), 0);
        EXPECT_TRUE(studies.DeleteSelectedInstance() && !studies.FindStudy(type));
    }
}

TEST_F(Curves, VolumeIsCutOffAtAMultipleOfItsRootMeanSquare) {
    SetDefault(kVolumeStudy, 2066, int64_t(1));
    SetDefault(kVolumeStudy, 2065, 0.5);
    const CStudy& volume = chart.Add(kVolumeStudy);
    chart.PaintAll();
    const int count = chart.m_pHScale->ComputeNRecs();
    double squares = 0;
    for (int i = 0; i < count; ++i) squares += std::pow(Bar(-i, "Volume"), 2);
    const ScaleInfo& scale = volume.GetPane().GetVScale()->GetInfo();
    EXPECT_NEAR(scale.dMax, std::sqrt(squares / count) * 0.5, 1e-6);
    EXPECT_EQ(scale.dMin, 0);
    EXPECT_EQ(volume.GetTitle(), "Volume (Clipped at RMS(Vol)*0.5)");

    const CStudy& average = chart.Add(kMovingAverageStudy, &volume.GetPane());
    chart.PaintAll();
    EXPECT_EQ(chart.requests.back(), "MA(NYSE:XYZ,Volume,10,0),1");
    EXPECT_GE(scale.dMax, Markers(average).at(0));
}

TEST_F(Curves, LongestLineOfVolumeAtPriceHasItsShareOfTheWidth) {
    constexpr COLORREF kLine = 0x123456;
    SetDefault(kVolumeAtPriceStudy, kColor, int64_t(kLine));
    chart.Add(kVolumeAtPriceStudy);
    chart.PaintAll();
    const CRect pane = chart.Price().GetRect();
    int longest = 0;
    for (int y = pane.top; y < pane.bottom; ++y)
        for (int x = longest; x < pane.right; ++x)
            if (chart.At(x, y) == kLine) longest = x;
    EXPECT_NEAR(longest, pane.Width() / 2, 12);
}

struct EchoChart : TestChart { // its studies get the chart's own bars
    TRecordSet* CreateStudySet(const std::string&) override { return records.MakeSet().release(); }
};

TEST(SteepLine, IsHitBetweenItsBars) {
    EchoChart chart;
    UseFactoryDefaults();
    std::vector<ScriptedRecords::Record> bars(40, {50, 51, 49, 50, 100});
    std::fill(bars.end() - 10, bars.end(), ScriptedRecords::Record{90, 91, 89, 90, 100});
    chart.Show(bars);
    PaneStudies& studies = chart.Price().Studies();
    studies.ToggleStudy(kMovingAverageStudy);
    chart.PaintAll();
    const CPoint leap{(chart.m_pHScale->XFromIndex(-10) + chart.m_pHScale->XFromIndex(-9)) / 2,
                      chart.Price().GetRect().top + chart.Price().GetVScale()->YFromValue(70)};
    EXPECT_TRUE(studies.HitTest(leap));
    EXPECT_FALSE(studies.HitTest(leap - CPoint(30, 0)));
}

TEST(FloatBox, IsTheChannelOfTheBarBeforeAsFarBackAsThatHasOne) {
    EchoChart chart;
    constexpr COLORREF kEdge = 0x123456;
    constexpr double kNone = ScriptedRecords::kNone;
    UseFactoryDefaults();
    SetDefault(kFloatTurnoverStudy, 2046, int64_t(kEdge));
    chart.records.fields.insert(chart.records.fields.end(), {"Upper100", "Lower100", "Turn100"});
    std::vector<ScriptedRecords::Record> bars(40, {50, 56, 44, 50, 100, kNone, kNone, kNone});
    for (size_t i = 30; i < bars.size(); ++i) bars[i] = {50, 56, 44, 50, 100, 55, 45, 5};
    bars.back() = {50, 56, 44, 50, 100, 53, 47, 3};
    chart.Show(bars);
    chart.Price().Studies().ToggleStudy(kFloatTurnoverStudy);

    const auto expectBox = [&](int32_t oldest) {
        chart.PaintAll();
        const CRect pane = chart.Price().GetRect();
        CRect box(pane.right, pane.bottom, 0, 0);
        for (int y = pane.top; y < pane.bottom; ++y)
            for (int x = pane.left; x < pane.right; ++x)
                if (chart.At(x, y) == kEdge)
                    box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
        constexpr int kHalfPen = 2;
        EXPECT_NEAR(box.left, chart.m_pHScale->XFromIndex(oldest), kHalfPen);
        EXPECT_NEAR(box.right, chart.m_pHScale->XFromIndex(0), kHalfPen);
        EXPECT_NEAR(box.top, chart.Price().GetVScale()->YFromValue(55), kHalfPen);
        EXPECT_NEAR(box.bottom, chart.Price().GetVScale()->YFromValue(45), kHalfPen);
    };
    expectBox(-5);
    chart.records.Change(38, {50, 56, 44, 50, 100, 55, 45, 20}); // more bars than have a channel
    expectBox(-9);

    const CPoint edge{chart.m_pHScale->XFromIndex(-3), chart.Price().GetRect().top + chart.Price().GetVScale()->YFromValue(55)};
    EXPECT_FALSE(chart.Price().Studies().HitTest({chart.m_pHScale->XFromIndex(-12), edge.y}));
    EXPECT_TRUE(chart.Price().Studies().HitTest(edge));
}

TEST_F(Curves, FittedLineMovesAsAWholeAlsoOnAScaleSetByHand) {
    constexpr UINT kLength = 1108;
    SetDefault(kOverlayExpressionStudy, kLength, int64_t(10));
    chart.m_nOverlayScaleMethod = 1; // the ranges match
    ASSERT_TRUE(chart.Price().Studies().AddStudyFromText(kOverlayExpressionStudy, "{0},D"));
    EXPECT_EQ(chart.requests.back(), "MA(NYSE:XYZ,Close,10,0),1,&Hours=NYSE:XYZ");
    chart.PaintAll();
    chart.Price().GetVScale()->SetAutoScale(false);
    chart.PaintAll();

    chart.Trade(8); // the highest close, and so the highest average
    ExpectPiecesMakeTheWhole();
}

TEST_F(Curves, ScaleSetByHandBeginsWithRoomForAnOverlayThatComesLate) {
    constexpr int kNoAdjustments = 2;
    constexpr double kPrice = 300;
    chart.m_nOverlayScaleMethod = kNoAdjustments;
    chart.session.AddSymbol("NYSE:MSFT");
    ASSERT_TRUE(chart.Price().Studies().AddStudyFromText(kOverlayExpressionStudy, "MSFT"));
    CVScalePane& scale = *chart.Price().GetVScale();
    chart.m_nAutoScale = 0;
    scale.SetAutoScale(false);
    scale.Refresh(true); // as for a chart that opens
    chart.PaintAll();
    chart.Price().RecordsChanged(0, 0); // the chart's own bars are there
    ExpectPiecesMakeTheWhole();
    ASSERT_LT(scale.GetInfo().dMax, kPrice);

    uint32_t time = 0;
    chart.GetMainRecordSet()->GetETime(0, TRecordSet::OpenTime, &time);
    chart.manager.LastSet().BackFill({{MarketToUtc(time), kPrice, kPrice, kPrice, kPrice, 1}});
    ExpectPiecesMakeTheWhole();
    EXPECT_GE(scale.GetInfo().dMax, kPrice);
}

TEST_F(Curves, CursorLinesOfOverlaysKnowTheirInstances) {
    constexpr UINT kReport = 2043;
    PaneStudies& studies = chart.Price().Studies();
    for (const bool reported : {false, true}) {
        SetDefault(kOverlayExpressionStudy, kReport, int64_t(reported));
        studies.AddStudyFromText(kOverlayExpressionStudy, "XYZ,1");
    }
    CStudy& overlays = *studies.FindStudy(kOverlayExpressionStudy);
    std::vector<CursorLabel> labels(3);
    overlays.AddCursorLabels(0, labels);
    ASSERT_EQ(labels.size(), 4u);
    EXPECT_EQ(labels[3].m_szTitle, "* XYZ(1)");
    overlays.OnInstanceCommand(3, 0);
    EXPECT_EQ(studies.SelectedInstance(overlays), 1);
}

TEST_F(Curves, OverlaysAreToldApartByTheirColors) {
    PaneStudies& studies = chart.Price().Studies();
    for (int i = 0; i < 6; ++i) studies.AddStudyFromText(kOverlayExpressionStudy, "XYZ");
    std::vector<CursorLabel> labels;
    studies.FindStudy(kOverlayExpressionStudy)->AddCursorLabels(0, labels);
    ASSERT_EQ(labels.size(), 6u);
    for (const CursorLabel& label : labels) // the ground may change later on
        for (const COLORREF ground : {kLightGround, kDarkGround}) EXPECT_GE(ContrastRatio(ground, label.m_crText), kLineContrast - 0.1);
    for (size_t i = 0; i < labels.size(); ++i)
        for (size_t j = 0; j < i; ++j) {
            int difference = 0;
            for (const int shift : {0, 8, 16})
                difference += std::abs(int(labels[i].m_crText >> shift & 255) - int(labels[j].m_crText >> shift & 255));
            EXPECT_GT(difference, 90) << j << " and " << i;
        }
}

TEST_F(Curves, OverlayOfARatioKeepsTheDecimalsThatAShareDrops) {
    constexpr UINT kReport = 2043;
    SetDefault(kOverlayExpressionStudy, kReport, int64_t(true));
    PaneStudies& studies = chart.Price().Studies();
    for (const auto& [text, keeps] : {std::pair("XYZ", false), {"{0} / 2", false}, {"{0} / XYZ", true}, {"XYZ - 1.8", true}}) {
        studies.AddStudyFromText(kOverlayExpressionStudy, text);
        std::vector<CursorLabel> labels;
        studies.FindStudy(kOverlayExpressionStudy)->AddCursorLabels(0, labels);
        ASSERT_FALSE(labels.empty());
        EXPECT_EQ(labels.back().m_bKeepsDecimals, keeps) << text;
    }
}

TEST_F(Curves, DoubleClickedOverlayShowsItsExpressionWithTheChartsSymbol) {
    struct Toolbar : FrameCalls {
        Toolbar() { SetFrame(this); }
        ~Toolbar() override { SetFrame(nullptr); }
        void ShowExpressionInToolbar(const std::string& expression, ShowExpressionOptions) override { shown = expression; }
        std::string shown;
    } toolbar;
    PaneStudies& studies = chart.Price().Studies();
    studies.AddStudyFromText(kOverlayExpressionStudy, "{0} * 0.95");
    CStudy& overlays = *studies.FindStudy(kOverlayExpressionStudy);
    std::vector<CursorLabel> labels;
    overlays.AddCursorLabels(0, labels);
    overlays.OnInstanceCommand(0, 1);
    EXPECT_EQ(std::exchange(toolbar.shown, ""), "NYSE:XYZ * 0.95");
    for (const int wanted : {3, 4}) { // pixels beside the line
        CPoint at{chart.m_pHScale->XFromIndex(-5), chart.Price().GetRect().top};
        int distance = 0, instance = 0;
        while (overlays.HitTest(at, distance, instance) && distance != wanted) ++at.y;
        ASSERT_EQ(distance, wanted);
        chart.Price().OnLButtonDblClk(at);
        chart.Price().HandleLButtonUp(0, at);
        EXPECT_EQ(std::exchange(toolbar.shown, ""), wanted == 3 ? "NYSE:XYZ * 0.95" : "");
    }
}

TEST_F(Curves, OverlayOfAnUnknownSymbolIsToldToWhoTypedIt) {
    struct Told : FrameCalls {
        Told() { SetFrame(this); }
        ~Told() override { SetFrame(nullptr); }
        void TellRefusedStudy(const std::string& text) override { texts.push_back(text); }
        std::vector<std::string> texts;
    } told;
    PaneStudies& studies = chart.Price().Studies();
    for (const char* text : {"XYZ", "NOBODY"}) studies.AddStudyFromText(kOverlayExpressionStudy, text);
    EXPECT_THAT(told.texts, ElementsAre(testing::HasSubstr("NOBODY")));
    studies.RequestAllStudies("NYSE:XYZ,1", false);
    EXPECT_EQ(told.texts.size(), 1u) << "another symbol in the chart says nothing new";
}

TEST_F(Curves, WordThatAsksForTheAverageOfOverlaysIsNoSymbol) {
    for (const char* text : {"XYZ", "Average"}) chart.Price().Studies().AddStudyFromText(kOverlayExpressionStudy, text);
    EXPECT_EQ(chart.requests.back(), "MA(XYZ,Close,1,0),1,&Hours=NYSE:XYZ");
    const size_t count = chart.requests.size();
    chart.Price().Studies().RequestAllStudies("", false);
    EXPECT_EQ(chart.requests.size(), count) << "an empty chart has no lines";
}

TEST_F(Curves, PivotsOfTodayReachTheRightEdgeAndWidenTheScale) {
    chart.m_bGrid = 0;
    const StudyInstance& pivots = *chart.Add(kDailyPivotStudy).Instances().front();
    chart.PaintAll();
    const auto level = [&](const char* field) { return pivots.SourceOf({field, 0}).At(0).value(); };
    EXPECT_EQ(chart.At(chart.Price().GetRect().right - 1, PointAt(0, level("R20")).y), ScreenShade(RGB(127, 0, 0), chart.m_crBack));
    const ScaleInfo& scale = chart.Price().GetVScale()->GetInfo();
    EXPECT_TRUE(scale.dMax >= level("R20") && scale.dMin <= level("S20"));
    EXPECT_TRUE(chart.Price().Studies().HitTest(PointAt(-1, level("S20"))));
}

TEST_F(Curves, NewestDayMakesRoomForTheNamesOfItsPivots) {
    constexpr UINT kShort = 2382;
    SetDefault(kDailyPivotStudy, kShort, int64_t(0));
    StudyChart narrow({900, 480}, 600, true);
    const StudyInstance& pivots = *narrow.Add(kDailyPivotStudy).Instances().front();
    const auto barsOfToday = int32_t(pivots.SourceOf({"DayMarker", 0}).At(0).value());
    narrow.PaintAll(); // tells how much is missing
    narrow.PaintAll();
    const int lastBar = narrow.m_pHScale->XFromIndex(0), midnight = narrow.m_pHScale->XFromIndex(-barsOfToday);
    narrow.PaintAll();
    EXPECT_EQ(narrow.m_pHScale->XFromIndex(0), lastBar) << "the bars stay where they are";
    const CLabelRectArray& labels = narrow.Price().GetLabelRects();
    std::set<std::string> named;
    for (int i = 0; i < labels.GetCount(); ++i)
        if (const CLabelRect& label = *labels.GetLabel(i); label.from.x == midnight) {
            EXPECT_TRUE(label.rect.left > midnight && label.rect.right <= narrow.Price().GetRect().right) << label.text;
            named.insert(label.text.substr(0, label.text.find_first_of(" (")));
        }
    EXPECT_TRUE(named.contains("Pivot") && named.contains("R20") && named.contains("S20")) << named.size();
}

TEST_F(Curves, PivotLabelsStandUnderTheirOwnDay) {
    const StudyInstance& pivots = *chart.Add(kDailyPivotStudy).Instances().front();
    const auto barsOfToday = int32_t(pivots.SourceOf({"DayMarker", 0}).At(0).value());
    for (const int today : {40, 5}) {
        chart.ScrollAndRefresh(today - barsOfToday - chart.m_pHScale->GetBarOffset());
        for (int paint = 0; paint < 2; ++paint) chart.PaintAll();
        const int midnight = chart.m_pHScale->XFromIndex(-barsOfToday);
        const CLabelRectArray& labels = chart.Price().GetLabelRects();
        EXPECT_GT(labels.GetCount(), 3);
        for (int i = 0; i < labels.GetCount(); ++i) {
            const CLabelRect& label = *labels.GetLabel(i);
            EXPECT_TRUE(label.from.x >= midnight || label.rect.right <= midnight) << label.text;
        }
    }
}

TEST_F(Curves, ReportOfTheSarHasItsNewestBarFirst) {
    for (const UINT reported : {2417, 2422, 2425, 2432, 2438}) SetDefault(kParabolicSarStudy, reported, int64_t(1));
    const auto& sar = static_cast<const CParabolicSAR&>(*chart.Add(kParabolicSarStudy).Instances().front());
    const std::string report = sar.BuildTradeReport();
    const std::string heads =
        "YYYY.MM.DD HH:MM      PSAR    ACTION    Trade L_Trd_PL S_Trd_PL Total_PL   BarLow BarClose  BarHigh    Accel\n";
    ASSERT_THAT(report, testing::AllOf(testing::HasSubstr("SYMBOL: NYSE:XYZ\n"), testing::HasSubstr(heads)));
    std::set<std::string> actions;
    for (int32_t record = 0; const std::string& row : Split(report.substr(report.find(heads) + heads.size()), '\n', false)) {
        const std::vector<std::string> cells = Split(row, ' ', false);
        ASSERT_EQ(cells.size(), 12u) << row;
        const std::string& action = *actions.insert(cells[3]).first;
        EXPECT_EQ(std::tuple(cells[4] != "-", cells[5] == "-", cells[6] == "-"),
                  std::tuple(action.starts_with("Get"), action == "Short", action == "Long"));
        EXPECT_EQ(cells[9], Format("%.2f", Bar(record--, "Close")));
    }
    EXPECT_THAT(actions, ElementsAre("GetLong", "GetShort", "Long", "Short"));
    std::vector<CursorLabel> labels;
    sar.AddCursorLabels(0, labels);
    EXPECT_EQ(labels.size(), 8u);
}
