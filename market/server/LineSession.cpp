#include "market/server/LineSession.h"

#include "market/rules/History.h"
#include "market/server/WebRequest.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <charconv>

namespace {

enum Status { kDone = 0, kNotUnderstood = -1, kUnknown = -12, kTooMany = -18 };

constexpr size_t kLongestLine = 4096, kMostLasting = 64, kMostWritten = 65536;
constexpr std::string_view kBooks[] = {"nasdaq", "totalview", "arca",     "singlebook", "nyse",    "cbot",    "cme",
                                       "lse",    "otc",       "euronext", "tsx",        "tsxbook", "openview"};

// One field of a row, without the cost of a general format.
void Append(std::string& out, std::string_view text) {
    for (char c : text) out += uint8_t(c) < 32 ? ' ' : c; // a text from a request can't break the line
}
void Append(std::string& out, char c) {
    if (c) out += c;
}
void Append(std::string& out, double value) { out += ShortestDouble(value); }
template <std::integral T> void Append(std::string& out, T value) {
    char text[24];
    out.append(text, std::to_chars(text, text + sizeof text, value).ptr);
}

std::vector<std::string> List(std::string_view text) {
    std::vector<std::string> items;
    for (const std::string& item : Split(text, ',', false)) items.push_back(Trim(item));
    return items;
}

std::string Joined(const std::vector<std::string>& items) {
    std::string text;
    for (const std::string& item : items) text += (text.empty() ? "" : " ") + item;
    return text;
}

} // namespace

const LineSession::Verb LineSession::kVerbs[] = {
    {"INFO", 1, &LineSession::Info},       {"TICKS", 3, &LineSession::Ticks, 1, 2}, {"BARS", 4, &LineSession::Bars, 1, 3},
    {"DAYS", 4, &LineSession::Days, 1, 3}, {"BOOK", 2, &LineSession::Book},         {"CHAIN", 2, &LineSession::Chain},
    {"CONVERT", 1, &LineSession::Convert}, {"NEWS", 1, &LineSession::News, 5, 2},   {"STORY", 1, &LineSession::Story},
    {"SYMBOLS", 0, &LineSession::Symbols}, {"PING", 0, &LineSession::Ping},
};

static bool IsWholeOrEmpty(std::string_view text) { return text.empty() || AllDigits(text.substr(text[0] == '-')); }

template <class... Field> void LineSession::Row(const Field&... fields) {
    Append(m_out, m_id);
    ((m_out += '\t', Append(m_out, fields)), ...);
    m_out += '\n';
    Flush(kMostWritten);
}

void LineSession::Flush(size_t above) {
    if (m_out.size() <= above) return;
    m_peer.Send(m_out);
    m_out.clear();
}

void LineSession::End(int status) { Row("END", status, m_key ? 1 : 0, m_key); }

void LineSession::Run() {
    bool atStart = true; // later a web page could hide a request in what it makes a browser post here
    while (m_lasting.empty() ? m_peer.Receive(INFINITE) : m_peer.ReceiveThisSecond()) {
        if (atStart && ServeWebRequest(m_peer, m_market)) return;
        for (uint64_t flushed = TickCount64();;) {
            const std::string_view input = m_peer.Input();
            const size_t end = input.find('\n');
            if (end == std::string_view::npos) {
                if (input.size() > kLongestLine) {
                    m_id = "?";
                    End(kNotUnderstood);
                    m_peer.Send(m_out);
                    return;
                }
                break;
            }
            std::string line(input.substr(0, end));
            if (line.ends_with('\r')) line.pop_back();
            m_peer.Use(end + 1);
            atStart = false;
            if (!line.empty()) Answer(line);
            constexpr uint64_t kLong = 1000; // ms; who hears nothing hangs up, and his other questions would go on burdening the market
            if (TickCount64() - flushed < kLong) continue;
            Flush();
            if (!m_peer.IsOpen()) return;
            flushed = TickCount64();
        }
        if (!m_lasting.empty()) SendLasting(Now());
        Flush();
    }
}

