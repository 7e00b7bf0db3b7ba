// How many stories have come for a symbol today, and when the latest did.
#pragma once
#include "daskel/records/RecordStore.h"

#include <optional>

struct NewsCounts {
    int count = 0, time = 0, day = 0; // the day of the month
    bool operator==(const NewsCounts&) const = default;
};

class CNAlert : public CDBBase {
public:
    CNAlert() { kind = kNewsAlert; }
    void Reset() override;
    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CNAlert>(*this); }

    bool LoadBinary(std::span<const uint8_t> record, BinaryLayout layout) override; // false without any story
    int Update(RecordStore& store, UpdateMode mode) override;
    int Merge(const CDBBase& incoming) override;
    int MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options = {}) const override;

    const NewsCounts& Counts() const { return m_counts; }
    void SetHeadlineCount(int count) { m_headlines = count; } // clients read it here

private:
    bool IsExtended() const { return m_subType && m_subType != 'B'; }
    int MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const;

    NewsCounts m_counts;
    std::array<uint8_t, 2> m_status{};
    uint8_t m_subType = 0;
    int m_headlines = 0;
};

NewsCounts GetNewsAlertCounts(const RecordStore& store, std::string_view symbol); // all 0 without an alert of today
