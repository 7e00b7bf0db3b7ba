// The window of one chart over scripted records: its panes, input, commands and files.
#include "ECommon/DisplayTime.h"
#include "ECommon/EPrice.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/CommandTable.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/base/SessionState.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/Snapshot.h"
#include "ravolt/chart/tests/MouseMoves.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/tests/ChartWindow.h"
#include "tests/support/Pump.h"
#include "tests/support/TestHome.h"

#include <array>
#include <gtest/gtest.h>

namespace {

using Shares = std::vector<int>;

void Save(const std::string& path, const std::function<void(StreamData&)>& write) {
    StreamData stream;
    ASSERT_TRUE(stream.Open(path, true));
    write(stream);
    ASSERT_TRUE(stream.Commit());
}

} // namespace

TEST(ChartWindow, LooksAfterPrintingAsBefore) {
    const std::string file = TempFolder() + "chart.pdf";
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Kvr"));
    ASSERT_EQ(key.SetText("Printer", "file:" + file), kRegOk);
    ChartWindow chart;
    chart.Show();
    const auto picture = [&] { return CaptureWindow(*chart.view).Image()->pixels; };
    const auto before = picture();
    chart.Command(ID_FILE_PRINT);
    EXPECT_TRUE(FileExists(file));
    EXPECT_TRUE(picture() == before);
    key.DeleteValue("Printer");
}

TEST(ChartWindow, PanesShareItsHeight) {
    ChartWindow chart;
    for (const Shares& expected : {Shares{100}, Shares{75, 25}, Shares{50, 25, 25}, Shares{50, 16, 16, 18}}) {
        EXPECT_EQ(chart.Shares(), expected);
        chart->LayoutPanes();
        int bottom = -4;
        for (const auto& pane : chart->m_arrPanes) {
            EXPECT_EQ(pane->GetRect().top, bottom + 4);
            EXPECT_EQ(pane->GetVScale()->GetRect().top, pane->GetRect().top);
            bottom = pane->GetRect().bottom;
        }
        EXPECT_EQ(bottom, chart->m_pHScale->GetRect().top);
        ASSERT_TRUE(chart->AddPane(0, false));
    }
    chart->RemovePaneAt(0); // the price pane stays
    chart->RemovePaneAt(9);
    EXPECT_EQ(chart.Shares().size(), 5u);
    while (chart->m_arrPanes.size() > 1) chart->RemovePaneAt(1);
    EXPECT_EQ(chart.Shares(), Shares{100});
    for (const CSize size : {CSize{0, 0}, CSize{5, 5}, CSize{3000, 20}}) chart->LayoutPanes(size.cx, size.cy);
}

TEST(ChartWindow, ItsHighestPriceLiesBelowTheSnapshotBar) {
    ChartWindow chart;
    chart.Show();
    CRect bar = chart->GetSnapshotBar()->GetWindowRect();
    chart->ScreenToClient(bar);
    const auto isBelowBar = [&] {
        chart->UpdateWindow();
        const CVScalePane& scale = *chart->GetPricePane()->GetVScale();
        return scale.YFromValue(scale.GetInfo().dMax) > bar.bottom;
    };
    EXPECT_TRUE(isBelowBar());
    chart->GetSnapshotBar()->MoveWindow(CRect(CPoint{0, 150}, bar.Size())); // among the prices, where the user wants it
    EXPECT_TRUE(PumpFor(10000, [&] { return !isBelowBar(); }));
    chart->GetSnapshotBar()->MoveWindow(bar);
    EXPECT_TRUE(PumpFor(10000, isBelowBar));
}

TEST(ChartWindow, HasAsManyBarsAsItsPriceScaleLeavesRoomFor) {
    ChartWindow chart;
    chart.Show();
    for (const int height : {-30, -8, -11}) {
        chart->m_lfChart.lfHeight = height;
        chart->ApplyFont();
        int32_t first = 0, last = 0;
        ASSERT_TRUE(chart->GetMainRecordSet()->GetRecRange(&first, &last));
        EXPECT_EQ(last - first + 1, chart->m_pHScale->ComputeNRecs()) << height;
    }
}

