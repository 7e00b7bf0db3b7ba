// Studies as a trader meets them: by the commands and dialogs of a chart on the running market.
#include "client/operators/OperatorTypes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/MessageBoxHook.h"
#include "platform/ui/include/PropertySheet.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/LineListBox.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/EditStudiesDialog.h"
#include "ravolt/chart/tests/MouseMoves.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Line.h"
#include "ravolt/studies/CurveStudy.h"
#include "ravolt/studies/StudyCommands.h"
#include "ravolt/studies/StudyDefaults.h"
#include "ravolt/studies/panes/DlgDownloadingOptionChain.h"
#include "ravolt/tests/LiveFrame.h"
#include "tests/support/OwnProcess.h"
#include "tests/support/Pump.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace {

constexpr UINT kUseFactoryDefault = 1909, kSaveAsDefault = 1910, kLength = 1108, kHidden = 1911;

std::vector<DlgValue> ValuesOf(const CurveStudy& study) {
    std::vector<DlgValue> values;
    for (const auto& instance : study.Instances())
        for (const StudySetting& setting : study.Kind().settings.Rows())
            if (!setting.place.path.empty() && setting.member.field)
                values.push_back(setting.member.field.Get(instance->Settings().Record()));
    return values;
}

// Gives every control that can be worked another value, and answers their rows.
std::vector<DlgRow> ChangeEverything(CDialog& dialog) {
    constexpr UINT kPeriodsToView = 2385; // answers each change with a message
    std::vector<DlgRow> changed;
    if (auto* sheet = dynamic_cast<CPropertySheet*>(&dialog))
        for (int page = 0; sheet->GetPage(page) && sheet->SetActivePage(page); ++page)
            std::ranges::copy(ChangeEverything(*sheet->GetActivePage()), std::back_inserter(changed));
    for (const DlgRow& row : dialog.Rows()) {
        CWnd* control =
            row.field && !row.hidden && !row.carried && row.id != kHidden && row.id != kPeriodsToView ? dialog.GetDlgItem(row.id) : nullptr;
        if (!control || row.disabled) continue;
        if (row.kind == DlgRow::kCheck) {
            dialog.CheckDlgButton(row.id, !dialog.IsDlgButtonChecked(row.id));
        } else if (row.kind == DlgRow::kColour) {
            static_cast<CColorListBox*>(control)->SelectColor(row.id);
        } else if (row.kind == DlgRow::kNumber && row.limited) {
            const double value = std::stod(control->GetWindowText());
            control->SetWindowText(Format("%g", value + 1 <= row.high ? value + 1 : value - 1 >= row.low ? value - 1 : row.high));
        } else if (row.kind == DlgRow::kChoice || row.kind == DlgRow::kPenStyle) {
            auto& box = static_cast<CComboBox&>(*control);
            box.SetCurSel((box.GetCurSel() + 1) % box.GetCount());
        } else {
            continue;
        }
        changed.push_back(row);
    }
    return changed;
}

void DrawLine(CDataPane& pane) {
    auto line = CreateLine(nullptr, FindToolCommand(ID_TOOL_LINE)->id);
    for (int point = 0; point < 2; ++point) line->SetPoint(point, {.tm = ETime::kDay * uint32_t(9000 + point), .pr = 50});
    pane.Lines().AddLine(std::move(line));
}

bool HasValues(const CurveStudy& study) {
    double value;
    uint8_t type;
    LinearTransform map;
    int32_t first, last;
    for (int marker = 0; marker < study.GetInstanceCount(); ++marker)
        if (!study.GetLastDouble(marker, value, type, map)) return false;
    const TRecordSet* set = study.Instances().front()->Set();
    return set && set->GetRecRange(&first, &last);
}

UINT CommandOf(int type) { return std::ranges::find(StudyRows(), type, &StudyRow::type)->command.id; }

UINT FirstPageOfSheet() {
    const auto first = std::ranges::find_if(StudyRows(), [](const StudyRow& row) { return row.placeInSheet != 0; });
    return FindStudyKind(first->type)->pages.at(0).name.number;
}

struct StudyCommands : testing::Test {
    CWinApp app{"test"};
    std::optional<LiveFrame> live; // none: the case has run in a process of its own
    CDocTemplate charts{kChartResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EChartView>()};
    EChartView* chart = nullptr;

