#include "platform/core/system/WaitHook.h"

static thread_local constinit WaitHook s_hook; // trivial, so that it still stands in destructors at exit

WaitHook& ThreadWaitHook() { return s_hook; }