TEST(ChartWindow, SeparatorsAndPanesCanBeDragged) {
    ChartWindow chart;
    chart.Show();
    chart->AddPane(0, false);
    chart->AddPane(0, false);
    chart->LayoutPanes();
    const auto drag = [&](CPoint from, CPoint to) {
        drive::Mouse(*chart.view, "press", from);
        MoveMouse(*chart.view, to);
        drive::Mouse(*chart.view, "release", to);
    };
    const int separator = chart->m_arrPanes[2]->GetRect().top - 2;
    const int all = chart->m_arrPanes[2]->GetRect().bottom - chart->m_arrPanes[1]->GetRect().top;
    drag({100, separator}, {100, separator - all / 4});
    EXPECT_EQ(chart.Shares()[0], 50);
    EXPECT_NEAR(chart.Shares()[1], 13, 1);
    EXPECT_EQ(chart.Shares()[1] + chart.Shares()[2], 50);

    // Taken a little beside it, it is still what is pulled, and a click alone leaves it where it is.
    const CDataPane* upper = chart->GetPane(1);
    for (const int beside : {-5, 4}) {
        const Shares before = chart.Shares();
        const CPoint from{100, chart->GetPane(2)->GetRect().top - 2 + beside};
        drag(from, from);
        EXPECT_EQ(chart.Shares(), before);
        drag(from, from + CPoint{0, all / 6});
        EXPECT_NEAR(chart.Shares()[1], before[1] + 8, 1) << beside;
        EXPECT_EQ(chart->GetPane(1), upper) << beside;
    }

    const CDataPane *second = chart->GetPane(1), *third = chart->GetPane(2);
    const CPoint start{100, second->GetRect().CenterPoint().y}, below{100, third->GetRect().CenterPoint().y};
    drag(start, below + CPoint{2 * (below.y - start.y), 0}); // through the past, by a hand that sinks
    EXPECT_EQ(chart->GetPane(1), second);
    drag(second->GetRect().CenterPoint(), third->GetRect().CenterPoint());
    EXPECT_EQ(chart->GetPane(1), third);
    EXPECT_EQ(chart->GetPane(2), second);

    // Pulled over the prices it stays, and the next click is free for others.
    drag(third->GetRect().CenterPoint(), chart->GetPane(0)->GetRect().CenterPoint());
    EXPECT_EQ(chart->GetPane(1), third);
    EXPECT_EQ(CWnd::GetCapture(), nullptr);
}

TEST(ChartWindow, BarsThatTheUserHasWidenedMarkTheWorkspace) {
    struct Marked : FrameCalls {
        Marked() { SetFrame(this); }
        ~Marked() override { SetFrame(nullptr); }
        void SetWorkspaceDirty(bool on) override { dirty = on; }
        bool dirty = false;
    } frame;
    ChartWindow chart;
    chart.Show();
    frame.dirty = false;
    chart.Command(ID_WIDTH_MORE);
    EXPECT_TRUE(std::exchange(frame.dirty, false));

    const CPoint from = chart->m_pHScale->GetRect().CenterPoint(), to{from.x - 40, from.y};
    drive::Mouse(*chart.view, "press", from);
    MoveMouse(*chart.view, to);
    drive::Mouse(*chart.view, "release", to);
    EXPECT_TRUE(frame.dirty);
}

TEST(ChartWindow, HasOneCursorRowAmongItsPanes) {
    ChartWindow chart;
    chart.Show();
    chart->AddPane(0, false);
    chart->LayoutPanes();
    chart->m_cursor.SetCursorTracking(true);
    chart->UpdateWindow();
    const auto priceUnderCursor = [&](int pane) {
        chart->GetPane(pane)->HandleMouseMove(0, {100, chart->GetPane(pane)->GetRect().CenterPoint().y});
        std::vector<CursorLabel> labels;
        chart->m_cursor.AddCursorLabels(chart->m_nCursorRecord, labels);
        return labels.at(0).m_szText;
    };
    EXPECT_NE(priceUnderCursor(0), "");
    EXPECT_EQ(priceUnderCursor(1), ""); // straight down, on the same bar
}

TEST(ChartWindow, MarksTheClickedPriceWhereverTheMouseGoesThen) {
    constexpr COLORREF kClickMarker = 0xA0A0A0;
    ChartWindow chart;
    chart.Show();
    chart->AddPane(0, false);
    chart->LayoutPanes();
    chart.Command(ID_CLICK_PRICE_LABEL);
    const auto click = [&](CPoint point) {
        MoveMouse(*chart.view, point);
        for (const char* action : {"press", "release"}) drive::Mouse(*chart.view, action, point);
    };
    const CPoint clicked = chart->GetPane(0)->GetRect().CenterPoint(), above{clicked.x, clicked.y - 60};
    const auto markedAt = [&](int y) {
        PumpUntilIdle(); // it is painted
        return drive::Pixel(*chart.view, {chart->GetPane(0)->GetVScale()->GetRect().right - 2, y});
    };
    click(clicked);
    EXPECT_EQ(markedAt(clicked.y), kClickMarker);
    MoveMouse(*chart.view, above);
    EXPECT_EQ(markedAt(clicked.y), kClickMarker);
    click(chart->GetPane(1)->GetRect().CenterPoint());
    EXPECT_EQ(markedAt(clicked.y), kClickMarker) << "another pane has other values";
}

