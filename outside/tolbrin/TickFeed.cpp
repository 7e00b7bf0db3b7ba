#include "outside/tolbrin/TickFeed.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace tolbrin {
namespace {

enum Kind { kProbeAnswer = 6, kDaysAnswer = 77, kTicksAnswer = 82, kBarsAnswer = 83 };
enum Status { kNoSuchTicks = -14, kNoSuchDays = -12 };

constexpr int kLongestPart = 1000;
constexpr size_t kMostContinuations = 1000;

constexpr size_t kPastHeadSize = 348, kTickSize = 96, kBarSize = 56;
constexpr size_t kDaysHeadSize = 176, kDaySize = 116;
constexpr size_t kProbeSize = 324;
constexpr uint32_t kLongRecords = 4, kEndOfBatch = 0x10000000, kMoreData = 0x20000000;
constexpr size_t kSymbolWidth = 32;

enum TickFlags : uint32_t { kTrade = 1, kFormT = 2, kCorrected = 0x8000 };

int32_t Saturate(int64_t value) { return int32_t(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }

void PutText(uint8_t* at, std::string_view text, size_t width) { std::copy_n(text.begin(), std::min(text.size(), width), at); }

struct PastHead {
    uint32_t flags = 0;
    int64_t oldest = 0, newest = 0;
    int status = 0;
    size_t count = 0;
    uint64_t key = 0;
};
std::vector<uint8_t> PastAnswer(const PastRequest& request, const PastHead& head, size_t recordSize) {
    std::vector<uint8_t> data(kPastHeadSize + head.count * recordSize);
    Put32le(&data[8], head.flags);
    Put32le(&data[12], uint32_t(head.oldest));
    Put32le(&data[16], uint32_t(head.newest));
    Put32le(&data[20], uint32_t(request.interval));
    Put32le(&data[24], uint32_t(request.id));
    PutText(&data[32], request.symbol, kSymbolWidth);
    Put32le(&data[64], uint32_t(head.status));
    Put32le(&data[68], uint32_t(head.count));
    Put64le(&data[76], head.key);
    return data;
}

void PutTick(uint8_t* out, std::string_view row, double unit) {
    RowReader in(row);
    const bool trade = in.Text() == "T";
    const uint32_t time = uint32_t(in.Number());
    uint32_t flags = 0;
    PutDoubleLe(out + 24, double(in.Number()) * unit);
    if (trade) {
        Put32le(out + 32, uint32_t(Saturate(in.Number())));
        PutText(out + 40, in.Text(), 4);
        Put32le(out + 36, uint32_t(Saturate(in.Number())));
        // By these a correction finds the trade, like the records of live quotes.
        Put32le(out + 12, uint32_t(in.Number()));
        Put16le(out + 16, uint16_t(time / kSecondsPerDay));
        flags = kTrade;
        for (char mark : in.Text()) {
            if (mark == 'T') flags |= kFormT;
            if (mark == 'C') flags |= kCorrected;
        }
    } else {
        PutDoubleLe(out + 32, double(in.Number()) * unit);
        Put32le(out + 40, uint32_t(Saturate(in.Number())));
        Put32le(out + 44, uint32_t(Saturate(in.Number())));
        PutText(out + 48, in.Text(), 4);
        PutText(out + 52, in.Text(), 4);
    }
    Put32le(out, time);
    Put32le(out + 4, flags);
    Put32le(out + 8, time);
}

// Trades of an index have no sizes. Their number is its volume, as users of live quotes count it.
int64_t VolumeOf(int64_t volume, int64_t trades) { return volume ? volume : trades; }

int64_t StartOf(std::string_view row) { return RowReader(row).Number(); }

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

bool TickFeed::FailsForTest(const PastRequest& request, int kind) {
    if (m_disturbances.fail.empty() || request.symbol != m_disturbances.fail) return false;
    Post(
        {kind, 0, request.symbol, PastAnswer(request, {kLongRecords | kEndOfBatch, request.start, request.end, m_disturbances.status}, 0)});
    CountAnswer(false);
    return true;
}

void TickFeed::RequestTicks(PastRequest request) {
    if (request.symbol == "$TSDAYS") { // what the service can do, not a symbol
        std::vector<uint8_t> data(kProbeSize);
        PutText(&data[4], request.symbol, kSymbolWidth);
        PutText(&data[44], "TSCAPS=17", 9);
        Put32le(&data[300], uint32_t(request.id));
        Put32le(&data[308], 1);
        return Post({kProbeAnswer, 0, request.symbol, std::move(data)});
    }
    if (FailsForTest(request, kTicksAnswer)) return;
    std::string marketKey;
    if (const Continuation* earlier = Recall(request.key)) {
        const int32_t id = request.id;
        request = earlier->request;
        request.id = id;
        marketKey = earlier->marketKey;
    }
    WithInstrument(request.symbol, [this, request, marketKey](const Instrument& instrument) {
        const std::string line =
            Format("TICKS\t%s\t%d\t%d\t%s", request.symbol, request.start, request.end, Options(request.options, marketKey));
        m_line.Ask(line, [this, request, instrument](Answer& answer) { PostTicks(request, instrument, answer); });
    });
}

void TickFeed::PostTicks(const PastRequest& request, const Instrument& instrument, const Answer& answer) {
    PastHead head{kLongRecords | kEndOfBatch, request.start, request.end, answer.status == kUnknown ? int(kNoSuchTicks) : answer.status};
    head.count = size_t(std::count(answer.rows.begin(), answer.rows.end(), '\n'));
    if (!answer.key.empty()) {
        head.flags |= kMoreData;
        head.key = Remember({request, answer.key, 0});
    }
    std::vector<uint8_t> data = PastAnswer(request, head, kTickSize);
    uint8_t* out = data.data() + kPastHeadSize;
    ForEachRow(answer.rows, [&](std::string_view row) {
        PutTick(out, row, instrument.unit);
        out += kTickSize;
    });
    // A part that is not the last reaches back to its oldest tick; the caller goes on a second before it.
    if (!answer.key.empty() && head.count) Put32le(&data[12], Get32le(out - kTickSize));
    CountAnswer(head.status == 0);
    Post({kTicksAnswer, 0, request.symbol, std::move(data)});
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
        CollectBars(std::make_shared<PastRequest>(request), instrument, std::make_shared<std::string>(), "");
    });
}

