// Fetches the history of one subscription in as many passes as it takes, keeps what lies in the session, and hands the whole over after
// each answer. Shared, since its subscription may let it go during a delivery.
#pragma once
#include "platform/core/include/PhaseSteps.h"
#include "quillmod/bars/BarGrid.h"
#include "quillmod/base/TimerHeap.h"
#include "quillmod/history/BarService.h"
#include "quillmod/history/BarSet.h"
#include "quillmod/quotes/SymbolValidator.h"

#include <atomic>
#include <memory>
#include <optional>
#include <string>

class ManagerServices;

// What every request of one subscription has in common.
struct BarRequestOptions {
    int sessionStartHour = 0, sessionStartMinute = 0, sessionEndHour = 23, sessionEndMinute = 59;
    int sessionFilter = 0, midnightSwitch = 0, optionSwitch = 0;
    bool splitAdjust = false, useSettlement = false;
    int32_t optionValue = 0;
    BarGrid grid;
};

class CBarSetRequester : public IBarCallback, public std::enable_shared_from_this<CBarSetRequester> {
public:
    CBarSetRequester(ManagerServices& manager, CBarService* service, std::string symbol, IBar::EINTERVAL interval, int32_t startTime,
                     int32_t endTime, int wantedCount, const BarRequestOptions& options, std::unique_ptr<CID::IEvent> correction = nullptr);
    CBarSetRequester(const CBarSetRequester&) = delete;
    CBarSetRequester& operator=(const CBarSetRequester&) = delete;
    virtual ~CBarSetRequester();
    virtual void Abandon(); // asks and delivers no more; a delivery under way keeps the object alive

    void SetSubscription(IBarCallback* subscription) { m_subscription = subscription; }
    virtual void Start();
    void SetCorrectionRange(const CorrectionRange& range) { m_correctionRange = range; }
    virtual void SubmitCIDSubsetRequest();
    virtual bool ReadyForFinalSend() { return true; }
    virtual bool isComplete() const { return m_phase == Phase::Complete || m_phase == Phase::Failed; }

    void OnBars(BarSet& delivered, const CorrectionRange* corrected, bool endOfList) override;
    void OnBarError(int code, int reserved) override;

    bool IsInSession(int32_t time) const;
    int32_t GetEarliestReceived() const { return m_earliestReceived; }
    void SetEarliestReceived(int32_t time) { m_earliestReceived = time; }
    int32_t GetTimeOfLastRequest() const { return m_timeOfLastRequest; }

protected:
    enum class Phase {
        New,
        AskingQuote, // by whose day weeks and months know where their history ends
        Loading,
        AwaitingToday, // the history is there, the quote isn't
        Complete,      // and delivered, as soon as it is sure that nothing is missing
        Failed         // a request was refused: what has come is delivered
    };
    static constexpr PhaseStep<Phase> kSteps[] = {
        {Phase::New, Phase::AskingQuote, "a week or month asks the quote"},
        {Phase::New, Phase::Loading, "starts"},
        {Phase::AskingQuote, Phase::Loading, "the quote's day is known, or never will be"},
        {Phase::Loading, Phase::AwaitingToday, "has its history, and waits for the quote"},
        {Phase::Loading, Phase::Complete, "has its history"},
        {Phase::Loading, Phase::Failed, "is refused"},
        {Phase::AwaitingToday, Phase::Complete, "has the quote too, or does without it"},
        {Phase::Complete, Phase::Loading, "asks again: a day has passed, or nobody answered"},
    };
    void Enter(Phase phase);
    Phase GetPhase() const { return m_phase; }
    bool IsUnanswered() const { return m_pass.unanswered; }

    void Send();
    void Refuse(int code); // an error in place of the final delivery
    bool AskAgain();       // for what got no answer at all; once
    void StartOver();      // forgets what has come
    virtual bool AwaitsToday() const { return false; }
    virtual bool EndsBeforeToday() const { return false; } // the newest day of the history is over, also where an earlier answer had a part
    virtual bool DeliversInOnePiece() const { return m_correctionRange.has_value(); } // corrected bars take the place of others
    virtual void OnFinished() {}                                                      // the subscription has everything

