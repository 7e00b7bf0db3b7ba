#include "ravolt/quotes/ExpressionQuote.h"

#include "client/include/ArkwellClient.h"
#include "client/include/SnapshotSet.h"
#include "platform/core/include/MsgWnd.h"
#include "ravolt/base/ExprLink.h"

#include <string_view>
#include <utility>

static bool IsOption(const SnapshotSet& quote) {
    constexpr std::string_view kCategories = "GIJ"; // on stocks, futures and indices
    uint32_t category;
    return quote.GetDWord(Snap::Category, &category) && kCategories.find(char(category)) != std::string_view::npos;
}

void ExpressionQuote::Open(const std::string& symbol) {
    constexpr UINT kPeriodMs = 1000;
    if (symbol == m_symbol && m_set) return;
    if (symbol != m_symbol) m_lastDay = LastDay(LastDayOfLinked(symbol));
    Close();
    m_symbol = symbol;
    m_lastDay.BeginQuote();
    if (!symbol.empty()) m_set = pArkwellClient->CreateSnapshotSet(symbol.c_str());
    if (!m_set) return;
    m_set->Init();
    m_timer = SetThreadTimer(kPeriodMs, [this] { FollowDay(); });
}

void ExpressionQuote::Close() {
    if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
    if (m_set) pArkwellClient->DeleteSnapshotSet(std::exchange(m_set, nullptr));
    m_symbol.clear(); // who types it again means the next one
}

bool ExpressionQuote::KeepLastDay(int32_t stored) {
    m_lastDay = LastDay(stored);
    return !m_lastDay.IsOver();
}

void ExpressionQuote::FollowDay() {
    if (!IsOption(*m_set)) return;
    m_lastDay.Read(*m_set);
    if (!m_lastDay.IsOver()) return;
    Close();
    m_onEnd();
}

std::string ExpressionQuote::EndNotice(const std::string& expression) { return SymbolPart(expression) + " has expired."; }