TEST(ChartWindow, ScrollsByWheelAndKeys) {
    ChartWindow chart;
    chart.Show();
    chart->SetFocus();
    const int32_t newest = chart.LastRecord();
    const int page = chart->m_pHScale->ComputeNRecs() / 4 * 3;
    const struct {
        std::function<void()> act;
        int expected;
    } kSteps[] = {
        {[&] {
             drive::Mouse(*chart.view, "wheel 120", {100, 100});
         },
         -1},
        {[&] {
             drive::Mouse(*chart.view, "wheel 360", {100, 100});
         },
         -4},
        {[&] { drive::Key("Left"); }, -5},
        {[&] { drive::Key("Ctrl+Left"); }, -5 - page},
        {[&] { drive::Key("Right"); }, -4 - page},
        {[&] { drive::Key("Home"); }, 0},
        {[&] { chart->SendMessage(WM_VIEW_COMMAND, kScrollRecords, -10); }, -10},
    };
    for (const auto& step : kSteps) {
        step.act();
        PumpFor(5000, [&] { return chart.LastRecord() - newest == step.expected; });
        EXPECT_EQ(chart.LastRecord() - newest, step.expected);
        EXPECT_EQ(chart->m_pHScale->GetLastIndex(), chart.LastRecord()) << "scale and records go together";
    }
    uint32_t time = 0;
    ASSERT_TRUE(chart->GetMainRecordSet()->GetETime(newest - 500, TRecordSet::OpenTime, &time));
    const uint32_t shownInTokyo = time + 14 * ETime::kHour;
    for (const auto& [zone, asked] : {std::pair("America/New_York", time), {"Asia/Tokyo", shownInTokyo}}) {
        chart->SendMessage(WM_VIEW_COMMAND, kScrollRecords, 100);
        SetDisplayTimeZone(zone);
        chart->SendMessage(WM_GO_TO_DATE, asked, 2);
        SetDisplayTimeZone(-300);
        EXPECT_EQ(chart.LastRecord(), newest - 500) << zone;
    }
}

TEST(ChartWindow, ScrollsWithOthersThroughTimesAndToItsOwnNewestBar) {
    ChartWindow quiet, busy;
    for (ChartWindow* chart : {&quiet, &busy}) {
        chart->Show();
        (*chart)->m_scroll.SetTimeSync(true);
    }
    busy.records.Add(ScriptedRecords::Bars(1)); // the other one's is still to come
    const int32_t newest = quiet.LastRecord();
    ASSERT_EQ(busy.LastRecord(), newest + 1);
    const struct {
        UINT key;
        int32_t quiet, busy;
    } kSteps[] = {{VK_HOME, 0, 1},  {VK_LEFT, -1, -1}, {VK_LEFT, -2, -2}, {VK_RIGHT, -1, -1}, {VK_RIGHT, 0, 1},
                  {VK_RIGHT, 1, 2}, {VK_LEFT, 0, 1},   {VK_RIGHT, 1, 2},  {VK_HOME, 0, 1}};
    for (const auto& step : kSteps) {
        quiet->SendMessage(WM_KEYDOWN, step.key);
        for (ChartWindow* chart : {&quiet, &busy}) (*chart)->SendMessage(WM_SYNC_TIME); // as the frame hands it on
        EXPECT_EQ(quiet.LastRecord() - newest, step.quiet) << step.key;
        EXPECT_EQ(busy.LastRecord() - newest, step.busy) << step.key;
    }

    quiet->SendMessage(WM_KEYDOWN, VK_LEFT);
    quiet->SendMessage(WM_KEYDOWN, VK_LEFT);
    quiet->ScrollBars(5); // pulled beyond it
    quiet->OnPulled(5);
    for (ChartWindow* chart : {&quiet, &busy}) (*chart)->SendMessage(WM_SYNC_TIME);
    EXPECT_EQ(std::pair(quiet.LastRecord(), busy.LastRecord()), std::pair(newest, newest + 1));

    // Home fits the prices of all of them.
    const auto topPrice = [&] {
        busy->UpdateWindow();
        return busy->GetPricePane()->GetVScale()->ValueFromY(0);
    };
    busy->RefreshPanes(true);
    const double fitted = topPrice();
    busy->m_scroll.ScrollPrice(50);
    ASSERT_NE(topPrice(), fitted);
    busy->SendMessage(WM_SYNC_TIME, true);
    EXPECT_NEAR(topPrice(), fitted, 0.01);
}

