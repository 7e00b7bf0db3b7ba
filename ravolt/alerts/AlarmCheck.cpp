#include "ravolt/alerts/AlarmCheck.h"

#include "ECommon/ExactPrice.h"
#include "client/include/Formula.h"
#include "client/include/QuoteAge.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "ravolt/alerts/AlarmCommands.h"
#include "ravolt/alerts/AlarmQuote.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/quotes/FieldCatalogue.h"
#include "ravolt/quotes/StockPrice.h"

#include <cmath>

namespace {

constexpr const char* kNoNumber = "Enter a number as the target.";

AlarmCheck Refusal(AlarmCheck::Culprit culprit, std::string text) { return {.complaint = AlarmCheck::Complaint{culprit, std::move(text)}}; }

// Server-defined values come as text, so the target decides: as few decimals as hold it, which leaves the most room for large values.
uint8_t PriceTypeForTarget(const std::string& target) {
    constexpr int kFinerBy = 100;
    const auto coarse = ReadPrice(target, kPriceDecimal2), fine = ReadPrice(target, kPriceDecimal4);
    if (!coarse) return kPriceCommas;
    return fine && *fine % kFinerBy ? kPriceDecimal4 : kPriceDecimal2;
}

// Nothing for a number that was refused for its form, or has that of a fraction.
std::optional<double> UnitsOfDecimal(const std::string& target, uint8_t priceType) {
    const std::string digits = PlainNumber(Trim(target), TypedMarks(priceType)).value_or("");
    return IsNumber(digits) ? std::optional(ParseDouble(digits) / PriceTypeFactor(priceType)) : std::nullopt;
}

std::string ComplaintAbout(const std::string& target, uint8_t priceType) {
    constexpr double kExample = 100.5;
    if (std::abs(UnitsOfDecimal(target, priceType).value_or(0)) > INT32_MAX) return "The target is outside the range of this field.";
    if (!IsFractionalPriceType(priceType)) return kNoNumber + MarksHint(target, TypedMarks(priceType));
    return Format("Enter the target in fractions, such as %s or 100 1/2.", PriceDoubleToText(kExample, priceType));
}

// Not a difference, which may be 0 or less.
bool IsStockPrice(const CAlarm& alarm, const SnapshotSet& quote) {
    constexpr int16_t kPrices[] = {Snap::Last, Snap::ExtendedLast, Snap::Open,    Snap::High,   Snap::Low,
                                   Snap::Bid,  Snap::Ask,          Snap::BestBid, Snap::BestAsk};
    return std::ranges::count(kPrices, alarm.m_nField) && IsStock(quote);
}

// A price whose point was forgotten would never be reached, nor would one that was typed as the day's change.
bool IsFarAway(const CAlarm& alarm, double present) {
    constexpr double kFar = 3, kLargeChange = 10;
    const double target = std::abs(alarm.Target()), value = std::abs(present);
    switch (alarm.m_nField) {
    case Snap::Last: return value > 0 && (target >= value * kFar || target <= value / kFar);
    case Snap::Net:
    case Snap::NetPercent: return target >= kLargeChange && target >= value * kFar;
    default: return false;
    }
}

// Before the open the windows show yesterday's price, and he has set his target by that.
bool HasMarketPassed(const std::string& typed, const CAlarm& alarm, const AlarmCheck& check) {
    const bool waitsByNow = alarm.SideOf(typed, *check.presentValue) == alarm.m_nCondition; // else he has chosen the side himself
    return waitsByNow && check.shownValue && alarm.SideOf(typed, *check.shownValue) != alarm.m_nCondition;
}

} // namespace

std::optional<AlarmCheck::Complaint> CheckTarget(const std::string& target, CAlarm& alarm) {
    if (IsServerDefinedQuoteField(alarm.m_nField)) alarm.m_nPriceType = PriceTypeForTarget(target);
    if (MayMeanThousands(target, alarm.m_nPriceType)) return {{AlarmCheck::kTarget, "Write the target without a point: 11850, or 11,85."}};
    // Who types 126.30 for a bond means 126'30, and not the price next to the decimal.
    const double units = UnitsOfDecimal(target, alarm.m_nPriceType).value_or(0);
    const bool isBetweenFractions = IsFractionalPriceType(alarm.m_nPriceType) && units != std::round(units);
    if (!isBetweenFractions && alarm.SetTarget(target)) return std::nullopt;
    return {{AlarmCheck::kTarget, ComplaintAbout(target, alarm.m_nPriceType)}};
}

std::string QuotedSymbol(const std::string& typed) {
    const std::string symbol = Trim(typed).empty() ? "" : MappedSymbol(Frame().TranslateSymbol(Upper(Trim(typed))));
    return IsFormula(symbol.c_str()) ? "" : symbol;
}

