// Time as the market under test has it, which may be hurried.
#pragma once
#include "platform/core/include/Clock.h"

inline void LetPass(int seconds) {
    for (const int64_t end = Now() + seconds; Now() < end;) Sleep(10);
}