    void SetUp() override {
        if (RunsInOwnProcess()) return;
        live.emplace();
        ASSERT_TRUE(live->WaitUntilReady());
        app.m_pMainWnd = live->frame;
        LoadStudyDefaults();
        chart = static_cast<EChartView*>(charts.OpenDocumentFile("XYZ,5")->Views()[0]);
        ASSERT_TRUE(Show("XYZ,5"));
    }
    void TearDown() override {
        if (!live) return;
        app.m_pMainWnd = nullptr;
        Frame().SetWorkspaceDirty(false);
        EXPECT_TRUE(live->Close());
    }

    bool Show(const std::string& expression) {
        chart->SetExpression(expression, true, false);
        return PumpFor(10000, [&] { return chart->m_expression.Notice().empty() && chart->GetMainRecordSet(); });
    }
    void Command(UINT id) { chart->SendMessage(WM_COMMAND, id); }
    void CommandAndYes(UINT id) {
        SetMessageBoxHook([](const std::string& text, UINT, int& answer) {
            answer = IDYES;
            return text == "Remove all studies?";
        });
        Command(id);
        SetMessageBoxHook({});
    }
    CurveStudy* Find(int type) const {
        for (const auto& pane : chart->m_arrPanes)
            if (CStudy* study = pane->Studies().FindStudy(type)) return static_cast<CurveStudy*>(study);
        return nullptr;
    }
    CurveStudy* Add(int type) {
        if (const auto& list = FindStudyKind(type)->list)
            drive::OnNextDialog(list->dialog.number, [](CDialog& dialog) { drive::Click(dialog, IDOK); });
        if (const UINT command = CommandOf(type))
            Command(command);
        else
            chart->AddPane(0, true, type);
        return Find(type);
    }
    void InDialog(CurveStudy& study, const std::function<void(CDialog&)>& work) { // and OK
        const StudyKind& kind = study.Kind();
        const bool inSheet = kind.pages.size() > 1;
        const auto edit = [&](CDialog& found) {
            CDialog& dialog = inSheet ? *static_cast<CPropertyPage&>(found).GetSheet() : found;
            work(dialog);
            drive::Click(dialog, IDOK);
        };
        drive::OnNextDialog(kind.list ? kind.list->dialog.number : kind.dialog.number, [&](CDialog& dialog) {
            if (!kind.list) return edit(dialog);
            drive::OnNextDialog(inSheet ? kind.pages.front().name.number : kind.dialog.number, edit);
            dialog.SendMessage(WM_COMMAND, CLineListBox::kEdit);
            drive::Click(dialog, IDOK);
        });
        chart->m_studies.EditStudy(study);
    }
    void SaveAndLoadLayout() {
        const std::string path = TempFolder() + "layout";
        ASSERT_TRUE(SaveStream(path, "The layout", [&](StreamData& out) { chart->m_files.SaveLayout(out, true); }));
        CommandAndYes(ID_STUDIES_REMOVE_ALL);
        StreamData in;
        ASSERT_TRUE(!chart->m_arrPanes[0]->Studies().List().size() && in.Open(path, false) && chart->m_files.LoadLayout(in));
    }
};

} // namespace

TEST_F(StudyCommands, EveryRowIsAddedEditedHiddenSavedAndRemoved) {
    if (!live) return;
    const std::map<int, std::string> kNeeds = {{kFloatTurnoverStudy, "XYZ,D"}, {kOpenInterestStudy, "ES 1!,D"}};
    live->globals.m_bEnableOrvaneCyclesStudy = 1;
    for (const StudyRow& row : StudyRows()) {
        const StudyKind* kind = FindStudyKind(row.type);
        if (kind->study) continue; // typed expressions have a test of their own
        SCOPED_TRACE(row.type);
        ASSERT_TRUE(Show(kNeeds.contains(row.type) ? kNeeds.at(row.type) : "XYZ,5"));
        CurveStudy* study = Add(row.type);
        ASSERT_TRUE(study);
        EXPECT_EQ(study->GetPane().IsBarPane(), row.where != StudyRow::kOwnPane);
        EXPECT_TRUE(PumpFor(10000, [&] { return HasValues(*study); }));
        chart->UpdateWindow();

        const StudySettings before = study->Instances().front()->Settings();
        std::vector<DlgRow> changed;
        InDialog(*study, [&](CDialog& dialog) { changed = ChangeEverything(dialog); });
        EXPECT_FALSE(changed.empty());
        for (const DlgRow& control : changed)
            EXPECT_NE(control.field.Get(study->Instances().front()->Settings().Record()), control.field.Get(before.Record())) << control.id;
        EXPECT_TRUE(PumpFor(10000, [&] { return HasValues(*study); }));
        chart->UpdateWindow();

        Command(ID_STUDIES_HIDE_ALL);
        const bool hides = kind->list && kind->list->hidden;
        EXPECT_EQ(study->Instances().front()->Set() == nullptr, hides);
        const std::vector<DlgValue> values = ValuesOf(*study);
        SaveAndLoadLayout();
        ASSERT_TRUE(study = Find(row.type));
        EXPECT_EQ(ValuesOf(*study), values);
        Command(row.toggle ? row.toggle : UINT(ID_STUDIES_UNHIDE_ALL));
        EXPECT_TRUE(PumpFor(10000, [&] { return HasValues(*study); }));

        chart->m_studies.RemoveStudy(*study);
        ASSERT_TRUE(!Find(row.type) && chart->m_arrPanes.size() == 1);
    }
    EXPECT_THAT(live->boxes, testing::IsEmpty());
}

