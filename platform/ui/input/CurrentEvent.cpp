#include "platform/ui/input/CurrentEvent.h"

#include "platform/ui/toolkit/PrivateCalls.h"

#include <QEvent>

CurrentEvent* CurrentEvent::top = nullptr;

bool DeliverCurrentEvent(UINT message) {
    CurrentEvent* current = CurrentEvent::top;
    if (!current || !current->receiver || current->message != message || current->delivered) return false;
    current->delivered = true;
    toolkit::DeliverPastApplicationFilters(*current->receiver, *current->event);
    return true;
}

bool IsInputAtHand() { return CurrentEvent::top && CurrentEvent::top->receiver; }

bool WasEventTaken() { return CurrentEvent::top && CurrentEvent::top->event->isAccepted(); }
