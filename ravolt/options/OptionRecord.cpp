#include "ravolt/options/OptionRecord.h"

#include "client/include/QuoteAge.h"
#include "platform/core/include/Calendar.h"
#include "quillmod/include/ParsedSymbol.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/options/DateCalc.h"

#include <algorithm>
#include <cmath>

namespace {

using R = OptionResults;
constexpr struct Result {
    FieldId field;
    R::Value R::*member;
} kResults[] = {{Field::DaysLeft, &R::daysLeft},
                {Field::IntrinsicValue, &R::intrinsicValue},
                {Field::TimeValue, &R::timeValue},
                {Field::ImpliedVolatility, &R::impliedVolatility},
                {Field::PreviousVolatility, &R::previousVolatility},
                {Field::VolatilityChange, &R::volatilityChange},
                {Field::GreeksValid, &R::greeksValid},
                {Field::TheoreticalValue, &R::theoreticalValue},
                {Field::Delta, &R::delta},
                {Field::Gamma, &R::gamma},
                {Field::Theta, &R::theta},
                {Field::Vega, &R::vega},
                {Field::Rho, &R::rho},
                {Field::BidEdge, &R::bidEdge},
                {Field::AskEdge, &R::askEdge},
                {Field::InTheMoneyChance, &R::inTheMoneyChance}};

constexpr FieldId kSignsOfInterest[] = {Snap::Bid, Snap::Ask, Snap::OpenInterest, Snap::Volume};

// In the four decimals that a cell shows at most.
bool ValuesDiffer4(R::Value a, R::Value b) {
    constexpr double kScale = 10000;
    return a && b ? std::floor(*a * kScale + 0.5) != std::floor(*b * kScale + 0.5) : a.has_value() != b.has_value();
}

} // namespace

int DayOf(const LiveRow& row, FieldId field) {
    uint32_t date;
    return row.GetSet() && row.GetSet()->GetDWord(field, &date) ? DateCalc_DayOfStored(date) : 0;
}

bool HasOldQuote(const LiveRow& option, const OptionMarket& market) {
    return market.isOpen && option.GetSet() && IsFromEarlierDay(*option.GetSet(), Snap::Bid);
}

std::string OptionRecord::GetTitle() const {
    const std::string title = QuoteRecord::GetTitle();
    if (GetSet() || !QuoteRecord::HasExpired()) return title;
    return (m_knownTitle.empty() ? GetSymbolWithoutPrefix(GetOpenedExpr()) : m_knownTitle) + ' ' + title;
}

bool OptionRecord::IsNamed(const std::string& symbol) const {
    return IsSameSymbol(GetExpr(), symbol) || (m_contract.IsKnown() && OptionOfName(symbol) == m_contract);
}

OpRecType OptionRecord::Side() const {
    if (!m_contract.IsKnown()) return OpRectype_None;
    return m_contract.call ? OpRecType_Call : OpRecType_Put;
}

int OptionRecord::MonthNumber() const { return m_contract.year * kMonthsPerYear + m_contract.month; }

// ---- The quote

void OptionRecord::OnSetChanged() {
    QuoteRecord::OnSetChanged();
    if (!GetSet()) m_results = {};
    ParseOptionSymbol();
    UpdateRowActive();
    if (m_quoted) MarkChanged(Field::OptionLine); // another window has it already, so no notice need come
}

void OptionRecord::ApplyChanges(FieldChangeSet& changed) {
    QuoteRecord::ApplyChanges(changed);
    bool moves = (!m_quoted || changed.Contains(Snap::Title)) && ParseOptionSymbol();
    if (!m_quoted || std::ranges::any_of(kSignsOfInterest, [&](FieldId field) { return changed.Contains(field); }))
        moves |= UpdateRowActive();
    if (moves) changed.Add(Field::OptionLine);
}

