// A stock, with the quotes that single exchanges have for it. Each of these is a record of its own named "IBM=Q", which the composite owns.
#pragma once
#include "daskel/records/IssueQuote.h"

class COStock : public CIssueQuote {
public:
    static constexpr uint32_t kCountFromNewsServer = 0x80000000; // in the flags

    COStock() : COStock(kStock) {}
    COStock(const COStock& other);

    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<COStock>(*this); }
    void Reset() override;
    int Update(RecordStore& store, UpdateMode mode) override;
    void NewDay() override;
    int MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options = {}) const override;

    COStock* GetEStock(char exchange); // 0 and "*" give the composite; none when that exchange has no quote
    const COStock* GetEStock(char exchange) const { return const_cast<COStock*>(this)->GetEStock(exchange); }
    bool RefreshHasOptions(const CDkTables& tables); // true when that changed the status

protected:
    explicit COStock(SymbolKind symbolKind);

    virtual COStock* FindComposite(const RecordStore& store) const;
    virtual COStock* InsertComposite(RecordStore& store, std::unique_ptr<COStock> record) const;
    virtual size_t MostRegionals() const { return 24; }

    void Loaded() override;
    void LoadOtherField(const TypedField& field) override;
    CQuoteRecord* FindStored(const RecordStore& store) const override;
    CQuoteRecord* StoreNew(RecordStore& store) const override;
    uint32_t Interest(const RecordAudience& audience, const CQuoteRecord& known) const override;
    bool IsStorable(const RecordAudience& audience, const CQuoteRecord* stored, uint32_t wanted) const override;
    void BeforeMerge(const CQuoteRecord& incoming) override;
    void MergeStatusBytes(const CQuoteRecord& incoming) override;
    void AfterMerge(const CQuoteRecord& incoming) override;
    void WriteTextForm(VeskText& out, const OutputOptions& options) const override;
    void AppendParts(CLastRecType& record, uint32_t outputFlags, const OutputOptions& options) const override;

    std::unique_ptr<COStock> Copy() const;
    std::unique_ptr<COStock> MakeEmpty(std::string_view symbol) const;
    COStock* AddRegional(std::unique_ptr<COStock> quote);

private:
    bool IsCountedSale() const;

    std::vector<std::unique_ptr<COStock>> m_regionals;
};
