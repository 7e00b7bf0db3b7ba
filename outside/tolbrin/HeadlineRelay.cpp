#include "outside/tolbrin/HeadlineRelay.h"

#include "formats/records/HeadlineKey.h"
#include "outside/tolbrin/NewsRecords.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace tolbrin {
namespace {

constexpr char kAllStocks[] = "ALL_STOCK";
constexpr size_t kMostBytes = 32 << 20; // of a day's headlines, which are some ten thousand

// The news day is New York's. No headline comes near midnight, so summer time doesn't matter.
int64_t NewsDayOf(int64_t time) {
    constexpr int64_t kBehindUtc = 5 * kSecondsPerHour;
    return (time - kBehindUtc) / kSecondsPerDay;
}

} // namespace

// One list of the day serves all counts: a question for each symbol would keep the market busy for seconds.
void HeadlineRelay::OnOpened() {
    LineFeed::OnOpened();
    m_line.Follow("NEWS\tlive\t\t\t\t\t0", [this](std::string_view row) { TakeHeadline(row, true); });
    m_line.Ask("NEWS\tlist\t\t\t\t\t1000", [this](Answer& answer) {
        std::vector<std::string_view> rows;
        ForEachRow(answer.rows, [&](std::string_view row) { rows.push_back(row); });
        for (auto row = rows.rbegin(); row != rows.rend(); ++row) TakeHeadline(*row, m_listed);
        if (std::exchange(m_listed, true)) return;
        for (const auto& [symbol, count] : m_counts)
            if (IsWanted({symbol})) PostCount(symbol);
    });
}

void HeadlineRelay::Serve() {
    NewsFeed::Serve();
    FollowDay();
}

void HeadlineRelay::AddSymbol(const std::string& symbol) {
    m_symbols.insert(symbol);
    FollowDay();
    if (!m_listed) return;
    if (symbol != kAllStocks) return PostCount(symbol);
    for (const auto& [each, count] : m_counts) PostCount(each);
}

void HeadlineRelay::TakeHeadline(std::string_view row, bool isNews) {
    RowReader in(row);
    const std::string numbers(in.Text());
    const int64_t time = in.Number();
    const std::vector<std::string> symbols = Split(in.Text(), ' ', false);
    in.Text(); // categories
    const std::string_view service = in.Text();
    const size_t dash = numbers.find('-');
    FollowDay();
    if (dash == numbers.npos || NewsDayOf(time) != m_day || m_bytes + row.size() > kMostBytes || !m_keys.insert(numbers).second) return;
    m_bytes += row.size();
    for (const std::string& symbol : symbols) ++m_counts[symbol];
    if (!isNews) return;

    if (m_everything || IsWanted(symbols)) {
        const std::string key =
            HeadlineKey(service, uint16_t(ParseInt(numbers.substr(0, dash))), uint32_t(ParseInt(numbers.substr(dash + 1))));
        std::vector<uint8_t> record = ShortHeadline(row);
        std::copy_n(key.begin(), std::min(key.size(), HeadlineLayout::kKeyWidth - 1), record.begin() + HeadlineLayout::kKey);
        m_mailbox->Count([](Statistics& s) { ++s.headlines; });
        Post({kNewsHeadline, 0, key, std::move(record)});
    }
    for (const std::string& symbol : symbols)
        if (IsWanted({symbol})) PostCount(symbol);
}

bool HeadlineRelay::IsWanted(const std::vector<std::string>& symbols) const {
    return m_symbols.contains(kAllStocks)
           || std::ranges::any_of(symbols, [this](const std::string& symbol) { return m_symbols.contains(symbol); });
}

void HeadlineRelay::FollowDay() {
    const int64_t today = NewsDayOf(Now());
    if (std::exchange(m_day, today) == today) return;
    m_bytes = 0;
    m_keys.clear();
    for (auto& [symbol, count] : m_counts) {
        count = 0;
        if (IsWanted({symbol})) PostCount(symbol);
    }
    m_counts.clear();
}

void HeadlineRelay::PostCount(const std::string& symbol) {
    const auto count = m_counts.find(symbol);
    if (count == m_counts.end()) return;
    ByteWriter out;
    out.U32(count->second);
    Post({kNewsCount, 0, symbol, out.Release()});
}

} // namespace tolbrin
