// What a logout, a shutdown or a terminal sends to end the program. Without this the program dies at once.
#pragma once
#include "platform/core/include/Threads.h"

#include <atomic>
#include <functional>
#include <memory>

class EndRequests {
public:
    explicit EndRequests(std::function<void()> obey); // called on the GUI thread, once
    ~EndRequests();

private:
    std::shared_ptr<std::function<void()>> m_obey;
    std::atomic<bool> m_ends = false;
    CThread m_watch;
};
