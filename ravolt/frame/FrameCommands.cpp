#include "ravolt/frame/FrameCommands.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Clipboard.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/export/ImageExport.h"
#include "ravolt/frame/CpuPanel.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/PrintWorkspace.h"
#include "ravolt/frame/Workspace.h"
#include "ravolt/grid/GridView.h"
#include "ravolt/table/SplitsDialog.h"

FrameCommands::FrameCommands(CMainFrame& frame) : FramePart(frame) {
    for (const UINT id : {ID_WINDOW_CASCADE, ID_WINDOW_TILE_HORZ, ID_WINDOW_TILE_VERT}) OnCommand(id, &FrameCommands::OnArrange);
    OnCommand(ID_CREATE_DESKTOP_ICON, &FrameCommands::OnCreateDesktopIcon);
    OnCommand(ID_VIEW_PROGRAM_FOLDER, &FrameCommands::OnViewProgramFolder);
    OnCommand(ID_REFRESH_EVERYTHING, &FrameCommands::OnRefreshEverything);
    OnCommand(ID_PRINT_WORKSPACE, &FrameCommands::OnPrintWorkspace);
    OnCommand(ID_CPU_CONTROL_PANEL, &FrameCommands::OnCpuPanel);
    OnCommand(ID_SHOW_SPLITS, &FrameCommands::OnShowSplits);
    OnCommand(ID_APP_EXIT, &FrameCommands::OnExit);
    OnCommand(ID_EXPORT_WORKSPACE, &FrameCommands::OnExportWorkspace);
    OnCommand(ID_COPY_PICTURE, &FrameCommands::OnCopyPicture);
}

// ---- Menus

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
    Frame().SendMessageToAllViews(WM_VIEW_COMMAND, kRescaleAutoScaled); // a range set by hand stays
}

static std::string Quoted(const std::string& text) { return text.find(' ') == std::string::npos ? text : "\"" + text + "\""; }

void FrameCommands::OnCreateDesktopIcon() {
    std::string symbol;
    Frame().GetToolbarExpression(symbol, false, false);
    std::string workspace = m_frame.m_workspace->Path(), title = m_frame.m_workspace->Name();
    if (workspace.empty() && !symbol.empty()) workspace = title = "-";
    const std::string arguments = Quoted(workspace) + (symbol.empty() ? "" : " " + Quoted(symbol));
    const std::string shownSymbol = GetSymbolWithoutPrefix(symbol);
    if (!symbol.empty()) title += " " + shownSymbol;
    title = title.empty() ? "Ravolt" : CapitalizeFirst(title);

    std::string name = title;
    const auto file = [&name] { return PathJoin(DesktopFolder(), SafeFileName(name) + ".desktop"); };
    for (int attempt = 2; attempt < 40 && FileExists(file()); ++attempt) name = Format("%s (%d)", title, attempt);
    const std::string icon = PathJoin(GetUserFolder(), "Ravolt.png");
    const CIcon* own = LoadIcon("ravolt", 64);
    const bool hasIcon = own && SavePicture(own->bitmap, icon);
    const std::string starter = PathJoin(InstallFolder(), "run-suite"); // as the menu entry: set-up, clock and logon come with it
    if (!CreateShortcut(starter, arguments, hasIcon ? icon : "", name)) {
        AfxMessageBox(Format("The icon could not be placed on your desktop:\r\n   %s", file()), MB_ICONEXCLAMATION);
        return;
    }
    AfxMessageBox(Format("An icon to launch Ravolt was created:\r\n   Title: %s\r\n   Workspace: %s\r\n   Symbol: %s\r\n"
                         "   Ravolt: %s\r\n   Icon file: %s",
                         name, workspace, shownSymbol, starter, file()),
                  MB_OK, "Desktop Icon Created");
}

void FrameCommands::OnCopyPicture() {
    const CView* top = Frame().GetTopView();
    if (!top || top != CWnd::GetFocus()) return;
    const auto* rows = dynamic_cast<const GridView*>(top);
    CopyPicture(CaptureWindow(*top->GetParentFrame(), true), rows ? rows->TextToCopy() : "");
}

void FrameCommands::OnShowSplits() {
    std::string symbol;
    if (pArkwellClient->GetParam(Param::Splits) && Frame().GetToolbarExpression(symbol, false, false) && !symbol.empty())
        CDlgCorpActs(&m_frame, symbol).DoModal();
}

void FrameCommands::OnExportWorkspace() { ExportFrameImage(m_frame); }
void FrameCommands::OnPrintWorkspace() { PrintWorkspace(m_frame); }
void FrameCommands::OnCpuPanel() { CpuPanel::Show(); }
void FrameCommands::OnExit() { m_frame.PostMessage(WM_CLOSE); }
// Its name is told too: a desktop without a file manager opens nothing, and doesn't say so.
void FrameCommands::OnViewProgramFolder() {
    ShellOpenFile(ProgramFolder());
    Frame().SetNote("The program's folder is " + ProgramFolder());
}

void FrameCommands::OnRefreshEverything() { m_frame.RedrawWindow(); }
