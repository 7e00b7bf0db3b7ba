#include "client/operators/bars/OpDailyBar.h"

#include "client/operators/bars/OpESArray.h"

#include <algorithm>
#include <cmath>

static OperatorMakerFor<OpDailyBar> s_bars(OP_DAILYBAR, DataPath::Server);

bool OpDailyBar::Parse(const OpRequest& request) {
    OpRequest daily = request;
    EInterval interval = request.GetInterval();
    interval.ySessionMap = 1; // else one day falls into several bins
    daily.SetInterval(interval);
    return BarOperator::Parse(daily) && GetSessionID() != 0;
}

bool OpDailyBar::OnInputDataChanged(TRecordSet* input, int32_t, int32_t) {
    const auto* days = static_cast<const ESummaryArray*>(input->GetRecPointer(0, OpESArray::Days));
    uint32_t changed = 0;
    if (!days || !input->GetRecDWord(0, OpESArray::Changed, &changed)) return false;
    if (m_count == 0) changed = 0;
    int32_t first = INT32_MAX, last = INT32_MIN;
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        for (int32_t i = int32_t(changed); i < days->GetNItems(); ++i) {
            int32_t close;
            if (!days->GetValue(i, ESummaryArray::Trade, &close)) continue;
            BarRecord bar;
            bar.time = days->GetDate(i) * ETime::kDay + ETime::kDay / 2;
            bar.record = GetRecordOfDay(bar.time);
            if (bar.record == kNoRecord) continue;
            const double factor = SplitFactor(bar.time);
            const auto price = [&](ESummaryArray::Field field) {
                int32_t value = close;
                days->GetValue(i, field, &value);
                return std::round(Convert(value, days->GetPriceType(i)) * factor);
            };
            bar.open = price(ESummaryArray::Open);
            bar.high = price(ESummaryArray::High);
            bar.low = price(ESummaryArray::Low);
            bar.close = price(ESummaryArray::Trade);
            if (int32_t volume; days->GetValue(i, ESummaryArray::Volume, &volume)) bar.volume = uint32_t(volume) / factor;
            if (int32_t interest; days->GetValue(i, ESummaryArray::OpenInt, &interest)) bar.openInterest = uint32_t(interest);
            bar.Average();
            WriteBar(bar);
            MarkSplit(bar);
            first = std::min(first, bar.record);
            last = std::max(last, bar.record);
        }
    }
    if (first <= last) OnDataChanged(first, last, 0);
    return true;
}
