// Fetches the ticks that nobody heard live. Live ticks are heard from some second on, in that second perhaps not all of them; so soon
// after, the ones up to its end are asked for. What comes later has been heard.
#pragma once
#include "quillmod/base/TimerHeap.h"
#include "quillmod/history/BarService.h"
#include "quillmod/history/TicRequest.h"

#include <memory>
#include <vector>

class ManagerServices;

class TicGap : public ITicCallback, public ITimerHeapListener {
public:
    class Owner {
    public:
        virtual std::shared_ptr<CTicRequest> MakeGapRequest(int32_t heardFrom) = 0;
        virtual void OnGapFilled(const std::vector<CInternalTic>& tics) = 0; // newest first; the gap is over

    protected:
        ~Owner() = default;
    };

    TicGap(ManagerServices& manager, Owner& owner) : m_manager(manager), m_owner(owner) {}
    TicGap(const TicGap&) = delete;
    TicGap& operator=(const TicGap&) = delete;
    ~TicGap() { End(); }

    void Begin(int32_t from); // the next quote is the first to be heard; it may lag behind what is known
    void End();
    void OnQuote(const IQuote& quote);
    bool IsOpen() const { return m_open; } // not filled yet
    bool IsHeard(int32_t time) const { return m_heardFrom && time > m_heardFrom; }
    bool IsFetched(int32_t time) const { return time <= m_fetchedTo; } // the quote lags behind the filled gap, which had this tick

    void OnTimerHeapEvent(intptr_t param) override;
    void OnTics(const ITicResponse& response, int final) override;
    void OnTicRequestError(int code) override;

private:
    void CancelRequest();

    ManagerServices& m_manager;
    Owner& m_owner;
    bool m_open = false;
    bool m_heardTick = false; // and not only images
    int32_t m_from = 0, m_heardFrom = 0;
    int32_t m_filledToImage = 0; // and no tick has been heard since
    int32_t m_newestHeard = 0;
    int32_t m_fetchedTo = INT32_MIN; // until the quote has passed it
    std::shared_ptr<CTicRequest> m_request;
    RequestHandle m_handle;
    std::vector<CInternalTic> m_tics;
};
