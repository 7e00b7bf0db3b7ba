// The quote of "IBM JAN100C": that of the data service's own name for the option, with a description to read. One for each symbol.
#pragma once
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/plugins/ForwardingQuote.h"
#include "quillmod/plugins/PluginsOf.h"
#include "quillmod/plugins/options/StockOptionNameConverter.h"

class StockOptionQuote final : public ForwardingQuote, private IStockOptionNameConverterListener {
public:
    static bool Serves(std::string_view symbol) { return IsOptionName(symbol); }
    static std::string Key(std::string_view symbol) { return std::string(symbol); }
    StockOptionQuote(ManagerServices& manager, const char* symbol);
    ~StockOptionQuote() override;

    // Who only wants a snapshot hears of one event, and holds the quote until it unsubscribes.
    void AddListener(IQuoteListener* listener, int deliverNow, bool snapshot);
    void RemoveListener(IQuoteListener* listener);
    bool Start();
    void Close() override;

    int GetString(EFIELD field, char* buffer, int size) const override;

private:
    struct Snapshot {
        IQuoteListener* listener;
        bool told = false;
    };

    void OnNameConverted(const std::string& name) override;
    void RequestQuote();
    void OnInnerUpdate() override;
    bool HasLostItsName();
    void OnQuoteError(IQuote*, int code) override;
    void OnQuoteCID(IQuote*, CID::IEvent* event) override;
    template <class Call> void Tell(Call call);
    bool TakesEvent(IQuoteListener* listener);
    void TellLateListeners();
    std::string MakeDescription() const;

    StockOptionNameConverter m_converter{m_manager, *this};
    std::string m_converted;
    double m_strike = 0;               // 0: not told yet
    mutable std::string m_description; // made when it is first read
    std::vector<Snapshot> m_snapshots;
    int m_error = 0;                              // until the next update
    std::vector<IQuoteListener*> m_lateListeners; // hear after their call what the others know
    OneShotTimer m_nextPump{m_manager, [this] { TellLateListeners(); }};
};

using StockOptionQuotePlugin = QuotePluginOf<StockOptionQuote>;
