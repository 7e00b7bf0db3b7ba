#include "daskel/records/ESOpt.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/records/QuoteBlocks.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

#include <algorithm>

using namespace fields;

namespace {

constexpr char kAllStrikes = '@';
constexpr int kTradeTick = 10; // an update code

} // namespace

int OptionSeries::Update(RecordStore& store, UpdateMode mode) {
    if (GetSymbolKind(GetSymbol()) == kStock) return COStock::Update(store, UpdateMode::Deliver); // "IBM JAN100C" has no place in a month
    if (kind != kStockOption || Received().empty()) return COStock::Update(store, mode);
    if (GetStrikeCode(GetSymbol()) == kAllStrikes) {
        for (const Id id : {Strikes, OtherStrikes})
            if (const auto block = FindTypedField(Received(), id)) UpdateStrikes(store, block->data, mode);
        return kUpdateDone;
    }
    if (Number(UpdateCode) != kTradeTick) return COStock::Update(store, mode);
    DeliverTradeTick(store);
    return kUpdateDone;
}

void OptionSeries::UpdateStrikes(RecordStore& store, std::span<const uint8_t> block, UpdateMode mode) const {
    for (const auto entry : QuoteBlockEntries(block, strike_entry::kSize)) {
        const CLastRecType terms = StrikeDescription(entry);
        for (size_t index = 0; index < SeriesQuoteCount(entry); ++index) {
            OptionSeries series(kind);
            series.issue.SetSource(issue.source);
            series.LoadTyped(terms.FieldArea());
            series.ForgetReceived();
            const char exchange = ReadSeriesQuote(entry, index, series);
            if (index) series.SetSymbol(series.GetSymbol() + '=' + exchange);
            series.Update(store, mode);
        }
    }
}

void OptionSeries::DeliverTradeTick(const RecordStore& store) const {
    std::vector<uint8_t> block(kLongestRecord);
    block.resize(size_t(WriteReceivedFields(Received(), block)));
    const CQuoteRecord* stored = FindStored(store);
    store.Audience().PassOn({Names().symbol, Names().wildcard}, block, (stored ? stored : this)->Rights());
}

COStock* OptionSeries::FindComposite(const RecordStore& store) const {
    const auto* month = static_cast<const CESOpt*>(store.FindKey(CESOpt::KeyOf(GetSymbol()), kind));
    return month ? month->Series(GetSymbol()) : nullptr;
}

COStock* OptionSeries::InsertComposite(RecordStore& store, std::unique_ptr<COStock> series) const {
    const std::string key = CESOpt::KeyOf(GetSymbol());
    if (key.empty() || GetSymbolKind(GetSymbol()) != kind || !IsUpper(CESOpt::StrikeOf(GetSymbol()))) {
        WriteLog("STKOPT: Invalid symbol in option record is " + GetSymbol());
        return nullptr;
    }
    CDBBase* month = store.FindKey(key, kind);
    if (!month) month = store.Insert(std::make_unique<CESOpt>(key, kind));
    store.CountChange(kind, 1);
    return static_cast<CESOpt*>(month)->AddSeries(std::move(series));
}

void OptionSeries::BeforeMerge(const CQuoteRecord& incoming) {
    if (const MaybeNumber old = Number(Previous), fresh = incoming.Number(Previous); old && fresh && old != fresh)
        WriteLog(Format("Prev changed in osiopt: %s: %lf: %lf", GetSymbol(), *fresh, *old));
    COStock::BeforeMerge(incoming);
}

RecordRights OptionSeries::Rights() const {
    RecordRights rights = COStock::Rights();
    rights.optionServices = true;
    if (!rights.serviceLetter) rights.serviceLetter = kOptionExchange;
    return rights;
}

ChainValues OptionSeries::GetChainValues() const {
    ChainValues chain = COStock::GetChainValues();
    const std::optional<OptionSymbol> parts = kind == kStockOption ? std::nullopt : ParseOptionSymbol(GetSymbol());
    if (parts) {
        chain.monthCode = parts->monthCode;
        chain.expiry = parts->year;
        if (!chain.strike) chain.strike = parts->strike;
    } else if (GetStrikeCode(GetSymbol())) {
        chain.monthCode = GetSecondWord(GetSymbol())[0];
    }
    if (const int32_t expiry = StringToLong(Text(ExpiryText))) chain.expiry = expiry;
    if (!Text(Side).empty()) chain.side = Text(Side)[0];
    return chain;
}

