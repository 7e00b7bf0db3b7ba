// Runs the GUI thread's loop in tests.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "platform/core/loop/LoopApplication.h"

#include <QAbstractEventDispatcher>
#include <QEventLoop>

// Until all that was asked for has happened: messages, input, painting and the idle handler. Timers that are not due yet stay.
inline void PumpUntilIdle() {
    QEventLoop loop;
    QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, &loop, [&loop] {
        if (IsLoopIdle()) loop.exit();
    });
    loop.exec();
}

// Until every timer has ticked that is due in that time, so that a test can see that nothing comes of them. They tick in their order,
// however late a busy machine gets to them.
inline void PumpPastTimers(UINT ms) {
    bool ticked = false;
    const UINT last = SetThreadTimer(ms, [&] { ticked = true; });
    PumpFor(INFINITE, [&] { return ticked; });
    KillThreadTimer(last);
}