TEST(ChartWindow, GoesOnWithOthersFromTheDateAtTheRight) {
    ChartWindow wide({1200, 500}), narrow({500, 500});
    for (ChartWindow* chart : {&wide, &narrow}) {
        chart->Show();
        (*chart)->m_scroll.SetTimeSync(true);
    }
    const int32_t date = wide.LastRecord() - 500;
    uint32_t time = 0;
    ASSERT_TRUE(wide->GetMainRecordSet()->GetETime(date, TRecordSet::OpenTime, &time));
    const auto places = [&] {
        for (ChartWindow* chart : {&wide, &narrow}) (*chart)->SendMessage(WM_SYNC_TIME);
        return std::pair(wide.LastRecord() - date, narrow.LastRecord() - date);
    };
    for (ChartWindow* chart : {&wide, &narrow}) (*chart)->SendMessage(WM_GO_TO_DATE, time, ChartScroll::kRight);
    EXPECT_EQ(places(), std::pair(0, 0));
    wide->SendMessage(WM_KEYDOWN, VK_RIGHT);
    EXPECT_EQ(places(), std::pair(1, 1));
    narrow->SendMessage(WM_KEYDOWN, VK_RIGHT);
    EXPECT_EQ(places(), std::pair(2, 2));
    narrow->ScrollBars(-10);
    narrow->OnPulled(-10);
    EXPECT_EQ(places(), std::pair(-8, -8));

    // A look at the trades lasts until the bars are back.
    narrow->OnExpressionChanged("NYSE:XYZ,0", "NYSE:XYZ", true);
    wide->SendMessage(WM_KEYDOWN, VK_LEFT);
    EXPECT_EQ(places(), std::pair(-9, -8));
    narrow->OnExpressionChanged("NYSE:XYZ,5", "NYSE:XYZ", false);
    EXPECT_EQ(places(), std::pair(-9, -9));
}

TEST(ChartWindow, KeepsTheTimeOfTheOthersWhileItGrowsAndShrinks) {
    ChartWindow chart, other;
    for (ChartWindow* each : {&chart, &other}) {
        each->Show();
        (*each)->m_scroll.SetTimeSync(true);
    }
    const auto sync = [&] {
        for (ChartWindow* each : {&chart, &other}) (*each)->SendMessage(WM_SYNC_TIME);
    };
    const auto resize = [&](int width) { chart->SetWindowPos(nullptr, 0, 0, width, 500, SWP_NOMOVE | SWP_NOZORDER); };
    const auto isNewestShown = [&] { return chart->m_pHScale->GetBarOffset() >= 0; };
    const auto apart = [&] { return std::abs(chart->MiddleIndex() - other->MiddleIndex()); };

    resize(1600);
    EXPECT_TRUE(isNewestShown());
    chart->m_scroll.ScrollRecords(-12);
    sync();
    resize(800);
    EXPECT_LE(apart(), 1) << "scrolled while it was large";
    for (int pulled = -800; pulled <= 800; pulled += 3) { // at its edge, out and back
        const int32_t before = chart.LastRecord();
        resize(1600 - std::abs(pulled));
        EXPECT_LE(std::abs(chart.LastRecord() - before), 2) << pulled;
        EXPECT_LE(chart->m_pHScale->GetBarOffset(), Prefs().m_nBlankBars) << pulled;
    }
    EXPECT_LE(apart(), 1);
    resize(1600);
    for (ChartWindow* each : {&chart, &other}) each->records.Add(ScriptedRecords::Bars(7));
    resize(800);
    EXPECT_LE(apart(), 1) << "the others have moved on with the new bars";

    chart->m_scroll.ScrollToNewest(); // by a command for all windows
    for (const int width : {1600, 500, 800}) {
        resize(width);
        EXPECT_TRUE(isNewestShown()) << width;
    }
}

