#include "ravolt/frame/FrameCommands.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/app/RavoltApp.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/frame/PrintWorkspace.h"
#include "ravolt/frame/Workspace.h"

constexpr UINT kContextMenu = 577;

FrameCommands::FrameCommands(CMainFrame& frame) : FramePart(frame) {
    for (const UINT id : {ID_WINDOW_CASCADE, ID_WINDOW_TILE_HORZ, ID_WINDOW_TILE_VERT}) OnCommand(id, &FrameCommands::OnArrange);
    OnCommand(ID_CREATE_DESKTOP_ICON, &FrameCommands::OnCreateDesktopIcon);
    OnCommand(ID_VIEW_PROGRAM_FOLDER, &FrameCommands::OnViewProgramFolder);
    OnCommand(ID_REFRESH_EVERYTHING, &FrameCommands::OnRefreshEverything);
    OnCommand(ID_PRINT_WORKSPACE, &FrameCommands::OnPrintWorkspace);
    OnCommand(ID_CPU_CONTROL_PANEL, &FrameCommands::OnCpuPanel);
    OnCommand(ID_APP_EXIT, &FrameCommands::OnExit);
}

// ---- Menus

static constexpr struct {
    bool (*isWanted)();
    UINT commands[3];
} kFeatures[] = {
    {[] { return Globals().m_LogonSettings.UseZentrik != 0; }, {33486, 33439, 33442}}, // chain preferences, the data manager's own pages
    {[] { return !Globals().m_LogonSettings.UseZentrik || Globals().m_bEnableBASFilterForZentrik; }, {ID_FILTER}},
    {[] { return Globals().m_bZentrikFeedImplementsHotlists || Globals().m_bMaintainArkwellConnection; }, {ID_NEW_HOT_LIST, 32820}},
    {[] { return Globals().m_bEnableOrvaneCyclesStudy != 0; }, {ID_STUDY_CYCLES}},
    {[] { return Prefs().m_bAdaptiveAverage != 0; }, {ID_STUDY_ADAPTIVE_AVERAGE}},
    {[] { return Prefs().m_bExtendedCursorTracking != 0; }, {ID_EXT_CURSOR_SEND, ID_EXT_CURSOR_RECEIVE}},
};

void FrameCommands::PruneMenu(CMenu& menu) {
    for (const auto& feature : kFeatures)
        if (!feature.isWanted())
            for (const UINT command : feature.commands)
                if (command) menu.DeleteMenu(command);
}

void FrameCommands::ShowContextMenu(CPoint screen) {
    CMenu menu;
    if (!menu.LoadMenu(kContextMenu) || !menu.GetSubMenu(0)) return;
    if (screen == CPoint{-1, -1}) screen = GetCursorPos();
    menu.GetSubMenu(0)->TrackPopupMenu(TPM_RIGHTBUTTON, screen.x, screen.y, &m_frame);
}

// ---- Commands

void FrameCommands::OnArrange(UINT id) {
    if (id == ID_WINDOW_CASCADE)
        m_frame.MDICascade();
    else
        m_frame.MDITile(id == ID_WINDOW_TILE_HORZ);
    CMainFrame::SendMessageToAllViews(WM_VIEW_COMMAND, kRescaleViews, 1);
}

static std::string Quoted(const std::string& text) { return text.find(' ') == std::string::npos ? text : "\"" + text + "\""; }

void FrameCommands::OnCreateDesktopIcon() {
    std::string symbol;
    CMainFrame::GetToolbarExpression(symbol, false, false);
    std::string workspace = m_frame.m_workspace->Path(), title = m_frame.m_workspace->Name();
    if (workspace.empty() && !symbol.empty()) workspace = title = "-";
    const std::string arguments = Quoted(workspace) + (symbol.empty() ? "" : " " + Quoted(symbol));
    const std::string shownSymbol = GetSymbolWithoutPrefix(symbol);
    if (!symbol.empty()) title += " " + shownSymbol;
    title = title.empty() ? "Ravolt" : CapitalizeFirst(title);

    std::string name = title;
    const auto file = [&name] { return PathJoin(DesktopFolder(), SafeFileName(name) + ".desktop"); };
    for (int attempt = 2; attempt < 40 && FileExists(file()); ++attempt) name = Format("%s (%d)", title, attempt);
    const std::string icon = PathJoin(RavoltApp::GetUserFolder(), "Ravolt.png");
    if (const CIcon* own = LoadIcon(128, 64)) SavePicture(own->bitmap, icon);
    if (!CreateShortcut(ProgramPath(), arguments, FileExists(icon) ? icon : "", name)) {
        AfxMessageBox(Format("The icon could not be placed on your desktop:\r\n   %s", file()), MB_ICONEXCLAMATION);
        return;
    }
    AfxMessageBox(Format("An icon was placed on your desktop to launch Ravolt:\r\n   Title: %s\r\n   Workspace: %s\r\n   Symbol: %s\r\n"
                         "   Ravolt: %s\r\n   Icon file: %s",
                         name, workspace, shownSymbol, ProgramPath(), file()),
                  MB_OK, "Desktop Icon Created");
}

void FrameCommands::OnPrintWorkspace() { PrintWorkspace(m_frame); }
void FrameCommands::OnCpuPanel() { CpuSettings::ShowPanel(); }
void FrameCommands::OnExit() { m_frame.PostMessage(WM_CLOSE); }
void FrameCommands::OnViewProgramFolder() { ShellOpenFile(ProgramFolder()); }

void FrameCommands::OnRefreshEverything() { m_frame.RedrawWindow(); }

// ---- Titles

std::string FormatWindowTitle(int format, const std::string& title, const std::string& expression, const std::string& extra,
                              const std::string& interval) {
    constexpr size_t kLongest = 259;
    std::string behind = interval == "0" && !HasAllSessionTicks() ? "T" : interval;
    if (!behind.empty()) behind.insert(0, ",");
    const std::string symbol = format == 4 || format == 6 ? GetSymbolWithoutPrefix(expression) : expression;
    std::string text;
    switch (format) {
    case 1: text = title + behind; break;
    case 2: text = expression + extra; break;
    case 3:
    case 4:
        text = expression + behind;
        if (CompareNoCase(title, symbol) != 0) text += " -- " + title;
        break;
    case 5:
    case 6: text = symbol + behind; break;
    default: text = title + extra;
    }
    return text.substr(0, kLongest);
}
