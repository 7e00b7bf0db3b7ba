// One open connection of the library's user, as the library's thread runs it: finds its peer, greets it, tries again when it is lost.
// Everything but the constructor runs on that thread.
#pragma once
#include "formats/records/RecordProtocol.h"
#include "outside/tolbrin/Mailbox.h"
#include "outside/tolbrin/Servers.h"

#include <functional>
#include <map>
#include <unordered_map>

namespace tolbrin {

struct FeedOptions {
    std::string server, user, password;
    std::string program; // the user's name from its identity
};
ConnectionHeader ClientHeader(const FeedOptions& options);

// What windows/tolbrin.ini [test] asks for, so that callers can be tried with a slow or failing service.
struct Disturbances {
    int delay = 0;    // ms before each answer
    int part = 0;     // rows a part
    int drop = 0;     // answers after which the connection is cut
    std::string fail; // the symbol that fails
    int status = 0;   // and how
    static Disturbances Read();
};

class Feed {
public:
    Feed(FeedOptions options, std::shared_ptr<Mailbox> mailbox);
    virtual ~Feed() = default;

    void Start() { Dial(); }
    virtual void AddWaitables(std::vector<CWaitable*>& list) { m_wire.AddWaitables(list, !m_mailbox->IsFull()); }
    virtual void Serve();
    virtual uint64_t NextTime() const; // when it wants its turn though nothing has come; 0: never

protected:
    virtual Dialer MakeDialer() const = 0;
    virtual void OnOpened() = 0;
    virtual void OnData(std::span<const uint8_t> bytes) = 0;
    virtual void OnClosed() = 0;

    void SetConnected(int status = 0); // other than 0: refused
    void Hangup();
    // These only tell the caller; the connection stays as it is.
    void ReportConnected(int status = 0);
    void ReportLost();
    void ReportRetrying();
    bool IsConnected() const { return m_connected; }
    void Post(Message answer);
    void CountAnswer(bool good);

    // A peer that is quiet for a while is asked for a sign of life, and counts as lost when none comes.
    void ListenForSigns(); // from now on; to be called again whenever something has come
    virtual void AskForSign() {}
    bool m_inDoubt = false; // it was asked, and nothing has come since

    const FeedOptions m_options;
    const Disturbances m_disturbances = Disturbances::Read();
    const std::shared_ptr<Mailbox> m_mailbox;
    Wire m_wire;
    uint64_t m_deadline = 0; // a silent peer counts as lost then

private:
    void Dial();
    void OnWire(Wire::Event event, std::span<const uint8_t> bytes);
    void TryLater(int ms);

    bool m_connected = false;
    int32_t m_connectTime = 0;
    uint64_t m_retryTime = 0;
    uint64_t m_askTime = 0; // for a sign of life
    std::deque<std::pair<uint64_t, Message>> m_delayed;
    int m_answers = 0;
    bool m_cut = false; // for a test
};

// A feed that the market serves over its line protocol.
class LineFeed : public Feed {
public:
    LineFeed(FeedOptions options, std::shared_ptr<Mailbox> mailbox) : Feed(std::move(options), std::move(mailbox)) {}

    void Serve() override;
    uint64_t NextTime() const override;

protected:
    struct Instrument {
        bool known = false;
        double unit = 0.01; // of its prices
        char unitCode = 'm';
    };
    // Asks once for each symbol. Answers keep their order.
    void WithInstrument(const std::string& symbol, std::function<void(const Instrument&)> use);

    // A market may fail for some seconds. True: `ask` will run once more, after a pause that grows with the failures; callers ask anew
    // themselves when the connection is lost meanwhile.
    bool TriesAgain(const Answer& answer, int failures, std::function<void()> ask);

    Dialer MakeDialer() const override { return DialMarket(m_options.server, MarketPort::Line); }
    void OnOpened() override;
    void OnData(std::span<const uint8_t> bytes) override;
    void OnClosed() override;
    void AskForSign() override;

    MarketLine m_line{m_wire};

private:
    std::unordered_map<std::string, Instrument> m_instruments;
    std::multimap<uint64_t, std::function<void()>> m_later;
};

} // namespace tolbrin
