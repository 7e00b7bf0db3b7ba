// Routes bar requests: daily, weekly and monthly ones to the history feed, minutes to a tick feed. One for each started manager.
#pragma once
#include "quillmod/base/TimerHeap.h"
#include "quillmod/history/BarRequest.h"
#include "quillmod/include/IQuote.h"

#include <map>
#include <memory>
#include <vector>

class CHistMgr;
class CTicRequest;
class CQuoteMgr;
class CTickMgr;

struct RequestHandle {
    enum Kind { kHistory = 0, kTicks = 1, kSecondTicks = 2, kWaitingForQuote = 3, kNone = 4 };
    int32_t id = -1;
    int kind = kNone;
};

class CBarService : public IQuoteListener, public ITimerHeapListener {
public:
    static constexpr int kQuoteTimeout = 15; // seconds

    CBarService(CQuoteMgr* quotes, CTickMgr* ticks, CHistMgr* history, CTickMgr* secondTicks,
                ITimerHeap* timers = nullptr); // each may be missing
    CBarService(const CBarService&) = delete;
    CBarService& operator=(const CBarService&) = delete;
    virtual ~CBarService(); // gives up the quotes and requests that wait

    virtual int Submit(std::shared_ptr<CBarRequest> request, RequestHandle* handle);     // 0 or an error; never answers inside the call
    virtual int SubmitTics(std::shared_ptr<CTicRequest> request, RequestHandle* handle); // to the feed of the symbol's minute bars
    virtual int Cancel(int32_t id, int kind);
    std::shared_ptr<CBarRequest> FindRequest(int32_t id, int kind) const;

    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote* quote, int code) override;
    void OnTimerHeapEvent(intptr_t requestId) override;

private:
    struct Waiting {
        int32_t id;
        std::shared_ptr<CBarRequest> request;
    };
    CTickMgr* FindTickMgr(const std::string& symbol, RequestHandle* handle) const;
    void SubmitWaiting(IQuote* quote, const std::optional<std::string>& detail);

    CQuoteMgr* m_quotes;
    CTickMgr* m_ticks;
    CHistMgr* m_history;
    CTickMgr* m_secondTicks;
    ITimerHeap* m_timers;
    std::map<IQuote*, std::vector<Waiting>> m_waiting; // requests whose symbol's quote is still to come
    ILock m_lock{0};
};
