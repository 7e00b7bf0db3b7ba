// The one connection to the market, dialled again after each failure. It lives on the library's thread.
#pragma once
#include "outside/mardrel/Headline.h"
#include "outside/marketline/MarketLine.h"
#include "platform/core/include/Variant.h"

namespace mardrel {

// What the market tells about itself on each connection.
struct MarketFacts {
    std::string storyFolder;                 // an address; a headline's key follows it
    CVariant::TextTable sources, categories; // code and name
};

class MarketFeed {
public:
    class Listener {
    public:
        virtual void OnConnected(MarketFacts facts) = 0;
        virtual void OnLost() = 0;
        virtual void OnLive(std::vector<Headline> headlines) = 0;

    protected:
        ~Listener() = default;
    };

    MarketFeed(Listener& listener, std::string server, DWORD retryMs);

    // `done` gets them newest first, and is dropped when the connection breaks.
    void AskHistory(std::optional<int64_t> age, std::function<void(std::vector<Headline>)> done);
    void Serve(CWaitable& wake, DWORD longest); // waits for the market or for `wake`, and deals with what has come

private:
    void Dial();
    void OnWire(marketline::Wire::Event event, std::span<const uint8_t> bytes);
    void Greet();
    void OnSilence();
    void OnBroken();

    Listener& m_listener;
    const std::string m_server;
    const DWORD m_retryMs;
    marketline::Wire m_wire{[this](auto event, auto bytes) { OnWire(event, bytes); }};
    marketline::MarketLine m_line{m_wire};
    std::shared_ptr<std::string> m_peer; // "host:port", written by the dialling thread
    std::vector<Headline> m_live;        // of this turn, so that a burst is told once
    bool m_connected = false, m_pinged = false;
    uint64_t m_due = 0; // the tick of the next try, of the next ping, or of giving up
};

} // namespace mardrel
