// Ticks straight from the data-manager library, for tabular views and exports.
#pragma once
#include "client/operators/ticks/TicReader.h"
#include "client/operators/ticks/TickOperator.h"
#include "quillmod/include/IQuote.h"

#include <memory>
#include <unordered_map>

class Quillmod;

class OpBidAskSales2 : public TickOperator, private ITicListener, private IQuoteListener {
public:
    using TickOperator::TickOperator;
    ~OpBidAskSales2() override { OpBidAskSales2::ReleaseDataManager(); }

    const char* GetClassName() const override { return "OpBidAskSales2"; }
    bool Parse(const OpRequest& request) override;
    void OnTimer(uint32_t clock) override;
    void ReleaseDataManager() override;
    void AskAnew(SymbolHandle symbol) override { m_isOutdated |= symbol == m_symbol; }
    bool IsRequestPending() const override { return m_pending; }
    bool IsHistoric() const override { return m_historic || m_request.GetTimeRange().type == ETimeRange::ETRT_RANGE; }

private:
    void RequestFrom(ETime from) override;
    void OnTicBackFill(ITicSet*) override {}
    void OnTicBackFillComplete(ITicSet* set) override;
    void OnTicUpdate(ITicSet* set, ITic* tic) override;
    void OnTicError(ITicSet* set, int code) override;
    void OnTicCID(ITicSet*, int, CID::IEvent*) override { m_corrected = true; }
    void OnUnderlyingChanged(ITicSet*) override { m_isOutdated = true; }
    void OnQuoteUpdate(IQuote* quote) override;

    // Older ticks come in a set of their own, which ends as soon as they are read: of a hundred days a filter may leave a handful.
    struct OlderTics final : ITicListener {
        explicit OlderTics(OpBidAskSales2& owner) : owner(owner) {}
        void OnTicBackFill(ITicSet*) override {}
        void OnTicBackFillComplete(ITicSet*) override;
        void OnTicUpdate(ITicSet*, ITic*) override {}
        void OnTicError(ITicSet* from, int code) override { owner.OnTicError(from, code); }

        OpBidAskSales2& owner;
        ITicSet* set = nullptr;
        bool answered = false;
    };

    uint8_t PriceType() const; // a fine one until the quote tells it
    Quillmod* Manager();       // the one that serves the subscriptions; null when it is gone
    void Open(Quillmod& manager);
    ITicSet* Subscribe(int32_t from, int32_t to, bool live, ITicListener& listener);
    void RequestOlder(int32_t from);
    void TakeOlder();
    void ReleaseOlder();
    void Load();
    std::vector<ETrade> Read(ITicSet& set, TicReader& reader);
    void AddTic(const ITic& tic, TicReader& reader, std::vector<ETrade>& out);
    void MarkExtreme(const ITic& tic);
    void MarkEarlierExtremes();
    void Refused(); // no set, or none that has more
    void TellHost(bool begun);

    Quillmod* m_manager = nullptr;
    ITicSet* m_set = nullptr; // the newest ticks, and each one that comes
    OlderTics m_older{*this};
    int32_t m_begin = 0;     // of all that has come; UTC
    size_t m_olderTicks = 0; // records in front of those of the set
    IQuote* m_quote = nullptr;
    uint8_t m_priceType = 255;
    std::unique_ptr<TicReader> m_reader; // has read up to the newest tick
    std::vector<ETrade> m_buffer;
    std::unordered_map<uint64_t, uint16_t> m_extremes; // flags of the trades at the day's high or low, by time and price
    ETime m_newestFrom;                                // by the first request
    ETime m_requestedFrom;                             // by the last request
    ETime m_wantedFrom;                                // waits for the data manager, or got no answer; 0: nothing
    bool m_pending = false;                            // a request is under way
    bool m_begun = false;                              // the host has been told so
    bool m_corrected = false;                          // ticks have changed since they were read
    bool m_isOutdated = false; // to be opened like a new series: the name has another contract, or prices are written otherwise
};
