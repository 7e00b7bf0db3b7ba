#include "platform/core/include/EndRequests.h"

#include "platform/core/include/Crash.h"
#include "platform/core/include/MsgWnd.h"

#include <csignal>

static CSafeEvent& s_requested = *new CSafeEvent; // a signal may come as long as the process lives

EndRequests::EndRequests(std::function<void()> obey) : m_obey(std::make_shared<std::function<void()>>(std::move(obey))) {
    for (const int request : {SIGTERM, SIGINT, SIGHUP})
        if (std::signal(request, [](int) { s_requested.Set(); }) == SIG_IGN) std::signal(request, SIG_IGN); // as for `nohup`
    m_watch.Start([this] {
        s_requested.Wait(INFINITE);
        if (m_ends) return 0;
        PostFunction([waiting = std::weak_ptr(m_obey)] {
            if (const auto obey = waiting.lock()) (*obey)();
        });
        return 0;
    });
}

EndRequests::~EndRequests() {
    m_ends = true;
    s_requested.Set();
    m_watch.Join();
}
