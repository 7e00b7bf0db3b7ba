// What the user's hands do, from which include/Activity.h tells.
#pragma once
#include "platform/ui/include/Wnd.h"

#include <QEvent>

class QWidget;
class QWindow;

void NoteUse(QEvent::Type type); // also by a press that goes no further
void NoteHands(QObject& receiver, const QEvent& event);
void NoteKey();
void NoteWheel(HWND window);
void NoteKeysAt(QWindow* window);     // which may be another program's, then null
void NoteFramePress(QWidget& window); // its title or border is the desktop's, which tells no widget of a press there

uint32_t ClosedCount(); // windows, menus and lists that have dropped down
bool IsClosedByClick(const QObject& dialog);
