#include "client/bridge/MyBarListener.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/bridge/AdapterSession.h"
#include "client/operators/CustomPriceTypeOperator.h"
#include "client/operators/bars/BarOptions.h"
#include "client/refdata/MarketTime.h"
#include "client/transport/ESummaryArray.h"
#include "client/transport/RTOpTrade.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>
#include <cmath>

// Subscriptions

void MyBarListener::Subscribe() {
    if (m_waiting.empty()) return;
    m_waitsForDataManager = !Globals().m_pQuillmod;
    if (m_waitsForDataManager || Globals().m_bClientClosing) return;
    ETime from = m_waiting.front().etFirst;
    for (const EdbRequest& request : m_waiting) from = std::min(from, request.etFirst);
    if (!m_set || from < m_from) return Open(from);
    if (m_set->IsComplete()) AnswerWaiting();
}

void MyBarListener::Open(ETime from) {
    Unsubscribe();
    m_from = from;
    Quillmod* manager = Globals().m_pQuillmod;
    const bool intraday = IBarSet::IsIntraday(GetInterval());
    IBarSubscriptionOptions* options = manager->CreateBarSubscriptionOptions();
    if (from == ETime())
        options->SetBarCount(std::max(Globals().m_nDailyBar_DefaultInitialRequest, 1));
    else
        options->SetStartTime(intraday ? MarketToUtc(from) : MarketDateToUtc(from));
    SetBarOptions(*options, intraday, true, true);
    m_set = manager->SubscribeBars(m_symbol.c_str(), GetInterval(), this, options);
    manager->DestroyBarSubscriptionOptions(options);
    if (!m_set) AnswerWaiting();
}

void MyBarListener::Unsubscribe() {
    IBarSet* set = std::exchange(m_set, nullptr);
    if (Quillmod* manager = Globals().m_pQuillmod; manager && set) manager->UnsubscribeBars(set, this);
}

void MyBarListener::OnHalt() {
    if (m_waiting.empty()) Unsubscribe();
}

void MyBarListener::OnTimer(uint32_t) { Subscribe(); }

// A complete set is filled once more where its history met the live trades: the answers may have lacked one there, or held one that the
// quote then sent again.
void MyBarListener::OnBackFill(IBarSet* set) {
    if (set->IsComplete()) TellChange(m_serverKey, m_delayed, m_told);
}

void MyBarListener::OnBackFillComplete(IBarSet* set) {
    m_set = set; // it may tell so inside its subscription
    AnswerWaiting();
}

void MyBarListener::OnBarError(IBarSet* set, int) {
    m_set = set;
    AnswerWaiting();
}

// Answers

void MyBarListener::AnswerWaiting() {
    if (m_waiting.empty()) return;
    const std::optional<uint8_t> priceType = BeginLiveData(m_serverKey);
    if (!priceType) return; // soon; the timer comes back
    Touch();
    for (const EdbRequest& request : std::exchange(m_waiting, {})) {
        HistoryAnswer answer(TheSession(), request);
        m_delayed = request.yDelayed;
        if (!m_set) continue;
        const IAutoLock lock(m_set);
        std::vector<const IBar*> bars;
        for (int i = 0, count = m_set->GetCount(); i < count; ++i) {
            const IBar* bar = m_set->GetBar(i);
            if (const ETime time = TimeOf(*bar); time >= request.etFirst && (request.etLast == ETime() || time <= request.etLast))
                bars.push_back(bar);
        }
        if (request.etLast == ETime()) m_told = bars.empty() ? m_from : TimeOf(*bars.back());
        AddBlocks(bars, answer, *priceType);
    }
}

// Calls for each block of bars, the newest first.
template <class F> static void ForBlocks(size_t count, int size, F call) {
    for (size_t end = count; end > 0;) {
        const size_t begin = end - std::min(end, size_t(std::max(size, 1)));
        call(begin, end);
        end = begin;
    }
}

ETime MyMinuteBarListener::TimeOf(const IBar& bar) const { return UtcToMarket(bar.GetStartTime()); }

void MyMinuteBarListener::AddBlocks(const std::vector<const IBar*>& bars, HistoryAnswer& answer, uint8_t priceType) {
    ForBlocks(bars.size(), Globals().m_nMinute_nBarsPerMiniPacket, [&](size_t begin, size_t end) {
        RTOpTraceC store;
        for (size_t i = begin; i < end; ++i) {
            const IBar& bar = *bars[i];
            // An open near the high means that the high came first.
            const bool highFirst = bar.GetHigh() - bar.GetOpen() < bar.GetOpen() - bar.GetLow();
            const double way[] = {bar.GetOpen(), highFirst ? bar.GetHigh() : bar.GetLow(), highFirst ? bar.GetLow() : bar.GetHigh(),
                                  bar.GetLast()};
            ETrade trade;
            trade.SetETime(TimeOf(bar));
            trade.yPriceType = priceType;
            trade.wFlags = kTradeExtended;
            for (size_t k = 0; k < std::size(way); ++k) {
                const int32_t price = DoubleToPrice(way[k], priceType);
                const bool isLast = k + 1 == std::size(way);
                if (!isLast && DoubleToPrice(way[k + 1], priceType) == price) continue;
                trade.lPrice = price;
                trade.dwSize = isLast ? bar.GetVolume() : 0;
                store.AddRecord(trade);
            }
        }
        store.Compact();
        answer.AddBlock(store, TimeOf(*bars[begin]), TimeOf(*bars[end - 1]));
    });
}

ETime MyDailyBarListener::TimeOf(const IBar& bar) const { return UtcDateToMarket(bar.GetStartTime()).GetDate(); }

void MyDailyBarListener::AddBlocks(const std::vector<const IBar*>& bars, HistoryAnswer& answer, uint8_t priceType) {
    ForBlocks(bars.size(), Globals().m_nDaily_nBarsPerMiniPacket, [&](size_t begin, size_t end) {
        ESummaryArray days;
        for (size_t k = begin; k < end; ++k) {
            const IBar& bar = *bars[k];
            const int32_t i = days.AddDay(TimeOf(bar).GetValue() / ETime::kDay, priceType);
            const auto price = [&](ESummaryArray::Field field, double value) {
                if (value != 0) days.SetValue(i, field, DoubleToPrice(value, priceType));
            };
            price(ESummaryArray::Open, bar.GetOpen());
            price(ESummaryArray::High, bar.GetHigh());
            price(ESummaryArray::Low, bar.GetLow());
            price(ESummaryArray::Trade, bar.GetLast());
            days.SetValue(i, ESummaryArray::Volume, int32_t(bar.GetVolume()));
            if (const double interest = bar.GetOpenInterest(); interest != 0)
                days.SetValue(i, ESummaryArray::OpenInt, int32_t(uint32_t(std::min(interest, double(UINT32_MAX)))));
        }
        answer.AddBlock(days, TimeOf(*bars[begin]), TimeOf(*bars[end - 1]));
    });
}

MyListenerMap<MyMinuteBarListener>& MinuteBarListeners() {
    static MyListenerMap<MyMinuteBarListener> listeners("MINUTE BAR", false);
    return listeners;
}

MyListenerMap<MyDailyBarListener>& DailyBarListeners() {
    static MyListenerMap<MyDailyBarListener> listeners("DAILY BAR", false);
    return listeners;
}
