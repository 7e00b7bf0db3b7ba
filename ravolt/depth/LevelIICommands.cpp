// What the menus of a depth window do.
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/OptionsPage.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/depth/DepthCommands.h"
#include "ravolt/depth/DepthDialogs.h"
#include "ravolt/depth/LevelIIView.h"
#include "ravolt/export/ImageExport.h"

namespace {

constexpr struct {
    UINT command;
    bool DepthSettings::*member;
} kSwitches[] = {{ID_DEPTH_QUOTE, &DepthSettings::showQuote},
                 {ID_DEPTH_METER, &DepthSettings::showMeter},
                 {ID_DEPTH_TRADITIONAL, &DepthSettings::traditional},
                 {ID_DEPTH_SORT_BY_TIME, &DepthSettings::sortByTime},
                 {ID_SHOW_STALING, &DepthSettings::showStaling}};

constexpr std::pair<UINT, DepthField> kColumns[] = {{ID_DEPTH_INDICATOR_COLUMN, DepthField::Indicator},
                                                    {ID_DEPTH_MAKER_COLUMN, DepthField::Maker},
                                                    {ID_DEPTH_SIZE_COLUMN, DepthField::Size},
                                                    {ID_DEPTH_TIME_COLUMN, DepthField::Time}};
constexpr std::pair<UINT, int> kDecimals[] = {{ID_DEPTH_2_DECIMALS, 2}, {ID_DEPTH_3_DECIMALS, 3}, {ID_DEPTH_4_DECIMALS, 4}};
constexpr std::pair<UINT, int> kPairModes[] = {{ID_DEPTH_PAIR_NONE, 0}, {ID_DEPTH_PAIR_FIRST, 1}, {ID_DEPTH_PAIR_SECOND, 2}};

} // namespace

void CLevelIIView::Bind(UINT id, std::function<void()> action) {
    BindCommand(id, id, CN_COMMAND, [action = std::move(action)](UINT) {
        action();
        return TRUE;
    });
}

void CLevelIIView::BindSetting(UINT id, std::function<void()> change, std::function<bool()> isChecked) {
    Bind(id, [this, change = std::move(change)] {
        change();
        OnSettingsChanged();
    });
    BindUpdate(id, id, [isChecked = std::move(isChecked)](CCmdUI& ui) { ui.SetCheck(isChecked()); });
}

void CLevelIIView::OnSettingsChanged() {
    ApplySettings();
    Frame().MarkWorkspaceDirty();
}

void CLevelIIView::BindSettings() {
    DepthSettings& s = m_settings;
    for (const auto& row : kSwitches) {
        const auto toggle = [&, this] {
            s.*row.member = !(s.*row.member);
            if (row.command == ID_DEPTH_TRADITIONAL) m_layout = {}; // and with it the scroll position
        };
        BindSetting(row.command, toggle, [&] { return s.*row.member; });
    }
    for (const auto& row : kColumns) {
        const auto toggle = [&, this] {
            s.SetVisible(row.second, !s.IsVisible(row.second));
            ScrollTo(0);
        };
        BindSetting(row.first, toggle, [&] { return s.IsVisible(row.second); });
    }
    BindSetting(
        ID_DEPTH_DECIMALS_OFF, [&] { s.forceDecimals = false; }, [&] { return !s.forceDecimals; });
    for (const auto& row : kDecimals) {
        const auto force = [&] {
            s.forceDecimals = true;
            s.decimals = row.second;
        };
        BindSetting(row.first, force, [&] { return s.forceDecimals && s.decimals == row.second; });
    }
    for (const auto& row : kPairModes)
        BindSetting(
            row.first, [&] { s.pairMode = row.second; }, [&] { return s.pairMode == row.second; });
}