TEST_F(StudyCommands, AHiddenOneShowsWhenItIsAddedAnew) {
    if (!live) return;
    CurveStudy& study = *Add(kParabolicSarStudy);
    Command(ID_STUDIES_HIDE_ALL);
    ASSERT_TRUE(study.IsHidden());
    Add(kParabolicSarStudy);
    EXPECT_TRUE(PumpFor(10000, [&] { return !study.IsHidden() && HasValues(study); }));

    drive::OnNextDialog(study.Kind().list->dialog.number, [](CDialog& dialog) {
        dialog.SendMessage(WM_COMMAND, CLineListBox::kHideOrUnhide);
        drive::Click(dialog, IDOK);
    });
    Command(CommandOf(kParabolicSarStudy));
    EXPECT_TRUE(study.IsHidden()) << "hidden in that dialog itself";
}

TEST_F(StudyCommands, TypedExpressionsGetTheirValuesAndComeBackFromLayouts) {
    if (!live) return;
    constexpr UINT kText = 1058, kNickname = 1914, kScaleMethod = 1918;
    for (const int type : {kOverlayExpressionStudy, kDataDrivenOverlayStudy, kDataDrivenPaneStudy}) {
        SCOPED_TRACE(type);
        const StudyKind& kind = *FindStudyKind(type);
        for (const UINT end : {IDOK, IDCANCEL}) {
            drive::OnNextDialog(kind.list->dialog.number, [&](CDialog& list) { drive::Click(list, end); });
            Command(CommandOf(type));
            EXPECT_TRUE(!Find(type) && chart->m_arrPanes.size() == 1) << "without an expression";
        }
        drive::OnNextDialog(kind.list->dialog.number, [&](CDialog& list) {
            for (const char* text : {" {0} * 0.95 \r\nmore", "MSFT - IBM", "((nonsense", "NASDAQ:intc,D"}) {
                drive::OnNextDialog(kind.dialog.number, [&](CDialog& dialog) {
                    drive::Set(dialog, kText, "{0} / MSFT"); // at its own value it would press the prices flat
                    EXPECT_NE(drive::Get(dialog, kScaleMethod), "No Adjustments");
                    drive::Set(dialog, kText, text);
                    EXPECT_EQ(drive::Get(dialog, kScaleMethod) == "No Adjustments", text[1] == '{' && type != kDataDrivenPaneStudy);
                    if (kind.defaultButtons) {
                        dialog.GetDlgItem(kUseFactoryDefault)->SetFocus();
                        drive::Click(dialog, kUseFactoryDefault); // leaves the texts alone
                        EXPECT_NE(CWnd::GetFocus(), dialog.GetDlgItem(kUseFactoryDefault)) << "Enter means OK";
                    }
                    EXPECT_TRUE(text[0] != 'N' || drive::Get(dialog, kNickname) == "Intc");
                    drive::Click(dialog, IDOK);
                });
                list.GetDlgItem(CLineListBox::kAdd)->SetFocus();
                drive::Click(list, CLineListBox::kAdd);
                EXPECT_TRUE(PumpFor(5000, [&] { return CWnd::GetFocus() == list.GetDlgItem(kind.list->listBox); }));
            }
            if (type != kDataDrivenPaneStudy) drive::Select(list, kScaleMethod, "No Adjustments");
            drive::Click(list, IDOK);
        });
        Command(CommandOf(type));
        const std::vector<DlgValue> values = ValuesOf(*Find(type));
        SaveAndLoadLayout();
        CurveStudy& study = *Find(type);
        EXPECT_EQ(ValuesOf(study), values);
        ASSERT_EQ(study.GetInstanceCount(), 4);
        EXPECT_EQ(study.GetInstanceName(0), "NYSE:XYZ * 0.95");

        double value, price;
        uint8_t priceType;
        LinearTransform map;
        const auto has = [&](int instance) { return study.GetLastDouble(instance, value, priceType, map); };
        EXPECT_TRUE(PumpFor(10000, [&] {
            return has(1) && has(3) && has(0) && chart->GetCurve()->GetLastDouble(price, priceType, chart->GetCurve()->m_ixClose)
                   && std::abs(value - price * 0.95) < 0.011;
        }));
        EXPECT_EQ(map.m_dScale, 1);
        EXPECT_FALSE(has(2));

        if (type == kDataDrivenPaneStudy) {
            DrawLine(study.GetPane());
            const std::string path = TempFolder() + "again";
            StreamData in;
            ASSERT_TRUE(SaveStream(path, "The layout", [&](StreamData& out) { chart->m_files.SaveLayout(out, false); }));
            ASSERT_TRUE(in.Open(path, false) && chart->m_files.LoadLayout(in));
            EXPECT_TRUE(Find(type)->GetPane().Lines().HasLines());
            Find(type)->GetPane().Lines().ClearLineGroups();
        }
        drive::OnNextDialog(kind.list->dialog.number, [&](CDialog& list) {
            list.SendMessage(WM_COMMAND, CLineListBox::kRemoveAll);
            drive::Click(list, IDOK);
        });
        chart->m_studies.EditStudy(*Find(type));
        EXPECT_TRUE(!Find(type) && chart->m_arrPanes.size() == 1);
    }
}

