#include "client/operators/bars/OpBar.h"

#include "client/operators/OpTraces.h"

#include <cmath>

static OperatorMakerFor<OpBar> s_bars(OP_BAR, DataPath::Server);

static const RTOpTrade* GetStore(const TRecordSet& blocks, int32_t block) {
    return static_cast<const RTOpTrade*>(blocks.GetRecPointer(block, OpTraces::Store));
}

void OpBar::AddTrade(BarRecord& bar, const ETrade& trade) {
    const ETime time = trade.GetETime();
    const double factor = SplitFactor(time), price = std::round(Convert(trade.lPrice, trade.yPriceType) * factor);
    if (std::isnan(bar.open)) {
        bar.time = time;
        bar.open = price;
    }
    bar.high = std::fmax(bar.high, price);
    bar.low = std::fmin(bar.low, price);
    bar.close = price;
    bar.volume = (std::isnan(bar.volume) ? 0 : bar.volume) + trade.dwSize / factor;
}

bool OpBar::OnInputDataChanged(TRecordSet* blocks, int32_t first, int32_t last) {
    uint32_t update = 0;
    if (m_count && first == last && blocks->GetRecDWord(first, OpTraces::UpdateType, &update) && int32_t(update) == OpTraces::Live)
        TakeLive(*blocks, first);
    else
        Rebuild(*blocks, first, last);
    return true;
}

void OpBar::TakeLive(const TRecordSet& blocks, int32_t block) {
    uint32_t i = 0;
    ETrade trade;
    const RTOpTrade* store = GetStore(blocks, block);
    if (!store || !blocks.GetRecDWord(block, OpTraces::UpdateIndex, &i) || !store->GetTrace(trade, int32_t(i))) return;
    bool outside = false;
    const int32_t record = GetIndex(trade.GetETime(), &outside);
    if (outside) return;
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        BarRecord bar = ReadBar(record);
        AddTrade(bar, trade);
        bar.Average();
        WriteBar(bar);
    }
    OnDataChanged(record, record, 0);
}

// A block may begin or end within a bar, so the blocks beside it count too.
void OpBar::Rebuild(const TRecordSet& blocks, int32_t first, int32_t last) {
    const auto barOf = [&](int32_t block, int16_t field) {
        uint32_t time = 0;
        blocks.GetRecDWord(block, field, &time);
        return GetIndex(time, nullptr);
    };
    const int32_t begin = barOf(first, OpTraces::TimeA), end = barOf(last, OpTraces::TimeZ);
    int32_t oldest = first, newest = last;
    blocks.GetRecRange(&oldest, &newest);
    while (first > oldest && barOf(first - 1, OpTraces::TimeZ) >= begin) --first;
    while (last < newest && barOf(last + 1, OpTraces::TimeA) <= end) ++last;
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        ClearBars(begin, end);
        BarRecord bar;
        const auto store = [&] {
            if (bar.record == kNoRecord) return;
            bar.Average();
            WriteBar(bar);
            MarkSplit(bar);
            bar = {};
        };
        uint32_t open = 0, close = 0; // of the bar; most trades belong to the same one as the trade before
        for (int32_t block = first; block <= last; ++block) {
            const RTOpTrade* trades = GetStore(blocks, block);
            for (int32_t i = 0, count = trades ? trades->GetNItems() : 0; i < count; ++i) {
                ETrade trade;
                if (!trades->GetTrace(trade, i)) continue;
                if (const ETime time = trade.GetETime(); time < open || time >= close) {
                    store();
                    bool outside = false;
                    const int32_t record = GetIndex(time, &outside);
                    open = close = 0;
                    if (outside || record < begin || record > end) continue;
                    GetETime(record, TRecordSet::OpenTime, &open);
                    GetETime(record, TRecordSet::CloseTime, &close);
                    bar.record = record;
                }
                AddTrade(bar, trade);
            }
        }
        store();
    }
    OnDataChanged(begin, end, 0);
}
