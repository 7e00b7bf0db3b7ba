// Which of the toolkit's events is being told as a message.
#pragma once
#include "platform/ui/include/Wnd.h"

#include <QPointer>

class QEvent;

// The event that a control's message stands for. Its widget gets it from the default of that message, or never.
struct CurrentEvent {
    CurrentEvent(QObject* r, QEvent* e, UINT m) : receiver(r), event(e), message(m), outer(top) { top = this; }
    ~CurrentEvent() { top = outer; }
    CurrentEvent(const CurrentEvent&) = delete;
    CurrentEvent& operator=(const CurrentEvent&) = delete;
    QPointer<QObject> receiver;
    QEvent* event;
    UINT message;
    bool delivered = false;
    CurrentEvent* outer;
    static CurrentEvent* top;
};

// The event goes on to its widget. False when there is none any more.
bool DeliverCurrentEvent(UINT message);
bool IsInputAtHand(); // a message without an event of its own was sent by the program
bool WasEventTaken(); // did the widget accept it?