TEST(ChartWindow, HasBarsBesideAnyRightMargin) {
    const auto margin = std::exchange(Prefs().m_nBlankBars, 1000);
    ChartWindow chart;
    chart.Show();
    const CHScalePane& scale = *chart->m_pHScale;
    EXPECT_EQ(scale.GetBarOffset(), scale.ComputeNRecs() / 2);
    chart->m_scroll.ScrollToNewest();
    EXPECT_EQ(scale.GetBarOffset(), scale.ComputeNRecs() / 2);
    for (const int width : {400, 900}) {
        chart->SetWindowPos(nullptr, 0, 0, width, 500, SWP_NOMOVE | SWP_NOZORDER);
        EXPECT_EQ(scale.GetBarOffset(), scale.ComputeNRecs() / 2) << width;
    }
    Prefs().m_nBlankBars = margin;
}

TEST(ChartWindow, KeepsTheTimeOfTheOthersAtEverySpacing) {
    ChartWindow chart, wide({1200, 500}, 15 * ETime::kMinute), hourly({500, 500}, 60 * ETime::kMinute), alone;
    ChartWindow* const linked[] = {&chart, &wide, &hourly};
    const auto sync = [&] {
        for (ChartWindow* each : linked) (*each)->SendMessage(WM_SYNC_TIME); // as the frame hands it on
    };
    const auto middles = [&] { return std::array{chart->MiddleIndex(), wide->MiddleIndex(), hourly->MiddleIndex()}; };
    const auto changeSpacing = [](ChartWindow& which, UINT command) {
        for (int i = 0; i < 2; ++i) which.Command(command);
    };
    for (ChartWindow* each : linked) {
        each->Show();
        (*each)->m_scroll.SetTimeSync(true);
    }
    alone.Show();
    alone->ScrollBars(-300);
    const int32_t right = alone.LastRecord();

    for (const UINT command : {ID_SPACING_MORE, ID_SPACING_LESS}) {
        for (ChartWindow* each : linked) {
            changeSpacing(*each, command);
            EXPECT_EQ((*each)->m_pHScale->GetBarOffset(), Prefs().m_nBlankBars) << "the live end stays in sight";
        }
        changeSpacing(alone, command);
        EXPECT_EQ(alone.LastRecord(), right);
    }
    for (const int back : {20, 300}) { // the hourly one then has few newer bars
        chart->m_scroll.ScrollRecords(-back);
        sync();
        const auto before = middles();
        for (const UINT command : {ID_SPACING_LESS, ID_SPACING_MORE, ID_SPACING_MORE, ID_SPACING_RESET})
            for (ChartWindow* each : linked) {
                changeSpacing(*each, command);
                EXPECT_EQ(middles(), before) << back << " " << command;
                sync();
                EXPECT_EQ(middles(), before) << back << " " << command;
            }
    }

    ASSERT_GT(hourly->m_pHScale->GetBarOffset(), 2);
    const int32_t middle = hourly->MiddleIndex();
    for (int pulled = 1; hourly->m_pHScale->GetBarOffset() > -2; ++pulled) { // back over its newest bar
        hourly->ScrollBars(-1);
        hourly->OnPulled(-1);
        sync();
        ASSERT_EQ(hourly->MiddleIndex(), middle - pulled);
    }
}

TEST(ChartWindow, GoesOnByABarWhereOthersGaveItRoomBehindItsNewest) {
    ChartWindow chart, hourly({800, 500}, 60 * ETime::kMinute);
    for (ChartWindow* each : {&chart, &hourly}) {
        each->Show();
        (*each)->m_scroll.SetTimeSync(true);
    }
    const auto press = [&](ChartWindow& which, UINT key) {
        which->SendMessage(WM_KEYDOWN, key);
        for (ChartWindow* each : {&chart, &hourly}) (*each)->SendMessage(WM_SYNC_TIME); // as the frame hands it on
    };
    const int32_t newest = chart->m_pHScale->GetNewestIndex();
    for (int i = 0; i < 100; ++i) press(chart, VK_LEFT);
    const int32_t middle = hourly->MiddleIndex();
    ASSERT_GT(hourly->m_pHScale->GetBarOffset(), Prefs().m_nBlankBars);
    for (int i = 1; i <= 30; ++i) { // at last into the future, where the other one keeps its newest bars in sight
        press(hourly, VK_RIGHT);
        ASSERT_EQ(hourly->MiddleIndex(), middle + i);
        ASSERT_LE(chart->MiddleIndex(), newest);
    }
    for (int i = 1; i <= 30; ++i) press(hourly, VK_LEFT);
    EXPECT_EQ(hourly->MiddleIndex(), middle);
    EXPECT_LT(chart->MiddleIndex(), newest);
    press(chart, VK_HOME);
    EXPECT_EQ(hourly->m_pHScale->GetBarOffset(), Prefs().m_nBlankBars);
}