CESOpt::CESOpt(std::string_view key, SymbolKind symbolKind) {
    SetSymbol(key);
    kind = symbolKind;
}

std::string CESOpt::KeyOf(std::string_view symbol) { return MaskStrikeCode(Before(symbol, '=')); }

char CESOpt::StrikeOf(std::string_view symbol) {
    const char strike = GetStrikeCode(symbol);
    return strike ? strike : 'A';
}

COStock* CESOpt::Series(std::string_view symbol) const { return SeriesOfStrike(StrikeOf(symbol)); }

COStock* CESOpt::SeriesOfStrike(char strike) const {
    const auto slot = size_t(strike - 'A');
    return slot < m_series.size() ? m_series[slot].get() : nullptr;
}

COStock* CESOpt::AddSeries(std::unique_ptr<COStock> series) {
    const auto slot = size_t(StrikeOf(series->GetSymbol()) - 'A');
    if (slot >= m_series.size()) m_series.resize(slot + 1);
    series->flags |= kStoredFlags;
    m_series[slot] = std::move(series);
    return m_series[slot].get();
}

bool CESOpt::FreeStrike(char strike) {
    if (!SeriesOfStrike(strike)) return false;
    m_series[size_t(strike - 'A')].reset();
    return true;
}

void CESOpt::Reset() {
    ForEachSeries([](COStock& series) { series.ClearQuote(); });
}

std::unique_ptr<CDBBase> CESOpt::Clone() const {
    auto copy = std::make_unique<CESOpt>(GetSymbol(), kind);
    ForEachSeries(
        [&](const COStock& series) { copy->AddSeries(std::make_unique<OptionSeries>(static_cast<const OptionSeries&>(series))); });
    return copy;
}

void CESOpt::NewDay() {
    ForEachSeries([](COStock& series) { series.NewDay(); });
}

void CESOpt::Refresh(RecordStore& store) {
    ForEachSeries([&](COStock& series) { series.Refresh(store); });
}

int CESOpt::CountedAs() const {
    return int(std::ranges::count_if(m_series, [](const auto& series) { return series != nullptr; }));
}

int CESOpt::MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    const bool oneSeries = kind == kStockOption && IsUpper(options.strike);
    if (kind == kStockOption && !oneSeries && (outputFlags & (kOutParts | kOutOtherParts)))
        return MakeStrikeBlock(outputFlags, buffer, options);
    const auto first = std::ranges::find_if(m_series, [](const auto& series) { return series != nullptr; });
    const COStock* series = oneSeries ? SeriesOfStrike(options.strike) : first == m_series.end() ? nullptr : first->get();
    return series ? series->MakeVesk(outputFlags, buffer, options) : 0;
}

int CESOpt::MakeStrikeBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    std::vector<const COStock*> chosen;
    ForEachSeries([&](const COStock& series) {
        const bool passes = !options.filter || options.filter->MatchRecord(series.GetChainValues()) == CContMonths::kTaken;
        if (passes && FitsStrikeEntry(series)) chosen.push_back(&series);
    });
    if (chosen.empty()) return 0;
    ByteWriter block;
    BeginQuoteBlock(block, chosen.size());
    for (const COStock* series : chosen) WriteStrikeEntry(block, *series, outputFlags);

    const COStock& newest = **std::ranges::max_element(chosen, {}, [](const COStock* series) { return series->issue.updateTime; });
    CLastRecType record;
    record.AddByteField(fields::Letter, uint8_t(newest.Letter()));
    record.AddStringField(Key, GetSymbol());
    record.AddIntField(UpdateTime, kFieldTime, int32_t(newest.issue.updateTime));
    if (newest.issue.tradeTimeSet) record.AddIntField(TradeTime, kFieldTime, int32_t(newest.issue.tradeTime));
    record.AddByteField(Unit, uint8_t(newest.baseCode));
    record.AddRawField(outputFlags & kOutParts ? Strikes : OtherStrikes, kFieldBytes, block.Bytes());
    return WriteTypedForm(record, outputFlags, buffer);
}

// A group for each series: a strike entry has no room for long symbols, nor for the fields that are only kept.
int CESOpt::MakeSaved(std::span<uint8_t> buffer) const {
    if (kind != kStockOption) return 0;
    FlatBlockWriter block;
    ForEachSeries([&](const COStock& series) {
        FlatBlockReader saved(buffer.first(size_t(series.MakeSaved(buffer))));
        for (RecordGroup group; saved.Next(group);) block.AddGroup(group.type, group.name, group.records);
    });
    return CopyBlock(block.Block(), buffer);
}
