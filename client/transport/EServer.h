// The server inside the process that answers the requests of the local service. It knows no data itself: whoever serves a kind of
// request adds a handler for it.
#pragma once
#include "platform/core/include/Threads.h"

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <span>
#include <vector>

class EIPCQueue;
class McQueue;

class EServer {
public:
    using Handler = void (*)(EServer& server, std::span<const uint8_t> request);

    // `announce` asks the host to run ProcessRequests on its GUI thread; called from the reader thread.
    EServer(McQueue& answers, std::function<void()> announce);
    ~EServer();
    EServer(const EServer&) = delete;
    EServer& operator=(const EServer&) = delete;

    bool InitLocal();                                      // opens the queue and starts the thread that tells the host of waiting requests
    void ProcessRequests();                                // all that wait; on the GUI thread
    bool ProcessRequest(std::span<const uint8_t> request); // one that the host hands back
    void Shutdown();
    bool HasRequests() const;

    void Answer(std::span<const uint8_t> packet);
    template <class M>
    requires requires(const M& m) { m.Bytes(); }
    void Answer(const M& message) { Answer(std::span<const uint8_t>(message.Bytes())); }

    // Called while the library is loaded: static RequestHandler handler(KWOMSG_..., Serve...);
    static void AddHandler(uint8_t messageType, Handler handler) { Handlers()[messageType] = handler; }

private:
    static std::array<Handler, 256>& Handlers() {
        static std::array<Handler, 256> handlers{};
        return handlers;
    }
    int WatchRequests();
    McQueue& m_answers;
    std::function<void()> m_announce;
    std::unique_ptr<EIPCQueue> m_queue;
    CEvent m_wake{true};
    CThread m_reader;
    std::atomic<bool> m_stopRequested{false};
};

struct RequestHandler {
    RequestHandler(uint8_t messageType, EServer::Handler handler) { EServer::AddHandler(messageType, handler); }
};
