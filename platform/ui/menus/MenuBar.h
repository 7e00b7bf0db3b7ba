// The line of menus at the top of a frame.
#pragma once
#include "platform/ui/menus/MenuWidget.h"

#include <QMenuBar>

class MenuBar : public QMenuBar {
public:
    MenuBar(HWND frame, QWidget* parent);
    void Show(CMenu* menu);          // null: no menu. While a popup is open the bar stays as it is and follows afterwards
    void Follow();                   // the model may have changed
    void SetCorner(QWidget* widget); // at the right end; null: none
    bool OpenByLetter(UINT letter);  // Alt and the underlined one
    void OpenFirst();

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Build();
    void Ended();

    const HWND m_frame;
    std::weak_ptr<CMenu*> m_menu;
    std::shared_ptr<MenuOwner> m_owner;
    unsigned m_version = 0;
    bool m_stale = false, m_open = false;
};
