// What stocks, option series, futures and spreads share: a last price with bid and ask, the long binary record and the comma form.
#pragma once
#include "daskel/records/QuoteRecord.h"

class CIssueQuote : public CQuoteRecord {
public:
    bool LoadBinary(std::span<const uint8_t> record, BinaryLayout layout) override;
    int MakeSaved(std::span<uint8_t> buffer) const override;
    bool IsOutsideSession() const override;

protected:
    static constexpr uint32_t kOutsideSessionBit = 0x80000000; // of the conditions

    using CQuoteRecord::CQuoteRecord;

    void WriteCommaForm(VeskText& out, const OutputOptions& options) const override;
    int MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const override;
    uint32_t Conditions() const;
    void NoteDirection(uint8_t& status, fields::Id price, const CQuoteRecord& incoming) const; // of the move that the update brings
    MaybeNumber Scaled(fields::Id id, double factor) const;
};
