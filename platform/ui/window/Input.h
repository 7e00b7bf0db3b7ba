// From the toolkit's events to messages. One filter of the application sees every event before its widget does.
#pragma once
#include "platform/ui/include/Wnd.h"

#include <Qt>

class QEvent;
class QMouseEvent;
class QWidget;
class WindowPeer;

void StartInput(); // once the toolkit's application object exists

UINT KeyFromQt(int key, Qt::KeyboardModifiers modifiers, quint32 place); // a place of 0 is unknown
int KeyToQt(UINT key);
UINT MouseFlags();
Qt::KeyboardModifiers ModifiersOfKey(); // that has come last; without Ctrl or Alt where it only writes a number

// Runs a message past hooks, filters, the application and PreTranslateMessage from the window up to its frame; true when swallowed.
bool PreTranslate(MSG& message);
bool PreTranslateAlong(MSG& message); // only the windows
// PreTranslate, then SendMessage.
LRESULT DispatchInput(MSG message);

// The event behind the input message that is being handled goes on to its widget. False when there is none any more.
bool DeliverCurrentEvent(UINT message);
bool IsInputAtHand(); // an event is being told: a message without one of its own was sent by the program
bool WasEventTaken(); // did the widget accept it?

QWidget* LastWithKeys();   // while another one gets them
QWidget* WindowWithKeys(); // on the desktop, or the one that they are on their way to
void GiveKeys(QWidget& window);
QWidget* NextWithKeys(); // or the one that has just been given them: a second question often follows the first before they are there
// Of a menu or message that the press has closed: what lies below gets it, too, unless it is the menu's opener.
void PressAgain(const QMouseEvent& event, const QWidget* opener = nullptr, const QWidget* menusWindow = nullptr);
void NoteKeysTaker(QWidget& window);  // as a dialog opens or goes; a further quick click doesn't mean another window
void NoteFramePress(QWidget& window); // its title or border is the desktop's, which tells no widget of a press there
void NoteGone();                      // what was clicked: a further quick click means nothing that lies below
void KeepKeys();                      // there, though one that leaves them has closed: behind a click on that, KDE gives them to its owner

// A dialog or menu opens: whoever holds the mouse loses it.
void CancelCapture();
void DropClosedMenu(QWidget& menu); // deletes it once no button is held
// The button goes down somewhere: activates what lies under it (WM_MOUSEACTIVATE), before the press is delivered.
bool ActivateByMouse(WindowPeer& peer, UINT hit, UINT message);
