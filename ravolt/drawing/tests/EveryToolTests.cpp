// What holds for every row of the table of tools.
#include "platform/core/include/Text.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/PropertySheet.h"
#include "ravolt/base/Profile.h"
#include "ravolt/drawing/tests/Easel.h"

namespace {

struct EveryTool : testing::TestWithParam<size_t>, Easel {
    const ToolRow& row = ToolRows()[GetParam()];
    const Tool::Description& tool = row.tool().Describe();
    const bool fitted = row.id == ID_TOOL_REGRESSION; // its prices are those of the bars

    void ExpectAt(const CLine& line, int point, CPoint wanted) {
        EXPECT_NEAR(PointOf(line, point).x, wanted.x, 2) << point;
        if (!fitted) { EXPECT_NEAR(PointOf(line, point).y, wanted.y, 3) << point; }
    }

    // Gives each control that holds a value another one, and answers what they show then.
    std::map<UINT, std::string> ChangeAll(CDialog& dialog) {
        for (const DlgRow& field : dialog.Rows()) {
            auto* choice = dynamic_cast<CComboBox*>(dialog.GetDlgItem(field.id));
            if (field.kind == DlgRow::kCheck) drive::Click(dialog, field.id);
            if (field.kind == DlgRow::kRadio) drive::Click(dialog, field.options[dialog.IsDlgButtonChecked(field.id)].id);
            if (field.kind == DlgRow::kNumber) drive::Set(dialog, field.id, std::to_string(2 + field.id / 10 % 3));
            if (choice) choice->SetCurSel((choice->GetCurSel() + 1) % std::min(choice->GetCount(), 20));
            if (field.kind == DlgRow::kColour) static_cast<CColorListBox*>(choice)->SelectColor(RGB(field.id / 10, 99, 1));
        }
        return Shown(dialog);
    }
    static std::map<UINT, std::string> Shown(CDialog& dialog) {
        std::map<UINT, std::string> values;
        for (const DlgRow& field : dialog.Rows()) {
            CWnd* control = dialog.GetDlgItem(field.id);
            if (field.kind == DlgRow::kCheck || field.kind == DlgRow::kRadio)
                values[field.id] = std::to_string(dialog.IsDlgButtonChecked(field.id));
            if (field.kind == DlgRow::kNumber) values[field.id] = control->GetWindowText();
            if (field.kind == DlgRow::kColour) values[field.id] = std::to_string(static_cast<CColorListBox*>(control)->GetColor());
            if (field.kind == DlgRow::kChoice || field.kind == DlgRow::kPenStyle)
                values[field.id] = std::to_string(static_cast<CComboBox*>(control)->GetCurSel());
        }
        return values;
    }
};
INSTANTIATE_TEST_SUITE_P(Drawing, EveryTool, testing::Range<size_t>(0, ToolRows().size()),
                         [](const auto& each) { return std::to_string(ToolRows()[each.param].id); });

TEST_P(EveryTool, IsPlacedByClicksOrByDraggingAndGivenUpByARightClickOrEscape) {
    Place(row.command);
    ASSERT_EQ(Count(), 1u);
    EXPECT_EQ(UINT(Line().GetToolType()), row.id);
    for (int i = 0; i < row.points; ++i) ExpectAt(Line(), i, kPoints[i]);
    EXPECT_TRUE(ShowsNoTraces());
    if (row.points == 1) return;

    Command(row.command);
    Drag(kPoints[0], kPoints[1]);
    if (row.points == 3) {
        EXPECT_EQ(AllCharts().m_nTool, row.id + 2);
        Click(kPoints[2]);
    }
    ASSERT_EQ(Count(), 2u);
    EXPECT_EQ(Line(1).Pieces(), Line(0).Pieces());

    const auto before = Picture();
    for (const bool byKey : {false, true}) {
        Click({500, 100});
        MoveNow({300, 400});
        EXPECT_NE(Picture(), before);
        if (byKey)
            view->SendMessage(WM_KEYDOWN, VK_ESCAPE);
        else
            Send(WM_RBUTTONUP, {300, 400});
        EXPECT_TRUE(ShowsNoTraces());
        EXPECT_EQ(Picture(), before);
        EXPECT_EQ(AllCharts().m_nTool, row.id);
    }
}

TEST_P(EveryTool, StaysWhereItWasPut) {
    Place(row.command);
    const std::string stored = Stored();
    const auto picture = Picture();
    const CPoint place = PointOf(Line(), 0);
    Restore(stored);
    EXPECT_EQ(Picture(), picture);

    view->m_commands.SetLogScale(1);
    for (const uint32_t interval : {ETime::kMinute, ETime::kHour, ETime::kDaily, ETime::kWeekly, ETime::kMonthly}) {
        ShowSeries(AddSeries(interval));
        const int32_t bar = int32_t(Axes().BarOf(Line().GetPoint(0)));
        uint32_t open = 0, close = 0;
        view->GetMainRecordSet()->GetETime(bar, TRecordSet::OpenTime, &open);
        view->GetMainRecordSet()->GetETime(bar, TRecordSet::CloseTime, &close);
        EXPECT_THAT(Line().GetPoint(0).tm.GetValue(), testing::AllOf(testing::Ge(open), testing::Lt(close))) << interval;
    }
    view->m_commands.SetLogScale(0);
    ShowSeries(records, "NYSE:OTHER");
    EXPECT_EQ(Count(), 0u);
    ShowSeries(records, "nyse:xyz");
    EXPECT_EQ(Picture(), picture);
    records.Add({records.Last(), records.Last()});
    EXPECT_EQ(PointOf(Line(), 0).x, place.x - 2 * view->m_pHScale->GetBarSpacing());
    EXPECT_EQ(Stored(), stored);
}

TEST_P(EveryTool, IsHitWhereverItIsSeenAndNowhereElse) {
    view->m_commands.SetChartStyle(kStyleLine); // bars would cover vertical lines
    const auto bare = Picture();
    Place(row.command);
    const auto drawn = Picture();
    const int width = view->GetClientRect().Width();
    const CRect pane = Axes().Rect();
    const auto isDrawnNear = [&](CPoint at, int reach) {
        for (int y = std::max(at.y - reach, 0); y <= std::min(at.y + reach, pane.bottom - 1); ++y)
            for (int x = std::max(at.x - reach, 0); x <= std::min(at.x + reach, pane.right - 1); ++x)
                if (drawn[size_t(y * width + x)] != bare[size_t(y * width + x)]) return true;
        return false;
    };
    int hits = 0;
    for (int y = 20; y < pane.bottom - 20; y += 7)
        for (int x = 20; x < pane.right - 20; x += 11) {
            const bool hit = Lines().HitTestLines({x, y});
            hits += hit;
            ASSERT_TRUE(hit ? isDrawnNear({x, y}, row.points == 1 ? 30 : 14) : !isDrawnNear({x, y}, 3)) << x << "," << y << " " << hit;
        }
    EXPECT_GT(hits, 0);
}

TEST_P(EveryTool, IsDraggedByItsPointsAndAsAWhole) {
    Place(row.command);
    const std::string stored = Stored();
    CLine& line = Line();
    Select(line);
    EXPECT_TRUE(ShowsNoTraces());
    const CPoint edge = PointOf(line, 0) + CSize{-4, -2};
    Drag(edge, edge + CSize{2, 2});
    Press(edge);
    MoveNow({-300, 900});
    EXPECT_TRUE(ShowsNoTraces());
    Send(WM_RBUTTONUP, {});
    EXPECT_EQ(Stored(), stored);

    for (int i = 0; i < row.points && row.points > 1; ++i) {
        const CPoint to = kPoints[i] + CSize{-24, 30};
        Drag(PointOf(line, i) + CSize{5, 0}, to);
        ExpectAt(line, i, to);
        EXPECT_TRUE(ShowsNoTraces()) << i;
    }
    const Figures& figures = line.Layout(Axes());
    const CPoint first = PointOf(line, 0), last = PointOf(line, row.points - 1);
    CPoint spot = first + CSize{-3, -3};
    for (const Figures::Stroke& stroke : figures.Strokes()) {
        const CPoint a = figures.Points()[stroke.first], b = figures.Points()[stroke.first + 1], middle{(a.x + b.x) / 2, (a.y + b.y) / 2};
        if (figures.PointAt(middle) == Figures::kNoPoint && CRect(50, 50, 650, 400).PtInRect(middle)) spot = middle;
    }
    Drag(spot, spot + CSize{-40, -20});
    ExpectAt(line, 0, first + CSize{-40, -20});
    ExpectAt(line, row.points - 1, last + CSize{-40, -20});
    EXPECT_TRUE(ShowsNoTraces());
    EXPECT_EQ(Lines().GetSelectedLine(), &line);

    Command(ID_HIT_LINE_CLONE);
    Click(spot + CSize{40, 0});
    ASSERT_EQ(Count(), 2u);
    ExpectAt(Line(1), 0, first + CSize{0, -20});
    EXPECT_EQ(Lines().GetSelectedLine(), &Line(1));
    for (const UINT message : {WM_KEYDOWN, WM_KEYUP}) view->SendMessage(message, VK_DELETE); // means the copy
    ASSERT_EQ(Count(), 1u);
    ExpectAt(line, 0, first + CSize{-40, -20});
    EXPECT_TRUE(ShowsNoTraces());

    Command(ID_HIT_LINE_CLONE);
    MoveNow(spot + CSize{40, 0});
    Lines().SelectLineGroup("IBM,5"); // he types another symbol instead of the last click
    Lines().SelectLineGroup("NYSE:XYZ,5");
    EXPECT_EQ(Count(), 1u);
}

TEST_P(EveryTool, KeepsWhatItsDialogIsTold) {
    Place(row.command);
    const std::string stored = Stored();
    Select(Line());
    RunDialog(ID_HIT_PREFERENCES, tool.dialog.number, [](CDialog& dialog) {
        for (const DlgRow& field : dialog.Rows()) // the Tab key passes them all, and presses none
            if (CWnd* control = dialog.GetDlgItem(field.id)) control->SendMessage(WM_SETFOCUS);
        EXPECT_TRUE(dialog.IsWindowVisible());
        drive::Click(dialog, IDOK);
    });
    EXPECT_EQ(Stored(), stored);
    EXPECT_EQ(Lines().GetSelectedLine(), &Line());

    std::map<UINT, std::string> told;
    RunDialog(ID_HIT_PREFERENCES, tool.dialog.number, [&](CDialog& dialog) {
        told = ChangeAll(dialog);
        drive::Click(dialog, IDOK);
    });
    EXPECT_FALSE(Line().AwaitsBars());
    EXPECT_TRUE(ShowsNoTraces());
    Restore(Stored());
    drive::OnNextDialog(tool.dialog.number, [&](CDialog& dialog) {
        EXPECT_EQ(Shown(dialog), told);
        drive::Click(dialog, kRemoveLine);
    });
    EXPECT_EQ(Line().EditProperties(view->GetPricePane(), false), kRemoveLine);
}

TEST_P(EveryTool, BeginsWithWhatItsPageWasToldAlsoAfterARestart) {
    if (!row.pageKey) return;
    std::map<UINT, std::string> told;
    Command(row.command);
    RunDialog(ID_LINE_PREFERENCES, tool.page.number, [&](CDialog& page) { // the sheet opens on it
        told = ChangeAll(page);
        drive::Click(*static_cast<CPropertyPage&>(page).GetSheet(), IDOK);
    });
    row.tool().SetDefaults(row.tool().Factory());
    LoadLineDefaults();
    drive::OnNextDialog(tool.dialog.number, [&](CDialog& dialog) {
        EXPECT_THAT(Shown(dialog), testing::IsSupersetOf(told));
        drive::Click(dialog, IDCANCEL);
    });
    CreateLine(nullptr, row.id)->EditProperties(nullptr, false);
}

TEST_P(EveryTool, BearsADamagedRecord) {
    Place(row.command);
    const std::string stored = Stored();
    for (size_t at = 2; at < stored.size(); at += at < 260 ? 3 : 53) {
        std::string damaged = stored;
        damaged.replace(at, 2, "\xff\x7f");
        for (const std::string& bytes : {stored.substr(0, at), damaged}) {
            Restore(bytes);
            Lines().HitTestLines(kPoints[1]);
            for (size_t i = 0; i < Count(); ++i) {
                Line(i).GetDescription(kPriceDecimal2);
                for (const CChartLine& piece : Line(i).Pieces())
                    ASSERT_TRUE(piece.width >= 0 && piece.width <= 100 && piece.penStyle >= 0 && piece.penStyle <= 4
                                && std::isfinite(piece.anchor1.pr))
                        << at;
            }
        }
    }
}

} // namespace
