#include "outside/tolbrin/TickFeed.h"

#include "outside/tolbrin/Log.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <chrono>
#include <cstdio>
#include <optional>

namespace tolbrin {
namespace {

enum Status { kNoSuchTicks = -14, kNoSuchDays = -12 };

constexpr int kLongestPart = 1000;
constexpr size_t kMostContinuations = 1000;

using namespace extended_head;

int32_t Saturate(int64_t value) { return int32_t(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }

struct PastHead {
    uint32_t flags = 0;
    int64_t oldest = 0, newest = 0;
    int status = 0;
    size_t count = 0;
    uint64_t key = 0;
};
std::vector<uint8_t> PastAnswer(const PastLayout& at, const PastRequest& request, const PastHead& head) {
    std::vector<uint8_t> data(at.records + head.count * at.recordSize);
    Put32le(&data[kFlags], head.flags);
    Put32le(&data[at.start], uint32_t(head.oldest));
    Put32le(&data[at.end], uint32_t(head.newest));
    Put32le(&data[at.interval], uint32_t(request.interval));
    Put32le(&data[at.id], uint32_t(request.id));
    PutText(&data[at.symbol], request.symbol, kAnswerSymbolWidth);
    Put32le(&data[at.status], uint32_t(head.status));
    Put32le(&data[at.count], uint32_t(head.count));
    Put64le(&data[kKey], head.key);
    return data;
}

void PutTick(uint8_t* out, std::string_view row, double unit) {
    using namespace tick_values;
    uint8_t* const values = out + long_tick::kValues;
    RowReader in(row);
    const bool trade = in.Text() == "T";
    const uint32_t time = uint32_t(in.Number());
    uint32_t flags = 0;
    PutDoubleLe(values + kPrice, double(in.Number()) * unit);
    if (trade) {
        Put32le(values + kTradeSize, uint32_t(Saturate(in.Number())));
        PutText(values + kTradeExchange, in.Text(), kTextWidth);
        Put32le(values + kTotalVolume, uint32_t(Saturate(in.Number())));
        // By these a correction finds the trade, like the records of live quotes.
        Put32le(out + long_tick::kIdNumber, uint32_t(in.Number()));
        Put16le(out + long_tick::kIdDay, uint16_t(time / kSecondsPerDay));
        flags = tick_flags::kIsTrade;
        for (char mark : in.Text()) {
            if (mark == 'T') flags |= tick_flags::kIsFormT;
            if (mark == 'C') flags |= tick_flags::kCorrected;
        }
    } else {
        PutDoubleLe(values + kAsk, double(in.Number()) * unit);
        Put32le(values + kBidSize, uint32_t(Saturate(in.Number())));
        Put32le(values + kAskSize, uint32_t(Saturate(in.Number())));
        PutText(values + kBidExchange, in.Text(), kTextWidth);
        PutText(values + kAskExchange, in.Text(), kTextWidth);
    }
    Put32le(out + long_tick::kTime, time);
    Put32le(out + long_tick::kFlags, flags);
    Put32le(out + long_tick::kIdTime, time);
}

// Trades of an index have no sizes. Their number is its volume, as users of live quotes count it.
int64_t VolumeOf(int64_t volume, int64_t trades) { return volume ? volume : trades; }

int64_t StartOf(std::string_view row) { return RowReader(row).Number(); }

// Each letter of the form is a field: "n" a whole number, "o" an optional one, "c" an optional count, which is never below zero.
bool HasNumbers(std::string_view row, std::string_view form) {
    size_t at = 0;
    for (const char kind : form) {
        if (at > row.size()) return false;
        const std::string_view field = row.substr(at, row.find('\t', at) - at);
        int64_t number = 0;
        const auto [end, error] = std::from_chars(field.data(), field.data() + field.size(), number);
        const bool isNumber = error == std::errc() && end == field.data() + field.size();
        if (!isNumber && (kind == 'n' || !field.empty())) return false;
        if (kind == 'c' && number < 0) return false;
        at += field.size() + 1;
    }
    return true;
}
struct RowPrices {
    double open = 0, high = 0, low = 0, last = 0;

    bool HasInRange(double price) const {
        constexpr double kRounding = 1;
        return price >= low - kRounding && price <= high + kRounding;
    }
};
std::optional<RowPrices> ReadSoundPrices(std::string_view row) {
    if (!HasNumbers(row, "nnnnnc")) return std::nullopt; // start or date, prices, volume
    RowReader in(row);
    in.Number();
    RowPrices prices;
    for (double* price : {&prices.open, &prices.high, &prices.low, &prices.last}) *price = double(in.Number());
    return prices.high >= prices.low && prices.HasInRange(prices.open) ? std::optional(prices) : std::nullopt;
}
bool IsSoundBar(std::string_view row) {
    const auto prices = ReadSoundPrices(row);
    return prices && prices->HasInRange(prices->last);
}
bool IsSoundDay(std::string_view row) { // whose last price may be a settlement, outside the range
    using namespace std::chrono;
    constexpr days kMonth{31}; // it may be dated by its last day
    const auto number = int(StartOf(row));
    const year_month_day date(year(number / 10000), month(unsigned(number / 100 % 100)), day(unsigned(number % 100)));
    return ReadSoundPrices(row) && date.ok() && sys_days(date) <= sys_seconds(seconds(Now())) + kMonth;
}
bool IsSoundTick(std::string_view row) {
    if (row.starts_with("T\t")) return HasNumbers(row.substr(2), "nnc");
    return row.starts_with("Q\t") && HasNumbers(row.substr(2), "noo");
}

// The market may be anybody's server, and a price that it leaves out would be charted as zero. Answers how many rows went.
size_t DropDamagedRows(const std::string& symbol, std::string& rows, bool (*isSound)(std::string_view)) {
    size_t kept = 0, dropped = 0;
    std::string first;
    for (size_t at = 0, next; at < rows.size(); at = next) {
        next = rows.find('\n', at) + 1;
        const std::string_view row = std::string_view(rows).substr(at, next - at);
        if (isSound(row.substr(0, row.size() - 1))) {
            if (dropped) std::ranges::copy(row, rows.begin() + ptrdiff_t(kept));
            kept += row.size();
        } else if (!dropped++)
            first = row.substr(0, row.size() - 1);
    }
    rows.resize(kept);
    if (!dropped) return 0;
    std::ranges::replace_if(
        first, [](char c) { return uint8_t(c) < ' '; }, ' '); // a terminal would obey them
    const std::string text = Format("%s's history has damaged rows. Left out: %d. The first: %.80s", symbol, dropped, first);
    Log(1, text);
    std::fprintf(stderr, "%s\n", ToUtf8(text).c_str());
    static std::atomic<bool> s_isTold = false; // a server may do it in each answer
    if (!s_isTold.exchange(true)) PostFunction([text] { AfxMessageBox(text, MB_OK | MB_ICONEXCLAMATION); }); // an export fails by it
    return dropped;
}

template <class Request> Request AfterFailure(Request request) {
    ++request.failures;
    return request;
}

int CountOption(const std::string& options) {
    const size_t at = options.find("NBARS=");
    return at == options.npos ? 0 : ParseInt(options.substr(at + 6));
}

} // namespace

uint64_t TickFeed::Remember(Continuation continuation) {
    m_continuations[++m_lastKey] = std::move(continuation);
    if (m_continuations.size() > kMostContinuations) m_continuations.erase(m_continuations.begin());
    return m_lastKey;
}

const TickFeed::Continuation* TickFeed::Recall(uint64_t key) const {
    const auto found = m_continuations.find(key);
    return found == m_continuations.end() ? nullptr : &found->second;
}

std::string TickFeed::Options(const std::string& options, const std::string& marketKey) const {
    std::string text = options;
    if (m_disturbances.part) text += Format(" MAX=%d", m_disturbances.part);
    if (!marketKey.empty()) text += " KEY=" + marketKey;
    return text;
}

bool TickFeed::FailsForTest(const PastRequest& request, const PastLayout& layout) {
    if (m_disturbances.fail.empty() || request.symbol != m_disturbances.fail) return false;
    Post({layout.kind, 0, request.symbol,
          PastAnswer(layout, request, {kLongRecords | kEndOfBatch, request.start, request.end, m_disturbances.status})});
    CountAnswer(false);
    return true;
}

bool TickFeed::Knows(std::string_view question, const Answer& answer) {
    if (answer.status == kDone) m_answered.emplace(question);
    return m_answered.contains(question);
}

void TickFeed::RequestTicks(PastRequest request) {
    if (request.symbol == "$TSDAYS") { // what the service can do, not a symbol
        constexpr PastLayout at = kShortTicksAnswer;
        constexpr std::string_view kCapabilities = "TSCAPS=17";
        std::vector<uint8_t> data(at.records);
        PutText(&data[at.symbol], request.symbol, kAnswerSymbolWidth);
        PutText(&data[kCapabilitiesAt], kCapabilities, kCapabilities.size());
        Put32le(&data[at.id], uint32_t(request.id));
        Put32le(&data[at.last], 1);
        return Post({at.kind, 0, request.symbol, std::move(data)});
    }
    if (FailsForTest(request, kTicksAnswer)) return;
    const PastRequest asked = request;
    std::string marketKey;
    if (const Continuation* earlier = Recall(request.key)) {
        const int32_t id = request.id;
        request = earlier->request;
        request.id = id;
        marketKey = earlier->marketKey;
    }
    WithInstrument(request.symbol, [this, asked, request, marketKey](const Instrument& instrument) {
        const std::string line =
            Format("TICKS\t%s\t%d\t%d\t%s", request.symbol, request.start, request.end, Options(request.options, marketKey));
        m_line.Ask(line, [this, asked, request, instrument](Answer& answer) {
            if (Knows("TICKS", answer) && TriesAgain(answer, asked.failures, [this, asked] { RequestTicks(AfterFailure(asked)); })) return;
            DropDamagedRows(request.symbol, answer.rows, IsSoundTick);
            PostTicks(request, instrument, answer);
        });
    });
}

void TickFeed::PostTicks(const PastRequest& request, const Instrument& instrument, const Answer& answer) {
    PastHead head{kLongRecords | kEndOfBatch, request.start, request.end, answer.status == kUnknown ? int(kNoSuchTicks) : answer.status};
    head.count = size_t(std::count(answer.rows.begin(), answer.rows.end(), '\n'));
    if (!answer.key.empty()) {
        head.flags |= kMoreData;
        head.key = Remember({request, answer.key, 0});
    }
    std::vector<uint8_t> data = PastAnswer(kTicksAnswer, request, head);
    uint8_t* out = data.data() + kTicksAnswer.records;
    ForEachRow(answer.rows, [&](std::string_view row) {
        PutTick(out, row, instrument.unit);
        out += long_tick::kSize;
    });
    // A part that is not the last reaches back to its oldest tick; the caller goes on a second before it.
    if (!answer.key.empty() && head.count) Put32le(&data[kTicksAnswer.start], Get32le(out - long_tick::kSize + long_tick::kTime));
    CountAnswer(head.status == 0);
    Post({kTicksAnswer.kind, 0, request.symbol, std::move(data)});
}

void TickFeed::RequestBars(PastRequest request) {
    if (FailsForTest(request, kBarsAnswer)) return;
    if (const Continuation* earlier = Recall(request.key)) { // asked again after the connection was lost
        const int32_t id = request.id;
        request = earlier->request;
        request.id = id;
        request.start = earlier->delivered + 1;
    }
    WithInstrument(request.symbol, [this, request](const Instrument& instrument) {
        const std::string line =
            Format("BARS\t%s\t%d\t%d\t%d\t%s", request.symbol, request.interval, request.start, request.end, Options(request.options, ""));
        m_line.AskAll(line, [this, request, instrument](Answer& answer) {
            if (Knows("BARS", answer) && TriesAgain(answer, request.failures, [this, request] { RequestBars(AfterFailure(request)); }))
                return;
            CountAnswer(answer.status == kDone);
            if (answer.status == kDone) return PostBars(request, instrument, answer.rows);
            const int status = answer.status == kUnknown ? int(kNoSuchTicks) : answer.status;
            Post(
                {kBarsAnswer.kind, 0, request.symbol, PastAnswer(kBarsAnswer, request, {kEndOfBatch, request.start, request.end, status})});
        });
    });
}

// The market tells the newest part first, the caller wants the parts in the order of time.
void TickFeed::PostBars(const PastRequest& request, const Instrument& instrument, std::string& text) {
    const size_t dropped = DropDamagedRows(request.symbol, text, IsSoundBar);
    std::vector<std::string_view> rows; // newest first
    ForEachRow(text, [&](std::string_view row) { rows.push_back(row); });
    const size_t longest = size_t(m_disturbances.part ? m_disturbances.part : kLongestPart);
    const int wanted = CountOption(request.options);
    int64_t covered = request.start;
    if (!covered && !rows.empty()) covered = StartOf(rows.back());

    size_t left = rows.size();
    do {
        PastHead head{kLongRecords, covered, request.end};
        head.count = std::min(left, longest);
        const size_t first = left - head.count;
        if (first == 0) {
            head.flags |=
                kEndOfBatch | (wanted > 0 && rows.size() + dropped >= size_t(wanted) ? kMoreData : 0); // older bars, not asked for
        } else {
            head.newest = StartOf(rows[first]);
            head.key = Remember({request, "", int32_t(head.newest)});
            covered = head.newest + 1;
        }
        std::vector<uint8_t> data = PastAnswer(kBarsAnswer, request, head);
        uint8_t* out = data.data() + kBarsAnswer.records;
        for (size_t i = first; i < left; ++i, out += minute_bar::kSize) {
            using namespace minute_bar;
            RowReader in(rows[i]);
            Put32le(out + kStart, uint32_t(in.Number()));
            Put32le(out + kInterval, uint32_t(request.interval));
            for (const size_t price : {kOpen, kHigh, kLow, kLast}) PutDoubleLe(out + price, double(in.Number()) * instrument.unit);
            const int64_t volume = in.Number();
            Put32le(out + kVolume, uint32_t(Saturate(VolumeOf(volume, in.Number()))));
        }
        Post({kBarsAnswer.kind, 0, request.symbol, std::move(data)});
        left = first;
    } while (left);
}

void HistoryFeed::RequestDays(DaysRequest request) {
    if (!m_disturbances.fail.empty() && request.symbol == m_disturbances.fail) return PostDays(request, {}, "", m_disturbances.status);
    WithInstrument(request.symbol, [this, request](const Instrument& instrument) {
        m_line.AskAll(Format("DAYS\t%s\t%d\t%d\t%d\t", request.symbol, request.period, request.from, request.to),
                      [this, request, instrument](Answer& answer) {
                          if (TriesAgain(answer, request.failures, [this, request] { RequestDays(AfterFailure(request)); })) return;
                          DropDamagedRows(request.symbol, answer.rows, IsSoundDay);
                          PostDays(request, instrument, answer.rows, answer.status == kUnknown ? int(kNoSuchDays) : answer.status);
                      });
    });
}

// In one piece: the caller takes the last day of every part for one that still goes on.
void HistoryFeed::PostDays(const DaysRequest& request, const Instrument& instrument, const std::string& text, int status) {
    const size_t count = size_t(std::count(text.begin(), text.end(), '\n'));
    constexpr DaysLayout at = kDaysAnswer;
    std::vector<uint8_t> data(at.records + count * at.recordSize);
    Put32le(&data[at.kStatus], uint32_t(status));
    Put32le(&data[at.count], uint32_t(count));
    PutText(&data[at.symbol], request.symbol, kAnswerSymbolWidth);
    Put32le(&data[at.period], uint32_t(request.period));
    Put32le(&data[at.complete], 1);
    Put32le(&data[at.id], uint32_t(request.id));
    uint8_t* out = data.data() + at.records;
    ForEachRow(text, [&](std::string_view row) {
        using namespace day_bar;
        RowReader in(row);
        Put32le(out + kDate, uint32_t(in.Number()));
        for (const size_t price : {kOpen, kHigh, kLow, kLast}) PutDoubleLe(out + price, double(in.Number()) * instrument.unit);
        const int64_t volume = in.Number(), interest = in.Number();
        PutDoubleLe(out + kVolume, double(VolumeOf(volume, in.Number())));
        PutDoubleLe(out + kInterest, double(interest));
        PutDoubleLe(out + kSettlement, GetDoubleLe(out + kLast)); // the market settles at the last price
        out += at.recordSize;
    });
    CountAnswer(status == 0);
    Post({at.kind, 0, request.symbol, std::move(data)});
}

} // namespace tolbrin
