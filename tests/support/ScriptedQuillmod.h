// A data manager whose bars and quotes come from the test.
#pragma once
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/tests/FakeQuote.h"
#include "tests/support/ScriptedBars.h"
#include "tests/support/SilentQuillmod.h"

#include <memory>

class ScriptedQuillmod : public SilentQuillmod {
public:
    struct Bars {
        BarSubscriptionOptions options;
        std::unique_ptr<ScriptedBarSet> set;
    };
    struct Quote {
        std::unique_ptr<FakeQuote> quote;
        std::vector<IQuoteListener*> listeners;
        void Update() {
            for (IQuoteListener* listener : std::vector(listeners)) listener->OnQuoteUpdate(quote.get());
        }
    };
    std::vector<Bars> bars; // one a subscription, in order
    std::map<std::string, Quote> quotes;
    IMarketInfo* marketInfo = nullptr;

    IMarketInfo* GetMarketInfo() override { return marketInfo; }
    ScriptedBarSet& LastSet() { return *bars.back().set; }

    using SilentQuillmod::SubscribeBars;
    IBarSet* SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                           IBarSubscriptionOptions* options) override {
        bars.push_back({BarSubscriptionOptions(options), std::make_unique<ScriptedBarSet>(symbol, interval)});
        LastSet().AddListener(listener);
        return &LastSet();
    }
    void UnsubscribeBars(IBarSet* set, IBarListener* listener) override { set->RemoveListener(listener); }
    IBarSubscriptionOptions* CreateBarSubscriptionOptions() override { return new BarSubscriptionOptions; }
    void DestroyBarSubscriptionOptions(IBarSubscriptionOptions* options) override { delete options; }

    IQuote* SubscribeQuote(const char* symbol, IQuoteListener* listener, int) override {
        Quote& entry = quotes[symbol];
        if (!entry.quote) entry.quote = std::make_unique<FakeQuote>(symbol);
        entry.listeners.push_back(listener);
        return entry.quote.get();
    }
    using SilentQuillmod::UnsubscribeQuote;
    void UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) override { std::erase(quotes[quote->GetSymbol()].listeners, listener); }
};