TEST(ChartWindow, CommandsTurnTheirSettingsOnAndOff) {
    ChartWindow chart;
    chart.Show(50);
    const struct {
        UINT command;
        int ChartSettings::*member;
        std::vector<int> states; // at first and after each command
    } kCases[] = {
        {ID_GRID, &ChartSettings::m_bGrid, {1, 0, 1}},
        {ID_LOG_SCALE, &ChartSettings::m_bLogScale, {0, 1, 0}},
        {ID_AUTO_SCALE_PRICE, &ChartSettings::m_nAutoScale, {1, 2, 0, 2}},
        {ID_AUTO_SCALE_ALL, &ChartSettings::m_nAutoScale, {2, 1, 0, 1}},
        {ID_STYLE_CANDLE, &ChartSettings::m_nChartStyle, {kStyleBar, kStyleCandle, kStyleCandle}},
        {ID_STYLE_BAR, &ChartSettings::m_nChartStyle, {kStyleCandle, kStyleBar}},
        {ID_CURSOR_PRICE_LABEL, &ChartSettings::m_bShowCursorPriceLabel, {0, 1, 0}},
        {ID_CURSOR_TRACKING, &ChartSettings::m_bCursorTracking, {1, 0, 1}}, // the label has turned it on
        {ID_LOCK_CURSOR, &ChartSettings::m_bCursorLocked, {0, 1, 0}},
        {ID_LEADING_ZEROS, &ChartSettings::m_bLeadingZeros, {1, 0, 1}},
    };
    for (const auto& test : kCases)
        for (size_t i = 0; i < test.states.size(); ++i) {
            EXPECT_TRUE(!i || chart.Command(test.command));
            EXPECT_EQ(chart.view->*test.member, test.states[i]) << test.command << " step " << i;
        }
    chart->SendMessage(WM_VIEW_COMMAND, ID_GRID, 0);
    chart->SendMessage(WM_VIEW_COMMAND, ID_GRID, 0); // from another chart: the state, not a toggle
    EXPECT_EQ(chart->m_bGrid, 0);
    EXPECT_EQ(CommandCaption(ID_GRID), std::string("&Grid"));

    const int spacing = chart->m_pHScale->GetBarSpacing(), visible = chart->m_pHScale->ComputeNRecs();
    chart.Command(ID_SPACING_MORE);
    EXPECT_GT(chart->m_pHScale->GetBarSpacing(), spacing);
    EXPECT_LT(chart->m_pHScale->ComputeNRecs(), visible);
    chart.Command(ID_SPACING_RESET);
    EXPECT_EQ(chart->m_pHScale->GetBarSpacing(), spacing);
}

