// Where history and live trades meet, in minute bars. A history answer ends within a second that nobody tells, and live trades are heard
// from another one on; between them trades would be missing or counted twice. So soon after, the trades from the last history bar on up to
// the first live second are asked for, and with the live ones since then they give these bars anew.
#pragma once
#include "quillmod/bars/BarBuilder.h"
#include "quillmod/bars/BarService.h"
#include "quillmod/bars/BarSet.h"
#include "quillmod/manager/TimerHeap.h"
#include "quillmod/ticks/TicRequest.h"

#include <memory>
#include <vector>

class CInternalManager;

class LiveJoin : public ITicCallback, public ITimerHeapListener {
public:
    class Owner {
    public:
        virtual bool TakesTrade(int32_t barStart) const = 0;
        virtual void OnJoined(int32_t from, const BarSet& bars) = 0; // the whole truth from that bar on

    protected:
        ~Owner() = default;
    };

    LiveJoin(CInternalManager& manager, const CBarBuilder& builder, Owner& owner, const char* symbol, IBar::EINTERVAL interval);
    LiveJoin(const LiveJoin&) = delete;
    LiveJoin& operator=(const LiveJoin&) = delete;

    void Begin(CBarService& service, int32_t from, bool splitAdjust); // before the next update of the symbol's quote
    void End();
    void OnQuote(int32_t time);
    void OnTrade(const CGenericBar& bar, int32_t time);

    void OnTimerHeapEvent(intptr_t param) override;
    void OnTics(const ITicResponse& response, int final) override;
    void OnTicRequestError(int code) override;

private:
    struct Trade {
        int32_t time;
        double price, size;
    };
    void Ask();

    CInternalManager& m_manager;
    const CBarBuilder& m_builder;
    Owner& m_owner;
    CBarService* m_service = nullptr; // null while there is nothing to join
    bool m_splitAdjust = false;
    int32_t m_from = 0, m_heardFrom = 0; // every trade behind the second one is heard live
    BarSet m_live;
    std::vector<Trade> m_trades; // newest first
    std::shared_ptr<CTicRequest> m_request;
    RequestHandle m_handle;
};
