// Fetches the history of one subscription in as many passes as it takes, keeps what lies in the session, and hands the whole over after each
// answer. Shared, since its subscription may let it go during a delivery.
#pragma once
#include "quillmod/bars/BarService.h"
#include "quillmod/bars/BarSet.h"
#include "quillmod/manager/TimerHeap.h"
#include "quillmod/quotes/SymbolValidator.h"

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
    virtual ~CBarSetRequester(); // cancels what is still asked for

    void SetSubscription(IBarCallback* subscription); // null: deliver no more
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
    int RequestNeededBars(int32_t start, int32_t end);
    void CalculateNeededBars();
    int BarsToDays() const;

    CInternalManager& m_manager;
    CBarService* m_service;
    std::string m_symbol;
    IBar::EINTERVAL m_interval;
    int32_t m_startTime, m_endTime; // start -1: by count
    int m_wantedCount;
    BarRequestOptions m_options;
    BarSet m_bars;
    IBarCallback* m_subscription = nullptr;
    bool m_failed = false, m_backFillComplete = false;

private:
    std::shared_ptr<CBarRequest> MakeRequest(int32_t start, int32_t end);

    CCriticalSection m_section;
    RequestHandle m_request;
    std::unique_ptr<CID::IEvent> m_correction;
    std::optional<CorrectionRange> m_correctionRange;
    bool m_countMode;
    int32_t m_lastRequestedStart = 0, m_lastRequestedEnd = 0; // a repeated range would never end
    int32_t m_earliestReceived;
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
    void Start() override;
    bool ReadyForFinalSend() override;
    bool isComplete() const override { return (m_backFillComplete && m_isDailyBarComplete) || m_failed; }

    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote* quote, int code) override;
    void OnTimerHeapEvent(intptr_t param) override;
    void OnSymbolValidated(int valid, int code) override;

private:
    static constexpr int kQuoteTimeout = 15; // seconds
    bool m_isDailyBarComplete = false;
    IQuote* m_quote = nullptr;
    std::unique_ptr<SymbolValidator> m_validator;
};
