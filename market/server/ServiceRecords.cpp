#include "market/server/ServiceRecords.h"

#include "formats/records/FieldIds.h"
#include "formats/records/FlatBlock.h"
#include "formats/records/HeadlineKey.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

// What a client asks to learn which services it may use; each answer is one list of them.
constexpr struct {
    std::string_view word;
    int list;
} kProfiles[] = {{"VESKCOMMAND_NP", fields::NewsProfile},
                 {"VESKCOMMAND_TP", fields::TickProfile},
                 {"VESKCOMMAND_OP", fields::OtherProfile},
                 {"VESKCOMMAND_HP", fields::HistoryProfile}};

constexpr std::string_view kOfferedFiles[] = {"Specs.tab", "calendars.tab", "misc.tab"};
constexpr int32_t kFileTime = 946684800; // the year 2000: before any installation, so only missing files are fetched

constexpr char kRealTimeStatus[] = "B@";

std::vector<std::string> Services() {
    std::vector<std::string> services;
    for (const std::string& name : PrivateProfileKeys("services", kMarketSettings))
        services.push_back(name + ',' + GetPrivateProfileString("services", name, "1", 0, kMarketSettings));
    if (services.empty())
        for (const Exchange& exchange : Exchanges()) services.push_back(std::string(exchange.name) + ",1");
    return services;
}

CLastRecType RecordOf(char letter, std::string_view key = {}) {
    CLastRecType record;
    record.AddByteField(fields::Letter, uint8_t(letter));
    if (!key.empty()) record.AddStringField(fields::Key, key);
    return record;
}

std::vector<uint8_t> BlockOf(uint16_t type, std::string_view name, std::span<const uint8_t> record) {
    FlatBlockWriter block;
    block.AddGroup(type, name, record);
    return block.Block();
}

void WriteSection(ByteWriter& out, const std::vector<std::string>& texts) {
    constexpr size_t kSectionHead = 4, kLengthAndZero = 3;
    size_t length = kSectionHead;
    for (const std::string& text : texts) length += text.size() + kLengthAndZero;
    out.U16(uint16_t(length));
    out.U16(uint16_t(texts.size()));
    for (const std::string& text : texts) {
        out.U16(uint16_t(text.size() + 1));
        out.TextZ(text);
    }
}

} // namespace

std::optional<CLastRecType> ProfileRecord(const std::string& command) {
    for (const auto& profile : kProfiles) {
        if (command != profile.word && command != std::string(profile.word) + 'U') continue;
        CLastRecType record = RecordOf('Z', command);
        record.AddLongField(fields::ProfileState, 0);
        record.AddLongField(fields::ProfileCode, 0);
        record.AddStringArrayField(profile.list, Services());
        return record;
    }
    return {};
}

CLastRecType PingSymbolRecord() {
    CLastRecType record = RecordOf('Z', "VESKCOMMAND_INFO(PING_SYMBOL)");
    record.AddStringField(fields::PingSymbol, kPingSymbol);
    return record;
}

CLastRecType PingRecord(int64_t now) {
    CLastRecType record = RecordOf('P', kPingSymbol);
    record.AddIntField(fields::TradeTime, kFieldTime, int32_t(now));
    record.AddIntField(fields::ServerTime, kFieldTime, int32_t(now));
    record.AddStringField(fields::ServerName, "Sample market");
    record.AddStringField(fields::PingSymbol, kPingSymbol);
    return record;
}

CLastRecType ListEndRecord(const std::string& list) {
    constexpr int kListEnds = 4;
    CLastRecType record = RecordOf('1');
    record.AddStringField(fields::ListName, list);
    record.AddLongField(fields::ListState, kListEnds);
    return record;
}

std::vector<uint8_t> MessageBlock(std::string_view name, uint16_t kind, const char* text, int32_t value) {
    const MessageRecord message{.kind = kind, .text = text, .flags = MessageRecord::kMarks | MessageRecord::kHasValue, .value = value};
    return BlockOf(kMessageRecord, name, message.Write());
}

