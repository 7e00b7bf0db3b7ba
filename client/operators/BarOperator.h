// What all bar operators have in common: fields, time index, splits, averages, texts and keep-alive.
#pragma once
#include "client/operators/MultiThreadedOperator.h"
#include "client/operators/TimeIndex.h"
#include "client/transport/FieldArray.h"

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

// A bar on its way into the records.
struct BarRecord {
    int32_t record = kNoRecord; // kNoRecord: none
    ETime time;
    double open = 0, high = 0, low = 0, close = 0;
    double volume = 0, openInterest = 0; // stored with 32 bits, the largest value for more
    bool startsPeriod = false;           // the first month of its quarter or year
    double AvgHL() const { return (high + low) / 2; }
    double AvgHLC() const { return (high + low + close) / 3; }
    double AvgOHLC() const { return (open + high + low + close) / 4; }
    double AvgOC() const { return (open + close) / 2; }
};

class BarOperator : public MultiThreadedOperator {
public:
    BarOperator(uint16_t type, SessionServices& session, int priceKind); // FieldKind of the price columns

    bool Parse(const OpRequest& request) override; // refuses a symbol that is not known yet
    bool Create() override;
    void OnTimer(uint32_t clock) override;
    void OnUserDetached(int left) override;
    int Compare(const Operator& other) const override;
    uint8_t GetMinutesDelayed() const override;
    bool GetFieldTitle(int16_t field, char* buffer, int size) const override;
    bool GetTitle(char* buffer, int size) const override;
    bool GetExpr(char* buffer, int size, bool flag, uint32_t* out) const override;
    bool IsHistoric() const override;
    int32_t GetIndex(ETime time, bool* approximate) override { return m_index.GetIndex(time, approximate); }
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override { return m_index.GetETime(record, which, out); }
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override;
    bool GetRecDouble(int32_t record, int16_t field, double* out) const override;
    bool GetRecSummary(int32_t record, BarSummary* out) const override;
    uint8_t GetPriceType(int16_t field) const override;
    int16_t GetNFields() const override { return kBarFieldCount; }
    int16_t GetFieldIx(const char* name) const override;

protected:
    double SplitFactor(ETime time) const;                    // prices times this, volumes divided by it; 1 without a split
    void WriteBar(FieldArray& fields, const BarRecord& bar); // averages and split marks included; under the write lock

    SymbolHandle m_symbol = 0;
    uint8_t m_delayed = 0;
    uint8_t m_priceType = 255; // of the series, as soon as it is known
    uint32_t m_corpActsId = 0; // 0: no splits
    FieldArray m_fields;
    TimeIndex m_index;
};