    ManagerServices& m_manager;
    CBarService* m_service;
    std::string m_symbol;
    IBar::EINTERVAL m_interval;
    const int32_t m_startTime; // -1: by count; else where a bar begins, since weeks and months are made of the days that are asked for
    int32_t m_endTime;
    int m_wantedCount;
    BarRequestOptions m_options;
    BarSet m_bars;           // that the subscription hasn't got yet
    int m_receivedCount = 0; // with those that it has
    std::optional<CorrectionRange> m_correctionRange;
    int32_t m_earliestReceived; // the start of the oldest bar so far

private:
    // One request of the many that it may take.
    struct Pass {
        int32_t start = 0, end = 0; // a repeated range would never end
        int32_t from = 0;           // its bars lie right from this time on
        bool cut = false;           // and it reached further back
        bool goesBack = false;      // it brought older bars, whether or not any was in the session
        bool unanswered = false;
        int added = 0;
    };
    bool TakesWholeDays() const;
    void KeepBars(BarSet& delivered);
    int32_t GoBack(int32_t end, int64_t days) const;
    int BarsToDays() const;
    void EndSoon(int error = 0);
    void EndHistory() { Enter(AwaitsToday() ? Phase::AwaitingToday : Phase::Complete); }
    int RequestNeededBars(int32_t start, int32_t end);
    int Submit(int32_t start, int32_t end);
    void EndPass();
    void CalculateNeededBars();

    Phase m_phase = Phase::New;
    Pass m_pass;
    std::atomic<IBarCallback*> m_subscription = nullptr;
    std::shared_ptr<CBarRequest> m_request;
    RequestHandle m_handle;
    std::unique_ptr<CID::IEvent> m_correction;
    int32_t m_lastKept = 0; // about where the oldest bar in the session lies
    bool m_countMode;
    bool m_askedAgain = false;
    int32_t m_timeOfLastRequest = 0;
    int m_nRequestBackfillMultiplier = 1;
    mutable int32_t m_cachedOffset;
};

// The first requester of a subscription: completes daily and longer series with today's bar from a quote, and asks whether the symbol
// exists when nothing came at all.
class CBarSetRequesterB : public CBarSetRequester, public IQuoteListener, public ITimerHeapListener, public ISymbolValidatorListener {
public:
    using CBarSetRequester::CBarSetRequester;
    ~CBarSetRequesterB() override;
    void Abandon() override;
    void Start() override;
    bool ReadyForFinalSend() override;
    bool isComplete() const override;

    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote* quote, int code) override;
    void OnTimerHeapEvent(intptr_t param) override;
    void OnSymbolValidated(int valid, int code) override;

private:
    static constexpr int kQuoteTimeout = 15; // seconds
    void StartHistory(int32_t quoteDay);
    void TakeQuoteDay(int32_t day); // 0: there is none
    bool TellsItsDay(const IQuote& quote) const;
    int32_t QuoteDay() const;  // 0: the quote has no bar for it
    bool HasDayPassed() const; // since the history was asked for
    void AddToday();
    bool AddsUp() const { return m_reachesToday && m_interval != IBar::kDaily; } // weeks and months: today comes on top of their history
    bool AwaitsToday() const override { return !m_quoteDay; }
    bool EndsBeforeToday() const override;
    bool DeliversInOnePiece() const override { return AddsUp() || CBarSetRequester::DeliversInOnePiece(); }
    void OnFinished() override;

    bool m_reachesToday = false;
    std::optional<int32_t> m_quoteDay; // of the time for which the history holds; 0: it has nothing to do with the quote
    bool m_historyHasToday = false;    // unless the quote tells too little of it
    int32_t m_wantedEnd = m_endTime;
    int m_quoteError = 0;
    IQuote* m_quote = nullptr;
    std::unique_ptr<SymbolValidator> m_validator;
};