TEST_F(StudyCommands, OptionVolumeWritesItsListAndBearsACancelOrAClosedChart) {
    if (!live) return;
    ASSERT_TRUE(Show("XYZ,D"));
    const CurveStudy& study = *Add(kOptionVolumeStudy);
    double max = 0, min = 0;
    EXPECT_TRUE(PumpFor(40000, [&] {
        study.GetValueRange(max, min, {});
        return max > 1;
    }));
    std::string list;
    ASSERT_TRUE(ReadWholeFile(OptionListPath("NYSE:XYZ"), list));
    EXPECT_THAT(list, testing::AllOf(testing::HasSubstr(" Put  \r\r\n#CALLS"), testing::EndsWith(" Call  \r\r\n")));

    ASSERT_TRUE(Show("XYZ - IBM,D")); // has no options
    const auto fail = [] { ADD_FAILURE(); };
    CDlgDownloadingOptionChain priceless("ZZTOP", {}, fail), unanswered("MSFT", {}, fail);
    live->Market().Freeze();
    for (CDlgDownloadingOptionChain* download : {&priceless, &unanswered}) {
        download->Start();
        EXPECT_TRUE(PumpFor(10000, [&] { return download->IsWindowVisible(); }));
    }
    EXPECT_EQ(unanswered.GetWindowText(), "Downloading Options for MSFT");
    EXPECT_TRUE(drive::Click(unanswered, IDCANCEL));
    EXPECT_TRUE(PumpFor(10000, [&] { return !unanswered.m_hWnd; }));
    live->Market().Thaw();
    EXPECT_TRUE(PumpFor(20000, [&] { return Frame().IsReady() && !priceless.IsWindowVisible(); }))
        << "It asks to wait for a price that nobody has made";

    chart->SetExpression("IBM,D", true, false);
    chart->GetParentFrame()->DestroyWindow();
    PumpPastTimers(100);
    EXPECT_THAT(live->boxes, testing::IsEmpty());
}

TEST_F(StudyCommands, EachPageOfTheWaveCountHasItsOwnDefaults) {
    if (!live) return;
    constexpr UINT kZigZagWidth = 2182, kUseDefault = 1847;
    InDialog(*Add(kWaveStudy), [&](CDialog& dialog) {
        auto& sheet = static_cast<CPropertySheet&>(dialog);
        drive::Set(*sheet.GetPage(0), kLength, "7");
        ASSERT_TRUE(sheet.SetActivePage(1));
        drive::Set(*sheet.GetPage(1), kZigZagWidth, "5");
        for (const UINT button : {kSaveAsDefault, kUseFactoryDefault}) sheet.GetPage(1)->SendMessage(WM_COMMAND, button);
        EXPECT_EQ(drive::Get(*sheet.GetPage(1), kZigZagWidth), "2");
        sheet.GetPage(1)->SendMessage(WM_COMMAND, kUseDefault);
        EXPECT_EQ(drive::Get(*sheet.GetPage(1), kZigZagWidth), "5");
    });
    const StudyKind& kind = *FindStudyKind(kWaveStudy);
    EXPECT_EQ(kind.list->label(Find(kWaveStudy)->Instances().front()->Settings()), "7 - High,Low");
    EXPECT_EQ(kind.list->label(UserDefaults(kind)), "20 - High,Low");
}

