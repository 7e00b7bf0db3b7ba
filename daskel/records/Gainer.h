// One rank of an exchange's list of gainers, losers or most traded stocks: "$NG1" is the best gainer in New York.
#pragma once
#include "daskel/records/QuoteRecord.h"

class CGainer : public CQuoteRecord {
public:
    static constexpr size_t kRecordSize = 90; // a longer text may follow

    CGainer();

    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CGainer>(*this); }
    bool LoadBinary(std::span<const uint8_t> record, BinaryLayout layout) override;
    char ExchangeLetter() const override;
    RecordRights Rights() const override { return {.exchangeArgument = 0, .symbolKind = kGainer}; }

private:
    void WriteCommaForm(VeskText& out, const OutputOptions& options) const override;
    void WriteTextForm(VeskText& out, const OutputOptions& options) const override;
    int MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const override;
};