static std::optional<AlarmCheck::Complaint> RefuseWithoutQuote(const std::string& symbol, int16_t field, const std::string& target) {
    if (Trim(symbol).empty()) return {{AlarmCheck::kSymbol, "Enter a symbol."}};
    if (!FindQuoteField(field).AllowsAlerts()) return {{AlarmCheck::kField, "Choose a field."}};
    if (QuotedSymbol(symbol).empty()) return {{AlarmCheck::kSymbol, "A formula has no quote. Enter a single symbol."}};
    if (std::ranges::none_of(WithPlainLetters(target), IsDigit)) return {{AlarmCheck::kTarget, kNoNumber}};
    return std::nullopt;
}

AlarmChecker::AlarmChecker(const std::string& symbol, int16_t field, const std::string& target)
    : m_target(target), m_refusal(RefuseWithoutQuote(symbol, field, target)), m_begun(TickCount64()) {
    if (m_refusal) return;
    m_quote = std::make_unique<AlarmQuote>(QuotedSymbol(symbol));
    if (!m_quote->Set()) m_refusal = {AlarmCheck::kSymbol, "Symbol not found."};
}

AlarmChecker::~AlarmChecker() = default;

bool AlarmChecker::IsReady() {
    constexpr uint64_t kLongestWaitMs = 10000, kNameWaitMs = 1000;
    if (m_refusal || m_quote->IsNotFound()) return true;
    const uint64_t now = TickCount64();
    if (!m_quote->IsKnown()) return now - m_begun > kLongestWaitMs;
    if (!m_known) m_known = now;
    // The official name comes a moment after the quote; without it one symbol would be listed under two names.
    return m_quote->Set()->GetEaServerSymbol() != 0 || now - m_known > kNameWaitMs;
}

AlarmCheck AlarmChecker::Check(CAlarm& alarm) {
    if (m_refusal) return {.complaint = m_refusal};
    const AlarmQuote& quote = *m_quote;
    if (quote.IsNotFound()) return Refusal(AlarmCheck::kSymbol, "Symbol not found.");
    if (!quote.IsKnown()) return Refusal(AlarmCheck::kTarget, "Data request took too long."); // the symbol may be right
    LastDay contract;
    contract.Read(*quote.Set());
    if (contract.IsOver()) return Refusal(AlarmCheck::kSymbol, GetSymbolWithoutPrefix(quote.Expression()) + " has expired.");

    if (!IsFollowed(quote.Set()))
        return Refusal(AlarmCheck::kSymbol, "The data server has no prices of " + GetSymbolWithoutPrefix(quote.Expression())
                                                + " now, so no alert on it could be triggered.");

    alarm.m_nPriceType = quote.Set()->GetPriceType(alarm.m_nField);
    AlarmCheck check{CheckTarget(m_target, alarm), quote.Expression(), quote.Present(alarm.m_nField), quote.Shown(alarm.m_nField)};
    if (check.complaint || !IsStockPrice(alarm, *quote.Set())) return check;
    if (Trim(m_target).starts_with('+')) return Refusal(AlarmCheck::kTarget, "Enter the price itself, without a plus."); // above today's
    if (alarm.Target() <= 0) return Refusal(AlarmCheck::kTarget, kStockPriceRule);
    return check;
}

AlarmCheck CheckAlarm(const std::string& symbol, const std::string& target, CAlarm& alarm) {
    constexpr DWORD kLookMs = 100;
    AlarmChecker checker(symbol, alarm.m_nField, target);
    const auto isOver = [&] { return checker.IsReady() || IsProgramClosing(); };
    while (!isOver()) PumpFor(kLookMs, isOver);
    return IsProgramClosing() ? Refusal(AlarmCheck::kSymbol, "") : checker.Check(alarm);
}

AlarmCondition SideOfChanged(const CAlarm& alarm, const std::string& typed, double seen, double present) {
    const AlarmCondition side = alarm.SideOf(typed, seen);
    return side == alarm.m_nCondition ? side : alarm.SideOf(typed, present);
}

std::string CautionAboutTarget(const std::string& typed, CAlarm alarm, const AlarmCheck& check) {
    if (!check.presentValue) return "";
    alarm.SetTriggerValue(*check.presentValue);
    const std::string present = alarm.TriggerValueText(check.symbol);
    const bool isNew = !alarm.m_id;
    if (isNew && HasMarketPassed(typed, alarm, check))
        return Format("%s is at %s by now, so this alert waits for a %s.", check.symbol, present,
                      alarm.m_nCondition == kAtOrBelow ? "fall" : "rise");
    if (IsFarAway(alarm, *check.presentValue))
        return Format("The alert's target is far away: %s of %s is %s.", alarm.GetFieldName(), check.symbol, present);
    return "";
}
