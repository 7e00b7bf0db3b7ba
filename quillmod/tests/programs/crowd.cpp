// A host that follows hundreds of symbols at once and holds the library to what it promises every host: calls come in the host's thread,
// never inside a call of its own and never after the end, and every series tells its events in their order. Prints "begun" with
// the first series, then what went wrong, then what came. crowd <symbols> <milliseconds from the last history on>
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>
#include <cstdio>
#include <memory>

namespace {

class Promises {
public:
    // Every call of the host into the library.
    template <class F> auto Call(F call) {
        struct Inside {
            explicit Inside(bool& inside) : inside(inside) { inside = true; }
            ~Inside() { inside = false; }
            bool& inside;
        } inside(m_inside);
        return call();
    }
    // Every call of the library into the host.
    void Check(const std::string& who, bool inOrder, const char* event) {
        if (m_inside) Broken(who, event, "inside a call");
        if (CurrentThreadId() != m_thread) Broken(who, event, "on another thread");
        if (!inOrder) Broken(who, event, "out of order");
    }
    int BrokenCount() const { return m_broken; }

private:
    void Broken(const std::string& who, const char* event, const char* how) {
        if (++m_broken <= 20) std::printf("broken\t%s\t%s %s\n", who.c_str(), event, how);
    }
    const uint32_t m_thread = CurrentThreadId();
    bool m_inside = false;
    int m_broken = 0;
};

struct Followed {
    Followed(Promises& promises, std::string name) : promises(promises), name(std::move(name)) {}
    virtual ~Followed() = default;
    virtual bool HasCome() const = 0;
    void Check(bool inOrder, const char* event) { promises.Check(name, inOrder && !left, event); }
    Promises& promises;
    std::string name;
    bool complete = false; // once at least
    bool left = false;     // nothing may come any more
};

struct Quote : Followed, IQuoteListener {
    using Followed::Followed;
    void OnQuoteUpdate(IQuote* quote) override {
        Check(quote->GetSymbol() == name && quote->GetBool(IQuote::FIELD_FULL_SET), "update");
        complete = true;
    }
    void OnQuoteError(IQuote*, int) override { Check(false, "error"); }
    bool HasCome() const override { return complete; }
    IQuote* quote = nullptr;
};

struct Bars : Followed, IBarListener {
    using Followed::Followed;
    void OnBackFill(IBarSet* bars) override {
        Check(true, "fill");
        for (int i = 1; i < bars->GetCount(); ++i)
            if (bars->GetBar(i)->GetStartTime() <= bars->GetBar(i - 1)->GetStartTime()) return Check(false, "bars");
        filled = true;
    }
    void OnBackFillComplete(IBarSet* bars) override { Complete(bars, "complete"); }
    void OnCIDApplied(IBarSet* bars) override { Complete(bars, "corrected"); }
    void OnCIDPending(IBarSet*) override { Check(complete, "pending"); }
    void OnBarUpdate(IBarSet* bars, IBar* bar) override { Check(complete && bar == bars->GetLastBar(), "update"); }
    void OnBarError(IBarSet*, int) override { Check(false, "error"); }
    void Complete(IBarSet* bars, const char* event) {
        Check(bars->IsComplete() && filled, event);
        complete = true;
    }
    bool HasCome() const override { return complete && set->GetCount() > 0; }
    IBarSet* set = nullptr;
    bool filled = false;
};

struct Ticks : Followed, ITicListener {
    using Followed::Followed;
    void OnTicBackFill(ITicSet* ticks) override {
        Check(true, "fill");
        for (int i = 1; i < ticks->GetCount(); ++i)
            if (ticks->GetTic(i)->GetTime() < ticks->GetTic(i - 1)->GetTime()) return Check(false, "ticks");
        filled = true;
    }
    void OnTicBackFillComplete(ITicSet* ticks) override {
        Check(filled && ticks->IsComplete(), "complete");
        complete = true;
    }
    void OnTicUpdate(ITicSet*, ITic*) override { Check(true, "update"); } // live ones may come before the others
    void OnTicError(ITicSet*, int) override { Check(false, "error"); }
    bool HasCome() const override { return complete && set->GetCount() > 0; }
    ITicSet* set = nullptr;
    bool filled = false;
};

struct Chain : Followed, IChainListener {
    using Followed::Followed;
    IQuoteListener* OnChainItemQuote(IChain* of, IChainItem* item, IQuote*) override {
        OnChainItem(of, item);
        return nullptr;
    }
    void OnChainItem(IChain*, IChainItem* item) override { Check(!complete && *item->GetSymbol(), "item"); }
    void OnChainComplete(IChain*) override {
        Check(!complete, "end");
        complete = true;
    }
    bool HasCome() const override { return complete && chain->GetItemCount() > 0; }
    IChain* chain = nullptr;
};

template <class T> using All = std::vector<std::unique_ptr<T>>;

template <class T> bool AreComplete(const All<T>& all) {
    return std::ranges::all_of(all, [](const auto& each) { return each->complete; });
}
template <class T> void Tell(const char* kind, const All<T>& all) {
    std::printf("%s %d\n", kind, int(std::ranges::count_if(all, [](const auto& each) { return each->HasCome(); })));
    for (const auto& each : all)
        if (!each->complete) std::printf("missing\t%s\n", each->name.c_str());
}

} // namespace

