// Fetches the history of one subscription in as many passes as it takes, keeps what lies in the session, and hands the whole over after
// each answer. Shared, since its subscription may let it go during a delivery.
#pragma once
#include "quillmod/bars/BarGrid.h"
#include "quillmod/bars/BarService.h"
#include "quillmod/bars/BarSet.h"
#include "quillmod/manager/TimerHeap.h"
#include "quillmod/quotes/SymbolValidator.h"

#include <atomic>
#include <memory>
#include <optional>
#include <string>

class CInternalManager;

// What every request of one subscription has in common.
struct BarRequestOptions {
    int sessionStartHour = 0, sessionStartMinute = 0, sessionEndHour = 23, sessionEndMinute = 59;
    int sessionFilter = 0, midnightSwitch = 0, optionSwitch = 0;
    bool splitAdjust = false, useSettlement = false;
    int32_t optionValue = 0;
    BarGrid grid;
};

struct CorrectionRange {
    int32_t first = -1, last = -1; // -1: the span that the answer speaks for
};

class CBarSetRequester : public IBarCallback, public std::enable_shared_from_this<CBarSetRequester> {
public:
    CBarSetRequester(CInternalManager& manager, CBarService* service, std::string symbol, IBar::EINTERVAL interval, int32_t startTime,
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
    virtual bool isComplete() const { return m_backFillComplete || m_failed; }

    void OnBars(BarSet* segment, void* context, int endOfList) override;
    void OnBarError(int code, int reserved) override;

    bool IsInSession(int32_t time) const;
    int32_t GetEarliestReceived() const { return m_earliestReceived; }
    void SetEarliestReceived(int32_t time) { m_earliestReceived = time; }
    int32_t GetTimeOfLastRequest() const { return m_timeOfLastRequest; }

protected:
    void Send();
    void Refuse(int code);                                                            // an error in place of the final delivery
    bool AskAgain();                                                                  // for what got no answer at all; once
    void StartOver();                                                                 // forgets what has come
    virtual bool DeliversInOnePiece() const { return m_correctionRange.has_value(); } // corrected bars take the place of others
    virtual void OnFinished() {}                                                      // the subscription has everything

    CInternalManager& m_manager;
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
    bool m_failed = false, m_backFillComplete = false;
    bool m_unanswered = false, m_askedAgain = false;

private:
    bool TakesWholeDays() const;
    void KeepBars(BarSet& delivered);
    int32_t GoBack(int32_t end, int64_t days) const;
    int BarsToDays() const;
    void EndSoon();
    int RequestNeededBars(int32_t start, int32_t end);
    int Submit(int32_t start, int32_t end);
    void CalculateNeededBars();

    std::atomic<IBarCallback*> m_subscription = nullptr;
    std::shared_ptr<CBarRequest> m_request;
    RequestHandle m_handle;
    std::unique_ptr<CID::IEvent> m_correction;
    int m_addedInPass = 0;
    bool m_passFiltered = false; // it brought older bars, whether or not any was in the session
    int32_t m_lastKept = 0;      // about where the oldest bar in the session lies
    int32_t m_passFrom = 0;      // the last request's bars lie right from this time on
    bool m_passCut = false;      // and it reached further back
    bool m_countMode;
    int32_t m_lastRequestedStart = 0, m_lastRequestedEnd = 0; // a repeated range would never end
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
    void FinishToday(int32_t quoteDay); // 0: there is none
    int32_t QuoteDay() const;           // 0: the quote has no bar for it
    bool HasDayPassed() const;          // since the history was asked for
    void AddToday();
    bool DeliversInOnePiece() const override { return m_waitsForQuote || CBarSetRequester::DeliversInOnePiece(); }
    void OnFinished() override;

    bool m_isDailyBarComplete = false; // it is known, or not to be had
    bool m_historyStarted = false;
    bool m_waitsForQuote = false;   // weeks and months, whose history ends before the quote's day
    bool m_historyHasToday = false; // unless the quote tells too little of it
    int32_t m_quoteDay = 0, m_wantedEnd = m_endTime;
    int m_quoteError = 0;
    IQuote* m_quote = nullptr;
    std::unique_ptr<SymbolValidator> m_validator;
};
