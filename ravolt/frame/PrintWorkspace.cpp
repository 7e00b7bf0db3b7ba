#include "ravolt/frame/PrintWorkspace.h"

#include "platform/ui/include/Pictures.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/PrintPage.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/Workspace.h"

void PrintWorkspace(CMainFrame& frame) {
    frame.m_wallpaper.ShowWhite(Prefs().m_bPrintWhiteClientArea);
    CBitmap picture = CaptureWindow(frame);
    frame.m_wallpaper.ShowWhite(false);
    const CSize size = picture.Size();
    CDC source;
    source.CreateCompatibleDC();
    source.SelectObject(&picture);
    const std::string name = frame.m_workspace ? frame.m_workspace->Name() : "";
    PrintPages(&frame, name, 1, [&](CDC& page, CPrintInfo&) {
        PrintPage(page, name, size, [&](CDC& dc) { dc.StretchBlt(0, 0, size.cx, size.cy, &source, 0, 0, size.cx, size.cy, SRCCOPY); });
    });
}