void LineSession::Answer(std::string_view line) {
    std::vector<std::string_view> fields;
    for (;;) {
        const size_t tab = line.find('\t');
        fields.push_back(line.substr(0, tab));
        if (tab == std::string_view::npos) break;
        line.remove_prefix(tab + 1);
    }
    m_id = fields[0].substr(0, 32);
    m_key = 0;
    m_goesOn = false;
    int status = kNotUnderstood;
    if (fields.size() > 1 && fields[1] == "STOP") {
        m_lasting.erase(m_id);
        status = kDone;
    } else if (fields.size() > 1) {
        for (const Verb& verb : kVerbs)
            if (verb.name == fields[1] && fields.size() >= verb.arguments + 2) {
                fields.resize(std::max<size_t>(fields.size(), 10)); // what is left out is empty
                const Arguments arguments = Arguments(fields).subspan(2);
                if (std::ranges::all_of(arguments.subspan(verb.firstNumber, verb.numbers), IsWholeOrEmpty))
                    status = (this->*verb.answer)(arguments);
                break;
            }
    }
    if (!m_goesOn) End(status);
}

int LineSession::Info(Arguments a) {
    const int64_t now = Now();
    const auto listing = m_market.listings.Find(a[0], now);
    if (!listing) return kUnknown;
    std::string venues;
    for (const Venue& venue : listing->exchange->venues) venues += (venues.empty() ? "" : ",") + std::string(venue.name);
    int day = listing->exchange->DayAt(now);
    while (!IsTradingDay(day) || listing->exchange->TimeAt(day, listing->exchange->close) <= now) ++day;
    Row(listing->Letter(), listing->name, listing->Unit(), listing->UnitCode(), venues, listing->IsContract() ? listing->symbol : "",
        listing->exchange->TimeAt(day, listing->exchange->open), listing->exchange->TimeAt(day, listing->exchange->close));
    return kDone;
}

int LineSession::Ticks(Arguments a) {
    const int64_t now = Now();
    const auto listing = m_market.listings.Find(a[0], now);
    if (!listing) return kUnknown;
    const auto part = History(*listing, now).Ticks(ParseInt64(a[1]), ParseInt64(a[2]), HistoryOptions::Parse(a[3]));
    const auto venues = listing->exchange->venues;
    for (const Tick& tick : part.rows) {
        if (tick.isTrade) {
            const Trade& trade = tick.trade;
            const char* marks = trade.formT ? trade.corrected ? "TC" : "T" : trade.corrected ? "C" : "";
            Row('T', trade.time, trade.price, trade.size, venues[trade.venue].name, tick.volume, tick.number, marks);
        } else {
            const Quote& quote = tick.quote;
            Row('Q', quote.time, quote.bid, quote.ask, quote.bidSize, quote.askSize, venues[quote.bidVenue].name,
                venues[quote.askVenue].name);
        }
    }
    m_key = part.key;
    return kDone;
}

int LineSession::Bars(Arguments a) {
    const int64_t now = Now();
    const auto listing = m_market.listings.Find(a[0], now);
    if (!listing) return kUnknown;
    const int minutes = ParseInt(a[1]);
    if (minutes < 1 || minutes > kMinutesPerDay) return kNotUnderstood;
    const auto part = History(*listing, now).Bars(minutes, ParseInt64(a[2]), ParseInt64(a[3]), HistoryOptions::Parse(a[4]));
    for (const Bar& bar : part.rows) Row(bar.start, bar.open, bar.high, bar.low, bar.last, bar.volume, bar.trades);
    m_key = part.key;
    return kDone;
}

int LineSession::Days(Arguments a) {
    const int64_t now = Now();
    const auto listing = m_market.listings.Find(a[0], now);
    if (!listing) return kUnknown;
    const int period = ParseInt(a[1]), from = ParseInt(a[2]), end = ParseInt(a[3]);
    const int to = end ? DayOfNumber(end) : listing->exchange->DayAt(now);
    if (period < 0 || period > 2 || from < 0 || !to) return kNotUnderstood;
    const History history(*listing, now);
    const int first = from < 1000000 ? history.FirstOf(Period(period), std::max(from, 1), to) : DayOfNumber(from);
    if (!first) return kNotUnderstood;
    const auto part = history.Days(Period(period), first, to, HistoryOptions::Parse(a[4]));
    for (const Bar& bar : part.rows) Row(bar.start, bar.open, bar.high, bar.low, bar.last, bar.volume, bar.interest, bar.trades);
    m_key = part.key;
    return kDone;
}

