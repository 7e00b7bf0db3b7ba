// Runs the GUI thread's loop in tests.
#pragma once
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
