// Where waits and the message loop meet. A thread that has a line of sent messages puts its hook here; every wait of that thread
// (WaitAny, Wait, Join) then answers what is sent to it and goes on waiting. Threads without one simply wait.
// A sender that waits for its answer needs nothing of its own: it waits for a CEvent, and is served the same way.
#pragma once

struct WaitHook {
    int descriptor = -1;            // polled beside what is waited for; readable while something sent is unanswered
    void (*serve)(void*) = nullptr; // clears the descriptor and answers all that was sent; called without any lock, may wait itself
    void (*ended)(void*) = nullptr; // after each wait that blocked: wakes the loop again when posts have come meanwhile; may be null
    void* context = nullptr;        // handed to both
};

// The calling thread's own. Set it when the line is made, put back WaitHook{} before the line goes.
WaitHook& ThreadWaitHook();
