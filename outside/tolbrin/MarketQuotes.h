// Answers what the data-manager program has no answer for: chains of contracts, the exchanges of a stock, positions and other names.
// The contracts come from the market's line protocol, their prices from the quote feed itself.
#pragma once
#include "formats/records/LastRecType.h"
#include "outside/tolbrin/QuoteText.h"
#include "outside/tolbrin/Servers.h"

#include <list>
#include <set>
#include <unordered_map>

namespace tolbrin {

// What the quote feed does for it.
class QuoteSource {
public:
    virtual void Subscribe(const std::string& symbol) = 0; // counted
    virtual void Unsubscribe(const std::string& symbol) = 0;
    virtual void AskImage(const std::string& symbol) = 0;
    virtual void PostRecord(const CLastRecType& record) = 0;
    virtual void PostStatus(const std::string& text, int code, int flags, int detail) = 0;

protected:
    ~QuoteSource() = default;
};

enum StatusCode { kInvalidSymbol = 2, kNoData = 3, kListEnd = 4 };
constexpr int kHasDetail = 0x10000000;

class MarketQuotes {
public:
    explicit MarketQuotes(QuoteSource& source) : m_source(source) {}

    void Request(const std::string& text, const QuoteText& meaning, bool lasting);
    void Cancel(const QuoteText& meaning);
    void Reset(); // the quote feed was lost

    bool IsWaiting() const { return !m_gatherings.empty() || !m_aliases.empty(); } // wants to see the records that the feed gets
    bool TakeImage(const std::string& key, std::span<const uint8_t> fields);       // true when it had asked for it; no fields: no data
    const std::string* AliasOf(const std::string& contract) const;

    void AddWaitables(std::vector<CWaitable*>& list) { m_wire.AddWaitables(list, true); }
    void Serve();
    uint64_t NextTime() const;

private:
    struct Contract {
        std::string symbol, underlying, expiry, strike, side, interest, code;
        std::vector<uint8_t> image; // its record's fields; empty when none came in time
    };
    using Contracts = std::vector<Contract>;
    struct Gathering {
        Contracts contracts;
        std::unordered_multimap<std::string, size_t> missing; // the places of those without an image
        uint64_t until = 0;
        std::function<void(const Contracts&)> done;
    };

    void Dial();
    void OnWire(Wire::Event event, std::span<const uint8_t> bytes);
    void Ask(const std::string& request, MarketLine::Done done);
    void AskChain(const char* kind, const std::string& symbol, std::function<void(Contracts&)> done);
    void WithImages(Contracts contracts, std::function<void(const Contracts&)> done);
    void EndRoot(const std::string& text, const QuoteText& meaning);
    void End(const std::string& text, int number) { m_source.PostStatus(text, kListEnd, number ? kHasDetail : 0, number); }

    void SendOptions(const std::string& text, const QuoteText& meaning);
    void SendContracts(const std::string& text, const QuoteText& meaning);
    void SendStrikes(const std::string& text, const QuoteText& meaning);
    static CLastRecType StrikesRecord(const std::string& key, std::span<const Contract> contracts);
    void SendRegionals(const QuoteText& meaning, bool lasting);
    void SendRoots(const QuoteText& meaning);
    void SendName(const QuoteText& meaning);
    void FollowPosition(const QuoteText& meaning, bool lasting);
    void AskContract(const std::string& position, std::function<void(const std::string&)> done);
    void MovePosition(const std::string& position, const std::string& contract);
    void CheckPositions();
    void FollowChain(const QuoteText& meaning);

    QuoteSource& m_source;
    Wire m_wire{[this](Wire::Event event, std::span<const uint8_t> bytes) { OnWire(event, bytes); }};
    MarketLine m_line{m_wire};
    bool m_dialed = false;
    int m_failedDials = 0;
    uint64_t m_redialTime = 0;
    std::vector<std::pair<std::string, MarketLine::Done>> m_waiting; // for the connection
    std::list<Gathering> m_gatherings;
    std::map<std::string, std::vector<std::string>> m_followed; // by the text's key: what was subscribed for it
    std::map<std::string, std::string> m_aliases;               // contract: position
    std::set<std::string> m_positions;                          // those that last
    uint64_t m_positionTime = 0;                                // when the clock is looked at for them
    int64_t m_positionMinute = 0;                               // in which they were asked for
    struct Strikes {                                            // of a root, on their way
        int running = 0;
        std::vector<std::pair<std::string, int>> ends; // told after them
    };
    std::map<std::string, Strikes> m_strikes;
};

} // namespace tolbrin
