#include "brimlet/app/MainFrame.h"

#include "brimlet/app/GlimberApplication.h"
#include "brimlet/base/Menus.h"
#include "brimlet/base/commands.h"
#include "brimlet/dialogs/FilterProp.h"
#include "brimlet/documents/DocumentSettings.h"
#include "brimlet/documents/GlimberDocManager.h"
#include "brimlet/list/HeadlineTable.h"
#include "platform/core/include/Clock.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/LookColors.h"
#include "platform/ui/include/StoredLook.h"

constexpr char kBarStates[] = "Bar States", kFrameSection[] = "Frame", kPlaceEntry[] = "State", kConnectedText[] = "OK",
               kTryingText[] = "TRYING NS";

constexpr UINT kClockTimer = 1, kClockMs = 2000;

constexpr ToolButton kTools[] = {
    {ID_NEW_QUERY, "new-query"}, {ID_EDIT_QUERY, "edit-query"},   {}, {ID_SAVE_HEADLINE, "save"}, {ID_PRINT_HEADLINE, "print"}, {},
    {ID_FIND, "find"},           {ID_DELETE_HEADLINES, "delete"},
};

constexpr std::pair<UINT, SettingId> kSwitches[] = {
    {ID_VIEW_FILTER_BAR, SettingId::FilterToolbar},
    {ID_VIEW_PANE_HEADER, SettingId::PreviewBanner},
    {ID_VIEW_SINGLE_PREVIEW, SettingId::SinglePreview},
};

CMainFrame::CMainFrame() {
    for (const auto& [id, setting] : kSwitches) {
        BindCommand(id, id, CN_COMMAND, [setting](UINT) {
            SetSettingInt(setting, !GetSettingInt(setting));
            return TRUE;
        });
        BindUpdate(id, id, [setting](CCmdUI& ui) { ui.SetCheck(GetSettingInt(setting) != 0); });
    }
    OnCommand(ID_NEW_QUERY, &CMainFrame::OnNewQuery);
    OnCommand(ID_VIEW_QUERY_BAR, &CMainFrame::OnQueryBar);
    OnUpdateCommand(ID_VIEW_QUERY_BAR, &CMainFrame::UpdateQueryBar);
    OnUpdateCommand(kIndicatorId, &CMainFrame::UpdateIndicator);
    OnMessage(WM_OPEN_QUERY, &CMainFrame::OnOpenQuery);
}

// Wide enough for the filter bar, where the screen is.
BOOL CMainFrame::PreCreateWindow(CREATESTRUCT& create) {
    constexpr CSize kWanted{1240, 860}, kFreeAround{20, 60};
    const CRect screen = GetMonitorRect(GetCursorPos());
    create.cx = std::min(kWanted.cx, screen.Width() - kFreeAround.cx);
    create.cy = std::min(kWanted.cy, screen.Height() - kFreeAround.cy);
    create.x = screen.CenterPoint().x - create.cx / 2;
    create.y = screen.CenterPoint().y - create.cy / 2;
    return CMDIFrameWnd::PreCreateWindow(create);
}

int CMainFrame::OnCreate(CREATESTRUCT& create) {
    if (CMDIFrameWnd::OnCreate(create) == -1
        || !m_toolBar.Create(this, WS_CHILD | WS_VISIBLE | CBRS_TOP | CBRS_TOOLTIPS | CBRS_FLYBY | CBRS_SIZE_DYNAMIC)
        || !m_toolBar.LoadToolBar(kTools) || !m_filterBar.Create(*this, *this) || !CreateStatusBar())
        return -1;
    SetIcon(LoadIcon("brimlet", 64));
    m_toolBar.SetWindowText("Toolbar");
    EnableDocking(CBRS_ALIGN_ANY);
    for (CControlBar* bar : std::initializer_list<CControlBar*>{&m_toolBar, &m_filterBar}) {
        bar->EnableDocking(CBRS_ALIGN_TOP | CBRS_ALIGN_BOTTOM);
        DockControlBar(bar);
    }
    LoadBarState(kBarStates);
    ShowControlBar(&m_toolBar, TRUE); // no command would bring it back
    FollowClock();
    SetTimer(kClockTimer, kClockMs, [this] { FollowClock(); });
    SetEmptyText("Go lists the headlines of the symbols and services above.");
    return 0;
}

bool CMainFrame::CreateStatusBar() {
    constexpr UINT kPanes[] = {0, kIndicatorId}, kIdleMessage = 57345;
    constexpr int kIndicatorPane = 1;
    if (!m_statusBar.Create(this) || !m_statusBar.SetIndicators(kPanes)
        || !m_indicator.Create("", "", WS_CHILD | WS_VISIBLE, {}, &m_statusBar, kIndicatorId))
        return false;
    const int width = CColorStatic::kDotWidth + CClientDC(&m_statusBar).GetTextExtent(kTryingText).cx;
    m_statusBar.SetPaneInfo(kIndicatorPane, kIndicatorId, SBPS_NORMAL, width);
    SetMessageText(kIdleMessage);
    return m_statusBar.HostControl(kIndicatorPane, m_indicator);
}

