// Fetches the ticks that nobody heard live. Live ticks are heard from some second on, in that second perhaps not all of them; so soon
// after, the ones up to its end are asked for. What comes later has been heard.
#pragma once
#include "platform/core/include/PhaseSteps.h"
#include "quillmod/base/TimerHeap.h"
#include "quillmod/history/BarService.h"
#include "quillmod/history/TicRequest.h"
#include "quillmod/include/HistoryEnd.h"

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
    void End() { Close(Phase::Closed); }
    void OnQuote(const IQuote& quote);
    bool IsOpen() const { return m_phase != Phase::Closed && m_phase != Phase::FilledToImage; } // not filled yet
    int32_t GetFrom() const { return m_from; }
    bool IsHeard(int32_t time) const { return IsOpen() && m_heardFrom && time > m_heardFrom; }
    bool IsFetched(int32_t time) const { return m_fetched.Has(time); } // the quote lags behind the filled gap, which had this tick

    void OnTimerHeapEvent(intptr_t param) override;
    void OnTics(const ITicResponse& response, int final) override;
    void OnTicRequestError(int code) override;

private:
    enum class Phase {
        Closed,
        Listening, // for the first quote
        Settling,  // until the tick servers have every tick up to it
        Asked,
        FilledToImage // and no tick has been heard since
    };
    static constexpr PhaseStep<Phase> kSteps[] = {
        {Phase::Closed, Phase::Listening, "is open"},
        {Phase::Listening, Phase::Settling, "ends with a quote"},
        {Phase::Settling, Phase::Asked, "is asked for"},
        {Phase::Asked, Phase::Settling, "is asked for again soon: a later image has come, or nobody could answer"},
        {Phase::Asked, Phase::Closed, "is filled, or can't be"},
        {Phase::Asked, Phase::FilledToImage, "is filled up to an image"},
        {Phase::FilledToImage, Phase::Listening, "goes on up to a later image"},
        {Phase::FilledToImage, Phase::Closed, "is filled, as ticks are heard"},
        {Phase::Listening, Phase::Closed, "is given up"},
        {Phase::Settling, Phase::Closed, "is given up"},
    };
    void Enter(Phase phase);
    void Close(Phase phase);
    void CancelRequest();

    ManagerServices& m_manager;
    Owner& m_owner;
    Phase m_phase = Phase::Closed;
    int32_t m_from = 0, m_heardFrom = 0;
    bool m_heardTick = false; // and not only images
    int32_t m_newestHeard = 0;
    HistoryEnd m_fetched;
    std::shared_ptr<CTicRequest> m_request;
    RequestHandle m_handle;
    std::vector<CInternalTic> m_tics;
};
