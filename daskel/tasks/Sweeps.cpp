#include "daskel/tasks/Sweeps.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/records/Headline.h"
#include "daskel/records/KindTable.h"
#include "daskel/records/NAlert.h"
#include "daskel/records/OStock.h"
#include "daskel/subscriptions/Vesk.h"
#include "daskel/tasks/DiskRecord.h"
#include "formats/records/BaseCode.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"

namespace {

constexpr int kMostDaysWithoutUpdate = 10, kDaysOfAHeadline = 2;
enum KeepMode { KeepNone = 0, KeepWhileSymbolIsHeld = 2 };

// Codes above this one have so many decimals that a price can overflow its units.
constexpr char kLastSafeBaseCode = 'r';
constexpr int32_t kLeastIndexUnits = 1000000;

int64_t DaysSince(int64_t time) { return (Now() - time) / kSecondsPerDay; }
bool IsStale(const CDBBase& record) { return record.issue.updateTimeSet && DaysSince(record.issue.updateTime) > kMostDaysWithoutUpdate; }
bool IsHeld(const CND& db, const std::string& symbol) { return db.FindQuote(symbol); }

// Categories, which stand among the symbols, are never held.
bool AreAllHeld(const CND& db, const std::vector<std::string>& symbols) {
    const auto isCategory = [](const std::string& symbol) { return symbol.starts_with('#'); };
    return !std::ranges::all_of(symbols, isCategory)
           && std::ranges::all_of(symbols, [&](const std::string& symbol) { return isCategory(symbol) || IsHeld(db, symbol); });
}

int64_t NewsDay(const CND& db) { return IsValidTimeValue(db.newsDay) ? db.newsDay : Now(); }

bool IsWanted(const CVesk& subscriptions, const CDBBase& record) {
    const std::string& symbol = record.GetSymbol();
    const uint32_t mask =
        subscriptions.GetRecordInterest(symbol, record.ExchangeLetter(), RecordKindOfSymbolKind(record.kind), InterestMode::Entries);
    if (mask & interest::kEntries & ~interest::WildcardEntry) return true;
    const auto* quote = dynamic_cast<const CQuoteRecord*>(&record);
    if (quote && (mask & interest::WildcardEntry)
        && subscriptions.MatchChainFilter(symbol, quote->Names().wildcard, quote->GetChainValues()))
        return true;
    return subscriptions.HasRegionalEntry(symbol);
}

void ClearOverflowedPrice(CQuoteRecord& quote) {
    const MaybeNumber last = quote.Number(fields::Last);
    if (!last || quote.baseCode <= kLastSafeBaseCode) return;
    const bool stock = quote.kind == kStock;
    if (stock ? *last >= 0 : quote.kind != kIndex || EncodePrice(*last, quote.baseCode).units >= kLeastIndexUnits) return;
    WriteLog((stock ? "BASECODE: Cleared data for " : "BASE: Cleared data for ") + quote.GetSymbol());
    quote.ClearQuote();
}

// Without a news server nobody would ever correct the count that it gave.
void ForgetNewsServerCount(COStock& stock) {
    if (!Options().IsInternetTcpInput() || Options().newsLinked || !(stock.flags & COStock::kCountFromNewsServer)) return;
    stock.flags &= ~COStock::kCountFromNewsServer;
    stock.SetNumber(fields::HeadlineCount, 0);
}

void NewDayOfHeadline(const TaskGround& ground, CHeadline& headline) {
    const std::optional<int64_t> time = headline.Time();
    const bool keep = Options().headlineKeep == KeepWhileSymbolIsHeld
                          ? std::ranges::any_of(headline.Symbols(), [&](const std::string& symbol) { return IsHeld(ground.db, symbol); })
                          : !time || DaysSince(*time) < kDaysOfAHeadline;
    if (keep)
        sweeps::CleanHeadline(ground, headline);
    else
        sweeps::Delete(ground, headline);
}

} // namespace

void sweeps::Delete(const TaskGround& ground, CDBBase& record) {
    const std::string symbol = record.GetSymbol();
    if (record.kind == kHeadline)
        DeleteHeadline(ground.db, symbol);
    else
        ground.db.RemoveRecord(symbol, record.kind);
}

void sweeps::NewDay(const TaskGround& ground, CDBBase& record) {
    if (auto* headline = dynamic_cast<CHeadline*>(&record)) return NewDayOfHeadline(ground, *headline);
    if (record.kind == kNewsAlert) return CleanNewsAlert(ground, record);
    if (IsStale(record) || !IsWanted(ground.subscriptions, record)) return Delete(ground, record);

    record.NewDay();
    auto* quote = dynamic_cast<CQuoteRecord*>(&record);
    if (!quote) return;
    ClearOverflowedPrice(*quote);
    if (quote->kind != kStock) return;
    auto& stock = static_cast<COStock&>(*quote);
    stock.RefreshHasOptions(ground.db.tables);
    ForgetNewsServerCount(stock);
}

void sweeps::DropUnwanted(const TaskGround& ground, CDBBase& record) {
    if (!IsWanted(ground.subscriptions, record)) Delete(ground, record);
}

void sweeps::CleanHeadline(const TaskGround& ground, CDBBase& record) {
    const auto& headline = dynamic_cast<const CHeadline&>(record);
    const int mode = Options().headlineKeep;
    const bool current = IsSameLocalDay(headline.Time().value_or(0), NewsDay(ground.db));
    const bool held = mode == KeepWhileSymbolIsHeld && AreAllHeld(ground.db, headline.Symbols());
    if (mode == KeepNone || !(current || held)) Delete(ground, record);
}

void sweeps::CleanNewsAlert(const TaskGround& ground, CDBBase& record) {
    const auto& alert = dynamic_cast<const CNAlert&>(record);
    const int mode = Options().newsAlertKeep;
    std::tm today{};
    const bool current = LocalTime(NewsDay(ground.db), today) && alert.Counts().day == today.tm_mday && !IsStale(alert);
    const std::string symbol = alert.GetSymbol();
    const bool held = mode == KeepWhileSymbolIsHeld && IsHeld(ground.db, symbol);
    if (mode != KeepNone && (current || held)) return;
    Delete(ground, record);
    RefreshStocks(ground.db, {symbol});
}

void sweeps::Refresh(const TaskGround& ground, CDBBase& record) {
    if (record.kind != kStock || !Options().IsInternetMulticastInput()) record.Refresh(ground.db);
}

void sweeps::MarkOptions(const TaskGround& ground, CDBBase& record) {
    auto* stock = dynamic_cast<COStock*>(&record);
    if (stock && stock->RefreshHasOptions(ground.db.tables)) stock->Refresh(ground.db);
}
