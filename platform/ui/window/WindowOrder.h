// Which of the program's desktop windows lies over which.
#pragma once
#include <QEvent>

class QWidget;

void NoteOrder(QWidget& widget, QEvent::Type event); // of each event, before its widget has it
void ComeUnasked(QWidget& window);                   // seen, but not over the dialog in which he works, if there is place beside it
bool IsKde();                                        // which stacks windows and gives them the keys in its own way
void ActivateOnKde(QWidget& window);                 // the order stays
