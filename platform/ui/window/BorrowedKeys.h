// A window that opens by itself leaves the keys where they are; its buttons work without them. It borrows them while somebody works in one
// of its boxes, or has asked for the window.
#pragma once

class CWnd;
class QWidget;

void LeaveKeys(QWidget& window);
bool LeavesKeys(const QWidget& window); // now
bool TakesTyping(const CWnd& control);
void BorrowKeys(QWidget& window);               // if it leaves them else
void ReturnBorrowedKeys(const QWidget& active); // if this one is another's
