// Futures, their options and spreads, which all have the same fields; and the forwards, names that stand for one contract after another.
#pragma once
#include "daskel/records/IssueQuote.h"

class CFut : public CIssueQuote {
public:
    explicit CFut(SymbolKind symbolKind);

    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CFut>(*this); }
    int Update(RecordStore& store, UpdateMode mode) override;
    RecordRights Rights() const override;
    ChainValues GetChainValues() const override;
    std::array<NamedInterest, 2> DeliveryNames(const RecordAudience& audience, const CQuoteRecord& update, uint32_t wanted) const override;
    std::string_view GetForwardSymbol() const { return Text(fields::Alias); }

protected:
    CFut(const FieldTable& table, SymbolKind symbolKind) : CIssueQuote(table, symbolKind) {}

    void Loaded() override;
    CQuoteRecord* StoreNew(RecordStore& store) const override;
    uint32_t Interest(const RecordAudience& audience, const CQuoteRecord& known) const override;
    bool IsStorable(const RecordAudience& audience, const CQuoteRecord* stored, uint32_t wanted) const override;
    bool IsContract() const override { return true; }
    void BeforeMerge(const CQuoteRecord& incoming) override;
    void MergeStatusBytes(const CQuoteRecord& incoming) override;
    void AfterMerge(const CQuoteRecord& incoming) override;
    void WriteTextForm(VeskText& out, const OutputOptions& options) const override;

private:
    void TakeCodeOfDatedPrices();
    uint32_t AliasInterest(const RecordAudience& audience, std::string_view alias) const;
    bool ServesOwnName(const RecordAudience& audience, std::string_view alias) const;
    void LeaveAlias(std::string_view alias);
    void PushRecent(fields::Id price, fields::Id newest);

    mutable DerivedNames m_aliasNames, m_servingAlias;
    bool m_hasOwnUpdates = false; // without an alias; those with one then repeat them
};

class CSpread : public CFut {
public:
    CSpread();

    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CSpread>(*this); }
    int MakeSaved(std::span<uint8_t>) const override { return 0; }

private:
    bool HasShortForm() const override { return true; }
    void WriteShortForm(ShortWriter& out, uint32_t outputFlags) const override;
};

// It has no forms: whoever asks for it gets the contract.
class CForward : public CDBBase {
public:
    CForward() { kind = kForward; }

    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CForward>(*this); }
    int Merge(const CDBBase& incoming) override;

    std::string contract;
    int64_t time = 0;
};
