#include "ravolt/frame/Wallpaper.h"

#include "platform/core/include/Services.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/OwnWallpaper.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/frame/MainFrame.h"

static CBitmap LoadPicture(const std::string& path) {
    CBitmap picture;
    const OwnWallpaper* form = picture.LoadFile(path) ? nullptr : FindOwnWallpaper(path);
    const CBitmap* own = form ? LoadBitmap(form->picture) : nullptr;
    if (!own) return picture;
    const CSize size = own->Size();
    picture.CreateCompatibleBitmap(size.cx, size.cy);
    CDC dc;
    dc.CreateCompatibleDC();
    dc.SelectObject(&picture);
    dc.FillSolidRect({{}, size}, GetSysColor(COLOR_APPWORKSPACE));
    dc.DrawBitmap(0, 0, *own);
    return picture;
}

void Wallpaper::Set(bool use, const std::string& path) {
    const CBitmap picture = use ? LoadPicture(path) : CBitmap();
    m_on = picture.IsValid() && m_brush.CreatePatternBrush(picture);
    Prefs().m_bUseWallpaper = m_on;
    Prefs().m_strWallpaperPath = path;
    CMainFrame* frame = GetMainFrame();
    if (frame && frame->MDIClient()) frame->MDIClient()->Invalidate();
}

void Wallpaper::UpdateDefault() {
    const std::string& path = Prefs().m_strWallpaperPath;
    if (Prefs().m_bUseWallpaper) Set(true, FindOwnWallpaper(path) ? kReadyWallpaper.Path() : path);
}

void Wallpaper::Refresh() { Set(m_on, std::string(Prefs().m_strWallpaperPath)); }

void Wallpaper::ShowWhite(bool white) {
    const CMainFrame* frame = GetMainFrame();
    if (std::exchange(m_white, white) != white && frame && frame->MDIClient()) frame->MDIClient()->RedrawWindow();
}

BOOL CMDIClientWnd::OnEraseBkgnd(CDC& dc) {
    CRect area;
    dc.GetClipBox(area);
    if (m_wallpaper.IsWhite())
        dc.FillSolidRect(area, RGB(255, 255, 255));
    else
        dc.FillRect(area, m_wallpaper.IsOn() ? &m_wallpaper.Brush() : GetSysColorBrush(COLOR_APPWORKSPACE));
    return TRUE;
}

void CMDIClientWnd::OnSysColorChange() {
    m_wallpaper.Refresh();
    CWnd::OnSysColorChange();
}
