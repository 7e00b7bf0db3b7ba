#include "platform/core/include/EndRequests.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Crash.h"
#include "platform/core/include/MsgWnd.h"

#include <csignal>

static constexpr int kRequests[] = {SIGTERM, SIGINT, SIGHUP};
static CSafeEvent& s_requested = *new CSafeEvent; // a signal may come as long as the process lives

EndRequests::EndRequests(std::function<void()> obey) : m_obey(std::make_shared<std::function<void()>>(std::move(obey))) {
    for (const int request : kRequests)
        if (std::signal(request, [](int) { s_requested.Set(); }) == SIG_IGN) std::signal(request, SIG_IGN); // as for `nohup`
    m_watch.Start([this] {
        s_requested.Wait(INFINITE);
        if (m_ends) return 0;
        PostFunction([waiting = std::weak_ptr(m_obey)] {
            if (const auto obey = waiting.lock()) (*obey)();
        });
        constexpr uint64_t kGraceMs = 3000; // `timeout` asks twice at once; who asks later means that it takes too long
        for (uint64_t begun = TickCount64(), passed = 0; !m_ends && passed < kGraceMs; passed = TickCount64() - begun)
            s_requested.Wait(DWORD(kGraceMs - passed));
        for (const int request : kRequests) std::signal(request, SIG_DFL);
        return 0;
    });
}

EndRequests::~EndRequests() {
    m_ends = true;
    s_requested.Set();
    m_watch.Join();
}
