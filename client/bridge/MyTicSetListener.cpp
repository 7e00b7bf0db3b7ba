#include "client/bridge/MyTicSetListener.h"

#include "ECommon/Globals.h"
#include "client/bridge/AdapterSession.h"
#include "client/bridge/HistoryAnswer.h"
#include "client/operators/SeriesParameters.h"
#include "client/refdata/MarketTime.h"
#include "client/transport/RTOpTrade.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>

namespace {

constexpr size_t kBlock = 5000; // ticks

bool WantsOnlyTrades(const std::optional<BASFilter>& filter) {
    return filter && filter->FilterByType && !filter->FilterBids && !filter->FilterAsks;
}

// The first tick at or after a time.
int FindTic(const ITicSet& set, int64_t utc) {
    int low = 0, high = set.GetCount();
    while (low < high) {
        const int middle = low + (high - low) / 2;
        if (set.GetTic(middle)->GetTime() < utc)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

} // namespace

void MyTicSetListener::Subscribe() {
    if (m_waiting.empty()) return;
    m_waitsForDataManager = !Globals().m_pQuillmod;
    if (m_waitsForDataManager || Globals().m_bClientClosing) return;

    ETime from = m_waiting.front().etFirst, to = m_waiting.front().etLast;
    for (const EdbRequest& request : m_waiting) {
        from = std::min(from, request.etFirst);
        to = to == ETime() || request.etLast == ETime() ? ETime() : std::max(to, request.etLast);
    }
    if (from == ETime()) from = TheSession().GetServerETime() - ETime::kDay;
    const bool isLate = m_set && m_to != ETime() && (to == ETime() || to > m_to); // a set cannot grow at that end
    if (!m_set || isLate) return Open(m_set ? std::min(from, m_from) : from, to);
    if (!m_set->IsComplete()) return;
    if (from >= m_from) return AnswerWaiting();
    m_from = from;
    if (!m_set->RequestTicsFrom(MarketToUtc(from))) AnswerWaiting();
}

void MyTicSetListener::Open(ETime from, ETime to) {
    Unsubscribe();
    const CGlobals& globals = Globals();
    m_from = from;
    m_to = to;
    Quillmod* manager = globals.m_pQuillmod;
    ITicSubscriptionOptions* options = manager->CreateTicSubscriptionOptions();
    options->SetStartTime(MarketToUtc(from));
    options->SetEndTime(to == ETime() ? manager->GetServerTime() : int32_t(MarketToUtc(to) + 1));
    options->SetRealTime(to == ETime() && globals.m_bTicSet_EnableRealTime);
    options->SetFilter(globals.m_bTicSet_EnableFilter);
    options->SetFormT(globals.m_bTicSet_EnableFormT);
    if (std::ranges::all_of(m_waiting, [](const EdbRequest& request) { return WantsOnlyTrades(request.filter); }))
        options->SetTradesOnly(1);
    m_set = manager->SubscribeTics(m_symbol.c_str(), this, options);
    manager->DestroyTicSubscriptionOptions(options);
    if (!m_set) AnswerWaiting();
}

void MyTicSetListener::Unsubscribe() {
    m_liveReader.reset();
    ITicSet* set = std::exchange(m_set, nullptr);
    if (Quillmod* manager = Globals().m_pQuillmod; manager && set) manager->UnsubscribeTics(set, this);
}

void MyTicSetListener::Refresh() {
    if (m_set && m_set->IsComplete()) TellChange(m_serverKey, m_delayed, m_from);
}

void MyTicSetListener::AskAnew() {
    Unsubscribe();
    TellChange(m_serverKey, m_delayed, kOtherSeries);
}

void MyTicSetListener::OnTimer(uint32_t) {
    if (!m_waiting.empty()) Subscribe();
}

void MyTicSetListener::Dump(std::vector<std::string>& lines) const {
    MyListenerBase::Dump(lines);
    for (const EdbRequest& request : m_waiting)
        if (request.filter) lines.push_back("BASFilter: {" + request.filter->GetDescription() + "}\r\n");
}

// What the set reports

void MyTicSetListener::OnTicBackFillComplete(ITicSet* set) {
    if (!m_set) m_set = set; // it may tell so inside its subscription; later it may be one within ours
    if (std::exchange(m_isOtherContract, false)) return TellChange(m_serverKey, m_delayed, kOtherSeries);
    if (m_waiting.empty()) return TellChange(m_serverKey, m_delayed, m_told); // ticks that were missing have come
    Subscribe();
}

// The next request finds that its ticks are not there yet.
void MyTicSetListener::OnUnderlyingChanged(ITicSet*) {
    m_isOtherContract = true;
    m_liveReader.reset();
    m_from = TheSession().GetServerETime();
}

void MyTicSetListener::OnTicUpdate(ITicSet*, ITic* tic) {
    if (!m_liveReader) return; // comes with the answer
    std::vector<ETrade> ticks;
    m_liveReader->Read(*tic, ticks);
    if (!ticks.empty()) SendLiveTicks(m_operator, m_serverKey, ticks);
}

void MyTicSetListener::OnTicError(ITicSet* set, int) {
    if (!m_set) m_set = set;
    AnswerWaiting();
}

void MyTicSetListener::OnTicCID(ITicSet* set, int index, CID::IEvent*) {
    if (const ITic* tic = set->GetTic(index)) TellChange(m_serverKey, m_delayed, UtcToMarket(tic->GetTime()));
}

// Answers

void MyTicSetListener::AnswerWaiting() {
    const std::optional<uint8_t> priceType = BeginLiveData(m_serverKey);
    if (!priceType) return; // soon; the timer comes back
    Touch();
    const std::vector<EdbRequest> waiting = std::exchange(m_waiting, {});
    for (const EdbRequest& request : waiting) Answer(request, *priceType);
}

void MyTicSetListener::Answer(const EdbRequest& request, uint8_t priceType) {
    HistoryAnswer answer(TheSession(), request);
    m_delayed = request.yDelayed;
    if (!m_set) return;
    std::vector<ETrade> ticks, records;
    {
        const IAutoLock lock(m_set);
        TicReader reader(priceType);
        const int count = m_set->GetCount();
        for (int i = FindTic(*m_set, MarketToUtc(request.etFirst)); i < count; ++i) {
            records.clear();
            reader.Read(*m_set->GetTic(i), records);
            for (const ETrade& record : records)
                if ((request.etLast == ETime() || record.GetETime() <= request.etLast)
                    && (!request.filter || !request.filter->IsFilteredOut(record)))
                    ticks.push_back(record);
        }
        if (request.etLast == ETime()) {
            m_told = count ? UtcToMarket(m_set->GetLastTime()) : m_from;
            m_liveReader = std::move(reader);
        }
    }
    for (size_t end = ticks.size(); end > 0;) {
        size_t begin = end > kBlock ? end - kBlock : 0;
        while (begin > 0 && ticks[begin - 1].GetETime() == ticks[begin].GetETime()) --begin; // operators ask for whole times
        RTOpTradeC store;
        for (size_t i = begin; i < end; ++i) store.AddRecord(ticks[i]);
        store.Compact();
        answer.AddBlock(store, ticks[begin].GetETime(), ticks[end - 1].GetETime());
        end = begin;
    }
}

MyListenerMap<MyTicSetListener>& TicSetListeners() {
    static MyListenerMap<MyTicSetListener> listeners("TIC SET", false);
    return listeners;
}
