// Tells a program that is being used from one that rests.
#pragma once
#include "platform/core/include/Geometry.h"

#include <cstdint>

class CWnd;

// Grows with keys, clicks and changes of focus, and with each turn in which windows have painted themselves, bars aside. While it stands
// still, little has happened that buttons and menus could follow.
uint32_t ActivityCount();
void NoteActivity(); // something else of that kind, such as a command from another program

// What opens by itself asks both, or it takes what the user's fingers mean for something else.
uint64_t LastPress();   // of a key or a mouse button, or turn of the wheel, in any window, dialog or menu, or what brought one the keys, as
                        // TickCount64() counts; a button's ends as it is let go
CPoint PressPlace();    // where on the screen a button went down last
uint32_t PressCount();  // how often one did
uint64_t ClickTime();   // when it did for the click that is handled, as TickCount64() counts; without one, now
bool IsClickRepeated(); // it had gone down there a moment before, too: the second click of a double click, or a third
CWnd* PressedWindow();  // by that; null in a menu, and when it has gone since
uint32_t WheelCount();  // how often the wheel was turned, and over which window last
CWnd* WheeledWindow();
void NotePress();                        // a dialog opens unasked: the user has to see it first
constexpr uint64_t kSettledPause = 2000; // ms after a press: the fingers rest
constexpr uint64_t kSeenTime = 500;      // ms from a window's coming up under the mouse: until then a hand on its way can't stop
constexpr uint64_t kQuickestHand = 400;  // ms from a look to a press on what it has found
bool IsMenuOpen();
uint32_t MenuCount(); // how often one was opened, those of text fields aside
bool IsMouseMoving(); // or was a moment ago: a click may follow
// Whether the hand that clicks now was on its way at that time, as TickCount64() counts, or too near to it to have seen what changed then.
bool WasHandOnItsWay(uint64_t then);
bool IsHandOnMouse(); // a button was pressed last, and no key
// When the first of the keys was pressed that have followed one another without a click, the answer to a message or a second's rest, as
// TickCount64() counts.
uint64_t KeysBegan();
uint64_t NoticeTime(); // when a window last came up that leaves the keys where they are, such as a fired alert's, or 0
uint64_t ReturnTime(); // when he last came back from another program or from a dialog that still stands, as TickCount64() counts, or 0