// Two text sections, each with its length and count, then 58 bytes of numbers.
std::vector<uint8_t> HeadlineBlock(const Headline& headline) {
    ByteWriter out;
    std::vector<std::string> symbols = headline.symbols;
    symbols.push_back(std::string("#") + headline.category);
    WriteSection(out, symbols);
    WriteSection(out, {headline.text});

    std::tm time{};
    LocalTime(headline.time, time);
    constexpr uint32_t kNumber = 0x80000000, kTimes = 0x3F000000, kValues = 0xC00000, kService = 0x200000, kMarks = 2;
    out.U32(kNumber | kTimes | kValues | kService | kMarks);
    out.U32(0);
    out.U32(StoryNumber(headline.day, headline.number));
    out.I32(headline.day); // the two parts of the story's key
    out.I32(int32_t(headline.number));
    out.U16(uint16_t(time.tm_year + 1900));
    for (int part : {time.tm_mon + 1, time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec}) out.U8(uint8_t(part));
    out.Zeros(7);
    out.Write(kRealTimeStatus, 2);
    out.Zeros(4);
    out.Write(headline.service, 2);
    out.Zeros(16);
    return BlockOf(kHeadlineRecord, HeadlineKey(headline.service, headline.day, headline.number), out.Bytes());
}

std::vector<uint8_t> NewsAlertBlock(const std::string& symbol, const NewsAlert& alert) {
    constexpr uint32_t kLetterAndStatus = 0x402, kTimeDayAndCount = 0xE00000;
    constexpr size_t kLetterAt = 86, kStatusAt = 100, kTimeAt = 114;
    std::tm time{};
    LocalTime(alert.latest, time);
    ByteWriter out;
    out.U32(kLetterAndStatus);
    out.U32(kTimeDayAndCount);
    out.Zeros(kLetterAt - out.Size());
    out.U8('M');
    out.Zeros(kStatusAt - out.Size());
    out.Write(kRealTimeStatus, 2);
    out.Zeros(kTimeAt - out.Size());
    out.U16(uint16_t(time.tm_hour * 100 + time.tm_min));
    out.U8(uint8_t(time.tm_mday));
    out.U8(uint8_t(std::min(alert.count, UINT8_MAX)));
    out.Zeros(FixedRecordSize(kIssueRecord) - out.Size());
    return BlockOf(kIssueRecord, symbol, out.Bytes());
}

std::vector<Mover> RankedByChange(const Listings& listings, int64_t now) {
    std::vector<Mover> movers;
    for (const char* symbol : Listings::Known()) {
        Mover mover{*listings.Find(symbol, now)};
        const History history(mover.listing, now);
        int day = mover.listing.exchange->DayAt(now);
        if (!history.DayBar(day).trades) day = TradingDayBefore(day);
        mover.today = history.DayBar(day);
        mover.previous = PreviousClose(mover.listing, day, history.DayBar(TradingDayBefore(day)).last);
        movers.push_back(std::move(mover));
    }
    std::ranges::stable_sort(movers, std::greater(),
                             [](const Mover& m) { return m.previous ? double(m.today.last) / double(m.previous) : 0; });
    return movers;
}

CLastRecType GainerRecord(const std::string& symbol, const Mover& mover, int64_t now) {
    const auto unit = uint8_t(mover.listing.UnitCode());
    CLastRecType record = RecordOf('U', symbol);
    record.AddByteField(fields::Unit, unit);
    record.AddPriceField(fields::Last, int32_t(mover.today.last), unit);
    record.AddPriceField(fields::Previous, int32_t(mover.previous), unit);
    record.AddLongField(fields::Volume, int32_t(std::min<int64_t>(mover.today.volume, INT32_MAX)));
    record.AddStringField(fields::Symbol, mover.listing.symbol);
    record.AddStringField(fields::LastVenue, mover.listing.exchange->name);
    record.AddStringField(fields::Status, "C@@@@@");
    record.AddIntField(fields::UpdateTime, kFieldTime, int32_t(now));
    return record;
}

std::vector<CLastRecType> FileNotices(int port) {
    std::vector<CLastRecType> notices;
    for (const std::string_view name : kOfferedFiles) {
        CLastRecType& notice = notices.emplace_back(RecordOf('F'));
        notice.AddStringField(fields::FileName, name);
        notice.AddIntField(fields::ExchangeTime, kFieldTime, kFileTime);
        notice.AddStringField(fields::FileAddress, Format("http://127.0.0.1:%d%s", port, kFilesPath));
    }
    return notices;
}

std::optional<std::string> OfferedFile(std::string_view name) {
    std::string content;
    if (!std::ranges::count(kOfferedFiles, name) || !ReadWholeFile(InstallFolder() + "sample/PelText/" + std::string(name), content))
        return {};
    return content;
}

bool IsAccount(const std::string& user, const std::string& password) {
    const std::vector<std::string> users = PrivateProfileKeys("users", kMarketSettings);
    if (users.empty()) return true;
    return std::ranges::count(users, user) && GetPrivateProfileString("users", user, "", 0, kMarketSettings) == password;
}
