// A market index, or one of the program's own figures.
#pragma once
#include "daskel/records/QuoteRecord.h"

class CIndice : public CQuoteRecord {
public:
    CIndice();

    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CIndice>(*this); }
    bool LoadBinary(std::span<const uint8_t> record, BinaryLayout layout) override;
    int Update(RecordStore& store, UpdateMode mode) override;
    RecordRights Rights() const override { return {.open = true, .symbolKind = kIndex}; }

    bool IsExtended() const { return subType && subType != 'A'; }
    bool IsAltType() const { return subType == '^'; } // it has three values of its own in place of last, high and low

private:
    uint32_t Interest(const RecordAudience& audience, const CQuoteRecord& known) const override;
    CQuoteRecord* StoreNew(RecordStore& store) const override;
    void BeforeMerge(const CQuoteRecord& incoming) override;
    void AfterMerge(const CQuoteRecord& incoming) override;
    void SumUp(double value);

    void WriteCommaForm(VeskText& out, const OutputOptions& options) const override;
    void WriteTextForm(VeskText& out, const OutputOptions& options) const override;
    int MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const override;
    bool HasShortForm() const override { return true; }
    void WriteShortForm(ShortWriter& out, uint32_t outputFlags) const override;
    std::array<MaybeNumber, 3> LastHighLow() const;
};