// The market tells the newest part first, the caller wants the parts in the order of time.
void TickFeed::CollectBars(std::shared_ptr<PastRequest> request, const Instrument& instrument, std::shared_ptr<std::string> rows,
                           const std::string& marketKey) {
    const std::string line = Format("BARS\t%s\t%d\t%d\t%d\t%s", request->symbol, request->interval, request->start, request->end,
                                    Options(request->options, marketKey));
    m_line.Ask(line, [this, request, instrument, rows](Answer& answer) {
        *rows += answer.rows;
        if (!answer.key.empty()) return CollectBars(request, instrument, rows, answer.key);
        CountAnswer(answer.status == kDone);
        if (answer.status == kDone) return PostBars(*request, instrument, *rows);
        const int status = answer.status == kUnknown ? int(kNoSuchTicks) : answer.status;
        Post({kBarsAnswer, 0, request->symbol, PastAnswer(*request, {kEndOfBatch, request->start, request->end, status}, 0)});
    });
}

void TickFeed::PostBars(const PastRequest& request, const Instrument& instrument, const std::string& text) {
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
            head.flags |= kEndOfBatch | (wanted > 0 && rows.size() >= size_t(wanted) ? kMoreData : 0); // older bars, not asked for
        } else {
            head.newest = StartOf(rows[first]);
            head.key = Remember({request, "", int32_t(head.newest)});
            covered = head.newest + 1;
        }
        std::vector<uint8_t> data = PastAnswer(request, head, kBarSize);
        uint8_t* out = data.data() + kPastHeadSize;
        for (size_t i = first; i < left; ++i, out += kBarSize) {
            RowReader in(rows[i]);
            Put32le(out, uint32_t(in.Number()));
            Put32le(out + 4, uint32_t(request.interval));
            for (int price = 0; price < 4; ++price) PutDoubleLe(out + 16 + 8 * price, double(in.Number()) * instrument.unit);
            const int64_t volume = in.Number();
            Put32le(out + 48, uint32_t(Saturate(VolumeOf(volume, in.Number()))));
        }
        Post({kBarsAnswer, 0, request.symbol, std::move(data)});
        left = first;
    } while (left);
}

void HistoryFeed::RequestDays(DaysRequest request) {
    if (!m_disturbances.fail.empty() && request.symbol == m_disturbances.fail) return PostDays(request, {}, "", m_disturbances.status);
    WithInstrument(request.symbol, [this, request](const Instrument& instrument) {
        Collect(std::make_shared<DaysRequest>(request), instrument, std::make_shared<std::string>(), "");
    });
}

void HistoryFeed::Collect(std::shared_ptr<DaysRequest> request, const Instrument& instrument, std::shared_ptr<std::string> rows,
                          const std::string& marketKey) {
    const std::string key = marketKey.empty() ? "" : "KEY=" + marketKey;
    m_line.Ask(Format("DAYS\t%s\t%d\t%d\t%d\t%s", request->symbol, request->period, request->from, request->to, key),
               [this, request, instrument, rows](Answer& answer) {
                   *rows += answer.rows;
                   if (!answer.key.empty()) return Collect(request, instrument, rows, answer.key);
                   PostDays(*request, instrument, *rows, answer.status == kUnknown ? int(kNoSuchDays) : answer.status);
               });
}

// In one piece: the caller takes the last day of every part for one that still goes on.
void HistoryFeed::PostDays(const DaysRequest& request, const Instrument& instrument, const std::string& text, int status) {
    const size_t count = size_t(std::count(text.begin(), text.end(), '\n'));
    std::vector<uint8_t> data(kDaysHeadSize + count * kDaySize);
    Put32le(&data[0], uint32_t(status));
    Put32le(&data[4], uint32_t(count));
    PutText(&data[8], request.symbol, kSymbolWidth);
    Put32le(&data[160], uint32_t(request.period));
    Put32le(&data[164], 1); // complete
    Put32le(&data[172], uint32_t(request.id));
    uint8_t* out = data.data() + kDaysHeadSize;
    ForEachRow(text, [&](std::string_view row) {
        RowReader in(row);
        Put32le(out, uint32_t(in.Number()));
        for (int price = 0; price < 4; ++price) PutDoubleLe(out + 8 + 8 * price, double(in.Number()) * instrument.unit);
        const int64_t volume = in.Number(), interest = in.Number();
        PutDoubleLe(out + 40, double(VolumeOf(volume, in.Number())));
        PutDoubleLe(out + 48, double(interest));
        PutDoubleLe(out + 72, GetDoubleLe(out + 32)); // the market settles at the last price
        out += kDaySize;
    });
    CountAnswer(status == 0);
    Post({kDaysAnswer, 0, request.symbol, std::move(data)});
}

} // namespace tolbrin