TEST_F(StudyCommands, AClickSelectsAStudyAndAPullOfTheChartLeavesTheSelectionAlone) {
    if (!live) return;
    CurveStudy& study = *Add(kMovingAverageStudy);
    PaneStudies& studies = study.GetPane().Studies();
    CPoint line(int(chart->GetClientRect().Width()) / 2, 0);
    ASSERT_TRUE(PumpFor(20000, [&] {
        for (line.y = 0; line.y < chart->GetClientRect().Height(); ++line.y)
            if (studies.HitTest(line)) return true;
        return false;
    }));
    for (const bool pulls : {false, true}) {
        studies.ClearSelection();
        drive::Mouse(*chart, "press", line);
        if (pulls) MoveMouse(*chart, {line.x + 60, line.y});
        drive::Mouse(*chart, "release", {line.x + (pulls ? 60 : 0), line.y});
        EXPECT_EQ(chart->m_studies.Selected() != nullptr, !pulls) << "Delete would take it";
    }
    const size_t count = studies.List().size();
    studies.Select(study, 0);
    std::string question;
    drive::OnNextMessageBox(IDNO, &question);
    chart->ScrollBars(10000); // only the newest bars are left
    EXPECT_TRUE(chart->m_studies.DeleteSelectedInSight());
    EXPECT_EQ(question, "Remove the study (Moving Average)? Nearly all of it is out of sight.");
    chart->m_scroll.ScrollToNewest();
    for (const bool inSight : {false, true}) {
        const auto isThere = [&] { return inSight ? study.LengthInSight(0) > 100 : !study.LengthInSight(0); };
        for (int step = 0; step < 100 && !isThere(); ++step) chart->m_scroll.ScrollPrice(inSight ? -25 : 25);
        ASSERT_TRUE(isThere());
        EXPECT_TRUE(chart->m_studies.DeleteSelectedInSight());
        EXPECT_EQ(studies.List().size(), count - inSight);
    }
}

TEST_F(StudyCommands, TheNextSymbolOrWindowLetsGoOfASelectedStudy) {
    if (!live) return;
    CurveStudy& study = *Add(kMovingAverageStudy);
    const std::function<void()> ways[] = {[&] { Show("IBM,5"); }, [&] { chart->OnActivateView(FALSE, chart, chart); }};
    for (const auto& turnAway : ways) {
        study.GetPane().Studies().Select(study, 0);
        ASSERT_TRUE(chart->m_studies.Selected());
        turnAway();
        EXPECT_FALSE(chart->m_studies.Selected()) << "Delete would take it";
    }
}

