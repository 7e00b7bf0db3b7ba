// The calendar behind the time indexes: one operator for all series of equal interval and trading hours, whatever their symbols.
// It computes any record when it is read.
#pragma once
#include "client/operators/TimedOperator.h"
#include "client/operators/bars/TimeBins.h"

class OpTimeBins final : public TimedOperator {
public:
    using TimedOperator::TimedOperator;

    const char* GetClassName() const override { return "OpTimeBins"; }
    bool Create() override;
    void OnTimer(uint32_t clock) override;
    int Compare(const Operator& other) const override;
    std::string GetTitle() const override { return GetClassName(); }

    int OnSize(int mode, int32_t first, int32_t last) override;
    int32_t GetIndex(ETime time, bool* approximate) override;
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override { return GetRecDWord(record, which, out); }
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override; // fields are TRecordSet::TimeKind
    bool GetRecDouble(int32_t record, int16_t field, double* out) const override;
    uint8_t GetPriceType(int16_t field) const override;
    int16_t GetNFields() const override;
    int16_t GetFieldIx(const char* name) const override;

private:
    std::unique_ptr<TimeBins> m_bins;
};
