// The ticks of one symbol for one listener: back-filled ones from the tick server, then live ones from the symbol's quote.
#pragma once
#include "quillmod/base/ManagerServices.h"
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/quotes/QuoteOutage.h"
#include "quillmod/quotes/SymbolValidator.h"
#include "quillmod/ticks/SeriesPhase.h"
#include "quillmod/ticks/TicGap.h"

#include <deque>
#include <memory>
#include <string>

class CInternalTicSet : public ITicSet,
                        public ITicCallback,
                        public IQuoteListener,
                        public ISymbolValidatorListener,
                        public ITimerHeapListener,
                        public ILiveSet,
                        private TicGap::Owner {
public:
    CInternalTicSet(ManagerServices& manager, CTickMgr& ticks, CQuoteMgr& quotes, const char* symbol, ITicSubscriptionOptions* options,
                    ITicListener* listener);
    ~CInternalTicSet() override;
    void Close() override;

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    int GetCount() const override;
    ITic* GetTic(int index) const override;
    int RequestTicsBefore(int32_t endTime, int count) override;
    int RequestTicsFrom(int32_t startTime) override;
    int IsMoreAvailable() const override { return m_moreAvailable; }
    void ShrinkToTime(int32_t time, bool release) override;
    void ShrinkToCount(uint32_t count, bool release) override;
    int32_t GetLastTime() const override;
    int32_t GetFirstTime() const override;
    int IsComplete() const override { return !IsLoading(); }
    int GetLastError() const override { return m_lastError; }

    void OnTics(const ITicResponse& response, int final) override;
    void OnTicRequestError(int code) override;
    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote* quote, int code) override;
    void OnQuoteCID(IQuote* quote, CID::IEvent* event) override;
    void OnSymbolValidated(int valid, int code) override;
    void OnTimerHeapEvent(intptr_t param) override;

private:
    struct Range {
        int32_t start = 0, end = 0;
        int count = 0;
    };
    void Enter(SeriesPhase phase);
    bool IsLoading() const { return m_phase == SeriesPhase::Loading || m_phase == SeriesPhase::LoadingMore; }
    bool IsJoined() const { return m_phase == SeriesPhase::Complete || m_phase == SeriesPhase::LoadingMore; }
    void MakeRequest(const Range* missing = nullptr); // else for what the options say
    void EndRequest();
    void JoinLiveTics();
    bool IsAmongFirst(size_t count, const CInternalTic& trade) const;
    void Complete();
    void TellFilledGap();
    void Fail(int code);
    void EraseFront(size_t count);
    void Shrink(size_t dropped, bool release);
    std::shared_ptr<CTicRequest> NewRequest(const Range& range) const;
    void BeginGap(int32_t from);
    std::shared_ptr<CTicRequest> MakeGapRequest(int32_t heardFrom) override;
    void OnGapFilled(const std::vector<CInternalTic>& tics) override;
    int FindTic(const CID::IEvent& event, const IQuote& quote) const;
    int Correct(const IQuote& quote, const CID::IEvent& event); // answers the tick's place, -1 when it is not there
    void RepeatCorrections();

    ManagerServices& m_manager;
    CTickMgr* m_ticks;
    CQuoteMgr* m_quotes;
    std::string m_symbol;
    ITicListener* m_listener;
    TicSubscriptionOptions m_options;
    mutable std::deque<CInternalTic> m_tics; // oldest first; handed out for reading through const operations
    size_t m_historyCount = 0;               // of them at the front
    SeriesPhase m_phase = SeriesPhase::Loading;
    int32_t m_liveStartSecond = 0; // its ticks come with the history, but for named trades
    int32_t m_answeredTo = 0;      // the newest tick of all answers; up to there the quote may bring what they had
    std::shared_ptr<CTicRequest> m_request;
    int32_t m_requestId = -1;
    std::vector<std::unique_ptr<CID::IEvent>> m_corrections; // that came while ticks were on their way
    Range m_retry;                                           // what is still missing when an answer was cut off or put off
    IQuote* m_quote = nullptr;
    std::unique_ptr<SymbolValidator> m_validator;
    QuoteOutage m_outage{m_manager};
    TicGap m_gap;
    Range m_fetched;    // to fill it
    int m_received = 0; // ticks, of the current request
    int m_lastError = 0;
    bool m_passedOver = false; // a live tick since the history came, which a listener that follows the quote has taken
    bool m_gapUntold = false;
    bool m_notifyEarly = false, m_moreAvailable = false;
};
