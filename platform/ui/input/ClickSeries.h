// Quick clicks in one place. The later ones may meet what the first has opened, closed or moved there, and don't mean that.
#pragma once
#include "platform/ui/include/Wnd.h"

class QEvent;
class QMouseEvent;
class QObject;
class QWidget;
class WindowPeer;

bool IsPressTooMany(const QObject& object, const QEvent& event);

enum class Click { First, Second, Unmeant };
Click AddClick(const QWidget& widget, const QMouseEvent& press, const WindowPeer& peer);
void NoteClicked(bool closes, const std::string& button); // what the press has met: the cross of a window inside the main one, a button
void EndClicks();                                         // what follows is no double click

void NoteKeysTaker(QWidget& window); // as a dialog opens or goes; a further quick click doesn't mean another window
// What was clicked there: a further quick click means nothing that lies below. On a busy machine the mouse may be elsewhere by now.
void NoteGone(CPoint click);