int LineSession::Chain(Arguments a) {
    const auto rows = m_market.listings.Chain(a[0], a[1], Now());
    for (const ChainRow& row : rows) {
        const std::string strike = row.strike ? ShortestDouble(row.strike) : "";
        Row(row.symbol, row.underlying, row.expiry, strike, row.side, row.interest, row.code);
    }
    return rows.empty() ? kUnknown : kDone;
}

int LineSession::Convert(Arguments a) {
    const std::string answer = m_market.listings.Convert(a[0], Now());
    if (answer.empty()) return kUnknown;
    Row(answer);
    return kDone;
}

int LineSession::Symbols(Arguments) {
    for (const char* symbol : Listings::Known())
        if (const auto listing = m_market.listings.Find(symbol, Now())) Row(std::string_view(symbol), listing->name);
    return kDone;
}

int LineSession::Ping(Arguments) { return kDone; }

int LineSession::Book(Arguments a) {
    const int64_t now = Now();
    const auto listing = m_market.listings.Find(a[1], now);
    if (!listing) return kUnknown;
    if (std::find(std::begin(kBooks), std::end(kBooks), a[0]) == std::end(kBooks)) return kNotUnderstood;
    if (m_lasting.size() >= kMostLasting && !m_lasting.contains(m_id)) return kTooMany;
    Lasting lasting{std::make_unique<DepthBook>(*listing, a[0]), std::string(a[1]), {}, now};
    SendChanges(m_id, "full", lasting.book->Advance(now));
    m_lasting.insert_or_assign(m_id, std::move(lasting));
    m_goesOn = true;
    return kDone;
}

void LineSession::SendChanges(const std::string& id, const char* kind, const std::vector<DepthChange>& changes) {
    m_id = id;
    size_t left = changes.size();
    for (const auto& [action, row] : changes)
        Row(kind, --left, row.side, action, row.name, row.price, row.size, row.time, row.level, row.orders);
}

int LineSession::News(Arguments a) {
    if (a[0] == "services") {
        for (const NewsService& service : Headlines::Services()) Row(service.code, service.name);
        return kDone;
    }
    if (a[0] == "categories") {
        for (const NewsCategory& category : Headlines::Categories()) Row(category.code, category.path);
        return kDone;
    }
    const int64_t now = Now();
    HeadlineFilter filter{List(a[1]), List(a[2]), List(a[3]), List(a[4])};
    if (a[0] == "live") {
        if (m_lasting.size() >= kMostLasting && !m_lasting.contains(m_id)) return kTooMany;
        m_lasting.insert_or_assign(m_id, Lasting{nullptr, "", std::move(filter), now});
        m_goesOn = true;
        return kDone;
    }
    if (a[0] != "list") return kNotUnderstood;
    const int most = ParseInt(a[5]);
    const int64_t after = a[6].empty() ? 0 : now - std::clamp<int64_t>(ParseInt64(a[6]), 0, now);
    for (const Headline& headline : m_market.news.Find(filter, after, now, most > 0 ? size_t(most) : 100)) SendHeadline(headline);
    return kDone;
}

void LineSession::SendHeadline(const Headline& headline) {
    Row(headline.Key(), headline.time, Joined(headline.symbols), headline.category, headline.service, headline.text);
}

int LineSession::Story(Arguments a) {
    const auto headline = m_market.news.WithKey(a[0]);
    if (!headline || headline->time > Now()) return kUnknown;
    Row(Format("http://127.0.0.1:%d/story/%s", m_market.linePort, headline->Key()));
    for (const std::string& line : m_market.news.Story(*headline)) Row(line);
    return kDone;
}

void LineSession::SendLasting(int64_t now) {
    for (auto& [id, lasting] : m_lasting) {
        if (lasting.done >= now) continue;
        if (lasting.book) {
            const Listing& held = lasting.book->GetListing();
            const bool isNewDay = held.Calendar().DayAt(now) != held.Calendar().DayAt(lasting.done);
            const auto next = isNewDay ? m_market.listings.Successor(lasting.symbol, held, now) : std::nullopt;
            SendChanges(id, "change", next ? lasting.book->Follow(*next, now) : lasting.book->Advance(now));
        } else {
            m_id = id;
            const auto headlines = m_market.news.Find(lasting.filter, lasting.done, now, 1000);
            for (auto headline = headlines.rbegin(); headline != headlines.rend(); ++headline) SendHeadline(*headline);
        }
        lasting.done = now;
    }
}
