#include "ravolt/base/LastDay.h"

#include "client/include/ArkwellClient.h"
#include "client/include/SnapshotSet.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/SymbolText.h"

static int32_t DateNumber(ETime date) {
    int year, month, day;
    date.GetYMD(year, month, day);
    return (year * 100 + month) * 100 + day;
}

LastDay LastDay::On(ETime date) { return LastDay(DateNumber(date)); }

static struct {
    std::string symbol;
    int32_t lastDay = 0;
} s_linked;

static bool IsLinked(const std::string& symbol) { return CompareNoCase(GetSymbolWithoutPrefix(symbol), s_linked.symbol) == 0; }

// Who clicks a window early notes its contract before the quote has told the day.
static void CompleteLinked(const SnapshotSet& quote, int32_t day) {
    char symbol[64] = {};
    if (!s_linked.lastDay && quote.FillBuff(Snap::Symbol, symbol, sizeof symbol) && IsLinked(symbol)) s_linked.lastDay = day;
}

void LastDay::Read(const SnapshotSet& quote) {
    if (m_isRead || quote.GetSymbolStatus() != SymbolStatus::Known) return;
    m_isRead = true;
    uint32_t day = 0;
    if (!quote.GetDWord(Snap::ExpirationDate, &day)) return;
    CompleteLinked(quote, int32_t(day));
    if (!m_day) m_day = int32_t(day);
    m_nameMeansNext = int32_t(day) > m_day;
}

bool LastDay::IsOver() const {
    return m_day && (m_nameMeansNext || (pArkwellClient && DateNumber(pArkwellClient->GetServerETime()) > m_day));
}

std::string LastDay::Notice() const { return Format("Expired %02d/%02d/%04d", m_day / 100 % 100, m_day % 100, m_day / 10000); }

std::string LastDay::Month() const { return std::string(UpperMonthName(m_day / 100 % 100)) + Format("%02d", m_day / 10000 % 100); }

void NoteLinkedContract(const std::string& symbol, int32_t lastDay) {
    if (!lastDay) lastDay = LastDayOfLinked(symbol); // a window that has just opened it doesn't know yet
    s_linked = {GetSymbolWithoutPrefix(symbol), lastDay};
}

int32_t LastDayOfLinked(const std::string& symbol) { return IsLinked(symbol) ? s_linked.lastDay : 0; }

bool MeansExpired(const std::string& symbol) { return LastDay(LastDayOfLinked(symbol)).IsOver(); }
