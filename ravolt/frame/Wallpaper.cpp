#include "ravolt/frame/Wallpaper.h"

#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/app/RavoltApp.h"

// The program's own pictures are drawn on the plain ground and follow its colour. A file of their name in the program folder replaces them.
constexpr UINT kFirstForm = 726, kSecondForm = 724; // pictures, and strings with their names

static UINT OwnPicture(const std::string& path) {
    for (const UINT form : {kFirstForm, kSecondForm})
        if (CompareNoCase(PathTail(path), LoadString(form)) == 0) return form;
    return 0;
}

const std::string& Wallpaper::OwnPath() {
    static const std::string path = PathJoin(RavoltApp::GetProgramFolder(), LoadString(kFirstForm));
    return path;
}
bool Wallpaper::IsOwn(const std::string& path) { return OwnPicture(path) != 0; }

static CBitmap LoadPicture(const std::string& path) {
    CBitmap picture;
    const CBitmap* own = picture.LoadFile(path) ? nullptr : LoadBitmap(OwnPicture(path));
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
    CMainFrame* frame = RavoltApp::GetMainFrame();
    if (frame && frame->MDIClient()) frame->MDIClient()->Invalidate();
}

void Wallpaper::UpdateDefault() {
    const std::string& path = Prefs().m_strWallpaperPath;
    if (Prefs().m_bUseWallpaper) Set(true, IsOwn(path) ? PathJoin(RavoltApp::GetProgramFolder(), LoadString(kSecondForm)) : path);
}

void Wallpaper::Refresh() { Set(m_on, std::string(Prefs().m_strWallpaperPath)); }

BOOL CMDIClientWnd::OnEraseBkgnd(CDC& dc) {
    CRect area;
    dc.GetClipBox(area);
    dc.FillRect(area, m_wallpaper.IsOn() ? &m_wallpaper.Brush() : GetSysColorBrush(COLOR_APPWORKSPACE));
    return TRUE;
}

void CMDIClientWnd::OnSysColorChange() {
    m_wallpaper.Refresh();
    CWnd::OnSysColorChange();
}
