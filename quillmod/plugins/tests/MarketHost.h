// A host that uses nothing but the exported headers, on a running sample market, and the series that it follows.
#pragma once
#include "market/rules/History.h"
#include "market/rules/Listings.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "quillmod/include/Quillmod.h"
#include "tests/support/DaskelProcess.h"
#include "tests/support/MarketProcess.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

constexpr int32_t kMorning = 1456844400; // Tuesday, 1 March 2016, 10:00 in New York
constexpr int32_t kHour = 3600, kDay = 86400;

// Prices in ten-thousandths, so that they compare exactly.
struct Row {
    int64_t start = 0, open = 0, high = 0, low = 0, last = 0, volume = 0;
    bool operator==(const Row&) const = default;
};
using Rows = std::vector<Row>;
void PrintTo(const Row& row, std::ostream* out);
int64_t Exact(double price);
std::string Difference(const Rows& got, const Rows& wanted); // "" when they are equal

struct Follower {
    void Hear(const std::string& event);
    int Heard(const std::string& event) const { return int(std::ranges::count(events, event)); }
    bool IsDone() const { return Heard("complete") || error; }

    std::vector<std::string> events;
    int error = 0;
    std::function<void()> then; // after each event
};

struct Bars final : Follower, IBarListener {
    using Wishes = std::function<void(IBarSubscriptionOptions&)>;
    Bars(Quillmod& manager, const std::string& symbol, int interval, const Wishes& wishes = nullptr);
    ~Bars() { Leave(); }
    void Leave();
    Rows Read() const;

    void OnBackFill(IBarSet*) override { Hear("fill"); }
    void OnBackFillComplete(IBarSet*) override { Hear("complete"); }
    void OnCIDApplied(IBarSet*) override { Hear("corrected"); }
    void OnCIDPending(IBarSet*) override { Hear("pending"); }
    void OnBarUpdate(IBarSet*, IBar*) override { Hear("update"); }
    void OnBarError(IBarSet*, int code) override { error = code, Hear("error"); }
    void OnReserved(IBarSet*) override { Hear("changed"); }

    Quillmod& manager;
    IBarSet* set = nullptr;
};
Bars::Wishes Count(int count);
Bars::Wishes Until(int32_t end, int count); // and no further

struct Ticks final : Follower, ITicListener {
    using Wishes = std::function<void(ITicSubscriptionOptions&)>;
    Ticks(Quillmod& manager, const std::string& symbol, const Wishes& wishes = nullptr);
    ~Ticks() { Leave(); }
    void Leave();
    Rows Read() const; // time, price or bid, and size

    void OnTicBackFill(ITicSet*) override { Hear("fill"); }
    void OnTicBackFillComplete(ITicSet*) override { Hear("complete"); }
    void OnTicUpdate(ITicSet* named, ITic*) override { source = named->GetSymbol(), Hear("update"); }
    void OnTicError(ITicSet*, int code) override { error = code, Hear("error"); }
    void OnUnderlyingChanged(ITicSet*) override { Hear("changed"); }

    Quillmod& manager;
    ITicSet* set = nullptr;
    std::string source; // the symbol of the set that the latest update named
};

struct Watch final : Follower, IQuoteListener {
    Watch(Quillmod& manager, const std::string& symbol, bool snapshot = false);
    ~Watch() { Leave(); }
    void Leave();
    std::string Text(IQuote::EFIELD field) const;
    int64_t Price(IQuote::EFIELD field) const;
    std::string Contract() const { return Text(IQuote::FIELD_SYMBOL); }

    void OnQuoteUpdate(IQuote*) override { Hear("update"); }
    void OnQuoteError(IQuote*, int code) override { error = code, Hear("error"); }

    Quillmod& manager;
    IQuote* quote = nullptr;
};

class MarketHost : public testing::Test {
protected:
    ~MarketHost() override;
    void Start(int32_t time, int speed, std::initializer_list<int> settings = {});
    void StartMarket(int32_t time, int speed); // also anew, at another time
    void StartManager() { m_manager->Start("", "", !m_withThreads, 0); }
    Quillmod& Manager() { return *m_manager; }

    // A manager with threads of its own calls listeners only during these, since the test holds the lock at all other times.
    bool Wait(int ms, const std::function<bool()>& state) const;
    [[nodiscard]] bool WaitUntil(const std::function<bool()>& state) const { return Wait(60000, state); }
    [[nodiscard]] bool Loads(const Follower& series) const {
        return WaitUntil([&] { return series.IsDone(); }) && !series.error;
    }
    [[nodiscard]] bool Hears(const Follower& series, const char* event, int more = 1) const;
    void ExpectSoonNoFault(const std::function<std::string()>& fault) const; // where history and live trades meet it takes a moment

    // What the market itself says, as of a time. Ticks are rows of one price, oldest first, from <= time <= to.
    Listing Find(const std::string& symbol) const { return m_listings.Find(symbol, Now()).value(); }
    Rows MarketBars(const std::string& symbol, int interval, int64_t from, int64_t to, int64_t now = Now()) const;
    Rows MarketTicks(const std::string& symbol, int64_t from, int64_t to, const char* options) const;

    bool m_throughDaskel = false; // quotes; these are set before the start
    bool m_withThreads = false;
    uint32_t m_startFlags = kStartNoDataManager | kStartNoSessions;
    std::optional<MarketProcess> m_market;

private:
    std::optional<DaskelProcess> m_daskel;
    const Listings m_listings{1};
    Quillmod* m_manager = nullptr;
};

// Once with quotes straight from the market, once through the data-manager program.
class HostOnBothRoads : public MarketHost, public testing::WithParamInterface<bool> {
protected:
    HostOnBothRoads() { m_throughDaskel = GetParam(); }
};
