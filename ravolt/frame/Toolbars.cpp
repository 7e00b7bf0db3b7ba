#include "ravolt/frame/Toolbars.h"

#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/include/FrameWnd.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/OptionsPage.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/drawing/ToolDialogs.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/frame/NewWindows.h"

bool CFlatToolBar::Make(CWnd& frame, UINT id, const char* name, std::span<const ToolButton> buttons, bool shown) {
    const DWORD style = WS_CHILD | (shown ? DWORD(WS_VISIBLE) : 0) | CBRS_TOP | CBRS_TOOLTIPS | CBRS_FLYBY | CBRS_SIZE_DYNAMIC;
    if (!Create(&frame, style, id)) return false;
    if (!LoadToolBar(buttons)) {
        DestroyWindow();
        return false;
    }
    SetWindowText(name);
    EnableDocking(CBRS_ALIGN_ANY);
    return true;
}

// Other buttons are clicked quickly on purpose, such as those that zoom.
void CFlatToolBar::OnLButtonDown(UINT flags, CPoint point) {
    if (!IsClickRepeated() || !OpensNewWindow(GetItemID(HitTest(point)))) CToolBar::OnLButtonDown(flags, point);
}

UINT CFlatToolBar::CommandAt(CPoint screen) const {
    ScreenToClient(screen);
    return GetItemID(HitTest(screen));
}

void CMainToolBar::OnContextMenu(CWnd*, CPoint screen) {
    if (CommandAt(screen)) GetDockingFrame()->PostMessage(WM_SHOW_OPTIONS_SHEET, kFirstPage);
}

void CChartToolBar::OnContextMenu(CWnd*, CPoint) { GetDockingFrame()->PostMessage(WM_SHOW_OPTIONS_SHEET, kChartsPage); }

void CDrawToolBar::OnContextMenu(CWnd*, CPoint screen) {
    const UINT command = CommandAt(screen);
    if (const ToolRow* row = FindToolCommand(command))
        EditLineDefaults(row->pageKey);
    else if (command && command != ID_TOOL_POINTER)
        GetDockingFrame()->PostMessage(WM_COMMAND, ID_LINE_PREFERENCES);
}

void CStudiesToolBar::OnContextMenu(CWnd*, CPoint screen) {
    if (CView* view = Frame().GetTopView()) view->PostMessage(WM_EDIT_TOGGLED_STUDY, CommandAt(screen));
}
