#include "ravolt/frame/Wallpaper.h"

#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "ravolt/app/MainFrame.h"
#include "ravolt/app/RavoltApp.h"

void Wallpaper::Set(bool use, const std::string& path) {
    Prefs().m_strWallpaperPath = path;
    CBitmap picture;
    m_on = use && picture.LoadFile(path) && m_brush.CreatePatternBrush(picture);
    CMainFrame* frame = RavoltApp::GetMainFrame();
    if (frame && frame->MDIClient()) frame->MDIClient()->Invalidate();
}

void Wallpaper::UpdateDefault() {
    if (!Prefs().m_bUseWallpaper) return;
    std::string path = Prefs().m_strWallpaperPath;
    const std::string second = PathJoin(RavoltApp::GetProgramFolder(), "RavoltBackground_plus.bmp");
    for (const char* own : {"RavoltBackground.bmp", "RavoltBackground_plus.bmp"})
        if (CompareNoCase(PathTail(path), own) == 0) path = second;
    Set(true, path);
}

BOOL CMDIClientWnd::OnEraseBkgnd(CDC& dc) {
    CRect area;
    dc.GetClipBox(area);
    dc.FillRect(area, m_wallpaper.IsOn() ? &m_wallpaper.Brush() : GetSysColorBrush(COLOR_APPWORKSPACE));
    return TRUE;
}
