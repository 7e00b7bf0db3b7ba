#include "quillmod/playback/TickPlaybackFile.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace {

constexpr int kLongestLine = 1022;      // a longer one counts as several
constexpr int64_t kLongestPause = 5999; // milliseconds; the clock jumps over a longer one
constexpr int64_t kStepOfSpeed = 250;   // recorded milliseconds in a pass

std::string_view Trimmed(std::string_view text) {
    while (!text.empty() && IsSpace(text.front())) text.remove_prefix(1);
    while (!text.empty() && IsSpace(text.back())) text.remove_suffix(1);
    return text;
}

// A line that lacks fields at its end repeats its last one.
class Fields {
public:
    explicit Fields(std::string_view line) : m_rest(line) {}
    std::string_view Rest() {
        m_rest.remove_prefix(m_rest.find(',') + 1);
        return m_rest;
    }
    std::string_view Next() {
        const std::string_view rest = Rest();
        return rest.substr(0, rest.find(','));
    }

private:
    std::string_view m_rest;
};

// The first two characters, and the two pairs at the end.
std::array<int, 3> PairsOf(std::string_view text) {
    const std::string_view end = text.substr(text.size() - std::min<size_t>(text.size(), 4));
    return {ParseInt(text.substr(0, 2)), ParseInt(end.substr(0, 2)), ParseInt(end.substr(end.size() - std::min<size_t>(end.size(), 2)))};
}

} // namespace

TickPlaybackFile::TickPlaybackFile(const std::string& path) : m_path(path) {
    if (!IsFolder(path) && m_file.Open(path, CFile::modeRead)) ReadHeader();
}

void TickPlaybackFile::ReadHeader() {
    std::string date;
    for (PlaybackData record; ReadNext(record) && record.IsComment();) {
        const std::string_view comment = record.GetComment();
        const size_t mark = comment.find('=');
        const std::string key = Upper(comment.substr(0, mark));
        if (key == "SYMBOL") m_symbol = comment.substr(mark + 1);
        if (key == "DATE") date = comment.substr(mark + 1);
    }
    m_info = date.empty() ? m_symbol : m_symbol + ", " + date;
    if (m_info.empty()) m_info = "No Info available";
    m_lineStart = m_readCount = 0;
    PutBack();
}

bool TickPlaybackFile::ReadNext(PlaybackData& record) {
    m_lineStart = m_position;
    if (!IsOpen() || !m_file.ReadLine(m_line, kLongestLine, true)) return false;
    m_position += long(m_line.size());
    ++m_readCount;
    const std::string_view line = Trimmed(m_line);
    const char kind = line.empty() ? ' ' : ToLower(line[0]);
    if (kind == 't' || kind == 'q') {
        ReadRecord(line, kind == 't', record);
    } else if (kind == ';' || kind == '/') {
        const size_t lead = line.find(std::string{kind, ' '});
        record.SetComment(lead == line.npos ? line : line.substr(lead + 2));
    } else {
        record.SetNA();
    }
    return true;
}

void TickPlaybackFile::ReadRecord(std::string_view line, bool isTrade, PlaybackData& record) {
    Fields fields(line);
    const std::string_view date = fields.Next();
    const std::optional<int64_t> time = TimeOf(date, fields.Next());
    const bool hasPrice = std::ranges::count(line, ',') >= 3; // else the recorder has stopped in it, and its time would be the price
    const std::string_view price = fields.Next();
    if (!time || !hasPrice || (isTrade && !IsNumber(Trimmed(price)))) return record.SetNA();
    record.SetTime(*time);
    if (isTrade) {
        record.SetPrice(ParseDouble(price));
        record.SetVolume(ParseInt(fields.Next()));
        record.SetTradeExchg(fields.Rest());
        return;
    }
    const double bid = ParseDouble(price);
    const double ask = ParseDouble(fields.Next());
    const int bidSize = ParseInt(fields.Next());
    const int askSize = ParseInt(fields.Next());
    const std::string_view bidExchange = fields.Next();
    record.SetBidAsk(bid, ask, bidSize, askSize, bidExchange, fields.Next());
}

std::optional<int64_t> TickPlaybackFile::TimeOf(std::string_view date, std::string_view time) {
    const auto [year, month, day] = PairsOf(date);
    const auto [hour, minute, second] = PairsOf(time);
    if (const Hour asked{2000 + year, month, day, hour}; asked != m_hour) {
        m_hour = asked;
        const bool exists = month > 0 && day > 0 && (std::chrono::year(asked.year) / month / day).ok() && hour >= 0 && hour < 24;
        const std::tm fields{.tm_hour = hour, .tm_mday = day, .tm_mon = month - 1, .tm_year = asked.year - 1900, .tm_isdst = -1};
        m_hourStart = exists ? MakeLocal(fields) : -1;
    }
    const int64_t result = m_hourStart + minute * 60 + second;
    if (m_hourStart < 0 || minute < 0 || minute > 59 || second < 0 || second > 59 || result > INT32_MAX) return {};
    return result;
}

void TickPlaybackFile::PutBack() {
    m_position = m_lineStart;
    if (IsOpen()) m_file.Seek(m_position, CFile::begin);
}

bool TickPlaybackFile::IsDue(int64_t time) {
    std::tm local{};
    LocalTime(time, local);
    const int64_t recorded = ((local.tm_hour * 60 + local.tm_min) * 60 + local.tm_sec) * 1000;
    if (!m_clock || recorded < m_lastDue) m_clock = recorded; // the first record, or the first after midnight
    if (recorded <= *m_clock) {
        m_lastDue = recorded;
        return true;
    }
    if (recorded - *m_clock > kLongestPause) m_clock = recorded;
    return false;
}

void TickPlaybackFile::AdvanceClock(int speed) {
    if (m_clock) *m_clock += speed * kStepOfSpeed;
}

bool TickPlaybackFile::QuoteChanged(const PlaybackData& quote) {
    const Sides sides{quote.GetBid(), quote.GetAsk(), quote.GetBidSize(), quote.GetAskSize()};
    return std::exchange(m_lastQuote, sides) != sides;
}
