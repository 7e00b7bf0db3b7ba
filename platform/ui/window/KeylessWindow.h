// A window that opens by itself never has the keys, so that what somebody types goes on to where he works. Its buttons take clicks.
#pragma once

class QWidget;

void LeaveKeys(QWidget& window);
bool LeavesKeys(const QWidget& window);