TEST_F(StudyCommands, DrawingsComeBackWithTheStudyThatALayoutLacked) {
    if (!live) return;
    ASSERT_TRUE(Show("XYZ,5"));
    const auto save = [&](const char* name) {
        const std::string path = TempFolder() + name;
        EXPECT_TRUE(SaveStream(path, name, [&](StreamData& out) { chart->m_files.SaveLayout(out, false); }));
        return path;
    };
    const auto load = [&](const std::string& path) {
        StreamData in;
        EXPECT_TRUE(in.Open(path, false) && chart->m_files.LoadLayout(in));
    };
    const std::string without = save("without");
    DrawLine(Add(kRsiStudy)->GetPane());
    const std::string with = save("with");
    const auto restart = [&] {
        const std::string state = TempFolder() + "state";
        StreamData in;
        EXPECT_TRUE(SaveStream(state, "The chart", [&](StreamData& out) { chart->SaveState(out); }) && in.Open(state, false));
        chart = static_cast<EChartView*>(charts.OpenDocumentFile("")->Views()[0]);
        EXPECT_TRUE(chart->LoadState(in));
    };
    const std::function<void()> ways[] = {[&] { load(with); }, [&] { Add(kRsiStudy); },
                                          [&] {
                                              restart();
                                              Add(kRsiStudy);
                                          }};
    for (const auto& bring : ways) {
        load(without);
        ASSERT_FALSE(Find(kRsiStudy));
        bring();
        EXPECT_TRUE(Find(kRsiStudy)->GetPane().Lines().HasLines());
    }
    for (const UINT remove : {ID_REMOVE_LINES_SYMBOL, ID_REMOVE_LINES_ALL}) {
        load(with);
        load(without);
        drive::OnNextMessageBox(IDYES);
        chart->SendMessage(WM_COMMAND, remove);
        Add(kRsiStudy);
        EXPECT_FALSE(Find(kRsiStudy)->GetPane().Lines().HasLines());
    }

    Add(kRsiStudy);
    ASSERT_EQ(chart->m_arrPanes.size(), 3u);
    DrawLine(*chart->m_arrPanes[2]);
    load(save("two"));
    EXPECT_FALSE(chart->m_arrPanes.at(1)->Lines().HasLines());
    EXPECT_TRUE(chart->m_arrPanes.at(2)->Lines().HasLines());

    InDialog(*Find(kRsiStudy), [](CDialog& dialog) { drive::Set(dialog, kLength, "5"); }); // of the first, which has none
    const std::string unlike = save("unlike");
    load(without);
    restart();
    load(unlike);
    EXPECT_FALSE(chart->m_arrPanes.at(1)->Lines().HasLines());
    EXPECT_TRUE(chart->m_arrPanes.at(2)->Lines().HasLines());
    load(with); // the second's length alone
    EXPECT_TRUE(chart->m_arrPanes.at(1)->Lines().HasLines());
}

TEST_F(StudyCommands, LinesThatALayoutBroughtUnseenAreNotAskedAbout) {
    if (!live) return;
    ASSERT_TRUE(Show("XYZ,5"));
    DrawLine(*chart->GetPricePane());
    ASSERT_TRUE(Show("IBM,5"));
    PaneLines& lines = chart->GetPricePane()->Lines();
    const std::string path = TempFolder() + "lines";
    ASSERT_TRUE(SaveStream(path, "The layout", [&](StreamData& out) { chart->m_files.SaveLayout(out, true); }));
    const auto load = [&] {
        StreamData in;
        EXPECT_TRUE(in.Open(path, false) && chart->m_files.LoadLayout(in));
    };
    load();
    EXPECT_TRUE(lines.HasLines()) << "he has drawn it here";

    lines.ClearLineGroups();
    for (int times = 0; times < 2; ++times) {
        load();
        EXPECT_FALSE(lines.HasLines());
    }
    ASSERT_TRUE(Show("XYZ,5"));
    EXPECT_TRUE(lines.GetCurrentGroup());
    ASSERT_TRUE(Show("IBM,5"));
    EXPECT_TRUE(lines.HasLines()) << "he has seen it here";
}

TEST_F(StudyCommands, ScriptsAreSavedOnlyOnRequest) {
    if (!live) return;
    constexpr UINT kOpen = 1054, kPath = 2205, kSave = 2206, kUndo = 2207, kScript = 2211;
    const std::string path = TempFolder() + "my script.ws";
    ASSERT_TRUE(WriteWholeFile(path, "buy\nsell"));
    InDialog(*Add(kWealthLabStudy), [&](CDialog& dialog) {
        const auto canSave = [&] { return dialog.GetDlgItem(kSave)->IsWindowEnabled(); };
        drive::Set(dialog, kPath, path);
        dialog.SendMessage(WM_COMMAND, kOpen);
        EXPECT_EQ(dialog.GetDlgItemText(kScript), "buy\r\nsell\r\n");
        drive::Set(dialog, kScript, "BUY\r\nsell\r\n");
        EXPECT_FALSE(canSave());
        drive::Set(dialog, kScript, "hold\r\n");
        drive::Set(dialog, kPath, TempFolder() + "missing/script");
        dialog.SendMessage(WM_COMMAND, kSave);
        EXPECT_TRUE(canSave() && live->boxes.size() == 1);
        drive::Set(dialog, kPath, path);
        std::filesystem::permissions(NativePath(path), std::filesystem::perms::owner_read);
        dialog.SendMessage(WM_COMMAND, kSave);
        EXPECT_TRUE(canSave() && live->boxes.size() == 2);
        std::filesystem::permissions(NativePath(path), std::filesystem::perms::owner_all);
        dialog.SendMessage(WM_COMMAND, kSave);
        drive::Set(dialog, kScript, "oops");
        dialog.SendMessage(WM_COMMAND, kUndo);
        EXPECT_EQ(dialog.GetDlgItemText(kScript), "hold\r\n");
        drive::Set(dialog, kScript, "never saved");
    });
    std::string script;
    EXPECT_TRUE(ReadWholeFile(path, script) && script == "hold\r\n");
    SaveAndLoadLayout();
    EXPECT_EQ(ValuesOf(*Find(kWealthLabStudy)).at(5), DlgValue(path));
}

