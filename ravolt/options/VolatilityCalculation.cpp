#include "ravolt/options/VolatilityCalculation.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"
#include "ravolt/options/DateCalc.h"
#include "ravolt/options/OptionAnalytics.h"

#include <cmath>

std::string MyVolatilityCalculationItem::Describe() const {
    return Format("Bid: %g;\nAsk: %g;\nSnapshotSet: %08X;\nType: %c;\nSymbol: %s;\nStrike: %g;\nDaysLeft: %d;\nUnderlyingTrade: %d\n"
                  "Distance from Underlying: %d\n",
                  Price(Snap::Bid), Price(Snap::Ask), uint32_t(uintptr_t(m_quote.GetSet())), m_type, m_quote.GetOpenedExpr(), m_strike,
                  m_daysLeft, ToCoord(m_underlyingTrade), ToCoord(m_distance));
}

void MyVolatilityCalculationObject::SetLines(const std::vector<std::string>& lines) {
    // The old ones go last, so that options that are named again keep their quotes.
    const Items oldCalls = std::exchange(m_Calls, {}), oldPuts = std::exchange(m_Puts, {});
    m_lines = lines;
    m_dayOfLines = DateCalc_Today();
    for (const std::string& line : lines) AddLine(line);
}

void MyVolatilityCalculationObject::AddLine(const std::string& line) {
    enum { kType, kSymbol, kStrike, kDays, kTrade, kDistance, kFields };
    const std::vector<std::string> fields = Split(line.substr(line.starts_with(';')), '_', false);
    if (fields.size() < kFields) return;
    const char type = ToUpper(fields[kType][0]);
    if (type != 'C' && type != 'P') return;
    auto& item = *(type == 'C' ? m_Calls : m_Puts).emplace_back(std::make_unique<MyVolatilityCalculationItem>(m_rows));
    item.m_type = type;
    item.m_strike = ParseDouble(fields[kStrike]);
    item.m_daysLeft = ParseInt(fields[kDays]);
    item.m_underlyingTrade = ParseDouble(fields[kTrade]);
    item.m_distance = std::abs(ParseDouble(fields[kDistance]));
    item.m_quote.Open(fields[kSymbol]);
}

void MyVolatilityCalculationObject::SubscribeAll() {
    for (const Items* items : {&m_Calls, &m_Puts})
        for (const auto& item : *items) item->m_quote.Restore();
}

int MyVolatilityCalculationObject::DaysLeft() const { return m_Calls.front()->m_daysLeft - (DateCalc_Today() - m_dayOfLines); }

std::optional<double> MyVolatilityCalculationObject::MeanVolatility(const OptionMarket& market) const {
    constexpr size_t kEachSide = 3;
    for (size_t first = 0; first + kEachSide <= std::min(m_Calls.size(), m_Puts.size()); first += kEachSide) {
        std::vector<OptionQuote> options;
        for (const Items* items : {&m_Calls, &m_Puts}) {
            for (const auto& item : std::span(*items).subspan(first, kEachSide)) {
                const int known = DayOf(item->m_quote, Snap::ExpirationDate), lastDay = known ? known : m_dayOfLines + item->m_daysLeft;
                options.push_back({.call = item->m_type == 'C',
                                   .strike = item->m_strike,
                                   .days = market.DaysTo(lastDay),
                                   .previousDays = double(lastDay - market.previousDay),
                                   .bid = item->Price(Snap::Bid),
                                   .ask = item->Price(Snap::Ask),
                                   .isOfDayBefore = HasOldQuote(item->m_quote, market)});
                if (options.back().ask <= 0) return std::nullopt;
            }
        }
        OptionMarket own = market;
        if (m_Calls[first]->m_underlyingTrade == 0) own.price = own.previous = UnderlyingPrice(options, market.rate);
        if (const auto volatility = ::MeanVolatility(own, options)) return volatility;
    }
    return std::nullopt;
}

std::string MyVolatilityCalculationObject::OwnOption() const {
    const auto own = std::ranges::find_if(m_Calls, [](const auto& item) { return item->m_underlyingTrade != 0; });
    return own == m_Calls.end() ? "" : (*own)->m_quote.GetOpenedExpr();
}

std::vector<std::string> MyVolatilityCalculationObject::Dump() const {
    std::vector<std::string> texts{"MyVolatilityCalculationObject\n"};
    for (size_t i = 0; i < m_lines.size(); ++i) texts.push_back(Format(" %d %s\n", int(i), m_lines[i]));
    for (const auto& [heading, items] : {std::pair{"\nm_Calls\n", &m_Calls}, {"\nm_Puts\n", &m_Puts}}) {
        texts.push_back(heading);
        for (const auto& item : *items) texts.push_back('\n' + item->Describe());
    }
    return texts;
}
