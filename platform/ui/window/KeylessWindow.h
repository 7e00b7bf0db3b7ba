// A window that opens by itself leaves the keys to the one in which somebody works. Its buttons take clicks.
#pragma once

class QWidget;

void LeaveKeys(QWidget& window);
void TakeKeys(QWidget& window); // from now on, as others do
bool LeavesKeys(const QWidget& window);
