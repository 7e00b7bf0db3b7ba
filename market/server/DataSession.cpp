#include "market/server/DataSession.h"

#include "formats/records/FieldIds.h"
#include "formats/records/RecordCodec.h"
#include "formats/records/RecordProtocol.h"
#include "formats/records/RecordStream.h"
#include "market/server/WebPages.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr char kSettings[] = "market.ini"; // [users] name=password, [services] name=value
constexpr char kPingSymbol[] = "$PING";
constexpr uint8_t kHeartbeat = 60, kHeartbeatFactor = 3; // seconds; how many of them a client waits
constexpr size_t kMostFeeds = 5000, kMostPacked = 24000;
constexpr int32_t kFeedUp = 0x100;

constexpr int kListEnds = 4;

// What a client asks to learn which services it may use; each answer is one list of them.
constexpr struct {
    std::string_view word;
    int list;
} kProfiles[] = {{"VESKCOMMAND_NP", fields::NewsProfile},
                 {"VESKCOMMAND_TP", fields::TickProfile},
                 {"VESKCOMMAND_OP", fields::OtherProfile},
                 {"VESKCOMMAND_HP", fields::HistoryProfile}};

std::vector<std::string> Services() {
    std::vector<std::string> services;
    for (const std::string& name : PrivateProfileKeys("services", kSettings))
        services.push_back(name + ',' + GetPrivateProfileString("services", name, "1", 0, kSettings));
    if (services.empty())
        for (const Exchange& exchange : Exchanges()) services.push_back(std::string(exchange.name) + ",1");
    return services;
}

} // namespace

void DataSession::Run() {
    if (!ExchangeHeaders()) return;
    m_time = Now();
    while (m_peer.Receive(m_feeds.empty() && !m_news && !m_ping ? 1000 : 100)) {
        if (!TakeRequests()) return;
        Advance(Now());
        // A client gives up on a server from which it hears nothing for too long.
        if (m_blocks.empty() && TickCount64() - m_lastSent > kHeartbeat * 500u)
            SendMessage("MESSAGE_STATUS", MessageRecord::FeedState, "Status. ", kFeedUp);
        Flush();
    }
}

bool DataSession::ExchangeHeaders() {
    ConnectionHeader header;
    int size;
    for (;;) {
        const std::string_view input = m_peer.Input();
        if (input.starts_with("GET ")) {
            ServePage(m_peer, m_market);
            return false;
        }
        size = header.Read({reinterpret_cast<const uint8_t*>(input.data()), input.size()});
        if (size > 0) break;
        const size_t before = input.size();
        if (size < 0 || !m_peer.Receive(10000) || m_peer.Input().size() == before) return false;
    }
    m_peer.Use(size_t(size));
    header.status = Judge(header.user, header.password);
    header.program = "Sample market";
    header.protocol = "*v02";
    header.time = uint32_t(Now());
    header.build = 200;
    header.heartbeat = kHeartbeat;
    header.heartbeatFactor = kHeartbeatFactor;
    header.password.clear();
    const std::vector<uint8_t> answer = header.Write();
    m_lastSent = TickCount64();
    return m_peer.Send({reinterpret_cast<const char*>(answer.data()), answer.size()}) && header.status == kAccepted;
}

int32_t DataSession::Judge(const std::string& user, const std::string& password) const {
    const std::vector<std::string> users = PrivateProfileKeys("users", kSettings);
    if (users.empty()) return kAccepted;
    const bool known = std::find(users.begin(), users.end(), user) != users.end();
    return known && GetPrivateProfileString("users", user, "", 0, kSettings) == password ? kAccepted : kWrongUser;
}

bool DataSession::TakeRequests() {
    for (;;) {
        const std::string_view input = m_peer.Input();
        if (input.size() < kRecordHeadSize) return true;
        RecordHead head;
        if (!ReadRecordHead({reinterpret_cast<const uint8_t*>(input.data()), input.size()}, head)) return false;
        // A data-manager program sends texts of up to 179 characters, its own clients shorter ones.
        if (head.length < kRecordHeadSize || head.length > kRecordHeadSize + 180) return false;
        if (input.size() < head.length) return true;
        std::string text(input.substr(kRecordHeadSize, head.length - kRecordHeadSize));
        text.resize(std::min(text.size(), text.find('\0')));
        m_peer.Use(head.length);
        Answer(head.flags, std::move(text));
    }
}

