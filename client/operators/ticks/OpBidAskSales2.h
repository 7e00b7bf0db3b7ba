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
    void AskAnew(SymbolHandle symbol) override { m_isOtherContract |= symbol == m_symbol; }
    bool IsRequestPending() const override { return m_pending; }
    bool IsHistoric() const override { return m_historic || m_request.GetTimeRange().type == ETimeRange::ETRT_RANGE; }

private:
    void RequestFrom(ETime from) override;
    void OnTicBackFill(ITicSet*) override {}
    void OnTicBackFillComplete(ITicSet* set) override;
    void OnTicUpdate(ITicSet* set, ITic* tic) override;
    void OnTicError(ITicSet* set, int code) override;
    void OnTicCID(ITicSet*, int, CID::IEvent*) override { m_corrected = true; }
    void OnUnderlyingChanged(ITicSet*) override { m_isOtherContract = true; }
    void OnQuoteUpdate(IQuote* quote) override;

    uint8_t PriceType() const; // a fine one until the quote tells it
    Quillmod* Manager();       // the one that serves the subscriptions; null when it is gone
    void Open(Quillmod& manager, ETime from);
    void Load();
    void AddTic(const ITic& tic, std::vector<ETrade>& out);
    void MarkExtreme(const ITic& tic);
    void Refused(); // no set, or none that has more
    void TellHost(bool begun);

    Quillmod* m_manager = nullptr;
    ITicSet* m_set = nullptr;
    IQuote* m_quote = nullptr;
    uint8_t m_priceType = 255;
    std::unique_ptr<TicReader> m_reader; // has read up to the newest tick
    std::vector<ETrade> m_buffer;
    std::unordered_map<uint64_t, uint16_t> m_extremes; // flags of the live trades at the day's high or low, by time and price
    ETime m_requestedFrom;                             // by the last request
    ETime m_wantedFrom;                                // waits for the data manager, or got no answer; 0: nothing
    bool m_pending = false;                            // a request is under way
    bool m_begun = false;                              // the host has been told so
    bool m_corrected = false;                          // ticks have changed since they were read
    bool m_isOtherContract = false;                    // behind the name; its ticks are to be opened like a new series
};
