#include "ravolt/quotes/ExpressionQuote.h"

#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "client/include/SnapshotSet.h"
#include "platform/core/include/MsgWnd.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/quotes/SplitSince.h"

#include <string_view>
#include <utility>

static bool IsOption(const SnapshotSet& quote) {
    constexpr std::string_view kCategories = "GIJ"; // on stocks, futures and indices
    uint32_t category;
    return quote.GetDWord(Snap::Category, &category) && kCategories.find(char(category)) != std::string_view::npos;
}

static std::vector<std::string> FollowedSymbols(const std::string& symbol) {
    if (symbol.empty()) return {};
    if (!IsFormula(symbol.c_str())) return {symbol};
    std::vector<std::string> options = SymbolsOf(symbol);
    std::erase_if(options, [](const std::string& each) { return !SplitSince::IsOption(each); });
    return options;
}

void ExpressionQuote::Open(const std::string& symbol) {
    constexpr UINT kPeriodMs = 250; // whoever saves at once saves the last day, too
    if (symbol == m_symbol && !m_legs.empty()) return;
    if (symbol != m_symbol) m_lastDay = LastDay(LastDayOfLinked(symbol));
    Close();
    m_symbol = symbol;
    m_lastDay.BeginQuote();
    for (const std::string& each : FollowedSymbols(symbol))
        if (SnapshotSet* set = pArkwellClient->CreateSnapshotSet(each.c_str())) {
            set->Init();
            m_legs.push_back({set, m_lastDay});
        }
    if (!m_legs.empty()) m_timer = SetThreadTimer(kPeriodMs, [this] { FollowDay(); });
}

void ExpressionQuote::Close() {
    if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
    for (const Leg& leg : std::exchange(m_legs, {})) pArkwellClient->DeleteSnapshotSet(leg.set);
    m_symbol.clear(); // who types it again means the next one
}

bool ExpressionQuote::LeaveForLinked() {
    const int32_t linked = LastDayOfLinked(m_symbol);
    const bool isOther = linked && StoredLastDay() && linked != StoredLastDay();
    if (isOther) Close();
    return isOther;
}

bool ExpressionQuote::KeepLastDay(int32_t stored) {
    m_lastDay = LastDay(stored);
    if (m_legs.size() == 1) m_legs[0].day = m_lastDay;
    return !m_lastDay.IsOver();
}

void ExpressionQuote::FollowDay() {
    for (Leg& leg : m_legs) {
        if (!IsOption(*leg.set)) continue;
        leg.day.Read(*leg.set);
        if (m_legs.size() == 1 || (leg.day.Stored() && (!m_lastDay.Stored() || leg.day.Stored() < m_lastDay.Stored()))) m_lastDay = leg.day;
    }
    if (!m_lastDay.IsOver()) return;
    Close();
    m_onEnd();
}

std::string ExpressionQuote::EndNotice(const std::string& expression) {
    const std::string symbol = SymbolPart(expression);
    return (IsFormula(symbol.c_str()) ? "An option of " : "") + symbol + " has expired.";
}
