// Several charts in the main frame on a running market: they fill, move, and follow each other.
#include "ECommon/StreamData.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/ListCtrl.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/tests/MouseMoves.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/frame/Workspace.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/LineGroup.h"
#include "ravolt/studies/overlays/MovingAverage.h"
#include "ravolt/tests/LiveFrame.h"

#include <gmock/gmock.h>

#include <ranges>

using testing::AllOf;
using testing::HasSubstr;

namespace {

int Loaded(const EChartView& chart) {
    int32_t first = 0, last = 0;
    const TRecordSet* set = chart.GetMainRecordSet();
    return set ? set->GetRecRange(&first, &last) : 0;
}
uint32_t TimeAt(const EChartView& chart, int32_t record) {
    uint32_t time = 0;
    chart.GetMainRecordSet()->GetETime(record, TRecordSet::OpenTime, &time);
    return time;
}
std::string Shown(const EChartView& chart) {
    std::string expression;
    chart.GetCurveExpr(0, expression);
    return expression;
}
std::string Saved(const EChartView& chart) {
    const std::string path = TempFolder() + "state";
    StreamData stream;
    std::string bytes;
    EXPECT_TRUE(stream.Open(path, true));
    chart.SaveState(stream);
    EXPECT_TRUE(stream.Commit() && ReadWholeFile(path, bytes));
    return bytes;
}

} // namespace