bool OptionRecord::ParseOptionSymbol() {
    if (m_contract.IsKnown() && QuoteRecord::HasExpired()) return false; // by now the name means the next one
    const std::string symbol = GetSymbolWithoutPrefix(GetOpenedExpr()), title = GetSet() ? GetTitle() : m_knownTitle;
    OptionContract contract = ParseOptionTitle(title);
    const std::string before = contract.IsKnown() ? std::exchange(m_knownTitle, title) : "";
    if (IsOptionSymbol(symbol) && (!contract.IsKnown() || !QuoteRecord::HasExpired())) contract = ::ParseOptionSymbol(symbol);
    if (!contract.IsKnown() || contract == m_contract) return false; // a quote begins without a title
    if (m_contract.IsKnown() && HasComments()) NameOptionOfComments(before);
    m_contract = contract;
    m_expiration = DateCalc_OptionExpiration(contract.year, contract.month);
    m_analyticsDue = true;
    return true;
}

// Since a split the name means another strike, to which the words don't belong.
void OptionRecord::NameOptionOfComments(const std::string& title) {
    SetComment(Field::Comment, GetComment().empty() ? title : title + ": " + GetComment());
    MarkChanged(Field::Comment);
    Frame().MarkWorkspaceDirty();
}

bool OptionRecord::UpdateRowActive() {
    const SnapshotSet* set = GetSet();
    if (!set) return false;
    const bool active = std::ranges::any_of(kSignsOfInterest, [set](FieldId field) {
        uint32_t value;
        return set->GetDWord(field, &value) && value != 0 && value != UINT32_MAX;
    });
    const bool first = !m_quoted && (active || (!set->IsRequestPending() && set->GetSymbolStatus() == SymbolStatus::Known));
    if (first) m_quoted = m_analyticsDue = true;
    return std::exchange(m_inactive, m_quoted && !active) != m_inactive || first;
}

void OptionRecord::Load(StreamData& stream) {
    QuoteRecord::Load(stream);
    m_contract = {}; // of one that is over, the name alone tells another year
    ParseOptionSymbol();
}

// ---- Analytics

OptionQuote OptionRecord::ReadQuote(const OptionMarket& market, int today) const {
    OptionQuote quote{.call = m_contract.call,
                      .strike = m_contract.strike,
                      .daysLeft = m_expiration - today,
                      .days = market.DaysTo(m_expiration),
                      .previousDays = double(m_expiration - market.previousDay),
                      .last = PriceOf(*this, Snap::Last),
                      .bestBid = PriceOf(*this, Snap::BestBid),
                      .bestAsk = PriceOf(*this, Snap::BestAsk),
                      .previous = PriceOf(*this, Snap::PreviousClose),
                      .isOfDayBefore = HasOldQuote(*this, market)};
    if (quote.last > 0) return quote;
    quote.bid = PriceOf(*this, Snap::Bid);
    quote.ask = PriceOf(*this, Snap::Ask);
    return quote;
}

void OptionRecord::UpdateAnalytics(const OptionMarket& market, int today) {
    m_analyticsDue = false;
    if (const int lastDay = DayOf(*this, Snap::ExpirationDate); lastDay && !QuoteRecord::HasExpired())
        m_expiration = lastDay; // a holiday may move it
    const bool lives = m_contract.IsKnown() && !QuoteRecord::HasExpired();
    const OptionResults results = lives ? ComputeOptionAnalytics(market, ReadQuote(market, today)) : OptionResults();
    for (const auto& [field, member] : kResults)
        if (ValuesDiffer4(results.*member, m_results.*member)) MarkChanged(field);
    m_results = results;
}

// ---- Fields

std::optional<double> OptionRecord::OwnNumber(FieldId field) const {
    if (!IsOptionField(field)) return QuoteRecord::OwnNumber(field);
    if (field == Field::OptionRow) return m_line;
    if (field == Field::OptionLine) return m_shownLine;
    if (!m_contract.IsKnown()) return std::nullopt;
    if (field == Field::Strike) return m_contract.strike;
    if (field == Field::Expiration) return MonthNumber();
    if (field == Field::OptionType) return Side();
    const auto result = std::ranges::find(kResults, field, &Result::field);
    return result != std::end(kResults) ? m_results.*result->member : std::nullopt;
}

std::string OptionRecord::OwnText(FieldId field) const {
    if (!IsOptionField(field)) return QuoteRecord::OwnText(field);
    if (!m_contract.IsKnown()) return "";
    if (field == Field::OptionType) return m_contract.call ? "Call" : "Put";
    return field == Field::Expiration ? FormatExpirationLabel(m_contract.month, m_contract.year - 2000) : "";
}
