// What all bar operators have in common: fields, time index, splits, averages, texts and keep-alive.
#pragma once
#include "client/operators/MultiThreadedOperator.h"
#include "client/operators/bars/TimeIndex.h"
#include "client/refdata/SessionInfo.h"
#include "client/transport/FieldArray.h"

#include <limits>

enum BarField : int16_t { // hosts count on this order
    kBarOpen,
    kBarHigh,
    kBarLow,
    kBarClose,
    kBarVolume,
    kBarOpenInt,
    kBarCorpActs,
    kBarCorpActsN,
    kBarCorpActsD,
    kBarAvgHL,
    kBarAvgHLC,
    kBarAvgOHLC,
    kBarAvgOC,
    kBarFieldCount
};

// A bar on its way into the records. A value that it doesn't have is not a number.
struct BarRecord {
    static constexpr double kNone = std::numeric_limits<double>::quiet_NaN();
    int32_t record = kNoRecord; // kNoRecord: no bar
    ETime time;
    double open = kNone, high = kNone, low = kNone, close = kNone, volume = kNone, openInterest = kNone;
    double avgHL = kNone, avgHLC = kNone, avgOHLC = kNone, avgOC = kNone;

    void Average();                            // keeps an average whose parts are missing
    void AddEarlier(const BarRecord& earlier); // the time before this one in the same period
};

class BarOperator : public MultiThreadedOperator {
public:
    BarOperator(uint16_t type, SessionServices& session, FieldKind priceKind); // doubles, or 32-bit numbers in units of the price type

    bool Parse(const OpRequest& request) override; // refuses a symbol that is not known yet
    bool Create() override;
    void OnTimer(uint32_t clock) override;
    void OnUserDetached(int left) override;
    int Compare(const Operator& other) const override;
    ShareKeys GetShareKeys() const override { return {std::to_string(m_symbol)}; }
    uint8_t GetMinutesDelayed() const override;
    std::optional<std::string> GetFieldTitle(int16_t field) const override;
    std::string GetTitle() const override;
    std::string GetExpr(bool regionalPrefix) const override;
    bool IsHistoric() const override { return m_historic; }
    int32_t GetIndex(ETime time, bool* approximate) override { return m_index.GetIndex(time, approximate); }
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override { return m_index.GetETime(record, which, out); }
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override;
    bool GetRecDouble(int32_t record, int16_t field, double* out) const override;
    void ReadColumn(int32_t first, int16_t field, std::span<double> out) const override;
    bool GetRecSummary(int32_t record, BarSummary* out) const override;
    uint8_t GetPriceType(int16_t field) const override;
    int16_t GetNFields() const override { return kBarFieldCount; }
    int16_t GetFieldIx(const char* name) const override { return m_fields.FindField(name); }

protected:
    struct Range {
        int32_t first = kNoRecord, last = kNoRecord;
    };
    // Takes bars newest first, and joins those of one record before it writes them. Under the write lock.
    class BarWriter {
    public:
        explicit BarWriter(BarOperator& target) : m_target(target) {}
        void Add(const BarRecord& bar);
        Range Finish(); // the records that were written

    private:
        BarOperator& m_target;
        BarRecord m_joined;
        Range m_written;
    };

    uint8_t UnitType() const;             // of prices as whole numbers, also as long as the price type is not known
    double SplitFactor(ETime time) const; // prices times this, volumes divided by it; 1 without a split
    void MarkSplit(const BarRecord& bar);
    void WriteBar(const BarRecord& bar); // what the bar doesn't have stays; under the write lock
    void ClearBars();

    SymbolHandle m_symbol = 0;
    uint8_t m_delayed = 0;
    uint8_t m_priceType = 255; // of the series, as soon as it is known
    bool m_historic = false;
    bool m_endsAtClose = false; // where its last bars could run on behind it
    uint32_t m_corpActsId = 0;  // 0: no splits
    const FieldKind m_priceKind;
    FieldArray m_fields;
    TimeIndex m_index;

private:
    bool ChooseHours(); // false while a symbol is still unknown
    ETime TradingDayOf(ETime time) const;
    bool OpensItsDay(int32_t record) const;

    mutable SessionInfo m_hours; // only with splits, whose dates are those of the exchange
};
