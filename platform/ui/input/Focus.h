// Which window has the keys, and which one is to get them.
#pragma once
#include "platform/ui/include/Wnd.h"

class QFocusEvent;
class QWidget;

QWidget* LastWithKeys();   // while another one gets them
QWidget* WindowWithKeys(); // on the desktop, or the one that they are on their way to
QWidget* NextWithKeys();   // or the one that has just been given them: a second question often follows the first before they are there
QWidget* WantedFocus();    // of a window that they are on their way to, or null
QWidget* MeantInsteadOf(const QWidget& widget); // by a key that has come there, or null
void GiveKeys(QWidget& window);
void AwaitKeys(QWidget& window); // the desktop is about to give them to it
void KeysHaveCome();             // to a window of ours
void KeepKeys();                 // there, though one that leaves them has closed: behind a click on that, KDE gives them to its owner
void SettleFocus();              // a click says anew where they go

// Tell a window of its events. The first answers true when its widget shall not get it (any more).
bool TakeFocusEvent(QWidget& widget, QFocusEvent& event);
void TakeActivation(QWidget& widget, bool active);