void DataSession::Answer(uint32_t kind, std::string text) {
    if (kind == kUnsubscribeAll) {
        m_feeds.clear();
        m_news = m_ping = 0;
        return;
    }
    if (kind > kUnsubscribeAll && kind != kRefresh) return;
    text = Trim(std::string_view(text).substr(0, text.find('['))); // options for the data-manager program stand in brackets
    if (text.starts_with("101,")) {
        const std::vector<std::string> words = Split(text, ',');
        for (size_t i = 1; i + 1 < words.size(); i += 2)
            if (ParseInt(words[i]) == fields::Command) AnswerCommand(words[i + 1], words);
    } else if (text.starts_with("VESKCOMMAND_")) {
        if (kind != kUnsubscribe) AnswerCommand(text, {});
    } else if (text == "MESSAGE_STATUS") {
        SendMessage(text, MessageRecord::FeedState, "Status. ", kFeedUp);
    } else if (text == kPingSymbol) {
        m_ping = kind == kUnsubscribe ? 0 : Now();
    } else if (text.starts_with("LIST_") || text.starts_with("ALL_")) {
        if (kind != kUnsubscribe)
            AnswerList(text);
        else if (text == "ALL_HEADLINE")
            m_news = 0;
        if (text == "ALL_HEADLINE" && kind == kSubscribe) m_news = Now();
    } else if (!text.empty() && !text.starts_with("$DK")) { // those are the client's own counters
        AskSymbol(kind, text);
    }
}

void DataSession::AnswerCommand(const std::string& word, const std::vector<std::string>& words) {
    for (const auto& profile : kProfiles) {
        if (word != profile.word && word != std::string(profile.word) + 'U') continue;
        CLastRecType record;
        record.AddByteField(fields::Letter, 'Z');
        record.AddStringField(fields::Key, word);
        record.AddLongField(fields::ProfileState, 0);
        record.AddLongField(fields::ProfileCode, 0);
        record.AddStringArrayField(profile.list, Services());
        SendRecord(record);
        return;
    }
    if (word == "VESKCOMMAND_INFO" && std::find(words.begin(), words.end(), "PING_SYMBOL") != words.end()) {
        CLastRecType record;
        record.AddByteField(fields::Letter, 'Z');
        record.AddStringField(fields::Key, "VESKCOMMAND_INFO(PING_SYMBOL)");
        record.AddStringField(fields::PingSymbol, std::string_view(kPingSymbol));
        SendRecord(record);
    }
}

void DataSession::AnswerList(const std::string& list) {
    const int64_t now = Now();
    if (list == "ALL_HEADLINE") {
        const auto headlines = m_market.news.Find({}, 0, now, 50);
        for (auto headline = headlines.rbegin(); headline != headlines.rend(); ++headline) SendHeadline(*headline);
    } else {
        std::vector<std::string> symbols(Listings::Known().begin(), Listings::Known().end());
        if (list == "LIST_GAINER" || list == "ALL_GAINER") { // by today's change
            std::vector<std::pair<double, std::string>> changes;
            for (const std::string& symbol : symbols) {
                const Listing listing = *m_market.listings.Find(symbol, now);
                const History history(listing, now);
                const int today = listing.exchange->DayAt(now);
                const auto days = history.Days(Period::Day, history.FirstOf(Period::Day, 2, today), today, {}).rows;
                changes.emplace_back(days.size() == 2 ? -double(days[1].last) / double(days[0].last) : 0, symbol);
            }
            std::sort(changes.begin(), changes.end());
            for (size_t i = 0; i < symbols.size(); ++i) symbols[i] = changes[i].second;
        }
        for (const std::string& symbol : symbols)
            QuoteFeed(*m_market.listings.Find(symbol, now), symbol, now).Image([&](const CLastRecType& record) { SendRecord(record); });
    }
    CLastRecType end;
    end.AddByteField(fields::Letter, '1');
    end.AddStringField(fields::ListName, list);
    end.AddLongField(fields::ListState, kListEnds);
    SendRecord(end);
}

void DataSession::AskSymbol(uint32_t kind, const std::string& symbol) {
    const auto known = m_feeds.find(symbol);
    if (kind == kUnsubscribe) {
        if (known != m_feeds.end()) m_feeds.erase(known);
        return;
    }
    const auto take = [&](const CLastRecType& record) { SendRecord(record); };
    if (known != m_feeds.end()) {
        known->second->Image(take);
        return;
    }
    auto listing = m_market.listings.Find(symbol, m_time);
    if (!listing || m_feeds.size() >= kMostFeeds) {
        SendMessage(symbol, MessageRecord::NoData, "No Data.", 1);
        return;
    }
    auto feed = std::make_unique<QuoteFeed>(std::move(*listing), symbol, m_time);
    feed->Image(take);
    if (kind == kSubscribe) m_feeds.emplace(symbol, std::move(feed));
}

