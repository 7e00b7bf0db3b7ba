// Clicks beside an open menu.
#pragma once

class QEvent;
class QMenu;
class QMouseEvent;
class QObject;
class QWidget;

bool TakesPressBesideMenu(QObject& object, QMouseEvent& event);
// Of a menu or message that the press has closed: what lies below gets it, too, unless it is the menu's opener.
void PressAgain(const QMouseEvent& event, const QWidget* opener = nullptr, const QWidget* menusWindow = nullptr);
bool OvertakesPress(const QObject& object, const QEvent& event); // true: it comes again, behind that
void DropClosedMenu(QWidget& menu);                              // deletes it once no button is held
void DeleteClosedMenus();
bool IsMenuOfText(const QMenu& menu);