TEST(LiveCharts, FillMoveAndFollowEachOther) {
    CWinApp app{"test"};
    LiveFrame live;
    ASSERT_TRUE(live.WaitUntilReady());
    app.m_pMainWnd = live.frame;
    CDocTemplate charts(kChartResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EChartView>());
    const auto open = [&](const char* expression) {
        CDocument* document = charts.OpenDocumentFile(expression);
        return document ? dynamic_cast<EChartView*>(document->Views()[0]) : nullptr;
    };
    EChartView *minutes = open("XYZ,5"), *days = open("IBM,D");
    ASSERT_TRUE(minutes && days);
    ASSERT_TRUE(PumpFor(10000, [&] { return Loaded(*minutes) >= 50 && Loaded(*days) >= 50; }));
    EXPECT_EQ(Shown(*minutes), "NYSE:XYZ,5");
    EXPECT_NE(minutes->GetParentFrame()->GetWindowText().find("XYZ Common Stock"), std::string::npos);

    // The last bar moves, and with it its price on the scale.
    const CRect scale = minutes->GetPane(0)->GetVScale()->GetRect();
    const auto picture = [&] {
        std::vector<COLORREF> pixels;
        for (int y = scale.top; y < scale.bottom; ++y)
            for (int x = scale.left; x < scale.right; x += 2) pixels.push_back(drive::Pixel(*minutes, {x, y}));
        return pixels;
    };
    const auto before = picture();
    EXPECT_TRUE(PumpFor(20000, [&] { return picture() != before; }));

    // The cursor comes where the mouse rests, and in the other chart it is on the same time.
    MoveMouse(*minutes, minutes->GetPane(0)->GetRect().CenterPoint());
    for (EChartView* chart : {days, minutes}) chart->m_cursor.SetCursorTracking(true);
    int32_t record = kNoRecord, day = kNoRecord;
    ASSERT_TRUE(PumpFor(10000, [&] {
        record = minutes->GetPane(0)->GetCursorRecord();
        day = days->GetPane(0)->GetCursorRecord();
        return record != kNoRecord && day != kNoRecord;
    }));
    EXPECT_EQ(ETime(TimeAt(*minutes, record)).GetDate(), ETime(TimeAt(*days, day)).GetDate());

    // What he moves in a maximized chart is back in its old place in the small one.
    const auto stand = [&](CPoint place) {
        return std::ranges::all_of(minutes->GetChildren(), [&](const CWnd* child) {
            CRect now = child->GetWindowRect();
            minutes->ScreenToClient(now);
            return now.TopLeft() == place;
        });
    };
    const auto put = [&](CPoint place) {
        for (CWnd* child : minutes->GetChildren()) child->SetWindowPos(nullptr, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    };
    CFrameWnd& chartFrame = *minutes->GetParentFrame();
    const CPoint inSmall{40, 30};
    put(inSmall);
    chartFrame.ShowWindow(SW_SHOWMAXIMIZED);
    EXPECT_TRUE(stand(inSmall));
    const CPoint inMaximized = minutes->GetClientRect().BottomRight() - CPoint{60, 60};
    put(inMaximized);
    for (int time = 0; time < 2; ++time) {
        chartFrame.ShowWindow(SW_SHOWNORMAL);
        EXPECT_TRUE(stand(inSmall));
        chartFrame.ShowWindow(SW_SHOWMAXIMIZED);
        EXPECT_TRUE(stand(inMaximized));
    }
    chartFrame.ShowWindow(SW_SHOWNORMAL);

    // Charts that scroll together.
    EChartView* hours = open("XYZ,60");
    ASSERT_TRUE(hours && PumpFor(10000, [&] { return Loaded(*hours) >= 20; }));
    minutes->m_scroll.SetTimeSync(true);
    hours->m_scroll.SetTimeSync(true);
    minutes->m_scroll.ScrollRecords(-200);
    EXPECT_TRUE(PumpFor(10000, [&] {
        const uint32_t middle = TimeAt(*minutes, minutes->MiddleIndex());
        return std::abs(double(TimeAt(*hours, hours->MiddleIndex())) - middle) < 2 * ETime::kHour;
    }));

    // A command for all of them, and a symbol for those that want it: the active one, and the one that takes every symbol.
    Frame().SendMessageToAllViews(WM_VIEW_COMMAND, ID_GRID, 0);
    EXPECT_FALSE(minutes->m_bGrid || days->m_bGrid || hours->m_bGrid);
    live.frame->SendMessage(WM_ACTIVATEAPP, 1, 0);
    EXPECT_EQ(Frame().GetTopView(), hours);
    Frame().SendMessageToAllViews(WM_CHILDWINDOW_COMMAND, kChangeExpression, LPARAM("MSFT,30"));
    EXPECT_TRUE(PumpFor(5000, [&] { return Shown(*hours) == "NYSE:MSFT,30"; })) << Shown(*hours);
    EXPECT_EQ(Shown(*minutes), "NYSE:XYZ,5");

    // Drawings are listed with prices as their own symbols have them, whichever is shown.
    const auto drawAt = [&](double price) {
        auto line = CreateLine(nullptr, FindToolCommand(ID_TOOL_LINE)->id);
        for (int point = 0; point < 2; ++point) line->SetPoint(point, {.tm = TimeAt(*hours, hours->MiddleIndex()), .pr = price});
        hours->GetPricePane()->Lines().AddLine(std::move(line));
    };
    drawAt(30.16);
    hours->ChangeExpr("BND 1!,60", true);
    ASSERT_TRUE(PumpFor(10000, [&] { return Shown(*hours).find("BND") != std::string::npos && Loaded(*hours) >= 20; }));
    drawAt(128.28125);
    for (const char* shown : {"BND 1!,60", "MSFT,30"}) {
        hours->ChangeExpr(shown, true);
        ASSERT_TRUE(PumpFor(10000, [&] { return Shown(*hours).find(shown) != std::string::npos; }));
        std::string texts;
        drive::OnNextDialog(273, [&](CDialog& dialog) {
            auto& tree = static_cast<CTreeCtrl&>(*dialog.GetDlgItem(1231));
            PumpFor(5000, [&] {
                texts.clear();
                for (HTREEITEM group = tree.GetRootItem(); group; group = tree.GetNextSiblingItem(group))
                    texts += tree.GetItemText(tree.GetChildItem(group)) + "\n";
                return texts.find(" 30.16)") != std::string::npos && texts.find(" 128'09)") != std::string::npos;
            });
            dialog.EndDialog(IDCANCEL);
        });
        hours->OnCmdMsg(ID_EDIT_LINES, CN_COMMAND);
        EXPECT_THAT(texts, AllOf(HasSubstr(", 30.16)"), HasSubstr(", 128'09)"))) << shown;
    }

    // Markets that are never open together have no bar in common, and the chart says so.
    days->ChangeExpr("XYZ - ABC-TSE,60", true);
    EXPECT_TRUE(PumpFor(20000, [&] { return days->m_expression.Notice().starts_with("No prices: the symbols of this formula"); }))
        << days->m_expression.Notice();
    days->ChangeExpr("XYZ - ABC-LSE,30", true);
    EXPECT_TRUE(PumpFor(20000, [&] { return Loaded(*days) > 0 && days->m_expression.Notice().empty(); })) << days->m_expression.Notice();

    // Bars from far back take their time, and the chart says that it waits for them.
    live.Market().Freeze();
    days->SendMessage(WM_GO_TO_DATE, TimeAt(*days, 0) - 200 * ETime::kDay, 2);
    EXPECT_TRUE(PumpFor(5000, [&] { return days->m_expression.Notice() == "Requesting data ..."; })) << days->m_expression.Notice();
    live.Market().Thaw();
    EXPECT_TRUE(PumpFor(20000, [&] { return days->HasPrices() && days->m_expression.Notice().empty(); })) << days->m_expression.Notice();

    // What nobody trades is said once, and the chart stays as it was, also with a layout that was loaded meanwhile.
    AddMovingAverage(*hours->GetPricePane(), 10, 0, 1, 0);
    const std::string layout = TempFolder() + "layout";
    ASSERT_TRUE(SaveStream(layout, "The layout", [&](StreamData& stream) { hours->m_files.SaveLayout(stream, false); }));
    live.frame->SetActiveWindow(); // without a desktop nobody gives it back after a dialog, and messages wait for it
    hours->ChangeExpr("ZZNONE,5", true);
    StreamData stream;
    EXPECT_TRUE(stream.Open(layout, false) && hours->m_files.LoadLayout(stream));
    EXPECT_TRUE(PumpFor(5000, [&] {
        double value;
        uint8_t type;
        LinearTransform map;
        return hours->GetPricePane()->GetInstanceValue(1, value, type, map);
    }));
    EXPECT_TRUE(PumpFor(5000, [&] { return !live.boxes.empty(); }));
    hours->ChangeExpr("XYZ - IBM,T", true);
    EXPECT_TRUE(PumpFor(5000, [&] { return live.boxes.size() > 1; }));
    hours->ChangeExpr("RSI(XYZ),5", true);
    EXPECT_TRUE(PumpFor(5000, [&] { return live.boxes.size() > 2; }));
    hours->ChangeExpr("ZZNONE,0", true);
    EXPECT_TRUE(PumpFor(5000, [&] { return live.boxes.size() > 3; }));
    EXPECT_EQ(live.boxes, (std::vector<std::string>{"ZZNONE,5 not found.", "XYZ - IBM is a formula: it has bars, but no trades.",
                                                    "RSI: length is missing.", "ZZNONE,T not found."}));
    EXPECT_EQ(Shown(*hours), "NYSE:MSFT,30");

    // Where the one before it was still being looked up, the chart goes on to that one.
    hours->ChangeExpr("ORCL,30", true);
    hours->ChangeExpr("ZZNEXT,30", true);
    EXPECT_TRUE(PumpFor(5000, [&] { return live.boxes.size() > 4 && Shown(*hours) == "NYSE:ORCL,30"; })) << Shown(*hours);

    // Of the ticks within a minute the odd seconds are told, too.
    hours->ChangeExpr("MSFT,T", true);
    const auto tellsItsSecond = [&](int32_t record) {
        ETrade tick;
        std::vector<CursorLabel> labels;
        if (!hours->GetMainRecordSet()->GetRecTrade(record, &tick) || tick.ySeconds % 2 == 0) return false;
        hours->m_cursor.AddCursorLabels(record, labels);
        const auto time = std::ranges::find(labels, "Time", &CursorLabel::m_szTitle);
        return time != labels.end() && time->m_szText.ends_with(Format(":%02d", tick.ySeconds));
    };
    EXPECT_TRUE(PumpFor(20000, [&] {
        int32_t first = 0, last = 0;
        return hours->m_bTickChart && hours->GetMainRecordSet() && hours->GetMainRecordSet()->GetRecRange(&first, &last)
               && std::ranges::any_of(std::views::iota(first, last), tellsItsSecond);
    }));

    // A filter stays for the next symbol, and may leave nothing of it.
    auto& filter = hours->m_expression.TickFilter().m_options;
    filter.m_bFilterByPrice = 1;
    filter.m_fMinPrice = 100'000;
    hours->ChangeExpr("MSFT,T", false);
    EXPECT_TRUE(PumpFor(60000, [&] { return hours->m_expression.Notice() == "No ticks of NYSE:MSFT pass the filter."; }))
        << hours->m_expression.Notice();
    std::vector<CursorLabel> labels;
    hours->m_cursor.AddCursorLabels(0, labels);
    const auto date = std::ranges::find(labels, "Date", &CursorLabel::m_szTitle);
    EXPECT_TRUE(date != labels.end() && date->m_bTextSet && date->m_szText.empty());

    Frame().SetWorkspaceDirty(false);
    app.m_pMainWnd = nullptr; // its end is not the program's
    charts.CloseAllDocuments();
    EXPECT_TRUE(live.Close());
}

TEST(LiveCharts, KeepTheirSymbolsThroughAnOutage) {
    CWinApp app{"test"};
    LiveFrame live;
    ASSERT_TRUE(live.WaitUntilReady());
    app.m_pMainWnd = live.frame;
    live.globals.m_nChartRequestSymbolAgainCount = 0; // no patience must be needed
    live.Market().Kill();
    ASSERT_TRUE(PumpFor(20000, [] { return !Frame().IsReady(); }));

    CDocTemplate charts(kChartResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EChartView>());
    const auto open = [&](const char* expression) { return static_cast<EChartView*>(charts.OpenDocumentFile(expression)->Views()[0]); };
    EChartView *known = open("ORCL,T"), *unknown = open("ZZNONE,5");
    ASSERT_TRUE(PumpFor(5000, [&] { return known->m_expression.Notice().starts_with("Waiting for the data service"); }))
        << known->m_expression.Notice();
    EXPECT_NE(Saved(*known).find("ORCL,0"), std::string::npos);

    live.Market().Start();
    EXPECT_TRUE(PumpFor(60000, [&] { return Loaded(*known) >= 20 && known->m_expression.Notice().empty(); }))
        << known->m_expression.Notice();
    EXPECT_TRUE(Frame().IsReady());

    // A symbol that the service has given up stays in the workspace, and nobody is asked about what he hasn't typed.
    EXPECT_TRUE(PumpFor(20000, [&] { return unknown->m_expression.Notice() == "ZZNONE not found."; })) << unknown->m_expression.Notice();
    EXPECT_NE(Saved(*unknown).find("ZZNONE,5"), std::string::npos);
    EXPECT_TRUE(live.boxes.empty());
    CDataObject dropped;
    dropped.SetData(CF_TEXT, "MSFT");
    EXPECT_TRUE(unknown->OnDrop(dropped, DROPEFFECT_COPY, {}));
    EXPECT_TRUE(PumpFor(5000, [&] { return Shown(*unknown) == "NYSE:MSFT,5"; })) << Shown(*unknown);

    Frame().SetWorkspaceDirty(false);
    known->SetExpression("ORCL,5", true, false);
    EXPECT_TRUE(live.frame->m_workspace->IsDirty());
    Frame().SetWorkspaceDirty(false);

    app.m_pMainWnd = nullptr;
    charts.CloseAllDocuments();
    EXPECT_TRUE(live.Close());
}
