// The ground behind the child windows: a picture that repeats, or the plain colour.
#pragma once
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Wnd.h"

#include <string>

class Wallpaper {
public:
    void Set(bool use, const std::string& path); // also as the preference; a picture that cannot be read turns it off
    void UpdateDefault();                        // at the first "Ready": the program's own picture gives way to its second form
    void Refresh();                              // the desktop's colours have changed
    bool IsOn() const { return m_on; }
    void ShowWhite(bool white); // while the workspace is printed
    bool IsWhite() const { return m_white; }
    const CBrush& Brush() const { return m_brush; }

private:
    bool m_on = false, m_white = false;
    CBrush m_brush;
};

class CMDIClientWnd : public CWnd {
public:
    explicit CMDIClientWnd(Wallpaper& wallpaper) : m_wallpaper(wallpaper) {}
    BOOL OnEraseBkgnd(CDC& dc) override;
    void OnSysColorChange() override;

private:
    Wallpaper& m_wallpaper;
};
