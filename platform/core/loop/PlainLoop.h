// The loop of a thread that has windows and timers but nothing of the toolkit.
#pragma once
#include "platform/core/loop/ThreadLine.h"

class PlainLoop : public ThreadLoop {
public:
    explicit PlainLoop(ThreadLine& line) : m_line(line) {}
    void Wake() override;
    void TimersChanged() override {} // each turn looks for itself
    int Run() override;
    bool PumpFor(DWORD ms, const std::function<bool()>& stop) override;
    void Quit(int) override {}

private:
    void Turn(Timers::Time until);
    ThreadLine& m_line;
    int m_depth = 0;
};