void CMainFrame::ShowAsLeft() {
    std::array<uint8_t, sizeof(WINDOWPLACEMENT)> bytes;
    std::vector<uint8_t> stored;
    if (!Profile().GetBinary(kFrameSection, kPlaceEntry, stored) || stored.size() != bytes.size()) return (void)ShowWindow(SW_SHOWNORMAL);
    std::ranges::copy(stored, bytes.begin());
    ShowAsStored(*this, std::bit_cast<WINDOWPLACEMENT>(bytes));
}

void CMainFrame::OnClose() {
    WINDOWPLACEMENT placement;
    if (GetWindowPlacement(placement)) AfxGetApp()->WriteProfileBinary(kFrameSection, kPlaceEntry, &placement, sizeof placement);
    if (!static_cast<CGlimberApplication*>(AfxGetApp())->CloseForUserOnly()) CMDIFrameWnd::OnClose();
}

// OnDestroy would be too late: a floating bar is gone by then.
BOOL CMainFrame::DestroyWindow() {
    if (m_statusBar.m_hWnd) SaveBarState(kBarStates);
    return CMDIFrameWnd::DestroyWindow();
}

// The underlined letters of the filter bar work from everywhere. The bar itself asks the frame first, and then looks for the letter.
BOOL CMainFrame::PreTranslateMessage(MSG& message) {
    const CWnd* target = FromWindowHandle(message.hwnd);
    // Ctrl+A in a box means its text, even when all of that is selected, and never all headlines.
    if (message.message == WM_KEYDOWN && message.wParam == 'A' && dynamic_cast<const CEdit*>(target)) return FALSE;
    if (CMDIFrameWnd::PreTranslateMessage(message)) return TRUE;
    if (message.message == WM_CHAR && message.wParam > VK_SPACE && dynamic_cast<const CHeadlineTable*>(target)) {
        SendMessage(WM_CHAR, message.wParam);
        return TRUE;
    }
    if (message.message != WM_SYSKEYDOWN || target == &m_filterBar || m_filterBar.IsChild(target)) return FALSE;
    MSG forBar = message;
    forBar.hwnd = m_filterBar.m_hWnd;
    return m_filterBar.PreTranslateMessage(forBar);
}

void CMainFrame::OnChar(UINT character, UINT, UINT) {
    if (character <= VK_SPACE) return;
    if (!m_filterBar.IsWindowVisible()) ShowControlBar(&m_filterBar, TRUE); // Enter would open the selected story
    m_filterBar.TypeSymbol(character);
}

void CMainFrame::OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) {
    CMDIFrameWnd::OnInitMenuPopup(menu, index, systemMenu);
    AddCommandPictures(menu);
}

void CMainFrame::OnDropFiles(const std::vector<std::string>& paths) {
    for (const std::string& path : paths) GlimberApp()->Documents().OpenDocumentFile(path);
}

BOOL CMainFrame::OnHelpInfo(HELPINFO&) {
    SendMessage(WM_COMMAND, ID_HELP);
    return TRUE;
}

void CMainFrame::UpdateIndicator(CCmdUI&) {
    constexpr COLORREF kYellow = RGB(224, 160, 0);
    if (m_filterBar.ConnectionState() == QueryState::Connected)
        m_indicator.Show(kConnectedText, GetLookColor(LookColor::Good));
    else
        m_indicator.Show(kTryingText, kYellow);
}

// The same moment is written otherwise when another zone was chosen in the charting program, and when its day is over.
void CMainFrame::FollowClock() {
    const HeadlineTimeFormat format;
    if (m_lastLook && format.Text(m_lastLook) != m_timeOfLastLook) GlimberApp()->BroadcastSettingChange(SettingId::TimeInGmt);
    m_lastLook = Now();
    m_timeOfLastLook = format.Text(m_lastLook);
}

void CMainFrame::OnNewQuery() { ShowQuerySheet(nullptr); }

LRESULT CMainFrame::OnOpenQuery(WPARAM itemName, LPARAM) {
    if (!GlimberApp()->IsUserInControl()) return FALSE;
    const std::string& name = *reinterpret_cast<const std::string*>(itemName);
    CGlimberDocManager& documents = GlimberApp()->Documents();
    const CDocument* list = nullptr;
    if (GetSettingInt(SettingId::UpdateCurrentOnGo)) list = documents.LoadIntoLast(CGlimberDocTemplate::Kind::HeadlineList, name);
    if (!list) list = documents.OpenDocumentFile(name);
    // One that was active already would leave the keys to the bar, where an arrow changes the query.
    if (list && !list->Views().empty()) list->Views().front()->SetFocus();
    return TRUE;
}
