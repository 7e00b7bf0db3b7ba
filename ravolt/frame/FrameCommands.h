// The frame's smaller commands: arranging windows, the desktop icon, the program folder, and its own context menu.
#pragma once
#include "platform/ui/include/Menu.h"
#include "ravolt/frame/FramePart.h"

#include <string>

class FrameCommands : public FramePart {
public:
    static constexpr UINT kContextMenu = 577;
    explicit FrameCommands(CMainFrame& frame);
    void ShowContextMenu(CPoint screen);

private:
    void OnArrange(UINT id);
    void OnCreateDesktopIcon();
    void OnViewProgramFolder();
    void OnRefreshEverything();
    void OnCopyPicture();
    void OnExportWorkspace();
    void OnPrintWorkspace();
    void OnCpuPanel();
    void OnShowSplits();
    void OnExit();
};
