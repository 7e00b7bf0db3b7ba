// The frame's smaller commands: arranging windows, the desktop icon, the program folder, trimming of menus, and the texts that windows ask
// for.
#pragma once
#include "platform/ui/include/Menu.h"
#include "ravolt/frame/FramePart.h"

#include <string>

class FrameCommands : public FramePart {
public:
    explicit FrameCommands(CMainFrame& frame);
    static void PruneMenu(CMenu& menu); // takes out what is switched off or belongs to another service
    void ShowContextMenu(CPoint screen);

private:
    void OnArrange(UINT id);
    void OnCreateDesktopIcon();
    void OnViewProgramFolder();
    void OnRefreshEverything();
    void OnPrintWorkspace();
    void OnCpuPanel();
    void OnExit();
};

// `expression` and `interval` as the client library writes them; `extra` only in some of the formats of
// Preferences::m_nChildWindowTitleFormat.
std::string FormatWindowTitle(int format, const std::string& title, const std::string& expression, const std::string& extra,
                              const std::string& interval);
