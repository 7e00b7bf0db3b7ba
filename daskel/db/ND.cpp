#include "daskel/db/ND.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/records/ESOpt.h"
#include "daskel/records/Fut.h"
#include "daskel/records/KindTable.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

RecordAudience s_nobody;
ServerNews s_noNews;

int CountOf(const CDBBase& record) { return record.kind != kIndex || IsCountedSymbol(record.GetSymbol()) ? record.CountedAs() : 0; }

std::string KeyOf(std::string_view symbol, int kind) {
    if (IsOptionKind(kind)) return CESOpt::KeyOf(symbol);
    return std::string(kind == kStock ? Before(symbol, '=') : symbol);
}

// The feed's letter chooses a record's kind, and not its name: "EUR A0-FX" and "ABCDX" may be stocks, and "EUR-FX" is a future.
int OtherKind(int kind) {
    if (kind == kStock) return kFuture;
    return kind == kFuture || kind == kMutualFund || kind == kMoneyFund || kind == kIndex || kind == kFutureOption ? kStock : kind;
}

} // namespace

CND::CND(const CDkTables& referenceTables, const FeedState& feedState, CRecDiag& diagnostics)
    : RecordStore(referenceTables, feedState, diagnostics, s_nobody), m_shelves(KindRows().size()), m_news(&s_noNews) {}

void CND::SetAudience(RecordAudience* audience) { m_audience = audience ? audience : &s_nobody; }
void CND::SetServerNews(ServerNews* news) { m_news = news ? news : &s_noNews; }

const CND::Shelf* CND::ShelfOf(int kind) const {
    const KindRow* row = FindKind(kind);
    return row ? &m_shelves[size_t(row - KindRows().data())] : nullptr;
}

CND::Shelf* CND::ShelfOf(int kind) { return const_cast<Shelf*>(std::as_const(*this).ShelfOf(kind)); }

CDBBase& CND::Scratch(int kind, uint32_t source) {
    std::unique_ptr<CDBBase>& record = ShelfOf(kind)->scratch;
    if (!record) record = FindKind(kind)->make();
    record->Reset();
    record->SetSymbol("");
    record->issue.SetSource(source);
    return *record;
}

CDBBase* CND::Upsert(const CDBBase& incoming) {
    CDBBase* stored = Index(incoming.kind).Find(incoming.GetSymbol());
    if (stored)
        stored->Merge(incoming);
    else if (!(incoming.issue.source & kAskChanged))
        stored = Insert(incoming.Clone());
    if (stored) m_audience->Stored(stored->GetSymbol());
    return stored;
}

CDBBase* CND::Insert(std::unique_ptr<CDBBase> record) {
    Shelf* shelf = ShelfOf(record->kind);
    if (!shelf) return nullptr;
    record->flags |= CDBBase::kStoredFlags;
    const std::string& key = record->GetSymbol();
    CDBBase* stored = shelf->index.Insert(key, std::move(record));
    if (stored) shelf->count += CountOf(*stored);
    return stored;
}

void CND::CountChange(int kind, int change) { ShelfOf(kind)->count += change; }

int CND::KindOnShelf(std::string_view symbol, int kind) const { return Index(kind).Find(KeyOf(symbol, kind)) ? kind : OtherKind(kind); }

bool CND::RemoveRecord(std::string_view symbol, int kind) {
    kind = KindOnShelf(symbol, kind);
    const std::string key = KeyOf(symbol, kind);
    CDBBase* record = Index(kind).Find(key);
    if (!record) return false;
    m_audience->Removed(symbol);
    if (const char strike = GetStrikeCode(symbol); kind == kStockOption && IsUpper(strike)) {
        if (!static_cast<CESOpt*>(record)->FreeStrike(strike)) return false;
        CountChange(kind, -1);
        if (record->CountedAs()) return true;
    }
    Shelf& shelf = *ShelfOf(kind);
    shelf.count = std::max(0, shelf.count - CountOf(*record));
    return shelf.index.Remove(key);
}

CDBBase* CND::FindRecord(std::string_view symbol, int kind) const {
    // Beside a currency may stand a stock of its name, which knows nothing but the count of its headlines.
    kind = kind == kStock && Index(kFuture).Find(symbol) ? kFuture : KindOnShelf(symbol, kind);
    CDBBase* record = Index(kind).Find(KeyOf(symbol, kind));
    return record && (kind != kStock || static_cast<COStock*>(record)->GetEStock(GetRegionalSuffix(symbol))) ? record : nullptr;
}

CQuoteRecord* CND::FindQuote(std::string_view symbol) const {
    if (const auto* forward = static_cast<const CForward*>(Index(kForward).Find(symbol))) symbol = forward->contract;
    const SymbolKind kind = GetSymbolKind(symbol);
    CDBBase* record = FindRecord(symbol, kind);
    if (!record && kind == kFutureOption) record = FindRecord(symbol, kCurrencyOption);
    if (record && IsOptionKind(record->kind)) record = static_cast<CESOpt*>(record)->Series(symbol);
    if (auto* stock = dynamic_cast<COStock*>(record)) {
        stock = stock->GetEStock(GetRegionalSuffix(symbol));
        return stock && (stock->HasValues() || stock->HasStatus()) ? stock : nullptr;
    }
    return dynamic_cast<CQuoteRecord*>(record);
}

