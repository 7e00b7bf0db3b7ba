// The newest correction of a trade or quote. It passes through as it came, and never touches the record of its symbol.
#pragma once
#include "daskel/records/DBBase.h"

#include <vector>

class CCidr : public CDBBase {
public:
    static constexpr std::string_view kSymbol = "$DKCIDR_";

    CCidr() { kind = kCorrection; }

    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CCidr>(*this); }
    void LoadTyped(std::span<const uint8_t> fieldArea) override;
    int Update(RecordStore& store, UpdateMode mode) override;
    int Merge(const CDBBase& incoming) override;
    int MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options = {}) const override;
    int MakeSaved(std::span<uint8_t>) const override { return 0; }

private:
    std::vector<uint8_t> m_fields;
};
