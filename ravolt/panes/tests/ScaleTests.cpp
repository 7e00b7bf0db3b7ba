// The price scale and the time scale: where values and bars lie, and that labels say so without touching each other.
#include "ECommon/DisplayTime.h"
#include "ECommon/EPrice.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/panes/ChartPrefPool.h"
#include "tests/support/TestChart.h"

#include <gmock/gmock.h>

#include <functional>
#include <thread>

using testing::Contains;
using testing::ElementsAre;
using testing::IsSubsetOf;
using testing::IsSupersetOf;

namespace {

void SetSpacing(TestChart& chart, int spacing) {
    while (chart.m_pHScale->GetBarSpacing() < spacing) chart.m_pHScale->IncreaseSpacing();
    while (chart.m_pHScale->GetBarSpacing() > spacing) chart.m_pHScale->DecreaseSpacing();
    chart.SetNRecsAll();
}

std::vector<std::string> Texts(const CScalePane& scale) {
    std::vector<std::string> texts;
    for (const auto& label : scale.Labels()) texts.push_back(label.text);
    return texts;
}

void ExpectLabelsApart(const CScalePane& scale, const std::string& what) {
    const auto& labels = scale.Labels();
    for (size_t i = 0; i < labels.size(); ++i) {
        const CRect& a = labels[i].rect;
        EXPECT_TRUE(a.left >= scale.GetRect().left && a.right <= scale.GetRect().right && a.top >= scale.GetRect().top
                    && a.bottom <= scale.GetRect().bottom)
            << what << ": " << labels[i].text << " is cut off";
        for (size_t j = 0; j < i; ++j) {
            CRect common, wider = a;
            wider.InflateRect(2, 0);
            EXPECT_FALSE(common.IntersectRect(wider, labels[j].rect)) << what << ": " << labels[i].text << " touches " << labels[j].text;
        }
    }
}

TEST(PriceScale, LabelsStandAtTheirValuesAndApart) {
    struct Case {
        double price, step;
        uint8_t type;
        int height;
        bool log;
    };
    for (const Case& c : {Case{50, 0.002, 12, 480, false},
                          {50, 0.002, 12, 90, false},
                          {0.4, 0.2, 14, 300, false},
                          {110, 0.001, 5, 480, false},
                          {110, 0.02, 8, 900, false},
                          {12000, 0.05, 12, 1080, true},
                          {40, 0.3, 12, 700, true},
                          {300000, 0.1, 14, 480, false}}) {
        TestChart chart({600, c.height});
        chart.records.priceType = c.type;
        chart.Price().GetVScale()->SetLog(c.log);
        chart.Show(ScriptedRecords::Bars(200, c.price, c.step));
        chart.PaintInvalid();
        const CVScalePane& scale = *chart.Price().GetVScale();
        const std::string what = Format("price %g, type %d, height %d", c.price, c.type, c.height);
        ExpectLabelsApart(scale, what);
        EXPECT_GE(scale.Labels().size(), c.height > 100 ? 3u : 1u) << what << " " << scale.DumpScaleInfo() << scale.m_majorGrid.size();
        for (const auto& label : scale.Labels()) {
            const double value =
                c.price > 200000 ? std::stod(label.text) : PriceToDouble(BuffToPriceEx(label.text.c_str(), c.type), c.type);
            EXPECT_NEAR(scale.YFromValue(value), label.rect.CenterPoint().y, 1) << what << ": " << label.text;
        }
    }
}

TEST(PriceScale, StaysWhenAllBarsAreScrolledAway) {
    TestChart chart;
    chart.Show(ScriptedRecords::Bars(300));
    chart.PaintInvalid();
    const CVScalePane& scale = *chart.Price().GetVScale();
    const std::vector<std::string> labels = Texts(scale);
    const int row = scale.YFromValue(50);
    chart.ScrollAndRefresh(-500);
    chart.PaintInvalid();
    ASSERT_FALSE(chart.HasPrices());
    EXPECT_EQ(Texts(scale), labels);
    EXPECT_EQ(scale.YFromValue(50), row);
}

TEST(PriceScale, TurnsRowsIntoValuesAndBack) {
    for (const bool log : {false, true}) {
        TestChart chart;
        chart.Price().GetVScale()->SetLog(log);
        chart.Show(ScriptedRecords::Bars(100));
        chart.PaintInvalid();
        const CVScalePane& scale = *chart.Price().GetVScale();
        const ScaleInfo& info = scale.GetInfo();
        EXPECT_EQ(scale.YFromValue(info.dMax), 16);
        EXPECT_EQ(scale.YFromValue(info.dMin), scale.GetRect().Height() - 8);
        for (int row = 0; row < scale.GetRect().Height(); row += 7) { // the price below
            const double value = scale.ValueFromY(row);
            EXPECT_GE(scale.YFromValue(value), row - 1);
            EXPECT_LE(scale.YFromValue(value + 0.01), row + 1);
        }
        EXPECT_GT(scale.YFromValue(0), 2000); // far below, and no number beyond the range of pixels
        EXPECT_LT(scale.YFromValue(1e300), log ? -2000 : -1000000);
        EXPECT_EQ(PriceToUnits(scale.ValueFromY(scale.YFromValue(50)), 12) * 0.01, scale.ValueFromY(scale.YFromValue(50)));
        const double pixel = scale.ExactValue(100) - scale.ExactValue(101);
        for (int cents = int(100 * info.dMin) + 1; pixel < 0.01 && cents < 100 * info.dMax; ++cents)
            EXPECT_EQ(PriceToUnits(scale.ValueFromY(scale.YFromValue(0.01 * cents)), 12), cents);
    }
}

TEST(PriceScale, ShowsFlatAndMissingPrices) {
    for (const auto& [price, min, max] : {std::tuple(150.0, 149.0, 151.0), {1000.0, 995.0, 1005.0}}) {
        TestChart chart;
        chart.Show({{price, price, price, price, 100}});
        chart.PaintInvalid();
        EXPECT_EQ(chart.Price().GetVScale()->GetInfo().dMin, min);
        EXPECT_EQ(chart.Price().GetVScale()->GetInfo().dMax, max);
    }
    constexpr double kNoise = -1.4e-14; // between two equal series
    TestChart difference;
    difference.Show({{0, 0, 0, 0, 100}, {kNoise, kNoise, kNoise, kNoise, 100}});
    difference.PaintInvalid();
    EXPECT_NEAR(difference.Price().GetVScale()->GetInfo().dRange, 2, 1e-9);
    TestChart empty;
    empty.PaintInvalid();
    EXPECT_TRUE(empty.Price().GetVScale()->Labels().empty());
    TestChart low({300, 20}); // lower than the time scale alone
    low.Show(ScriptedRecords::Bars(20));
    low.PaintInvalid();
    EXPECT_TRUE(low.Price().GetVScale()->Labels().empty());
}

TEST(PriceScale, IsDraggedByHand) {
    for (const bool log : {false, true}) {
        TestChart chart;
        chart.Price().GetVScale()->SetLog(log);
        chart.Show(ScriptedRecords::Bars(100));
        chart.PaintInvalid();
        CVScalePane& scale = *chart.Price().GetVScale();
        const CPoint at = scale.GetRect().CenterPoint();
        const ScaleInfo before = scale.GetInfo();
        ASSERT_TRUE(scale.HandleLButtonDown(0, at));
        scale.HandleMouseMove(0, {at.x, at.y + 40});
        EXPECT_GT(scale.GetInfo().dMax, before.dMax);
        EXPECT_LT(scale.GetInfo().dMin, before.dMin);
        EXPECT_FALSE(scale.IsAutoScale());
        EXPECT_EQ(chart.m_nAutoScale, 0);
        EXPECT_TRUE(scale.HandleLButtonUp(0, {-100, -100})); // wherever it happens
        EXPECT_FALSE(scale.CompressScale(before.dRange));    // would turn the range over
        EXPECT_LT(scale.GetInfo().dMin, scale.GetInfo().dMax);

        const ScaleInfo held = scale.GetInfo();
        EXPECT_TRUE(scale.Scroll(0.1));
        EXPECT_NEAR(scale.GetInfo().dMax, held.dMax - 0.1, 1e-9);
        scale.SetAutoScale(true);
        EXPECT_FALSE(scale.Scroll(0.1));
        chart.PaintInvalid();
        EXPECT_EQ(scale.GetInfo(), before);
    }
}

TEST(PriceScale, HasRoomForTheLeftmostBar) {
    TestChart chart;
    std::vector<ScriptedRecords::Record> bars;
    for (int i = 1; i <= 1000; ++i) bars.emplace_back(5, i);
    chart.Show(bars);
    chart.PaintInvalid();
    int32_t leftmost = chart.m_pHScale->GetLastIndex();
    while (chart.m_pHScale->XFromIndex(leftmost - 1) >= 0) --leftmost;
    double price;
    ASSERT_TRUE(chart.GetMainRecordSet()->GetRecDouble(leftmost, chart.GetCurve()->m_ixLow, &price));
    EXPECT_EQ(chart.Price().GetVScale()->GetInfo().dMin, price);
}

TEST(PriceScale, HasRoomForAllBarsAlsoWhenItIsSetByHand) {
    TestChart chart;
    CVScalePane& scale = *chart.Price().GetVScale();
    scale.SetAutoScale(false);
    chart.records.pending = true;
    auto bars = ScriptedRecords::Bars(100);
    std::fill(bars.begin(), bars.begin() + 50, ScriptedRecords::Record(5, ScriptedRecords::kNone));
    chart.Show(bars);
    chart.PaintInvalid();
    const auto change = [&](size_t bar, double price) {
        std::this_thread::sleep_for(std::chrono::milliseconds(350)); // a scale looks at its range three times a second
        chart.records.Change(bar, {price, price, price, price, 1});
        chart.PaintInvalid();
    };
    change(20, 30); // the older half comes in two parts
    EXPECT_EQ(scale.GetInfo().dMin, 30);
    chart.records.pending = false;
    change(10, 20);
    EXPECT_EQ(scale.GetInfo().dMin, 20);
    change(99, 10); // from now on the range is the user's
    EXPECT_EQ(scale.GetInfo().dMin, 20);
}

TEST(PriceScale, FollowsAPriceTypeThatComesBehindTheBars) {
    constexpr uint8_t k32nds = 5;
    for (const bool byHand : {false, true}) {
        TestChart chart;
        CVScalePane& scale = *chart.Price().GetVScale();
        scale.SetAutoScale(!byHand);
        chart.records.priceType = kPriceUndefined;
        chart.Show(ScriptedRecords::Bars(100));
        chart.GetMainRecordSet()->Reset();
        chart.PaintInvalid();
        chart.records.priceType = k32nds;
        chart.GetMainRecordSet()->Reset(); // and no trade follows
        chart.PaintInvalid();
        ASSERT_GT(scale.Labels().size(), 2u) << byHand;
        EXPECT_NE(scale.Labels()[0].text.find('\''), std::string::npos) << byHand;
    }
}

TEST(PriceScale, ClicksAndAlertsMeanTheExactPriceAlsoBeforeItsTypeIsKnown) {
    struct Asked : FrameCalls {
        Asked() { SetFrame(this); }
        ~Asked() override { SetFrame(nullptr); }
        bool AskNewAlarm(const AlarmPreset& preset) override { return targets.push_back(preset.target), true; }
        std::vector<std::string> targets;
    } asked;
    TestChart chart;
    const CVScalePane& scale = *chart.Price().GetVScale();
    chart.records.priceType = kPriceUndefined;
    chart.Show(ScriptedRecords::Bars(100));
    chart.PaintInvalid();
    for (int row = 100; row < 110; ++row) EXPECT_NEAR(scale.ValueFromY(row), scale.ExactValue(row), 0.0001);
    chart.GetCurve()->AddAlerts({43.49, 1.3124});
    EXPECT_THAT(asked.targets, ElementsAre("43.49", "1.3124"));

    // Also while older bars are in sight.
    const TRecSetCurve& curve = *chart.GetCurve();
    curve.AddAlert({});
    chart.GetMainRecordSet()->Scroll(-50, false);
    double shown;
    uint8_t type;
    ASSERT_TRUE(curve.GetLastDouble(shown, type, curve.m_ixClose));
    curve.AddAlert({});
    EXPECT_EQ(asked.targets[2], asked.targets[3]);
    EXPECT_NE(ParseDouble(asked.targets[3]), shown);
}

class RememberedScale : public testing::Test {
protected:
    RememberedScale() {
        chart.m_bRememberVScale = true;
        chart.Show(ScriptedRecords::Bars(100));
        Turn("NYSE:XYZ,5");
    }
    ~RememberedScale() override {
        ChartPrefs().RemoveAll();
        Prefs().m_bRememberVerticalScaling = m_allowed;
    }
    void Turn(const char* expression) {
        chart.Price().ChangeExpr(expression, 0, false);
        chart.PaintInvalid();
    }

