// The record of the data server's ping symbol. Its values are the server's own affair; the program only keeps and echoes them.
#pragma once
#include "daskel/records/QuoteRecord.h"

class CPing : public CQuoteRecord {
public:
    CPing();
    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CPing>(*this); }

    int Update(RecordStore& store, UpdateMode mode) override;
    int MakeSaved(std::span<uint8_t>) const override { return 0; }
    RecordRights Rights() const override { return {.open = true}; }
    std::string MakeActionText(const std::string& server) const; // answers the ping of that server

private:
    void Loaded() override;
    void BeforeMerge(const CQuoteRecord&) override { Withdraw(Table().valueRows); }
    int MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const override;
    bool HasShortForm() const override { return true; }
    void WriteShortForm(ShortWriter& out, uint32_t outputFlags) const override;
};
