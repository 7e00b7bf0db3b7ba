// From the toolkit's keys to messages.
#pragma once
#include "platform/ui/include/Wnd.h"

#include <Qt>

class QInputEvent;
class QKeyEvent;
class QWidget;

bool TakeKey(QWidget& widget, QKeyEvent& event); // true: the widget shall not get it (any more)
void NoteModifiers(const QInputEvent& event);
void NoteModifiers(Qt::KeyboardModifiers modifiers);
Qt::KeyboardModifiers ModifiersOfKey(); // that has come last; without Ctrl or Alt where it only writes a letter or a number
