// What single tools derive, and the cases in which drawings could shift, vanish or be hard to grab.
#include "platform/core/include/Services.h"
#include "platform/ui/drawing/ToolkitDC.h"
#include "platform/ui/include/ListCtrl.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/drawing/tests/Easel.h"
#include "ravolt/panes/Study.h"

#include <random>

using namespace tools;
using testing::ElementsAre;

namespace {

struct BarAndPrice {
    BarIndex bar;
    double price;
    bool operator==(const BarAndPrice& other) const { return bar == other.bar && std::abs(price - other.price) < 1e-9; }
    friend std::ostream& operator<<(std::ostream& out, const BarAndPrice& spot) { return out << spot.bar << "@" << spot.price; }
};

struct Drawings : testing::Test, Easel {
    CLine& Make(UINT command, std::vector<BarAndPrice> points) {
        auto line = CreateLine(nullptr, FindToolCommand(command)->id);
        for (size_t i = 0; i < points.size(); ++i) {
            CCharPoint anchor{.pr = points[i].price};
            EXPECT_TRUE(Axes().MoveToBar(anchor, points[i].bar));
            line->SetPoint(int(i), anchor);
        }
        line->Derive(Axes());
        return *Lines().AddLine(std::move(line));
    }
    BarAndPrice At(const CCharPoint& anchor) { return {Axes().BarOf(anchor), anchor.pr}; }
    std::vector<std::string> Labels(const CLine& line) {
        std::vector<std::string> texts;
        for (const auto& text : line.Layout(Axes()).Texts()) texts.push_back(text.text);
        return texts;
    }
    void Edit(UINT command, UINT dialog, UINT control, const std::string& text, UINT button = IDOK) {
        RunDialog(command, dialog, [&](CDialog& open) {
            drive::Set(open, control, text);
            drive::Click(open, button);
        });
    }
};

TEST_F(Drawings, OutlastALayoutThatIsApplied) {
    const auto layout = [this](bool withLines) {
        return Written([&](StreamData& stream) { view->m_files.SaveLayout(stream, withLines); });
    };
    const auto countAfter = [this](const std::string& applied) {
        PutBytes(ScratchFile(), applied);
        StreamData stream;
        EXPECT_TRUE(stream.Open(ScratchFile(), false) && view->m_files.LoadLayout(stream));
        size_t count = 0;
        for (const auto& group : Lines().GetLineGroups()) count += group->m_Lines.size();
        return count;
    };
    Make(ID_TOOL_LINE, {{0, 10}, {10, 20}});
    const std::string without = layout(false), with = layout(true);
    Make(ID_TOOL_LINE, {{0, 10}, {12, 20}});
    EXPECT_EQ(countAfter(without), 2u);
    EXPECT_EQ(countAfter(with), 2u) << "its line was there";
    Lines().ClearLineGroups();
    EXPECT_EQ(countAfter(without), 0u);
    EXPECT_EQ(countAfter(with), 1u);
}

TEST_F(Drawings, ToolsDeriveTheirPieces) {
    const std::vector<BarAndPrice> two{{0, 10}, {10, 20}}, reversed{{10, 20}, {0, 10}}, three{{0, 10}, {10, 20}, {20, 14}};
    const struct {
        UINT tool;
        std::vector<BarAndPrice> points;
        size_t piece;
        BarAndPrice from, to;
    } cases[] = {
        {ID_TOOL_RETRACEMENT, two, 2, {10, 16.18}, {20, 16.18}},  {ID_TOOL_RETRACEMENT, reversed, 1, {10, -6.18}, {10, 20}},
        {ID_TOOL_GARTLEY, reversed, 3, {10, 13.82}, {20, 13.82}}, {ID_TOOL_PROJECTION, three, 9, {20, 24}, {40, 24}},
        {ID_TOOL_PROJECTION, three, 2, {20, 14}, {20, 30.18}},    {ID_TOOL_EXTENSION, three, 6, {10, 20.18}, {20, 20.18}},
        {ID_TOOL_EXTENSION, three, 24, {0, 20}, {10, 20}},        {ID_TOOL_FIBONACCI_TIME, reversed, 4, {16, 20}, {16, 10}},
        {ID_TOOL_FIBONACCI_TIME, two, 1, {0, 20}, {36, 20}},      {ID_TOOL_FIBONACCI_CYCLES, reversed, 24, {13, 20}, {21, 10}},
        {ID_TOOL_TIME_CYCLES, two, 21, {190, 20}, {190, 10}},     {ID_TOOL_CIRCLES, two, 3, {3, 13.82}, {-3, 6.18}},
        {ID_TOOL_PITCHFORK, three, 2, {0, 10}, {15, 17}},         {ID_TOOL_PITCHFORK, three, 4, {20, 14}, {35, 21}},
        {ID_TOOL_PITCHFORK_SCHIFF, three, 3, {10, 20}, {20, 22}}, {ID_TOOL_PITCHFORK_SCHIFF, three, 4, {20, 14}, {30, 16}},
        {ID_TOOL_PITCHFORK_INSIDE, three, 3, {10, 20}, {25, 19}}, {ID_TOOL_PITCHFORK_INSIDE, three, 4, {15, 17}, {30, 16}},
        {ID_TOOL_PITCHFAN, three, 4, {0, 10}, {12, 18.5}},        {ID_TOOL_PITCHFAN, three, 13, {12, 18.5}, {27, 25.5}},
    };
    for (const auto& c : cases) {
        const CChartLine& piece = Make(c.tool, c.points).Pieces()[c.piece];
        EXPECT_THAT((std::vector{At(piece.anchor1), At(piece.anchor2)}), ElementsAre(c.from, c.to)) << c.tool << " " << c.piece;
    }
    EXPECT_THAT(Make(ID_TOOL_PROJECTION, three).AlertPrices(), testing::Pointwise(testing::DoubleNear(1e-9), {20.18, 21.86, 24.0, 30.18}));
    EXPECT_EQ(Make(ID_TOOL_TIME_CYCLES, two).Pieces()[0].factor, 33816577);
    EXPECT_THAT(Make(ID_TOOL_RAY, {{0, 20.06}, {1, 7}}).GetDescription(kPriceDecimal2),
                testing::MatchesRegex(R"(Ray \([0-9/]{10}-..:.., 20\.06\) - \([0-9/]{10}-..:.., 7\.00\))"));
}

TEST_F(Drawings, LabelsOfCloseLevelsStepAside) {
    const CPoint points[] = {{200, 150}, {300, 210}, {340, 200}};
    const std::pair<UINT, size_t> cases[] = {
        {ID_TOOL_RETRACEMENT, 9}, {ID_TOOL_EXTENSION, 7}, {ID_TOOL_FIBONACCI_TIME, 22}, {ID_TOOL_CIRCLES, 9}};
    for (const auto& [tool, labels] : cases) {
        Place(tool, points);
        const auto& texts = Line(Count() - 1).Layout(Axes()).Texts();
        EXPECT_EQ(texts.size(), labels) << tool;
        for (size_t i = 0; i < texts.size(); ++i) {
            CRect digits = texts[i].box;
            digits.DeflateRect(0, digits.Height() / 3);
            for (size_t j = 0; j < i; ++j) EXPECT_FALSE(Overlap(digits, texts[j].box)) << texts[i].text << " over " << texts[j].text;
        }
    }
    const auto& circles = Line(Count() - 1).Layout(Axes());
    for (const auto& text : circles.Texts()) {
        const auto own = std::ranges::find(circles.Strokes(), text.piece, &Figures::Stroke::piece);
        EXPECT_TRUE(own->box.PtInRect(text.box.CenterPoint())) << text.text << " beside its circle";
    }
}

TEST_F(Drawings, ARetracementToTheNewestBarHasWholeLabels) {
    const int edge = Axes().Rect().right;
    const CPoint points[] = {{edge - 200, 300}, {edge - 12, 60}};
    Place(ID_TOOL_RETRACEMENT, points);
    const CLine& levels = Line();
    for (const int scrolled : {0, 3, -2}) {
        view->ScrollAndRefresh(scrolled);
        const auto& texts = levels.Layout(Axes()).Texts();
        EXPECT_GT(texts.size(), 4u);
        for (const auto& text : texts) {
            EXPECT_EQ(text.box.Width(), Axes().TextExtent(text.text).cx) << text.text;
            EXPECT_LE(text.box.right, edge) << text.text;
        }
    }
}

TEST_F(Drawings, LabelsOfCloseLevelsAtTheNewestBarStayNearThem) {
    const int edge = Axes().Rect().right;
    const CPoint points[] = {{edge - 40, 300}, {edge - 12, 270}};
    Place(ID_TOOL_RETRACEMENT, points);
    const auto& texts = Line().Layout(Axes()).Texts();
    EXPECT_GT(texts.size(), 2u);
    for (const auto& text : texts) EXPECT_GE(text.box.left, edge - 2 * Axes().TextExtent(text.text).cx) << text.text;
}

TEST_F(Drawings, LevelsThatBeganBeforeThePaneAreLabelledAtItsEdge) {
    const CRect pane = Axes().Rect();
    const BarIndex first = Axes().BarAt(pane.left);
    const double low = Axes().AnchorAt({pane.left, pane.bottom - 60})->pr, high = Axes().AnchorAt({pane.left, pane.top + 60})->pr;
    const std::pair<UINT, std::vector<BarAndPrice>> cases[] = {
        {ID_TOOL_RETRACEMENT, {{first - 100, low}, {first - 10, high}}},
        {ID_TOOL_PROJECTION, {{first - 100, low}, {first - 50, (low + high) / 2}, {first - 10, low}}},
        {ID_TOOL_EXTENSION, {{first - 100, low}, {first - 10, high}, {first + 80, low}}}};
    for (const auto& [tool, points] : cases) {
        const CLine& levels = Make(tool, points);
        for (const int scrolled : {0, 3, -5}) {
            view->ScrollAndRefresh(scrolled);
            const auto& texts = levels.Layout(Axes()).Texts();
            EXPECT_GT(texts.size(), 2u) << tool;
            for (const auto& text : texts) {
                EXPECT_GE(text.box.left, pane.left) << tool << " " << text.text;
                EXPECT_EQ(text.box.Width(), Axes().TextExtent(text.text).cx) << tool << " " << text.text;
            }
            EXPECT_TRUE(ShowsNoTraces()) << tool << " " << scrolled;
        }
    }
}

TEST_F(Drawings, LevelsOfBondsAreLabelledIn32nds) {
    constexpr uint8_t k32nds = 5;
    ScriptedRecords& bonds = AddSeries(5 * ETime::kMinute, 127);
    bonds.priceType = k32nds;
    ShowSeries(bonds);
    EXPECT_THAT(Labels(Make(ID_TOOL_RETRACEMENT, {{-60, 126}, {-50, 127}})), testing::Contains("126'16 (50%)"));
}

TEST_F(Drawings, LevelsOfMillionsAreLabelledLikeTheScale) {
    ShowSeries(AddSeries(ETime::kDaily, 5e6));
    const CLine& levels = Make(ID_TOOL_RETRACEMENT, {{-60, 5e6}, {-50, 5e6 - 10}});
    EXPECT_THAT(Labels(levels),
                testing::AllOf(testing::Contains("4999995.00 (50%)"), testing::Not(testing::Contains(testing::HasSubstr("e+")))));
}

TEST_F(Drawings, AChannelFitsTheBarsAndTravelsInTheOldFormat) {
    const double closes[] = {1, 3, ScriptedRecords::kNone, 5}; // the gap counts as 3
    for (size_t i = 0; i < 4; ++i) records.At(996 + i)[3] = closes[i];
    const std::vector<CChartLine> pieces = Make(ID_TOOL_REGRESSION, {{-3, 0}, {50, 0}}).Pieces();
    EXPECT_EQ(At(pieces[3].anchor1), (BarAndPrice{-3, 1.2}));
    EXPECT_EQ(At(pieces[1].anchor2), (BarAndPrice{0, 4.8 + 2 * std::sqrt(0.8 / 3)}));
    const std::string stored = Stored();
    Prefs().m_bWorkspaceFormat3 = 1;
    const std::string old = Stored();
    Prefs().m_bWorkspaceFormat3 = 0;
    EXPECT_LT(old.size(), stored.size());
    Restore(old);
    EXPECT_TRUE(std::equal(pieces.begin() + 1, pieces.end(), Line().Pieces().begin() + 1));
}

TEST_F(Drawings, ARefitWaitsUntilItsBarsAreLoaded) {
    Place(ID_TOOL_REGRESSION);
    const auto before = Line().Pieces()[1];
    auto edited = Line().Clone();
    drive::OnNextDialog(1573, [](CDialog& dialog) {
        drive::Set(dialog, ControlOf(1, kRatio), "3");
        drive::Click(dialog, IDOK);
    });
    edited->EditProperties(nullptr, false);
    Line().ApplyProperties(*edited, true);
    Restore(Stored());
    ShowSeries(AddSeries(ETime::kMinute)); // its 300 minutes begin within the channel
    EXPECT_EQ(Line().Pieces()[1], before);
    ShowSeries(records);
    EXPECT_EQ(Line().Pieces()[1].anchor1.tm, before.anchor1.tm);
    EXPECT_GT(Line().Pieces()[1].anchor1.pr, before.anchor1.pr);
}

TEST_F(Drawings, APointOfAWeeklyChartLiesInItsWeek) {
    ShowSeries(AddSeries(ETime::kWeekly));
    CCharPoint sunday, monday;
    ASSERT_TRUE(Axes().MoveToBar(sunday, -2));
    ShowSeries(records);
    ASSERT_TRUE(Axes().MoveToBar(monday, Axes().BarOf(sunday)));
    EXPECT_EQ(monday.tm.GetDate(), sunday.tm + ETime(ETime::kDay));
    CCharPoint evening{monday.tm.GetDate() + ETime(23 * ETime::kHour)}, last;
    ASSERT_TRUE(Axes().MoveToBar(last, Axes().BarOf(evening)));
    EXPECT_EQ(last.tm.GetDate(), monday.tm.GetDate());
}

// Three ticks a time, and its answers stop at both ends.
struct Ticks : ScriptedRecords {
    using ScriptedRecords::ScriptedRecords;
    static constexpr int64_t kStart = 3'000'000'000; // long before the session's time
    int32_t GetIndex(ETime time, bool*) override {
        return int32_t(std::clamp<int64_t>(m_dataFirst + (time.GetValue() - kStart) * 3 + 2, m_dataFirst, m_dataLast));
    }
    bool GetETime(int32_t record, int16_t, uint32_t* out) override {
        if (record < m_dataFirst || record > m_dataLast) return false;
        *out = uint32_t(kStart + (record - m_dataFirst) / 3);
        return true;
    }
};

TEST_F(Drawings, EachTickCanHoldAnAnchor) {
    Ticks& ticks = AddSeries<Ticks>(ETime::kTicks);
    ShowSeries(ticks);
    const BarIndex last = view->m_pHScale->GetNewestIndex();
    for (BarIndex bar = last - 305; bar < last + 5; ++bar) {
        CCharPoint anchor;
        ASSERT_TRUE(Axes().MoveToBar(anchor, bar));
        EXPECT_EQ(Axes().BarOf(anchor), bar);
    }
    const double price = ticks.Last()[3];
    Make(ID_TOOL_LINE, {{last - 7, price}, {last + 4, price}});
    Restore(Stored());
    Picture();
    ticks.Add(ScriptedRecords::Bars(30, price));
    view->ScrollAndRefresh(20);
    Picture();
    const auto& ends = Line().Layout(Axes()).Points();
    ASSERT_EQ(ends.size(), 2u);
    EXPECT_EQ(ends[0].x, Axes().X(last - 7));
    EXPECT_EQ(ends[1].x, Axes().X(last + 10) + 1); // the first tick of its time has come
}

// Its calendar can lose bars, as when a holiday becomes known.
struct ChangingCalendar : ScriptedRecords {
    using ScriptedRecords::ScriptedRecords;
    int32_t GetIndex(ETime time, bool* approximate) override {
        if (time == watched) ++lookups;
        const int32_t record = ScriptedRecords::GetIndex(time, approximate);
        return record < m_dataLast - 20 ? record + lost : record;
    }
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override {
        return ScriptedRecords::GetETime(record < m_dataLast - 20 ? record - lost : record, which, out);
    }
    void Lose(int32_t bars) {
        lost = bars;
        NotifyReset(true);
    }
    ETime watched;
    int32_t lookups = 0, lost = 0;
};

TEST_F(Drawings, AnchorsAreLookedUpAgainOnlyWhenBarsHaveOtherNumbers) {
    ChangingCalendar& series = AddSeries<ChangingCalendar>(5 * ETime::kMinute);
    ShowSeries(series);
    const BarIndex bar = view->m_pHScale->GetNewestIndex() - 60;
    const double price = Axes().AnchorAt({300, 200})->pr;
    const CLine& line = Make(ID_TOOL_LINE, {{bar, price}, {bar + 10, price}});
    series.watched = line.GetPoint(0).tm;
    view->ScrollAndRefresh(-3);
    EXPECT_EQ(line.Layout(Axes()).Points().at(0).x, Axes().X(bar));
    EXPECT_EQ(series.lookups, 0);
    series.Lose(5);
    EXPECT_EQ(line.Layout(Axes()).Points().at(0).x, Axes().X(bar + 5));
}

TEST_F(Drawings, AMoveKeepsTimesWithinTheBars) {
    Place(ID_TOOL_TIME_CYCLES);
    Place(ID_TOOL_RAY, std::vector<CPoint>{{300, 200}, {310, 250}});
    const auto before = Line().Pieces(), ray = Line(1).Pieces();
    ShowSeries(AddSeries(ETime::kDaily, Line().GetPoint(0).pr));
    ASSERT_TRUE(Line().MoveAll(Axes(), 0, [](double price) { return price + 1; }));
    for (size_t i = 0; i < before.size(); ++i) EXPECT_EQ(Line().Pieces()[i].anchor2.tm, before[i].anchor2.tm) << i;

    const BarIndex day = Axes().BarOf(ray[0].anchor1);
    ASSERT_EQ(Axes().BarOf(ray[0].anchor2), day);
    ASSERT_TRUE(Line(1).MoveAll(Axes(), 2, [](double price) { return price; }));
    EXPECT_EQ(Axes().BarOf(Line(1).GetPoint(0)), day + 2);
    EXPECT_EQ(Line(1).GetPoint(1).tm - Line(1).GetPoint(0).tm, ray[0].anchor2.tm - ray[0].anchor1.tm);
}

TEST_F(Drawings, OnALogScaleAMoveKeepsTheSlope) {
    view->m_commands.SetLogScale(1);
    records.At(900)[2] = 1;
    ShowSeries(records);
    Place(ID_TOOL_LINE);
    Select(Line());
    const double ratio = Line().GetPoint(1).pr / Line().GetPoint(0).pr;
    Drag({320, 240}, {320, 340});
    EXPECT_NEAR(Line().GetPoint(1).pr / Line().GetPoint(0).pr, ratio, 1e-9);
    EXPECT_NEAR(PointOf(Line(), 0).y, 400, 1);
}

TEST_F(Drawings, APointDraggedBelowThePaneStaysInView) {
    records.Add(std::vector(400, ScriptedRecords::Bars(1, 50)[0])); // a quiet market, in which a cent is many pixels
    ShowSeries(records);
    Command(ID_TOOL_LINE);
    Drag({200, 200}, {300, 5000});
    EXPECT_TRUE(Axes().Rect().PtInRect(PointOf(Line(), 1))) << PointOf(Line(), 1).y;
}

TEST_F(Drawings, FarAnchorsBendNothing) {
    const CCharPoint seen = *Axes().AnchorAt({400, 200});
    const BarIndex bar = Axes().BarOf(seen);
    const CLine& ray = Make(ID_TOOL_RAY, {{bar - 200000, seen.pr - 2000}, {bar - 199900, seen.pr - 1999}});
    EXPECT_EQ(ray.HitTestSegments(Axes(), ToPixel(Axes().PlaceOf(seen))), 0);

    Figures huge;
    huge.Reset({0, 0, 800, 500});
    huge.AddArc({400, 250 + 5e5}, 8e5, 5e5, 4, {}, 0);
    EXPECT_TRUE(huge.HitTest({400, 252}) && !huge.HitTest({400, 260}));
    EXPECT_LT(huge.Points().size(), 10u);
}

// Also on a fine screen, with levels whose labels stay at the pane's edge, and with a drawing that shows its handles.
TEST_F(Drawings, AScrollShowsWhatANewLayoutGives) {
    for (const ToolRow& row : ToolRows()) Place(row.command);
    Place(ID_TOOL_RETRACEMENT);
    for (CChartLine& piece : Line(Count() - 1).EditPieces()) piece.Set(CChartLine::kOtherSide | CChartLine::kPriceLabel, true);
    Line(3).Select(true);
    Picture();
    const auto drawn = [&] {
        auto image = std::make_shared<PixelImage>();
        image->Make(view->GetClientRect().Size(), 2, 0xFFFFFFFF);
        CImageDC dc(image);
        Lines().Draw(dc);
        return image->pixels;
    };
    const auto scroll = [&](int bars) {
        view->m_pHScale->ScrollBy(bars);
        const auto shifted = drawn();
        for (const auto& line : Lines().GetCurrentGroup()->m_Lines) line->SetHover(false);
        EXPECT_TRUE(shifted == drawn()) << bars;
    };
    for (const bool log : {false, true}) {
        view->m_commands.SetLogScale(log);
        for (const int bars : {1, 1, -5, 30, -1, -70, 45, 200, -201}) scroll(bars);
        records.Add({records.Last(), records.Last()});
        scroll(0);
    }
}

// A selected drawing is always laid out, so it tells what there was to see.
TEST_F(Drawings, OnlyWhatIsOutOfViewIsSparedItsLayout) {
    std::mt19937 random(7);
    const auto within = [&](double range) { return std::uniform_real_distribution(-range, range)(random); };
    const double price = records.Last()[3];
    for (int i = 0; i < 1700; ++i) {
        std::vector<BarAndPrice> points{{BarIndex(within(600)), price * std::exp(within(i % 2 ? 0.1 : 2))}};
        const ToolRow& row = ToolRows()[size_t(i) % ToolRows().size()];
        while (int(points.size()) < row.points)
            points.push_back({points[0].bar + BarIndex(within(i % 5 ? 60 : 1)), points[0].price * std::exp(within(0.2))});
        Make(row.command, points).SetText(std::string(400, 'W') + std::string(200, '\n'));
    }
    for (const int log : {0, 1, 0}) {
        view->m_commands.SetLogScale(log);
        view->ScrollAndRefresh(-90);
        const ChartAxes& axes = Axes();
        size_t spared = 0;
        for (const auto& line : Lines().GetCurrentGroup()->m_Lines) {
            line->Layout(axes);
            if (!line->IsKnownOutOfView(axes)) continue;
            ++spared;
            const auto selected = line->Clone();
            selected->Select(true);
            const Figures& figures = selected->Layout(axes);
            EXPECT_TRUE(figures.Texts().empty() && !Overlap(figures.Area(), axes.Rect())) << line->GetToolName();
            for (const auto& stroke : figures.Strokes())
                EXPECT_FALSE(line->Pieces()[size_t(stroke.piece)].Has(CChartLine::kVisible)) << line->GetToolName();
        }
        EXPECT_GT(spared, Count() / 3);
    }
}

TEST_F(Drawings, AFactoryBlackNoteIsLightOnADarkChart) {
    Place(ID_TOOL_NOTE);
    EXPECT_EQ(Line().Pieces()[0].color, kBlack);
    view->m_crBack = RGB(24, 24, 28);
    EXPECT_GT(GetGValue(Line().ShownColor(Axes(), 0)), 180);
    view->m_crBack = RGB(255, 255, 255);
    EXPECT_EQ(Line().ShownColor(Axes(), 0), kBlack);
}

TEST_F(Drawings, LabelsInFactoryColorsCanBeReadOnADarkChart) {
    const COLORREF ground = view->m_crBack = RGB(21, 24, 28);
    Place(ID_TOOL_RETRACEMENT);
    const auto& labels = Line().Layout(Axes()).Texts();
    EXPECT_GT(labels.size(), 3u);
    for (const auto& label : labels) EXPECT_GE(ContrastRatio(ground, label.color), kLabelContrast) << label.text;
}

TEST_F(Drawings, ALevelBeyondTheCalendarIsNotDrawn) {
    ShowSeries(AddSeries(ETime::kMonthly));
    const CLine& cycles = Make(ID_TOOL_FIBONACCI_CYCLES, {{-40, 50}, {-30, 50.5}});
    EXPECT_FALSE(cycles.Pieces()[14].anchor1.IsSet());
    EXPECT_FALSE(cycles.Pieces()[33].anchor2.IsSet());
    EXPECT_TRUE(cycles.Pieces()[1].anchor2.IsSet());
    Restore(Stored());
    EXPECT_THAT(Labels(Line()), ElementsAre("0", "8", "13", "21", "34", "55", "89")); // the last ones right of the pane
}

TEST_F(Drawings, ShiftStraightensAndTheMagnetSnaps) {
    Command(ID_TOOL_LINE);
    Drag({200, 200}, {300, 245}, MK_SHIFT);
    EXPECT_EQ(Line(0).GetPoint(1).pr, Line(0).GetPoint(0).pr);
    Drag({200, 200}, {240, 300}, MK_SHIFT);
    EXPECT_EQ(Line(1).GetPoint(1).tm, Line(1).GetPoint(0).tm);
    Drag({200, 200}, {300, 80}, MK_SHIFT);
    EXPECT_NEAR(PointOf(Line(2), 1).x - 200, 200 - PointOf(Line(2), 1).y, 5);

    const double high = records.At(979)[1];
    Command(ID_PRICE_MAGNET);
    EXPECT_EQ(GetProfileIntById("Lines", "Magnet", 0), 1);
    EXPECT_EQ(Axes().AnchorAt(ToPixel({Axes().X(-20), Axes().Y(high) - 8}))->pr, high);
    EXPECT_GT(Axes().AnchorAt(ToPixel({Axes().X(-20), Axes().Y(high) - 9}))->pr, high);
}

TEST_F(Drawings, ArrowKeysMoveTheSelectedLineByCents) {
    constexpr CPoint kLow[] = {{260, 340}, {380, 350}}; // a handle stays in sight
    Prefs().Read();
    Place(ID_TOOL_LINE, kLow);
    Select(Line());
    Line().SetPoint(0, {Line().GetPoint(0).tm, 10.005});
    const BarIndex bar = Axes().BarOf(Line().GetPoint(0));
    for (int cents = 1001; cents < 1100; ++cents) {
        view->SendMessage(WM_KEYDOWN, VK_UP);
        ASSERT_EQ(Line().GetPoint(0).pr, cents / 100.0);
    }
    view->SendMessage(WM_KEYDOWN, VK_DOWN);
    view->SendMessage(WM_KEYDOWN, VK_LEFT);
    EXPECT_EQ(At(Line().GetPoint(0)), (BarAndPrice{bar - 1, 10.98}));

    // A clone too, which then stays there.
    Lines().HitSelectedLine();
    Command(ID_HIT_LINE_CLONE);
    for (int i = 0; i < 2; ++i) view->SendMessage(WM_KEYDOWN, VK_DOWN);
    MoveNow({300, 100});
    ASSERT_EQ(Count(), 2u);
    EXPECT_EQ(At(Line(0).GetPoint(0)), (BarAndPrice{bar - 1, 10.98}));
    EXPECT_EQ(At(Line(1).GetPoint(0)), (BarAndPrice{bar - 1, 10.96}));
    EXPECT_EQ(Lines().GetSelectedLine(), &Line(1));

    // Who has begun to scroll goes on with that.
    view->SendMessage(WM_KEYDOWN, VK_HOME);
    view->SendMessage(WM_KEYDOWN, VK_LEFT);
    EXPECT_EQ(At(Line(1).GetPoint(0)), (BarAndPrice{bar - 1, 10.96}));
}

TEST_F(Drawings, ArrowKeysKeepTheSlopeOfALineOnACurrency) {
    Prefs().Read();
    records.priceType = kPriceDecimal4;
    view->RefreshPanes(true);
    view->UpdateWindow();
    Place(ID_TOOL_LINE);
    Select(Line());
    const double rise = 0.0031, price = Line().GetPoint(0).pr;
    Line().SetPoint(1, {Line().GetPoint(1).tm, price + rise});
    view->SendMessage(WM_KEYDOWN, VK_UP);
    EXPECT_NEAR(Line().GetPoint(0).pr, price + 0.0001, 0.0001);
    EXPECT_NEAR(Line().GetPoint(1).pr - Line().GetPoint(0).pr, rise, 0.0001);
}

TEST_F(Drawings, ADoubleClickLeavesNothingUnseen) {
    const auto doubleClick = [this](CPoint at) {
        Click(at);
        Send(WM_LBUTTONDBLCLK, at);
        Release(at);
    };
    for (const UINT tool : {ID_TOOL_LINE, ID_TOOL_RETRACEMENT}) {
        const size_t before = Count();
        Command(tool);
        doubleClick({200, 200});
        EXPECT_EQ(Count(), before) << tool;
        Click({300, 250});
        EXPECT_EQ(Count(), before + 1) << tool;
    }
    Command(ID_TOOL_EXTENDED);
    doubleClick({200, 100});
    ASSERT_EQ(Count(), 3u);
    EXPECT_EQ(Line(2).HitTestSegments(Axes(), {600, 100}), 0);
}

TEST_F(Drawings, TheNearestLineIsHitUnlessAnotherIsSelected) {
    Command(ID_TOOL_LINE);
    Drag({100, 200}, {300, 200});
    Drag({100, 206}, {300, 206});
    Command(ID_TOOL_POINTER);
    const int y = PointOf(Line(1), 0).y;
    EXPECT_EQ(Lines().HitTestLines({200, y - 2}), &Line(1));
    Click({200, 198});
    EXPECT_EQ(Lines().HitTestLines({200, y - 2}), &Line(0));
    EXPECT_FALSE(Lines().HitTestLines({200, 20}));
    EXPECT_EQ(Lines().GetHitLine(), &Line(0)) << "the commands go on meaning the clicked one";
}

TEST_F(Drawings, APullFromALineThatIsNotSelectedPullsTheChart) {
    Place(ID_TOOL_LINE);
    Command(ID_TOOL_POINTER);
    const auto pieces = Line().Pieces();
    const CPoint first = PointOf(Line(), 0), second = PointOf(Line(), 1), middle{(first.x + second.x) / 2, (first.y + second.y) / 2};
    Drag(middle, middle + CSize{100, 0});
    EXPECT_EQ(Lines().GetSelectedLine(), nullptr);
    EXPECT_NEAR(PointOf(Line(), 0).x, first.x + 100, 10);
    Click(middle + CSize{100, 0});
    EXPECT_EQ(Lines().GetSelectedLine(), &Line());
    EXPECT_EQ(Line().Pieces(), pieces);
}

TEST_F(Drawings, ALineWhoseHandlesAreOutOfSightIsNotMovedAndGoesOnlyWithAYes) {
    constexpr CPoint kLevel[] = {{260, 250}, {300, 250}};
    Place(ID_TOOL_EXTENDED, kLevel);
    Select(Line());
    const auto pieces = Line().Pieces();
    view->ScrollBars(-150);
    view->UpdateWindow();
    const CPoint handle = PointOf(Line(), 0), onLine{400, handle.y};
    ASSERT_FALSE(Axes().Rect().PtInRect(handle));
    Drag(onLine, onLine + CSize{60, 2});
    EXPECT_FALSE(Lines().OnKey(VK_UP));
    EXPECT_EQ(Line().Pieces(), pieces);
    EXPECT_NEAR(PointOf(Line(), 0).x, handle.x + 60, 10) << "the chart was pulled";
    for (const int answer : {IDNO, IDYES}) {
        std::string question;
        drive::OnNextMessageBox(answer, &question);
        EXPECT_TRUE(Lines().DeleteSelectedLine());
        EXPECT_THAT(question, testing::HasSubstr("Extended"));
        EXPECT_EQ(Count(), answer == IDNO ? 1u : 0u);
    }
}

TEST_F(Drawings, StudyPanesHaveTheirOwnAndShowVerticalLines) {
    ASSERT_TRUE(view->AddPane(0, true, kRsiStudy));
    view->LayoutPanes();
    view->UpdateWindow();
    const CPoint below = view->GetPane(1)->GetRect().CenterPoint();
    Command(ID_TOOL_PITCHFORK);
    Drag({100, 100}, {200, 200});
    Command(ID_TOOL_GARTLEY);
    Drag(below, below + CSize{50, 20});
    Command(ID_TOOL_LINE);
    Click({100, 100});
    Drag(below, {500, 100}); // gives up the first one, and stays in its pane
    EXPECT_EQ(Count(0), 0u);
    ASSERT_EQ(Count(1), 1u);
    EXPECT_NEAR(Axes(1).Y(Line(0, 1).GetPoint(1).pr), view->GetPane(1)->GetRect().top, 2);

    Command(ID_TOOL_EXTENDED);
    Drag({100, 100}, {110, 200}, MK_SHIFT);
    Command(ID_TOOL_POINTER);
    const CPoint through{PointOf(Line(), 0).x, below.y};
    Click(through);
    Drag(through, through + CSize{40, 0});
    EXPECT_EQ(PointOf(Line(), 0).x, through.x + 40);
    EXPECT_TRUE(ShowsNoTraces());
    EXPECT_EQ(drive::Pixel(*view, through + CSize{40, 0}), Line().ShownColor(Axes(), 0));
}

TEST_F(Drawings, AnotherSymbolLosesNoFinishedDrawing) {
    Place(ID_TOOL_LINE);
    const auto before = Line().Pieces();
    Select(Line());
    Press({320, 240});
    MoveNow({100, 100});
    ShowSeries(records, "NYSE:OTHER");
    Release({100, 100});
    ShowSeries(records);
    EXPECT_EQ(Line().Pieces(), before);

    Command(ID_TOOL_NOTE);
    Click({100, 100});
    NoteField()->SetWindowText("half typed");
    ShowSeries(records, "NYSE:OTHER");
    EXPECT_FALSE(NoteField());
    ShowSeries(records);
    EXPECT_EQ(Line(1).GetNote()->text, "half typed");
}

TEST_F(Drawings, SavingLeavesAHalfDrawnLineInHandAndOutOfTheFile) {
    Command(ID_TOOL_LINE);
    Click(kPoints[0]);
    MoveNow(kPoints[1]);
    const std::string stored = Stored();
    Click(kPoints[2]);
    ASSERT_EQ(Count(), 1u);
    EXPECT_EQ(Axes().BarOf(Line().GetPoint(1)), Axes().BarAt(kPoints[2].x));
    Restore(stored);
    EXPECT_EQ(Count(), 0u);
}

TEST_F(Drawings, NotesAreTypedInPlaceAndMinimized) {
    Place(ID_TOOL_NOTE);
    CPoint inside = PointOf(Line(), 0) + CSize{8, 6};
    const int before = inside.x;
    Click(inside);
    Send(WM_LBUTTONDBLCLK, inside);
    MoveNow(inside + CSize{60, 0});
    Release(inside + CSize{60, 0});
    EXPECT_FALSE(Line().IsMinimized()) << "pulled at once, it moves";
    inside.x = PointOf(Line(), 0).x + 8;
    EXPECT_NEAR(inside.x, before + 60, 5);
    Send(WM_LBUTTONDBLCLK, inside);
    Release(inside);
    EXPECT_TRUE(Line().IsMinimized());
    EXPECT_TRUE(ShowsNoTraces());
    Command(ID_NOTES_DISPLAY_ALL);
    Click(inside);
    Click(inside);
    ASSERT_TRUE(NoteField());
    EXPECT_EQ(NoteField()->GetWindowText(), "Support\r\nheld twice");
    NoteField()->SetWindowText("");
    NoteField()->SendMessage(WM_CHAR, VK_ESCAPE);
    EXPECT_FALSE(NoteField());
    EXPECT_EQ(Count(), 0u);
}

TEST_F(Drawings, ALongNoteAtTheRightEdgeCanBeReadAndDragged) {
    const CRect pane = Axes().Rect();
    const CPoint start{pane.right - 60, 200};
    Command(ID_TOOL_NOTE);
    Click(start);
    ASSERT_TRUE(NoteField());
    NoteField()->SetWindowText("Sold half of it before the earnings");
    CRect field = NoteField()->GetWindowRect();
    view->ScreenToClient(field);
    EXPECT_LE(field.right, pane.right);
    Command(ID_TOOL_POINTER);
    const auto box = [&] { return Line().Layout(Axes()).Area(); };
    const CRect written = box();
    EXPECT_LE(written.right, pane.right);
    EXPECT_NEAR(PointOf(Line(), 0).x, start.x, 5) << "It stays with its bar";

    const CPoint frame{written.left - 2, written.top + 5};
    Click(written.CenterPoint());
    Drag(frame, frame + CSize{-100, 0});
    EXPECT_NEAR(box().left, written.left - 100, 5);
    EXPECT_TRUE(ShowsNoTraces());
    for (int i = 0; i < 16; ++i) {
        view->ScrollAndRefresh(-5);
        view->UpdateWindow();
        EXPECT_TRUE(box().right <= pane.right || box().left >= pane.right) << "It comes into view, or leaves it, whole";
    }
    EXPECT_GE(box().left, pane.right);
}

TEST_F(Drawings, DeleteTakesTheSelectedLineOnlyWhileItIsInSight) {
    Place(ID_TOOL_LINE);
    Select(Line());
    view->ScrollBars(-290);
    view->UpdateWindow();
    EXPECT_FALSE(Lines().DeleteSelectedLine());
    view->ScrollBars(290);
    view->UpdateWindow();
    view->InvalidateRect({0, 0, 5, 5}); // as for a trade, which leaves the line alone
    view->UpdateWindow();
    EXPECT_TRUE(Lines().DeleteSelectedLine());
}

TEST_F(Drawings, ALineWhoseHandlesLieBehindTheQuotesIsNeitherPulledNorDeletedUnasked) {
    Place(ID_TOOL_EXTENDED);
    Select(Line());
    CWnd quotes;
    quotes.Create("", "", WS_CHILD | WS_VISIBLE, {200, 170, 420, 310}, view);
    const auto before = Line().Pieces();
    Drag({200, 360}, {180, 360});
    EXPECT_EQ(Line().Pieces(), before);
    std::string question;
    drive::OnNextMessageBox(IDNO, &question);
    EXPECT_TRUE(Lines().DeleteSelectedLine());
    EXPECT_EQ(question, "Remove the drawing (Extended)? Its handles are out of sight.");
    EXPECT_EQ(Count(), 1u);
}

TEST_F(Drawings, AddAlertTakesAllMarkedLevelsAlsoThoseOutOfSight) {
    struct Asked : FrameCalls {
        Asked() { SetFrame(this); }
        ~Asked() override { SetFrame(nullptr); }
        bool AskNewAlarm(const AlarmPreset&) override { return ++count; }
        int count = 0;
    } asked;
    constexpr CPoint kFarApart[] = {{260, 350}, {380, 100}};
    Place(ID_TOOL_RETRACEMENT, kFarApart);
    Select(Line());
    Command(ID_LINE_ALERT);
    EXPECT_EQ(asked.count, 9);
}

TEST_F(Drawings, ANoteIsDraggedFromFivePixelsBesideItsFrame) {
    Place(ID_TOOL_NOTE);
    const CPoint corner = PointOf(Line(), 0), beside = corner + CSize{-8, 6};
    EXPECT_FALSE(Lines().HitTestLines(beside));
    Click(corner + CSize{8, 6});
    Drag(beside, beside + CSize{40, 0});
    EXPECT_EQ(PointOf(Line(), 0), (corner + CSize{40, 0}));
    EXPECT_TRUE(ShowsNoTraces());
}

TEST_F(Drawings, ChangeAllMovesTheLevelsOfAllAndRemovesAll) {
    Place(ID_TOOL_FIBONACCI_TIME);
    const CLine& other = Make(ID_TOOL_FIBONACCI_TIME, {{-500, 50}, {-490, 51}});
    Make(ID_TOOL_RAY, {{-500, 5}, {-490, 5}});
    Select(Line());
    Edit(ID_LINES_OF_TYPE, 1690, ControlOf(2, kRatio), "300");
    EXPECT_EQ(At(other.Pieces()[2].anchor1).bar, -460);
    Edit(ID_LINES_OF_SYMBOL, 1781, 1036, "4");
    EXPECT_EQ(other.Pieces()[2].width, 4);
    EXPECT_EQ(other.Pieces()[2].color, kGreen);
    EXPECT_EQ(Line(2).Pieces()[0].color, kBlue);
    for (const auto& [answer, left] : {std::pair(IDNO, 3u), {IDYES, 1u}}) {
        std::string question;
        drive::OnNextMessageBox(answer, &question);
        Edit(ID_LINES_OF_SYMBOL_AND_TYPE, 1690, ControlOf(2, kRatio), "no number", kRemoveLine);
        EXPECT_EQ(question, "Remove 2 lines of NYSE:XYZ?");
        EXPECT_EQ(Count(), left);
    }
}

TEST_F(Drawings, ValuesAreCheckedAtOkAndSameBoxesFollowSilently) {
    Place(ID_TOOL_PITCHFAN);
    Select(Line());
    RunDialog(ID_HIT_PREFERENCES, 1665, [](CDialog& dialog) {
        std::string message;
        drive::OnNextMessageBox(IDOK, &message);
        drive::Set(dialog, ControlOf(6, kWidth), "101");
        EXPECT_EQ(message, "");
        EXPECT_FALSE(dialog.GetDlgItem(ControlOf(10, kStyle))->IsWindowEnabled());
        drive::Click(dialog, IDOK);
        EXPECT_EQ(message, "Enter an integer between 1 and 100.");
        drive::Set(dialog, ControlOf(6, kWidth), "3");
        drive::Click(dialog, IDOK);
    });
    EXPECT_EQ(Line().Pieces()[10].width, 3);
    EXPECT_EQ(Line().Pieces()[11].width, 1);
}

TEST_F(Drawings, TheChartMayCloseUnderADialog) {
    Place(ID_TOOL_REGRESSION);
    Select(Line());
    RunDialog(ID_HIT_PREFERENCES, 1573, [&](CDialog& dialog) {
        view->DestroyWindow();
        drive::Click(dialog, IDOK);
    });
}

TEST_F(Drawings, TheLinesDialogChangesNothingBeforeOk) {
    Place(ID_TOOL_LINE);
    Place(ID_TOOL_RETRACEMENT);
    const std::string stored = Stored();
    for (const UINT button : {IDCANCEL, IDOK}) {
        EXPECT_EQ(Stored(), stored);
        RunDialog(ID_EDIT_LINES, 273, [&](CDialog& dialog) {
            auto& tree = static_cast<CTreeCtrl&>(*dialog.GetDlgItem(1231));
            tree.SetFocus();
            drive::Click(dialog, 1105);
            EXPECT_TRUE(tree.GetRootItem()) << "nothing was chosen";
            drive::Click(dialog, 1063);
            const HTREEITEM group = tree.GetChildItem(tree.GetRootItem());
            EXPECT_EQ(tree.GetItemText(group), "NYSE:XYZ");
            tree.SelectItem(tree.GetChildItem(group));
            drive::Click(dialog, 1105);
            EXPECT_EQ(tree.GetSelectedItem(), tree.GetChildItem(group));
            drive::OnNextDialog(1705, [](CDialog& levels) {
                drive::Set(levels, ControlOf(2, kRatio), "100");
                drive::Click(levels, IDOK);
            });
            dialog.SendMessage(WM_COMMAND, 1106);
            drive::Click(dialog, button);
        });
    }
    ASSERT_EQ(Count(), 1u);
    EXPECT_DOUBLE_EQ(Line().Pieces()[2].anchor1.pr, Line().GetPoint(0).pr);
}

TEST_F(Drawings, ARetracementOfTenPiecesGetsTheOtherLevelsHidden) {
    Place(ID_TOOL_RETRACEMENT);
    const auto pieces = Line().Pieces();
    Written([&](StreamData& stream) {
        stream.OpenBlock();
        stream.PutDWord(2u);
        stream.PutLong(10);
        for (size_t i = 0; i < 10; ++i) pieces[i].Save(stream);
    });
    StreamData stream;
    ASSERT_TRUE(stream.Open(ScratchFile(), false));
    const auto old = CreateLine(nullptr, ID_TOOL_RETRACEMENT);
    ASSERT_TRUE(old->Load(stream));
    EXPECT_TRUE(std::equal(pieces.begin(), pieces.begin() + 10, old->Pieces().begin()));
    EXPECT_EQ(old->Pieces()[10].flags, pieces[21].flags);
    EXPECT_EQ(old->Pieces()[10].percent, 261.8);
}

// Written out by hand, as files of other versions have it.
TEST_F(Drawings, TheRetracementsDefaultsLieInTheirBlocks) {
    const std::string expected = Written([](StreamData& stream) {
        const auto rows = [&](int first, int end) {
            for (int i = first; i < end; ++i) {
                const Level level = i == 0 ? Plain(kYellow, 3) : i == 1 ? Plain(kSilver) : kFibonacciLevels[size_t(i - 2)];
                const int row = stream.OpenBlock();
                stream.PutLong(level.pen.shown), stream.PutDouble(level.ratio), stream.PutLong(level.pen.width),
                    stream.PutDWord(level.pen.color);
                stream.OpenBlock();
                stream.PutLong(level.alert), stream.PutLong(0);
                stream.CloseBlock(row);
            }
        };
        stream.OpenBlock();
        stream.PutLong(1), stream.PutLong(1), stream.PutLong(0);
        rows(0, 10);
        stream.PutLong(1), stream.PutLong(0), stream.PutDouble(1.0);
        const int more = stream.OpenBlock();
        stream.OpenBlock();
        rows(10, 14);
        stream.OpenBlock();
        rows(14, 22);
        stream.CloseBlock(more);
        stream.OpenBlock();
        stream.PutLong(1);
    });
    EXPECT_EQ(Written([](StreamData& stream) { RetracementTool().SaveDefaults(stream); }), expected);
}

TEST_F(Drawings, DamagedDefaultsGiveToolsThatWork) {
    SaveLineDefaults();
    const std::string path = PathJoin(GetUserFolder(), "LineDefaults.dat"), sound = BytesOf(path);
    ASSERT_GT(sound.size(), 5000u);
    for (size_t at = 0; at < sound.size(); at += 397) {
        std::string damaged = sound.substr(0, at + 900);
        damaged.replace(at, 4, "\xff\xff\xff\x7f");
        PutBytes(path, damaged);
        LoadLineDefaults();
        for (const ToolRow& row : ToolRows()) {
            const auto line = CreateLine(nullptr, row.id);
            for (const CChartLine& piece : line->Pieces())
                ASSERT_TRUE(piece.width >= 0 && piece.width <= 100 && piece.penStyle >= 0 && piece.penStyle <= 4
                            && std::isfinite(piece.percent));
        }
    }
}

} // namespace