    TestChart chart;
    CVScalePane& scale = *chart.Price().GetVScale();

private:
    const int32_t m_allowed = std::exchange(Prefs().m_bRememberVerticalScaling, 1);
};

TEST_F(RememberedScale, ComesBackAlsoWhenTheDataComeLater) {
    scale.SetAutoScale(false);
    ChartPrefs().Store("NYSE:XYZ,5", {.info = {.dRange = 30, .dMax = 70, .dMin = 40, .pricetype = kPriceDecimal2}});
    Turn("NYSE:XYZ,5");
    chart.RecordsReset(*chart.GetCurve());
    chart.PaintInvalid();
    EXPECT_EQ(scale.GetInfo().dMax, 70);

    ChartPrefs().Store("NYSE:XYZ,5", {.info = {.dRange = 30, .dMax = 170, .dMin = 140, .pricetype = kPriceDecimal2}});
    Turn("NYSE:XYZ,5");
    EXPECT_LT(scale.GetInfo().dMax, 60) << "the prices have left it";

    chart.Price().ChangeExpr("NYSE:XYZ,15", 0, false); // nothing is remembered there
    scale.SetRect(scale.GetRect());                    // a layout comes before the paint
    chart.PaintInvalid();
    EXPECT_LT(scale.GetInfo().dMax, 60);
}

TEST_F(RememberedScale, BelowZeroIsForPricesBelowZeroOrLinearScales) {
    struct Case {
        bool log, isSpread, comesBack;
    };
    for (const auto& [log, isSpread, comesBack] :
         {Case{false, false, true}, {true, false, false}, {false, true, true}, {true, true, true}}) {
        for (size_t bar = 0; bar < 100; ++bar) {
            const double price = isSpread && bar % 2 ? -5 : 50;
            chart.records.Change(bar, {price, price, price, price, 1});
        }
        scale.SetLog(log);
        scale.SetAutoScale(false);
        ChartPrefs().Store("NYSE:XYZ,5", {.info = {.dRange = 90, .dMax = 80, .dMin = -10, .pricetype = kPriceDecimal2}});
        Turn("NYSE:XYZ,5");
        EXPECT_EQ(scale.GetInfo().dMin == -10, comesBack) << log << isSpread;
        EXPECT_EQ(scale.IsLogScale(), log && !isSpread);
    }
}

TEST_F(RememberedScale, IsEveryOneThatWasSetByHand) {
    const auto pull = [&](CPane& pane) {
        const CPoint at = pane.GetRect().CenterPoint();
        pane.HandleLButtonDown(0, at);
        pane.HandleMouseMove(0, {at.x, at.y + 40});
        pane.HandleLButtonUp(0, {at.x, at.y + 40});
    };
    pull(chart.Price());
    EXPECT_EQ(ChartPrefs().GetCount(), 0) << "it follows the prices";
    for (const bool log : {false, true}) {
        const std::function<void()> kWays[] = {[&] { scale.ScrollPercent(5); }, [&] { pull(scale); }, [&] { pull(chart.Price()); }};
        for (const auto& set : kWays) {
            scale.SetLog(log);
            chart.PaintInvalid();
            const ScaleInfo computed = scale.GetInfo();
            set();
            const ScaleInfo held = scale.GetInfo();
            const int row = scale.YFromValue(50);
            EXPECT_FALSE(held == computed);
            Turn("NYSE:XYZ,15");
            EXPECT_EQ(scale.GetInfo(), computed);
            Turn("NYSE:XYZ,5");
            EXPECT_EQ(scale.GetInfo(), held);
            EXPECT_EQ(scale.YFromValue(50), row);
        }
    }
}

TEST_F(RememberedScale, IsOfChartsThatRememberIt) {
    chart.m_bRememberVScale = false;
    scale.ScrollPercent(5);
    EXPECT_EQ(ChartPrefs().GetCount(), 0);
}

TEST_F(RememberedScale, IsThatOfTheSymbolWhichAQuickHandMeans) {
    const double top = scale.GetInfo().dMax;
    for (size_t bar = 0; bar < 100; ++bar) chart.records.Change(bar, {20, 21, 19, 20, 1});
    chart.Price().ChangeExpr("NYSE:ABC,5", 0, false);
    scale.ScrollPercent(5); // nothing was painted in between
    ASSERT_TRUE(ChartPrefs().Lookup("NYSE:ABC,5"));
    EXPECT_LT(ChartPrefs().Lookup("NYSE:ABC,5")->info.dMax, top / 2);
}

TEST(TimeScale, FindsTheBarOfEachColumn) {
    TestChart chart;
    chart.Show(ScriptedRecords::Bars(300));
    for (int spacing = 1; spacing <= 100; ++spacing) {
        SetSpacing(chart, spacing);
        const CHScalePane& scale = *chart.m_pHScale;
        ASSERT_EQ(scale.GetBarSpacing(), spacing);
        for (int32_t record = scale.GetLastIndex() - 20; record <= scale.GetLastIndex(); ++record)
            ASSERT_EQ(scale.XToBarIndex(scale.XFromIndex(record)), record) << spacing;
    }
}

TEST(TimeScale, LabelsStandApartAtEveryIntervalAndSpacing) {
    const uint32_t m = ETime::kMinute;
    for (const uint32_t interval : {m, 3 * m, 5 * m, 7 * m, 15 * m, 60 * m, 90 * m, 390 * m, ETime::kDaily, 3 * ETime::kDaily,
                                    ETime::kWeekly, ETime::kMonthly, ETime::kQuarterly, ETime::kYearly})
        for (const int spacing : {1, 2, 3, 4, 7, 20, 60, 100})
            for (const bool oldStyle : {true, false}) {
                Prefs().m_bOldStyleTimeScale = oldStyle;
                TestChart chart({1200, 300}, interval);
                SetSpacing(chart, spacing);
                chart.Show(ScriptedRecords::Bars(200));
                chart.PaintInvalid();
                const std::string what = Format("%u minutes, spacing %d, old style %d", interval / m, spacing, oldStyle);
                ExpectLabelsApart(*chart.m_pHScale, what);
                EXPECT_TRUE(interval > ETime::kMonthly || !chart.m_pHScale->Labels().empty()) << what;
                EXPECT_LT(chart.m_pHScale->m_majorGrid.size(), 1200u / 10) << what;
            }
    Prefs().m_bOldStyleTimeScale = true;
}

TEST(TimeScale, NamesHoursDaysMonthsAndYears) {
    struct Case {
        uint32_t interval;
        int spacing;
        std::vector<std::string> some;
        int width = 1300;
    };
    for (const Case& c : {Case{ETime::kMinute, 10, {"1545", "1530", "12-23 Friday"}},
                          {5 * ETime::kMinute, 4, {"15", "10", "12-23 Friday", "12-22 Thursday"}},
                          {15 * ETime::kMinute, 4, {"23rd", "22"}},
                          {15 * ETime::kMinute, 4, {"15", "12", "12-23 Friday"}, 230}, // less than two days fit
                          {60 * ETime::kMinute, 6, {"23rd", "22", "Dec"}},
                          {60 * ETime::kMinute, 4, {"23rd", "22", "21"}, 230}, // and here not two weeks
                          {ETime::kDaily, 4, {"19", "12", "Dec", "Nov", "Jan 2005"}},
                          {ETime::kWeekly, 4, {"Oct", "Jul", "2005"}},
                          {ETime::kMonthly, 4, {"2005", "2004"}}}) {
        TestChart chart({c.width, 300}, c.interval);
        SetSpacing(chart, c.spacing);
        chart.Show(ScriptedRecords::Bars(400));
        chart.PaintInvalid();
        EXPECT_THAT(c.some, IsSubsetOf(Texts(*chart.m_pHScale))) << c.interval / ETime::kMinute << " minutes, width " << c.width;
    }
}

TEST(TimeScale, NamesTheDayToWhichItsHoursBelong) {
    ASSERT_TRUE(SetDisplayTimeZone("Asia/Tokyo"));
    TestChart chart({1300, 300}, 5 * ETime::kMinute);
    SetSpacing(chart, 10);
    chart.Show(ScriptedRecords::Bars(400));
    chart.PaintInvalid();
    SetDisplayTimeZone(-300);
    EXPECT_THAT(Texts(*chart.m_pHScale), IsSupersetOf({"0515", "12-24 Saturday", "12-23 Friday"})); // 15:15 on Friday in New York
}

TEST(TimeScale, NamesTimesOfTicksAlsoBesideARightMargin) {
    TestChart chart({900, 300}, ETime::kTicks);
    chart.Show(ScriptedRecords::Bars(300));
    chart.PaintInvalid();
    const std::vector<std::string> times = Texts(*chart.m_pHScale);
    ASSERT_GT(times.size(), 2u);
    chart.ScrollAndRefresh(20);
    chart.PaintInvalid();
    EXPECT_THAT(std::vector(times.begin(), times.begin() + 2), IsSubsetOf(Texts(*chart.m_pHScale)));
}

// A grid line of the hour runs through the bar that opens then, and none between two days.
TEST(TimeScale, GridLinesRunThroughTheBarsOfTheirTime) {
    TestChart chart({900, 300});
    chart.Show(ScriptedRecords::Bars(400));
    chart.PaintInvalid();
    const CHScalePane& scale = *chart.m_pHScale;
    ASSERT_FALSE(scale.m_majorGrid.empty());
    for (const int x : scale.m_majorGrid) {
        uint32_t open = 1;
        chart.GetMainRecordSet()->GetETime(scale.XToBarIndex(x), TRecordSet::OpenTime, &open);
        EXPECT_EQ(open % ETime::kHour, 0u);
    }
    for (const int x : scale.m_separators) {
        uint32_t fromOpen = 1;
        chart.GetMainRecordSet()->GetETime(scale.XToBarIndex(x), TRecordSet::FromOpen, &fromOpen);
        EXPECT_EQ(fromOpen, 0u);
    }
}

TEST(TimeScale, IsDraggedByHand) {
    TestChart chart;
    chart.Show(ScriptedRecords::Bars(300));
    chart.PaintInvalid();
    CHScalePane& scale = *chart.m_pHScale;
    const CPoint at = scale.GetRect().CenterPoint();
    scale.HandleLButtonDown(0, at);
    const auto dragTo = [&](int dx) {
        scale.HandleMouseMove(0, {at.x + dx, at.y});
        return scale.GetBarSpacing();
    };
    EXPECT_EQ(dragTo(-3), 4);
    EXPECT_EQ(dragTo(-8), 6);
    EXPECT_EQ(dragTo(0), 4);
    EXPECT_EQ(dragTo(12), 1);
    EXPECT_EQ(dragTo(40), 1);
    EXPECT_EQ(scale.GetBarWidth(), 0);
    int32_t first = 0, last = 0;
    EXPECT_EQ(chart.GetMainRecordSet()->GetRecRange(&first, &last), scale.ComputeNRecs()); // the set shows as many as fit
    scale.HandleLButtonUp(0, at);
    EXPECT_EQ(dragTo(-100), 1);
}

} // namespace