TEST(ChartWindow, FollowsTheCursorOfOtherCharts) {
    ChartWindow chart;
    chart.Show();
    uint32_t time = 0;
    const int32_t record = chart.LastRecord() - 20;
    ASSERT_TRUE(chart->GetMainRecordSet()->GetETime(record, TRecordSet::OpenTime, &time));
    const auto move = [&] { chart->SendMessage(WM_CURSOR_TIME, 0, time); };
    move();
    EXPECT_EQ(chart->GetPane(0)->GetCursorRecord(), kNoRecord) << "without tracking";

    chart.Command(ID_DATA_WINDOW);
    EXPECT_TRUE(chart->m_bCursorTracking && chart->m_cursor.IsDataWindowVisible());
    chart->m_nCursorRecord = record - 1; // from another symbol
    EXPECT_EQ(chart->DataWindowRecord(), chart->m_pHScale->GetNewestIndex());
    move();
    EXPECT_EQ(chart->GetPane(0)->GetCursorRecord(), record);
    EXPECT_EQ(chart->DataWindowRecord(), record);
    std::vector<CursorLabel> labels;
    chart->m_cursor.AddCursorLabels(record, labels);
    double close = 0;
    chart->GetMainRecordSet()->GetRecDouble(record, chart->GetCurve()->m_ixClose, &close);
    const auto found = std::find_if(labels.begin(), labels.end(), [](const CursorLabel& label) { return label.m_szTitle == "Close"; });
    ASSERT_NE(found, labels.end());
    EXPECT_EQ(found->m_szText, PriceDoubleToText(close, kPriceDecimal2));

    // A week that begins between two sessions means the first bar behind the gap.
    const TRecordSet* set = chart->GetMainRecordSet();
    int32_t last = record;
    uint32_t ended = 0, begins = 0;
    while (set->GetETime(last, TRecordSet::CloseTime, &ended) && set->GetETime(last + 1, TRecordSet::OpenTime, &begins)
           && begins <= ended + 1)
        --last;
    ASSERT_GT(begins, ended + 1);
    for (const auto& [next, marked] : {std::pair(begins, last), {begins + 1, last + 1}}) {
        chart->SendMessage(WM_CURSOR_TIME, next, ended + 1);
        EXPECT_EQ(chart->GetPane(0)->GetCursorRecord(), marked);
    }
    move();

    // A table's only when the user wants it.
    ASSERT_TRUE(chart->GetMainRecordSet()->GetETime(record - 3, TRecordSet::OpenTime, &time));
    chart->SendMessage(WM_EXTENDED_CURSOR_TIME, 0, time);
    EXPECT_EQ(chart->GetPane(0)->GetCursorRecord(), record);
    chart.Command(ID_EXT_CURSOR_RECEIVE);
    chart->SendMessage(WM_EXTENDED_CURSOR_TIME, 0, time);
    EXPECT_EQ(chart->GetPane(0)->GetCursorRecord(), record - 3);

    chart.Command(ID_LOCK_CURSOR);
    ASSERT_TRUE(chart->GetMainRecordSet()->GetETime(record - 5, TRecordSet::OpenTime, &time));
    move();
    EXPECT_EQ(chart->GetPane(0)->GetCursorRecord(), record - 3);

    // A locked one keeps its time in another interval, and back.
    ScriptedRecords& hours = *chart.otherSeries.emplace_back(std::make_unique<ScriptedRecords>(chart.session, ETime::kHour));
    hours.Add(ScriptedRecords::Bars(100));
    ASSERT_TRUE(chart->GetMainRecordSet()->GetETime(record - 3, TRecordSet::OpenTime, &time));
    for (ScriptedRecords* series : {&hours, &chart.records}) {
        chart->GetCurve()->SetRecordSet(series->MakeSet().release(), false);
        chart->GetCurve()->Bind();
        chart->RecordsReset(*chart->GetCurve());
        EXPECT_EQ(chart->DataWindowRecord(), chart->GetMainRecordSet()->GetIndex(time, nullptr));
        EXPECT_EQ(chart->DataWindowRecord() == record - 3, series == &chart.records);
    }
}

TEST(ChartWindow, GreysThePriceOfATradeBehindWhichOthersMayBeMissing) {
    constexpr COLORREF kGrey = 0xC0C0C0;
    ChartWindow chart;
    chart.Show(10);
    chart->m_expression.TickFilter().m_options.m_bFilterByVolume = 1;
    for (const bool ticks : {false, true}) {
        chart->m_bTickChart = ticks;
        COLORREF text, back;
        EXPECT_TRUE(chart->GetPricePane()->GetLegendColors(0, text, back));
        EXPECT_EQ(back == kGrey, ticks);
    }
}

TEST(ChartWindow, AWorkspaceKeepsItsFilterOfTrades) {
    const std::string path = TestHome::Folder() + "state";
    ChartWindow chart, other;
    auto& filter = chart->m_expression.TickFilter().m_options;
    filter.m_bFilterByVolume = 1;
    filter.m_dwVolume = 1000;
    Save(path, [&](StreamData& stream) { chart->SaveState(stream); });
    StreamData stream;
    ASSERT_TRUE(stream.Open(path, false) && other->LoadState(stream));
    EXPECT_EQ(other->m_expression.TickFilter().m_options, filter);
}

TEST(ChartWindow, FromAWorkspaceItFollowsThePricesUnlessItRemembersItsRange) {
    const std::string path = TestHome::Folder() + "state";
    for (const int remembers : {0, 1}) {
        ChartWindow chart, other;
        chart->m_nAutoScale = 0;
        chart->m_bRememberVScale = remembers;
        Save(path, [&](StreamData& stream) { chart->SaveState(stream); });
        StreamData stream;
        ASSERT_TRUE(stream.Open(path, false) && other->LoadState(stream));
        EXPECT_EQ(other->GetPricePane()->GetVScale()->IsAutoScale(), !remembers);
    }
}