int main(int argc, char** argv) {
    static constexpr int kIntervals[] = {1, IBar::kDaily, 5, IBar::kWeekly, 30, IBar::kMonthly, 60};
    CCoreApplication application(argc, argv);
    if (argc != 3 || !Quillmod::Init("crowd", 666, "", 20050315, kStartNoDataManager | kStartNoSessions)) {
        std::puts("crowd <symbols> <milliseconds>");
        return 1;
    }
    Quillmod* const manager = Quillmod::CreateInstance("");
    manager->Start("", "", 1, 0);

    Promises promises;
    All<Quote> quotes;
    All<Bars> bars;
    All<Ticks> ticks;
    All<Chain> chains;
    for (int i = 0; i < ParseInt(argv[1]); ++i) {
        const std::string symbol{char('A' + i / 25 / 25 % 25), char('A' + i / 25 % 25), char('A' + i % 25)};
        Quote& quote = *quotes.emplace_back(std::make_unique<Quote>(promises, symbol));
        quote.quote = promises.Call([&] { return manager->SubscribeQuote(symbol.c_str(), &quote, 1); });
        if (i % 5 == 0) {
            Ticks& series = *ticks.emplace_back(std::make_unique<Ticks>(promises, symbol + " ticks"));
            series.set = promises.Call([&] { return manager->SubscribeTics(symbol.c_str(), &series, nullptr); });
        } else {
            const int interval = kIntervals[size_t(i) % std::size(kIntervals)];
            Bars& series = *bars.emplace_back(std::make_unique<Bars>(promises, Format("%s,%d", symbol, interval)));
            series.set = promises.Call([&] {
                IBarSubscriptionOptions* const options = manager->CreateBarSubscriptionOptions();
                options->SetBarCount(interval < IBar::kDaily ? 4 : 50);
                IBarSet* const set = manager->SubscribeBars(symbol.c_str(), IBar::EINTERVAL(interval), &series, options);
                manager->DestroyBarSubscriptionOptions(options);
                return set;
            });
        }
    }
    for (const int kind : {0, 1, 2, 3}) {
        Chain& chain = *chains.emplace_back(std::make_unique<Chain>(promises, Format("chain %d", kind)));
        chain.chain = promises.Call([&] { return manager->RequestOptionChain(kind < 2 ? "IBM" : "ES", kind, &chain, 0); });
    }

    constexpr DWORD kPatience = 90000; // a busy machine takes half a minute
    PumpFor(kPatience, [&] { return std::ranges::any_of(bars, [](const auto& each) { return each->complete; }); });
    std::puts("begun");
    std::fflush(stdout);
    PumpFor(kPatience, [&] { return AreComplete(quotes) && AreComplete(bars) && AreComplete(ticks) && AreComplete(chains); });
    PumpFor(DWORD(ParseInt(argv[2])), [] { return false; });
    Tell("quotes", quotes);
    Tell("bars", bars);
    Tell("ticks", ticks);
    Tell("chains", chains);

    // Half of them leave by themselves, the others are left to the end.
    for (size_t i = 0; i < quotes.size(); i += 2) {
        promises.Call([&] {
            manager->UnsubscribeQuote(quotes[i]->quote, quotes[i].get());
            return 0;
        });
        quotes[i]->left = true;
    }
    for (size_t i = 0; i < bars.size(); i += 2) {
        promises.Call([&] {
            manager->UnsubscribeBars(bars[i]->set, bars[i].get());
            return 0;
        });
        bars[i]->left = true;
    }
    PumpFor(300, [] { return false; });
    promises.Call([&] {
        manager->Stop();
        return 0;
    });
    const auto leave = [](const auto& all) {
        for (const auto& each : all) each->left = true;
    };
    leave(quotes), leave(bars), leave(ticks), leave(chains);
    PumpFor(300, [] { return false; });
    for (size_t i = 1; i < bars.size(); i += 2) manager->UnsubscribeBars(bars[i]->set, bars[i].get());
    for (const auto& each : ticks) manager->UnsubscribeTics(each->set, each.get());
    Quillmod::DestroyInstance(manager);
    Quillmod::Shutdown();
    return promises.BrokenCount() ? 2 : 0;
}
