// A record set whose records come from an array: for curves, panes and studies. Times are those of the session's trading hours.
#pragma once
#include "ECommon/EPrice.h"
#include "client/include/TRecordSet.h"
#include "client/operators/TimedOperator.h"
#include "client/operators/bars/TimeIndex.h"
#include "tests/support/ScriptedSession.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <memory>
#include <string>
#include <vector>

class ScriptedRecords : public TimedOperator {
public:
    static constexpr double kNone = std::numeric_limits<double>::quiet_NaN(); // a record without a value
    using Record = std::vector<double>;                                       // one value a field

    // Record 0 is the bar of the session's server time. Ticks come every six seconds.
    explicit ScriptedRecords(ScriptedSession& session, uint32_t interval = 5 * ETime::kMinute) : TimedOperator(OP_BAR, session) {
        const SymbolHandle symbol = session.AddSymbol("NYSE:XYZ", "XYZ Corporation").handle;
        m_request.SetSymbol("NYSE:XYZ");
        m_request.SetInterval({interval, session.GetSessionInfoID(symbol)});
        if (interval != ETime::kTicks) {
            m_index.Init(m_request, session);
            m_newest = m_index.GetIndex(session.serverTime);
        }
    }

    std::vector<std::string> fields = {"Open", "High", "Low", "Close", "Volume"};
    uint8_t priceType = kPriceDecimal2;
    bool pending = false; // older ones are still on their way

    // Appends; the first records end at the server time. Sets are told.
    void Add(std::vector<Record> records) {
        if (m_records.empty()) m_first = m_newest - int32_t(records.size()) + 1;
        const int32_t begin = m_first + int32_t(m_records.size());
        m_records.insert(m_records.end(), records.begin(), records.end());
        OnDataChanged(begin, m_first + int32_t(m_records.size()) - 1, 0);
    }
    void Change(size_t index, const Record& record) {
        m_records[index] = record;
        OnDataChanged(m_first + int32_t(index), m_first + int32_t(index), 0);
    }
    void ChangeLast(const Record& record) { Change(m_records.size() - 1, record); }
    Record& At(size_t index) { return m_records[index]; }
    const Record& Last() const { return m_records.back(); }
    std::unique_ptr<TRecordSet> MakeSet(int mode = TRecordSet::Slides) {
        ETimeRange range;
        range.SetTime0(m_request.GetTimeRange().eTime0);
        return std::make_unique<TRecordSet>(this, range, mode);
    }

    // Bars that wander about, the same for the same seed.
    static std::vector<Record> Bars(int count, double start = 50, double step = 0.002, uint32_t seed = 1) {
        const auto next = [&] { return double((seed = seed * 1664525 + 1013904223) >> 8) / (1 << 24) - 0.5; };
        const auto cents = [](double value) { return std::round(value * 100) / 100; };
        std::vector<Record> bars;
        double price = start;
        for (int i = 0; i < count; ++i) {
            const double open = cents(price * (1 + next() * step * 0.3)), close = cents(open * (1 + next() * step * 3));
            const double high = cents(std::max(open, close) * (1 + (next() + 0.5) * step)),
                         low = cents(std::min(open, close) * (1 - (next() + 0.5) * step));
            bars.push_back({open, high, low, close, std::round((next() + 0.7) * 10000)});
            price = close;
        }
        return bars;
    }

    int OnSize(int, int32_t, int32_t) override { return Partly; }
    bool IsRequestPending() const override { return pending; }
    int32_t GetIndex(ETime time, bool* approximate) override {
        if (GetIntervalDWord() != ETime::kTicks) return m_index.GetIndex(time, approximate);
        return (int32_t(time.GetValue()) - int32_t(FirstTime().GetValue())) / kTickDistance;
    }
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override {
        if (GetIntervalDWord() != ETime::kTicks) return m_index.GetETime(record, which, out);
        if (record < m_dataFirst || record > m_dataLast) return false;
        *out = FirstTime().GetValue() + uint32_t(record * kTickDistance);
        return true;
    }
    bool GetRecDouble(int32_t record, int16_t field, double* out) const override {
        const int64_t index = int64_t(record) - m_first;
        if (index < 0 || index >= int64_t(m_records.size()) || size_t(field) >= m_records[size_t(index)].size()) return false;
        const double value = m_records[size_t(index)][size_t(field)];
        if (std::isnan(value)) return false;
        *out = value;
        return true;
    }
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override {
        double value;
        if (!GetRecDouble(record, field, &value)) return false;
        *out = uint32_t(int32_t(std::round(value / PriceTypeFactor(GetPriceType(field)))));
        return true;
    }
    uint8_t GetPriceType(int16_t field) const override {
        return field >= 0 && size_t(field) < fields.size() && fields[size_t(field)] == "Volume" ? uint8_t(kPriceCommas) : priceType;
    }
    int16_t GetNFields() const override { return int16_t(fields.size()); }
    int16_t GetFieldIx(const char* name) const override {
        const auto it = std::find(fields.begin(), fields.end(), name);
        return it == fields.end() ? int16_t(-1) : int16_t(it - fields.begin());
    }
    std::string GetExpr(bool) const override { return "NYSE:XYZ"; }
    std::string GetTitle() const override { return "XYZ Corporation"; }

private:
    static constexpr int32_t kTickDistance = 3;
    ETime FirstTime() const { return m_request.GetTimeRange().eTime0; }
    TimeIndex m_index;
    std::vector<Record> m_records;
    int32_t m_newest = 0, m_first = 0; // of the calendar
};