TEST(ChartWindow, LayoutsBringBackItsLook) {
    const std::string path = TestHome::Folder() + "look.rvl";
    ChartWindow chart, other;
    chart.Show(100);
    for (const UINT command : {ID_STYLE_CANDLE, ID_GRID, ID_LOG_SCALE, ID_AUTO_SCALE_PRICE, ID_CLICK_PRICE_LABEL, ID_DATA_WINDOW,
                               ID_SPACING_MORE, ID_LEADING_ZEROS})
        chart.Command(command);
    chart->m_crDown = 0x123456;
    chart->AddPane(0, false);
    chart->m_nOverlayScaleMethod = 3;
    Save(path, [&](StreamData& stream) { chart->m_files.SaveLayout(stream, true); });

    const auto load = [&](EChartView& view) {
        StreamData stream;
        if (stream.Open(path, false)) view.m_files.LoadLayout(stream);
    };
    other->AddPane(0, false);
    other->AddPane(0, false);
    load(*other.view);
    EXPECT_EQ(other.Shares(), (Shares{75, 25})) << "its own study panes are gone";
    for (const auto member :
         {&ChartSettings::m_nChartStyle, &ChartSettings::m_bGrid, &ChartSettings::m_bLogScale, &ChartSettings::m_nAutoScale,
          &ChartSettings::m_bShowClickPriceLabel, &ChartSettings::m_bCursorTracking, &ChartSettings::m_bLeadingZeros})
        EXPECT_EQ(other.view->*member, chart.view->*member);
    EXPECT_EQ(other->m_crDown, 0x123456u);
    EXPECT_EQ(other->m_nOverlayScaleMethod, 3);
    EXPECT_TRUE(other->m_cursor.IsDataWindowVisible());
    EXPECT_EQ(other->m_pHScale->GetBarSpacing(), chart->m_pHScale->GetBarSpacing());

    // Colours that nobody chose are those of the desktop, whichever it was when they were saved.
    const ChartSettings fresh = *ChartWindow().view;
    chart->UseFactoryColors(kDarkGround, kDarkGroundText);
    Save(path, [&](StreamData& stream) { chart->m_files.SaveLayout(stream, true); });
    load(*other.view);
    for (const auto color : {&ChartSettings::m_crBack, &ChartSettings::m_crText, &ChartSettings::m_crGrid, &ChartSettings::m_crDown})
        EXPECT_EQ(other.view->*color, fresh.*color);
    chart->m_crDown = 0x123456;
    Save(path, [&](StreamData& stream) { chart->m_files.SaveLayout(stream, true); });
    load(*other.view);
    EXPECT_EQ(other->m_crBack, kDarkGround) << "one chosen colour keeps the others";

    // On another ground the text that nobody chose changes with it.
    chart->UseFactoryColors(kLightGround, kLightGroundText);
    chart->m_crBack = 0x400000;
    EXPECT_GE(ContrastRatio(chart->m_crBack, chart->TextColor()), kTextContrast);
    chart->m_crText = 0x0000FF;
    EXPECT_EQ(chart->TextColor(), 0x0000FFu) << "the user's own";

    // So do grid and bars.
    ChartSettings dark;
    dark.UseFactoryColors(kDarkGround, kDarkGroundText);
    chart->m_crCandleUp = 0x123456;
    Save(path, [&](StreamData& stream) { chart->m_files.SaveLayout(stream, true); });
    load(*other.view);
    EXPECT_EQ(other->m_crBack, 0x400000u);
    EXPECT_EQ(other->m_crCandleUp, 0x123456u) << "the user's own";
    for (const auto color : {&ChartSettings::m_crGrid, &ChartSettings::m_crUp, &ChartSettings::m_crDown, &ChartSettings::m_crCursor})
        EXPECT_EQ(other.view->*color, dark.*color);

    // Cut off or damaged anywhere it still leaves a chart that can be used.
    std::string whole;
    ASSERT_TRUE(ReadWholeFile(path, whole));
    for (size_t length = 0; length < whole.size(); length += 7) {
        std::string bytes = whole;
        bytes[length] = char(~bytes[length]);
        if (length % 2) bytes.resize(length);
        ASSERT_TRUE(WriteWholeFile(path, bytes));
        load(*other.view);
        int sum = 0;
        for (const int share : other.Shares()) sum += share;
        EXPECT_EQ(sum, 100) << length;
        other->UpdateWindow();
    }
}
