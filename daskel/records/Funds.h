// Mutual funds and money-market funds: one plan with different prices.
#pragma once
#include "daskel/records/QuoteRecord.h"

class CFund : public CQuoteRecord {
public:
    bool LoadBinary(std::span<const uint8_t> record, BinaryLayout layout) override;
    char ExchangeLetter() const override { return 0; }

protected:
    using CQuoteRecord::CQuoteRecord;

    int MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const override;
    bool HasShortForm() const override { return true; }
    void EndCommaForm(VeskText& out, const OutputOptions& options) const;
    void EndTextForm(VeskText& out) const;
    void EndShortForm(ShortWriter& out, uint32_t outputFlags) const;
};

class CMut : public CFund {
public:
    CMut();
    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CMut>(*this); }

private:
    void BeforeMerge(const CQuoteRecord& incoming) override;
    void WriteCommaForm(VeskText& out, const OutputOptions& options) const override;
    void WriteTextForm(VeskText& out, const OutputOptions& options) const override;
    void WriteShortForm(ShortWriter& out, uint32_t outputFlags) const override;
};

class CMon : public CFund {
public:
    CMon();
    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CMon>(*this); }

private:
    void WriteCommaForm(VeskText& out, const OutputOptions& options) const override;
    void WriteTextForm(VeskText& out, const OutputOptions& options) const override;
    void WriteShortForm(ShortWriter& out, uint32_t outputFlags) const override;
};
