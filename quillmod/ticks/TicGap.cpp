#include "quillmod/ticks/TicGap.h"

#include "quillmod/base/Logging.h"
#include "quillmod/base/ManagerServices.h"
#include "quillmod/include/Errors.h"

#include <algorithm>
#include <utility>

static constexpr int kSettleTime = 2; // seconds after which the tick servers have every tick of a second
static constexpr int kRetryDelay = 5;

void TicGap::Enter(Phase phase) {
    if (phase == m_phase) return;
    TraceMessage("TicGap %d %s\n", m_from, WhenTaken(kSteps, m_phase, phase));
    m_phase = phase;
}

void TicGap::Begin(int32_t from) {
    End();
    m_from = from;
    m_heardFrom = m_newestHeard = 0;
    m_fetched = {};
    Enter(Phase::Listening);
}

void TicGap::Close(Phase phase) {
    if (m_phase == Phase::Closed) return;
    Enter(phase);
    m_heardTick = false;
    m_tics.clear();
    if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->RemoveTimers(this);
    CancelRequest();
}

void TicGap::CancelRequest() {
    if (!m_request) return;
    std::exchange(m_request, nullptr)->Detach();
    if (CBarService* service = m_manager.GetBarService()) service->Cancel(m_handle.id, m_handle.kind);
}

// The data-manager program first hands out an image that it had already; ticks are heard only from the one that follows it. That one may
// come when the gap up to the first has been asked for, or even filled: then it is asked for once more, up to the new image.
void TicGap::OnQuote(const IQuote& quote) {
    ITimerHeap* const timers = m_manager.GetTimerHeap();
    int32_t time = 0;
    if (!quote.GetLong(IQuote::FIELD_SECOND_TIME, time) || time <= 0) return;
    m_newestHeard = std::max(m_newestHeard, time);
    m_fetched.Reach(time);
    const bool isTick =
        quote.GetBool(IQuote::FIELD_TRADE_CHANGED) || quote.GetBool(IQuote::FIELD_BID_CHANGED) || quote.GetBool(IQuote::FIELD_ASK_CHANGED);
    if (m_phase == Phase::FilledToImage && (isTick || time > m_heardFrom)) {
        m_heardFrom = 0;
        Enter(isTick ? Phase::Closed : Phase::Listening);
    }
    if (!IsOpen() || !timers) return;
    if (m_phase == Phase::Asked) {
        m_heardTick = m_heardTick || isTick;
        if (m_heardTick || time <= m_heardFrom) return;
        CancelRequest();
    }
    const auto settle = [&] {
        Enter(Phase::Settling);
        timers->RemoveTimers(this);
        timers->AddTimer(kSettleTime, this, 0);
    };
    if (m_heardFrom && time < m_from) return settle(); // what still comes of the gap must not come behind its filling
    if (m_heardTick) return;
    m_heardTick = isTick;
    if (m_heardFrom && (m_heardTick || time <= m_heardFrom)) return;
    m_heardFrom = std::max(time, m_from);
    settle();
}

void TicGap::OnTimerHeapEvent(intptr_t) {
    CBarService* const service = m_manager.GetBarService();
    if (!IsOpen() || !service) return;
    Enter(Phase::Asked);
    m_tics.clear();
    m_request = m_owner.MakeGapRequest(m_heardFrom);
    m_request->SetCallback(this);
    if (service->SubmitTics(m_request, &m_handle)) End();
}

void TicGap::OnTics(const ITicResponse& response, int final) {
    for (int i = 0; i < response.GetCount(); ++i) m_tics.push_back(response.GetTic(i));
    if (!final) return;
    const std::vector<CInternalTic> tics = std::exchange(m_tics, {});
    m_request.reset();
    if (!tics.empty() && m_newestHeard <= m_heardFrom) m_fetched.Set(int64_t(m_heardFrom) + 1);
    Close(m_heardTick ? Phase::Closed : Phase::FilledToImage);
    m_owner.OnGapFilled(tics);
}

void TicGap::OnTicRequestError(int code) {
    if (code == kErrorFeedLost) return OnTimerHeapEvent(0); // the same again waits for the next connection
    ITimerHeap* const timers = m_manager.GetTimerHeap();
    if (!timers || (code != kErrorAskLater && code != kErrorNoAnswer)) return End();
    CancelRequest(); // a busy server is asked again: nobody else would miss these ticks
    Enter(Phase::Settling);
    timers->AddTimer(kRetryDelay, this, 0);
}