void CLevelIIView::BindCommands() {
    BindSettings();
    OnCommand(ID_FONT, &CLevelIIView::OnFont);
    OnCommand(ID_COLORS, &CLevelIIView::OnColors);
    OnCommand(ID_ADD_TRACKER, &CLevelIIView::OnTracker);
    OnCommand(ID_EDIT_TRACKER, &CLevelIIView::OnTracker);
    OnCommand(ID_REMOVE_TRACKERS, &CLevelIIView::OnRemoveTrackers);
    BindUpdate(ID_REMOVE_TRACKERS, ID_REMOVE_TRACKERS, [this](CCmdUI& ui) { ui.Enable(!m_settings.trackers.empty()); });
    Bind(ID_IDENTIFY_MAKER, [this] { OpenBrowserWindow(FillTemplate(NamedUrl("IDENTIFY_MMID_S"), {UrlEncode(m_hit.row.maker)})); });

    const auto isStaling = [this] { return Prefs().m_bStaling && m_settings.showStaling; };
    const auto isQuoteHit = [=, this] { return isStaling() && !m_hit.row.maker.empty(); };
    BindUpdate(ID_SHOW_STALING, ID_SHOW_STALING, [this](CCmdUI& ui) {
        ui.Enable(Prefs().m_bStaling);
        ui.SetCheck(m_settings.showStaling);
    });
    for (const UINT id : {ID_STALE_ALL, ID_UNSTALE_ALL}) BindUpdate(id, id, [=](CCmdUI& ui) { ui.Enable(isStaling()); });
    for (const UINT id : {ID_TOGGLE_STALENESS, ID_STALENESS_INFO}) BindUpdate(id, id, [=](CCmdUI& ui) { ui.Enable(isQuoteHit()); });
    OnCommand(ID_TOGGLE_STALENESS, &CLevelIIView::OnToggleStaleness);
    OnCommand(ID_STALENESS_INFO, &CLevelIIView::OnStalenessInfo);
    Bind(ID_STALE_ALL, [this] {
        m_book.StaleAll();
        ShowNews();
        Frame().PostToFrame(WM_REFRESH_DEPTH_WINDOWS);
    });
    Bind(ID_UNSTALE_ALL, [this] {
        PenaltyBox().UnstaleExpression(m_book.GetExpr());
        Frame().PostToFrame(WM_REFRESH_DEPTH_WINDOWS);
    });
    Bind(ID_STALING_PREFERENCES, [] { Frame().PostToFrame(WM_SHOW_OPTIONS_SHEET, kStalingPage); });

    OnCommand(ID_LAYOUT_LOAD, &CLevelIIView::OnLoadLayout);
    Bind(ID_LAYOUT_SAVE, [this] {
        if (AskLayoutFile(this, kLayoutKind, true, m_layoutPath)) SaveLayoutFile(m_layoutPath);
    });
    Bind(ID_LAYOUT_LOAD_DEFAULT, [this] {
        if (!LoadLayoutFile(DefaultLayoutPath(kLayoutKind))) TellNoDefaultLayout(kLayoutKind);
    });
    Bind(ID_LAYOUT_SET_DEFAULT, [this] {
        if (MayReplaceDefaultLayout(kLayoutKind)) SaveLayoutFile(DefaultLayoutPath(kLayoutKind));
    });
    Bind(ID_EXPORT_IMAGE, [this] { ExportViewImage(*GetParentFrame(), m_settings.font, m_settings.colors.text, m_settings.colors.back); });
    OnCommand<CView>(ID_FILE_PRINT, &CView::OnFilePrint);
    BindCommand(CSingleQuotePane::kFirstCommand, CSingleQuotePane::kLastCommand, CN_COMMAND, [this](UINT id) {
        m_pane.OnCommand(id);
        return TRUE;
    });
    constexpr UINT kPaneZeros = CSingleQuotePane::kLeadingZeros; // the preferences ask for it
    BindUpdate(kPaneZeros, kPaneZeros, [this](CCmdUI& ui) { ui.SetCheck(m_pane.m_bLeadingZeros); });
}

void CLevelIIView::OnFont() {
    if (CFontDialog(m_settings.font, FALSE, this).DoModal() != IDOK) return;
    s_lastChosenFont = m_settings.font;
    OnSettingsChanged();
}

void CLevelIIView::OnColors() {
    CDlgLevelIIColor dialog(m_settings.colors, this);
    if (dialog.DoModal() != IDOK) return;
    m_settings.colors = dialog.m_colors;
    OnSettingsChanged();
}

void CLevelIIView::OnLoadLayout() {
    if (AskLayoutFile(this, kLayoutKind, false, m_layoutPath) && !LoadLayoutFile(m_layoutPath)) TellUnreadableLayout(m_layoutPath);
}

// ---- Trackers

void CLevelIIView::OnTracker() {
    const std::string maker = m_hit.row.maker;
    if (maker.empty()) return;
    const CMMTracker* tracker = m_settings.FindTracker(maker);
    CDlgMMIDTracker dialog(tracker ? *tracker : CMMTracker{maker}, tracker != nullptr, this);
    Emphasize({maker, {true, true}});
    const int answer = dialog.DoModal();
    Emphasize({});
    if (answer == IDOK)
        m_settings.SetTracker(dialog.m_tracker);
    else if (answer == CDlgMMIDTracker::kRemove)
        std::erase_if(m_settings.trackers, [&](const CMMTracker& each) { return each.maker == maker; });
    else
        return;
    OnSettingsChanged();
}

void CLevelIIView::OnRemoveTrackers() {
    if (AfxMessageBox("Remove all MMID Trackers?", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES) return;
    m_settings.trackers.clear();
    OnSettingsChanged();
}

// ---- Staling

MakerQuote CLevelIIView::HitQuote(const std::string& expression) const { return m_hit.row.Quote(m_hit.side, expression); }

void CLevelIIView::OnToggleStaleness() {
    if (m_hit.row.IsStaleInData()) {
        AfxMessageBox("This MMID is already marked stale\r\nin the Level II data.", MB_OK, "Level II");
        return;
    }
    PenaltyBox().ToggleManual(HitQuote(m_book.GetExpr()));
    Frame().PostToFrame(WM_REFRESH_DEPTH_WINDOWS);
}

void CLevelIIView::OnStalenessInfo() {
    const std::string expression = m_book.GetExpr();
    AfxMessageBox(PenaltyBox().GetStalenessInfo(HitQuote(expression)), MB_OK, Format("%s, MMID %s", expression, m_hit.row.maker));
}
