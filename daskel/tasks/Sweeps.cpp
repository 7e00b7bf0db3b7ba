#include "daskel/tasks/Sweeps.h"

#include "daskel/Daskel.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/records/Headline.h"
#include "daskel/records/NAlert.h"
#include "daskel/records/OStock.h"
#include "daskel/subscriptions/Vesk.h"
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
bool IsHeld(const std::string& symbol) { return g_db->FindQuote(symbol); }

// Categories, which stand among the symbols, are never held.
bool AreAllHeld(const std::vector<std::string>& symbols) {
    const auto isCategory = [](const std::string& symbol) { return symbol.starts_with('#'); };
    return !std::ranges::all_of(symbols, isCategory)
           && std::ranges::all_of(symbols, [&](const std::string& symbol) { return isCategory(symbol) || IsHeld(symbol); });
}

int64_t NewsDay() { return IsValidTimeValue(g_db->newsDay) ? g_db->newsDay : Now(); }

bool IsWanted(const CDBBase& record) {
    const std::string& symbol = record.GetSymbol();
    const uint32_t mask = GetRecordInterest(symbol, record.ExchangeLetter(), RecordKindOfSymbolKind(record.kind), InterestMode::Entries);
    if (mask & interest::kEntries & ~interest::WildcardEntry) return true;
    if (!g_vesk) return false;
    const auto* quote = dynamic_cast<const CQuoteRecord*>(&record);
    if (quote && (mask & interest::WildcardEntry) && g_vesk->MatchChainFilter(symbol, quote->Names().wildcard, quote->GetChainValues()))
        return true;
    return g_vesk->HasRegionalEntry(symbol);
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
    if (!Options().IsInternetTcpInput() || g_news || !(stock.flags & COStock::kCountFromNewsServer)) return;
    stock.flags &= ~COStock::kCountFromNewsServer;
    stock.SetNumber(fields::HeadlineCount, 0);
}

void NewDayOfHeadline(CHeadline& headline) {
    const std::optional<int64_t> time = headline.Time();
    const bool keep = Options().headlineKeep == KeepWhileSymbolIsHeld ? std::ranges::any_of(headline.Symbols(), IsHeld)
                                                                      : !time || DaysSince(*time) < kDaysOfAHeadline;
    if (keep)
        sweeps::CleanHeadline(headline);
    else
        sweeps::Delete(headline);
}

} // namespace

void sweeps::Delete(CDBBase& record) {
    const std::string symbol = record.GetSymbol();
    if (record.kind == kHeadline)
        DeleteHeadline(symbol);
    else
        g_db->RemoveRecord(symbol, record.kind);
}

void sweeps::NewDay(CDBBase& record) {
    if (auto* headline = dynamic_cast<CHeadline*>(&record)) return NewDayOfHeadline(*headline);
    if (record.kind == kNewsAlert) return CleanNewsAlert(record);
    if (IsStale(record) || !IsWanted(record)) return Delete(record);

    record.NewDay();
    auto* quote = dynamic_cast<CQuoteRecord*>(&record);
    if (!quote) return;
    ClearOverflowedPrice(*quote);
    if (quote->kind != kStock) return;
    auto& stock = static_cast<COStock&>(*quote);
    stock.RefreshHasOptions();
    ForgetNewsServerCount(stock);
}

void sweeps::DropUnwanted(CDBBase& record) {
    if (!IsWanted(record)) Delete(record);
}

void sweeps::CleanHeadline(CDBBase& record) {
    const auto& headline = dynamic_cast<const CHeadline&>(record);
    const int mode = Options().headlineKeep;
    const bool current = IsSameLocalDay(headline.Time().value_or(0), NewsDay());
    const bool held = mode == KeepWhileSymbolIsHeld && AreAllHeld(headline.Symbols());
    if (mode == KeepNone || !(current || held)) Delete(record);
}

void sweeps::CleanNewsAlert(CDBBase& record) {
    const auto& alert = dynamic_cast<const CNAlert&>(record);
    const int mode = Options().newsAlertKeep;
    std::tm today{};
    const bool current = LocalTime(NewsDay(), today) && alert.Counts().day == today.tm_mday && !IsStale(alert);
    const std::string symbol = alert.GetSymbol();
    const bool held = mode == KeepWhileSymbolIsHeld && IsHeld(symbol);
    if (mode != KeepNone && (current || held)) return;
    Delete(record);
    RefreshStocks({symbol});
}

void sweeps::Refresh(CDBBase& record) {
    if (record.kind != kStock || !Options().IsInternetMulticastInput()) record.Refresh();
}

void sweeps::MarkOptions(CDBBase& record) {
    auto* stock = dynamic_cast<COStock*>(&record);
    if (stock && stock->RefreshHasOptions()) stock->Refresh();
}
