// A frame on the desktop: a surface with the menu bar at its top.
#pragma once
#include "platform/ui/window/SurfacePeer.h"

class CMenu;
class MenuBar;

class FramePeer : public SurfacePeer {
public:
    using SurfacePeer::SurfacePeer;
    QMargins FrameMargins() const override;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    void SetText(const std::string& text) override;

    void ShowMenu(CMenu* menu); // null: no bar
    void FollowMenu();          // the model may have changed
    CMenu* ShownMenu() const;
    MenuBar* Bar() const { return m_bar; }
    void SetTitleAddition(const std::string& text); // shown behind the title, no part of it

private:
    void PlaceBar();
    std::weak_ptr<CMenu*> m_menu;
    MenuBar* m_bar = nullptr;
    std::string m_addition;
};