void DataSession::Advance(int64_t now) {
    if (now <= m_time) return;
    m_time = now;
    for (auto& [symbol, feed] : m_feeds) feed->Advance(now, [&](const CLastRecType& record) { SendRecord(record); });
    if (m_news) {
        const auto headlines = m_market.news.Find({}, m_news, now, 1000);
        for (auto headline = headlines.rbegin(); headline != headlines.rend(); ++headline) SendHeadline(*headline);
        m_news = now;
    }
    if (m_ping && now >= m_ping) {
        m_ping = now + 60;
        CLastRecType record;
        record.AddByteField(fields::Letter, 'P');
        record.AddStringField(fields::Key, std::string_view(kPingSymbol));
        record.AddIntField(fields::TradeTime, kFieldTime, int32_t(now));
        record.AddIntField(fields::ServerTime, kFieldTime, int32_t(now));
        record.AddStringField(fields::ServerName, "Sample market");
        record.AddStringField(fields::PingSymbol, std::string_view(kPingSymbol));
        SendRecord(record);
    }
}

void DataSession::SendRecord(const CLastRecType& record) {
    m_blocks.push_back(record.ToBlock());
    if (m_blocks.size() >= 1000) Flush();
}

void DataSession::SendMessage(std::string_view name, uint16_t kind, const char* text, int32_t value) {
    MessageRecord message{.kind = kind, .text = text, .flags = MessageRecord::kMarks | MessageRecord::kHasValue, .value = value};
    FlatBlockWriter block;
    block.AddMessage(name, message);
    SendBlock(block.Block());
}

// Two text sections, each with its length and count, then 58 bytes of numbers.
void DataSession::SendHeadline(const Headline& headline) {
    ByteWriter out;
    const auto section = [&](const std::vector<std::string>& texts) {
        size_t length = 4;
        for (const std::string& text : texts) length += text.size() + 3;
        out.U16(uint16_t(length));
        out.U16(uint16_t(texts.size()));
        for (const std::string& text : texts) {
            out.U16(uint16_t(text.size() + 1));
            out.TextZ(text);
        }
    };
    std::vector<std::string> symbols = headline.symbols;
    symbols.push_back(std::string("#") + headline.category);
    section(symbols);
    section({headline.text});

    std::tm time{};
    LocalTime(headline.time, time);
    constexpr uint32_t kNumber = 0x80000000, kTimes = 0x3F000000, kValues = 0xA00000 | 0x400000, kService = 0x200000, kMarks = 2;
    out.U32(kNumber | kTimes | kValues | kService | kMarks);
    out.U32(0);
    out.I32(headline.day * 1000 + int32_t(headline.number));
    out.I32(headline.day); // the two parts of the story's key
    out.I32(int32_t(headline.number));
    out.U16(uint16_t(time.tm_year + 1900));
    for (int part : {time.tm_mon + 1, time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec}) out.U8(uint8_t(part));
    out.Zeros(7);
    out.Write("B@", 2);
    out.Zeros(4);
    out.Write(headline.service, 2);
    out.Zeros(16);

    FlatBlockWriter block;
    block.AddGroup(kHeadlineRecord, "ALL_HEADLINE", out.Bytes());
    SendBlock(block.Block());
}

void DataSession::Flush() {
    if (m_blocks.empty()) return;
    const uint32_t time = uint32_t(Now());
    std::vector<std::vector<uint8_t>> records;
    for (const auto& block : m_blocks) records.push_back(MakeRecord(block, ++m_sequence, time));
    m_blocks.clear();

    // "Mixed" takes the codings in turn, so that a reader meets all of them.
    static constexpr BlockCoding kTurns[] = {BlockCoding::Plain, BlockCoding::Runs, BlockCoding::Imploded, BlockCoding::Packed};
    const BlockCoding coding = m_market.coding == BlockCoding::Mixed ? kTurns[m_batches++ % std::size(kTurns)] : m_market.coding;
    std::string out;
    const auto add = [&](const std::vector<uint8_t>& bytes) { out.append(reinterpret_cast<const char*>(bytes.data()), bytes.size()); };
    if (coding == BlockCoding::Packed) {
        for (size_t first = 0; first < records.size();) {
            size_t last = first, size = 0;
            while (last < records.size() && (last == first || size + records[last].size() <= kMostPacked)) size += records[last++].size();
            add(PackRecords(std::span(records).subspan(first, last - first), ++m_packet));
            first = last;
        }
    } else {
        for (const auto& record : records)
            add(CodeBlock(record, coding == BlockCoding::Runs ? kRunLength : coding == BlockCoding::Imploded ? kImploded : kPlain));
    }
    m_peer.Send(out);
    m_lastSent = TickCount64();
}
