#include "client/bridge/ChainFilter.h"

#include "ECommon/ETime.h"
#include "ECommon/Globals.h"
#include "client/refdata/Symbology.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

enum Expiration { kLeaps = 0, kListed = 1, kJanuary = 2, kClosest = 14 };
constexpr size_t kNear = 5, kForVolatility = 3, kMonthsForVolatility = 2;
constexpr int kLeastVolatilityDays = 7; // the cent prices of dying options tell nothing of the volatility

int DaysBetween(int from, int to) {
    ETime a, b;
    a.SetYMDFromNumber(from);
    b.SetYMDFromNumber(to);
    return int(b.GetValue() / ETime::kDay) - int(a.GetValue() / ETime::kDay);
}

} // namespace

ChainFilter::ChainFilter(const std::string& argument) {
    std::vector<std::string> fields = Split(argument, ',');
    fields.resize(std::max<size_t>(fields.size(), 9));
    const size_t colon = Symbology::FindPrefixColon(fields[0]);
    m_root = colon == std::string::npos ? fields[0] : fields[0].substr(colon + 1);
    m_lowest = ParseDouble(fields[1]);
    m_highest = ParseDouble(fields[2]);
    m_side = fields[3] == "Puts" ? 'P' : fields[3] == "Calls" ? 'C' : char(0);
    for (size_t i = 0; i < std::min(fields[4].size(), m_expirations.size()); ++i) m_expirations[i] = fields[4][i] == '1';
    if (!fields[5].empty()) m_range = ParseInt(fields[5]);
    m_price = ParseDouble(fields[6]);
}

bool ChainFilter::IsExpiryWanted(const ChainContract& contract, const std::vector<int>& months, int today) const {
    if (m_expirations.none() || !contract.expiry) return true;
    const int month = contract.expiry / 100;
    for (size_t i = 0; i < 2; ++i)
        if (m_expirations[kClosest + i] && i < months.size() && months[i] == month) return true;
    if (contract.expiry > today + 10000) return m_expirations[kLeaps];
    return m_expirations[kListed] || m_expirations[size_t(kJanuary + month % 100 - 1)];
}

void ChainFilter::KeepNearest(std::vector<ChainContract>& contracts, size_t eachSide) const {
    std::vector<ChainContract> kept;
    for (auto first = contracts.begin(); first != contracts.end();) {
        const auto last = std::find_if(first, contracts.end(), [&](const ChainContract& c) { return c.expiry != first->expiry; });
        std::vector<double> strikes;
        for (auto it = first; it != last; ++it)
            if (strikes.empty() || strikes.back() != it->strike) strikes.push_back(it->strike);
        double lowest, highest;
        if (eachSide) {
            const size_t above = size_t(std::lower_bound(strikes.begin(), strikes.end(), m_price) - strikes.begin());
            lowest = strikes[above - std::min(above, eachSide)];
            highest = strikes[std::min(above + eachSide, strikes.size()) - 1];
        } else {
            lowest = highest = *std::min_element(strikes.begin(), strikes.end(),
                                                 [&](double a, double b) { return std::abs(a - m_price) < std::abs(b - m_price); });
        }
        std::copy_if(first, last, std::back_inserter(kept),
                     [&](const ChainContract& c) { return c.strike >= lowest && c.strike <= highest; });
        first = last;
    }
    contracts = std::move(kept);
}

// From the contracts next to the price the host works out the volatility of the underlying. The second month is for when the first costs
// only cents. No price is told for options on the next future, which has one of its own.
void ChainFilter::AddVolatilityLines(const std::vector<ChainContract>& contracts, int today, std::vector<std::string>& lines) const {
    if (m_price <= 0 || contracts.empty()) return;
    std::vector<int> expiries;
    for (const ChainContract& c : contracts)
        if ((expiries.empty() || c.expiry != expiries.back()) && DaysBetween(today, c.expiry) >= kLeastVolatilityDays)
            expiries.push_back(c.expiry);
    if (expiries.empty()) expiries.push_back(contracts.back().expiry);
    expiries.resize(std::min(expiries.size(), kMonthsForVolatility));
    for (const int expiry : expiries) {
        const int days = std::max(DaysBetween(today, expiry), 1);
        for (const char side : {'C', 'P'}) {
            std::vector<ChainContract> nearest;
            std::copy_if(contracts.begin(), contracts.end(), std::back_inserter(nearest),
                         [&](const ChainContract& c) { return c.side == side && c.expiry == expiry; });
            std::stable_sort(nearest.begin(), nearest.end(), [&](const ChainContract& a, const ChainContract& b) {
                return std::abs(a.strike - m_price) < std::abs(b.strike - m_price);
            });
            nearest.resize(std::min(nearest.size(), kForVolatility));
            for (const ChainContract& c : nearest)
                lines.push_back(Format(";%c_%s_%g_%d_%g_%g", side, c.symbol, c.strike, days, c.onNextFuture ? 0 : m_price,
                                       std::abs(c.strike - m_price)));
        }
    }
}

std::vector<std::string> ChainFilter::Select(std::vector<ChainContract> contracts, int today) const {
    std::sort(contracts.begin(), contracts.end(), [](const ChainContract& a, const ChainContract& b) {
        return std::tie(a.expiry, a.strike, a.side, a.symbol) < std::tie(b.expiry, b.strike, b.side, b.symbol);
    });
    std::vector<ChainContract> all = contracts;
    std::erase_if(contracts, [](const ChainContract& c) { return c.onNextFuture; });
    std::vector<int> months; // with contracts, the next one first
    for (const ChainContract& c : contracts)
        if (c.expiry >= today && (months.empty() || months.back() != c.expiry / 100)) months.push_back(c.expiry / 100);

    const bool ranged = m_price > 0;
    std::erase_if(contracts, [&](const ChainContract& c) {
        if (!IsExpiryWanted(c, months, today) || (m_side && c.side && c.side != m_side)) return true;
        if ((m_lowest > 0 && c.strike < m_lowest) || (m_highest > 0 && c.strike > m_highest)) return true;
        const bool inTheMoney = c.side == 'P' ? c.strike > m_price : c.strike < m_price;
        return ranged && c.side && ((m_range == InTheMoney && !inTheMoney) || (m_range == OutOfTheMoney && inTheMoney));
    });
    if (ranged && m_range == AtTheMoney) KeepNearest(contracts, 0);
    if (ranged && m_range == NearTheMoney) KeepNearest(contracts, kNear);
    contracts.resize(std::min(contracts.size(), size_t(std::max(Globals().m_nChain_SizeLimit, 0))));

    std::vector<std::string> lines;
    for (const ChainContract& c : contracts) lines.push_back(c.symbol);
    std::erase_if(all, [&](const ChainContract& c) { return c.expiry < today; });
    AddVolatilityLines(all, today, lines);
    return lines;
}