CDBBase* CND::NextRecord(RecordWalk& walk) const {
    for (;;) {
        while (walk.strike) {
            std::string symbol = walk.cursor.key;
            symbol[symbol.find('@')] = walk.strike;
            walk.strike = walk.strike == 'Z' ? 0 : char(walk.strike + 1);
            if (CQuoteRecord* series = FindQuote(symbol)) return series;
        }
        CDBBase* record = Index(walk.kind).Next(walk.cursor, walk.prefix);
        if (!record || !IsOptionKind(walk.kind) || walk.options == RecordWalk::Options::ByMonth) return record;
        if (walk.kind == kStockOption && Contains(walk.cursor.key, '@'))
            walk.strike = 'A';
        else if (CQuoteRecord* series = FindQuote(walk.cursor.key))
            return series;
    }
}

const CABS& CND::Index(int kind) const {
    static const CABS empty;
    const Shelf* shelf = ShelfOf(kind);
    return shelf ? shelf->index : empty;
}

int CND::Count(int kind) const {
    const Shelf* shelf = ShelfOf(kind);
    return shelf ? shelf->count : 0;
}

int CND::TotalCount() const {
    int total = 0;
    for (const KindRow& row : KindRows())
        if (row.kind != kHeadlineSymbol && row.kind != kCorrection && row.kind != kPing) total += Count(row.kind);
    return total;
}

std::string CND::GetForwardTextBySymbol(std::string_view forward) const {
    const auto* record = static_cast<const CForward*>(Index(kForward).Find(forward));
    return record ? record->contract : "";
}

std::string CND::GetForwardSymbolBySymbol(std::string_view contract) const {
    for (const SymbolKind kind : {kFuture, kFutureOption, kSpread})
        if (const CDBBase* record = Index(kind).Find(contract)) return std::string(static_cast<const CFut*>(record)->GetForwardSymbol());
    return "";
}

std::vector<std::string> CND::GetChainMonths(std::string_view chain, bool withYear) const {
    std::vector<std::string> months;
    const bool futureOptions = Contains(chain, "*FO");
    if (!futureOptions && (!Contains(chain, '*') || Contains(chain, "*F") || Contains(chain, "*S"))) return months;
    const SymbolKind kind = futureOptions ? kFutureOption : kStockOption;
    const std::string prefix = Trim(Before(chain, '*')) + ' ';
    KeyCursor cursor;
    while (const CDBBase* record = Index(kind).Next(cursor, prefix)) {
        const std::string_view word = GetSecondWord(record->GetSymbol());
        std::string month = word.empty() ? "" : MonthCodeToText(word[0], kind);
        if (month.empty()) continue;
        if (futureOptions && withYear && StartsWithDigit(word.substr(1))) month += std::to_string(GetNumberOfText(record->GetSymbol()));
        if (std::ranges::find(months, month) == months.end()) months.push_back(std::move(month));
    }
    return months;
}

int CND::MakeBinaryRecord(const CDBBase& record, std::span<uint8_t> buffer, uint32_t requestFlags, OutputOptions options) {
    // clang-format off
    static constexpr std::pair<SymbolKind, uint32_t> kTypedWhenAsked[] = {
        {kStock, kAskTypedStocks}, {kFuture, kAskTypedFutures}, {kFutureOption, kAskTypedFutures}, {kSpread, kAskTypedFutures},
        {kIndex, kAskTypedIndices}, {kMutualFund, kAskTypedFunds}, {kMoneyFund, kAskTypedFunds}};
    // clang-format on
    if (record.kind == kCorrection || record.kind == kPing) return 0; // they tell of a moment that is gone
    uint32_t flags = kOutBinary | kOutImage;
    for (const auto& [kind, asked] : kTypedWhenAsked)
        if (kind == record.kind && (requestFlags & asked)) flags |= kOutTyped;
    if ((requestFlags & kAskShort) && record.kind != kSpread) flags |= kOutShort;
    if (requestFlags & kAskExtended) options.extended = true;
    if (requestFlags & kAskParts) flags |= kOutParts;
    if (requestFlags & kAskOtherParts) flags |= kOutOtherParts;
    if (options.extended && IsOptionKind(record.kind)) flags |= kOutTyped;
    options.offsetMinutes = -Options().timeZoneOffset;
    return std::max(record.MakeVesk(flags, buffer, options), 0);
}

int CND::AdjustTimerStep(bool dataSeen) {
    const int most = std::max(Options().paceMaximum, kLeastTimerStep);
    m_timerStep = std::clamp(m_timerStep + (dataSeen ? -kLeastTimerStep : kLeastTimerStep), kLeastTimerStep, most);
    return m_timerStep;
}