TEST_F(StudyCommands, DialogsCheckTheirNumbersAndKeepDefaults) {
    if (!live) return;
    const auto defaultLength = [] { return FindStudyKind(kRsiStudy)->plan(UserDefaults(*FindStudyKind(kRsiStudy)), "").title; };
    InDialog(*Add(kRsiStudy), [&](CDialog& dialog) {
        drive::Set(dialog, kLength, "1001");
        dialog.SendMessage(WM_COMMAND, kSaveAsDefault);
        EXPECT_EQ(defaultLength(), "RSI(14)");
        drive::Set(dialog, kLength, "21");
        dialog.SendMessage(WM_COMMAND, kSaveAsDefault);
        dialog.SendMessage(WM_COMMAND, kUseFactoryDefault);
    });
    EXPECT_THAT(live->boxes, testing::ElementsAre("Enter an integer between 1 and 1000."));
    EXPECT_EQ(Find(kRsiStudy)->GetTitle(), "RSI(14)");
    LoadStudyDefaults();
    EXPECT_EQ(defaultLength(), "RSI(21)");

    for (const UINT button : {IDCANCEL, IDOK}) {
        drive::OnNextDialog(FirstPageOfSheet(), [&](CDialog& first) {
            CPropertySheet& sheet = *static_cast<CPropertyPage&>(first).GetSheet();
            for (int page = 0; page < sheet.GetPageCount(); ++page) {
                EXPECT_TRUE(sheet.SetActivePage(page));
                sheet.GetActivePage()->SendMessage(WM_COMMAND, kUseFactoryDefault);
            }
            sheet.PressButton(button);
        });
        Command(ID_STUDY_PREFERENCES);
        LoadStudyDefaults();
        EXPECT_EQ(defaultLength(), button == IDOK ? "RSI(14)" : "RSI(21)");
    }

    InDialog(*Add(kVwapStudy), [&](CDialog& dialog) { drive::Set(dialog, kLength, "30"); });
    InDialog(*Find(kVwapStudy), [&](CDialog& dialog) { EXPECT_EQ(drive::Get(dialog, kLength), "10"); });

    InDialog(*Add(kMacdStudy), [&](CDialog& dialog) {
        const auto color = [&](UINT id) { return static_cast<CColorListBox*>(dialog.GetDlgItem(id))->GetColor(); };
        auto& chosen = static_cast<CColorListBox&>(*dialog.GetDlgItem(1152));
        chosen.SelectColor(0x123456);
        dialog.SendMessage(WM_COMMAND, MAKELONG(1152, CBN_SELCHANGE), LPARAM(chosen.m_hWnd));
        EXPECT_THAT((std::array{color(2062), color(1153), color(1154)}), testing::Each(0x123456u));
        drive::Click(dialog, 2063);
        PumpFor(2000, [&] { return !dialog.IsDlgButtonChecked(1714); });
        EXPECT_TRUE(color(1153) == RGB(0, 255, 0) && color(1152) == RGB(255, 0, 0));
    });
}

TEST_F(StudyCommands, EditStudiesDropsWhatGoesWithAPane) {
    if (!live) return;
    constexpr UINT kEditStudies = 236, kList = 1044, kEdit = 1106, kRemove = 1140;
    for (const int type : {kMovingAverageStudy, kRsiStudy, kVolumeStudy}) Add(type);
    drive::OnNextDialog(kEditStudies, [&](CDialog& dialog) {
        EXPECT_TRUE(drive::Select(dialog, kList, "RSI(14)"));
        dialog.GetDlgItem(kRemove)->SetFocus();
        drive::Click(dialog, kRemove);
        EXPECT_EQ(chart->m_arrPanes.size(), 2u);
        auto& list = static_cast<CListBox&>(*dialog.GetDlgItem(kList));
        EXPECT_EQ(list.GetCount(), 2);
        EXPECT_EQ(dialog.GetDefID(), UINT(IDCANCEL)); // by Enter, as the list has the keys again
        list.SetCurSel(1);
        drive::Key("Delete");
        EXPECT_TRUE(PumpFor(5000, [&] { return list.GetCount() == 1; }));
        list.SetCurSel(0);
        bool edited = false;
        drive::OnNextDialog(FindStudyKind(kMovingAverageStudy)->list->dialog.number, [&](CDialog& study) {
            edited = true;
            study.GetDlgItem(CLineListBox::kRemove)->SetFocus();
            drive::Click(study, CLineListBox::kRemove);
            EXPECT_EQ(study.GetDefID(), UINT(IDOK));
            study.EndDialog(IDCANCEL);
        });
        for (const char* letter : {"e", "r", "v"}) drive::Key(letter); // they only look for a study
        PumpUntilIdle();
        EXPECT_EQ(list.GetCount(), 1);
        drive::Click(dialog, kEdit);
        EXPECT_TRUE(edited);
        drive::Click(dialog, CDlgEditStudies::kRemoveAll);
    });
    CommandAndYes(ID_STUDIES_EDIT);
    EXPECT_TRUE(chart->m_arrPanes.size() == 1 && !Find(kMovingAverageStudy));
}

