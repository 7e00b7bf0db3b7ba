// Options. Updates come and go series by series; the database keeps the series of one month ("IBM A@") in one record, by strike letter.
// Options whose symbols have no such letter ("O:IBM 08A100") are alone in theirs.
#pragma once
#include "daskel/records/OStock.h"

class OptionSeries : public COStock {
public:
    explicit OptionSeries(SymbolKind symbolKind) : COStock(symbolKind) {}

    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<OptionSeries>(*this); }
    int Update(RecordStore& store, UpdateMode mode) override; // also of a whole month in one typed record
    char ExchangeLetter() const override { return kOptionExchange; }
    RecordRights Rights() const override;
    ChainValues GetChainValues() const override;

private:
    static constexpr char kOptionExchange = 'P';

    COStock* FindComposite(const RecordStore& store) const override;
    COStock* InsertComposite(RecordStore& store, std::unique_ptr<COStock> record) const override;
    size_t MostRegionals() const override { return 8; }
    bool IsContract() const override { return true; }
    void BeforeMerge(const CQuoteRecord& incoming) override;
    void UpdateStrikes(RecordStore& store, std::span<const uint8_t> block, UpdateMode mode) const;
    void DeliverTradeTick(const RecordStore& store) const;
};

class CESOpt : public CDBBase {
public:
    CESOpt(std::string_view key, SymbolKind symbolKind);

    static std::string KeyOf(std::string_view symbol);
    COStock* Series(std::string_view symbol) const;
    COStock* SeriesOfStrike(char strike) const; // "A" to "Z"; the only one of a record without strike letters is "A"
    COStock* AddSeries(std::unique_ptr<COStock> series);
    bool FreeStrike(char strike); // whoever calls it tells the database of the changed count
    static char StrikeOf(std::string_view symbol);

    void Reset() override;
    std::unique_ptr<CDBBase> Clone() const override;
    void NewDay() override;
    void Refresh(RecordStore& store) override;
    char ExchangeLetter() const override { return 'P'; }
    int CountedAs() const override; // its series
    int MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options = {}) const override;
    int MakeSaved(std::span<uint8_t> buffer) const override;

    template <class Visit> void ForEachSeries(Visit visit) const {
        for (const auto& series : m_series)
            if (series) visit(*series);
    }

private:
    int MakeStrikeBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const;

    std::vector<std::unique_ptr<COStock>> m_series; // by strike letter, as far as they are in use
};
using CISOpt = CESOpt;
using COSIOpt = CESOpt;