TEST_F(StudyCommands, ChartMayCloseUnderADialogAndLeavesNoIndicatorBehind) {
    if (!live) return;
    for (const int type : {kMovingAverageStudy, kBollingerStudy, kRsiStudy, kMacdStudy}) Add(type);
    const char* const expressions[] = {"IBM,5", "MSFT - IBM,D", "XYZ,0", "MSFT,D", "XYZ,1"};
    for (int i = 0; i < 50; ++i) ASSERT_TRUE(Show(expressions[i % 5]));
    ASSERT_TRUE(Show("MSFT - IBM,5") && PumpFor(10000, [&] { return HasValues(*Find(kRsiStudy)); }));
    const auto indicators = [&] {
        const auto& counts = live->globals.m_arrOperatorCounts;
        return counts[OP_MA] + counts[OP_BB] + counts[OP_RSI] + counts[OP_MACD];
    };
    EXPECT_GE(indicators(), 4);

    drive::OnNextDialog(FindStudyKind(kRsiStudy)->dialog.number, [&](CDialog& dialog) {
        chart->GetParentFrame()->DestroyWindow();
        drive::Click(dialog, IDOK);
    });
    chart->m_studies.EditStudy(*Find(kRsiStudy));
    EXPECT_TRUE(PumpFor(20000, [&] { return indicators() == 0; })) << indicators();
}

TEST_F(StudyCommands, OldestWorkspacesBringTheirAveragesAndVolume) {
    if (!live) return;
    const auto empty = [](StreamData& out) { const StreamBlock block(out); };
    const auto entry = [&](StreamData& out, const char* request) {
        empty(out);
        const StreamBlock outer(out), inner(out);
        char name[256] = "", interval[32] = "D";
        std::strcpy(name, request);
        out.PutShort(int16_t(2));
        out.PutChar(name, sizeof name);
        out.PutChar(interval, sizeof interval);
        empty(out), empty(out);
        const StreamBlock pen(out);
        for (const int value : {0, 3, 0x123456}) out.PutLong(value);
    };
    const std::string path = TempFolder() + "state";
    ASSERT_TRUE(SaveStream(path, "The state", [&](StreamData& out) {
        empty(out);
        const StreamBlock outer(out), inner(out);
        out.PutShort(int16_t(100)), out.PutShort(int16_t(0));
        out.PutChar(reinterpret_cast<const char*>(&chart->m_lfChart), sizeof(LOGFONT));
        for (const int value : {1, 1, 0}) out.PutLong(value);
        if (const StreamBlock count(out); count) out.PutShort(int16_t(2));
        for (const auto& requests : {std::vector{"IBM,D", "MA(IBM,Close,10,2),D", "MA(IBM,Close,0,5),D"}, std::vector{"IBM,D"}}) {
            empty(out);
            const StreamBlock curve(out);
            empty(out);
            const StreamBlock entries(out);
            out.PutShort(int16_t(requests.size()));
            for (const char* request : requests) entry(out, request);
        }
    }));
    StreamData in;
    ASSERT_TRUE(in.Open(path, false));
    chart->LoadState(in);
    ASSERT_TRUE(Find(kVolumeStudy) && Find(kMovingAverageStudy) && Find(kMovingAverageStudy)->Instances().size() == 1);
    const StudyPlan& plan = Find(kMovingAverageStudy)->Instances().front()->Plan();
    EXPECT_TRUE(plan.offset == 2 && plan.curves[0].width == 3 && plan.curves[0].color == 0x123456);
}
