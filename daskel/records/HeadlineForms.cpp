// The forms in which headlines come and go.
#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/records/Headline.h"
#include "daskel/records/VeskText.h"
#include "formats/records/FlatBlock.h"
#include "outside/tolbrin/NewsRecords.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

// Where a message of the news server has its parts.
struct CHeadline::MessageLayout {
    size_t listSize, categories, service, values;
};

namespace {

// The record behind the two sections of a binary headline
constexpr size_t kRecordSize = 58;
constexpr size_t kStoryAt = 8, kValue1At = 12, kValue2At = 16, kYearAt = 20, kMonthAt = 22, kStatusAt = 34, kServiceAt = 40;
constexpr uint32_t kHasStory = 0x80000000, kHasTime = 0x20000000, kTimeParts = 0x3F000000, kHasValue1 = 0x800000, kHasValue2 = 0x400000,
                   kHasService = 0x200000, kHasStatus = 0x02;

// The two layouts of the news server's messages are alike up to their list of symbols.
namespace tail = tolbrin::headline_tail;
constexpr size_t kTail = tolbrin::kShortHeadline.Tail(), kTextAt = tolbrin::HeadlineLayout::kText, kTextSize = kTail - kTextAt - 1;
constexpr size_t kTimeAt = kTail + tail::kTime, kSymbolsAt = kTail + tail::kSymbols, kMostWords = 20;
constexpr size_t kServiceCodeSize = 2, kSectionHeadSize = 4;
constexpr char kNoService[] = "NO", kLetter = 'V';
constexpr int kCommaFormNumber = 8;

std::vector<std::string> ReadSection(ByteReader& in) {
    const size_t length = in.U16(), count = in.U16();
    ByteReader section(in.Take(length - std::min(length, kSectionHeadSize)));
    std::vector<std::string> texts;
    while (texts.size() < count && !section.bad) texts.push_back(section.Text(section.U16()));
    if (section.bad) in.bad = true;
    return texts;
}

void WriteSection(ByteWriter& out, std::span<const std::string> texts) {
    const size_t start = out.Size();
    out.U16(0);
    out.U16(uint16_t(texts.size()));
    for (const std::string& text : texts) {
        out.U16(uint16_t(text.size() + 1));
        out.TextZ(text);
    }
    out.Patch16(start, uint16_t(out.Size() - start));
}

// Year, month, day, hour, minute and second, in local time.
using TimeParts = std::array<int, 6>;

std::optional<TimeParts> SplitTime(std::optional<int64_t> time, int offsetMinutes) {
    std::tm local;
    if (!time || !LocalTime(ShiftTimeByMinutes(*time, offsetMinutes), local)) return {};
    return TimeParts{local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec};
}

std::optional<int64_t> ReadTime(std::span<const uint8_t> record) {
    ByteReader in(record.subspan(kYearAt));
    const auto [year, month, day, hour, minute, second] = TimeParts{in.U16(), in.U8(), in.U8(), in.U8(), in.U8(), in.U8()};
    if (!IsValidDateTime(year, month, day, hour, minute, second)) return {};
    const std::tm local{
        .tm_sec = second, .tm_min = minute, .tm_hour = hour, .tm_mday = day, .tm_mon = month - 1, .tm_year = year - 1900, .tm_isdst = -1};
    return ShiftTimeByMinutes(MakeLocal(local), Options().timeZoneOffset);
}

std::string SymbolList(const std::vector<std::string>& symbols, bool roots) {
    std::string list;
    for (const std::string& symbol : symbols)
        if (const std::string name = roots ? MakeRootSymbol(symbol) : symbol; !name.empty()) list += (list.empty() ? "[" : " ") + name;
    return list.empty() ? list : list + "] ";
}

} // namespace

bool CHeadline::LoadBinary(std::span<const uint8_t> body, BinaryLayout) {
    ByteReader in(body);
    for (const std::string& symbol : ReadSection(in)) AddSymbol(symbol);
    if (const std::vector<std::string> texts = ReadSection(in); !texts.empty()) m_news.text = texts[0];
    const auto record = in.Take(kRecordSize);
    if (in.bad) {
        WriteLog("Bad Headline Record: too short");
        return false;
    }

    const uint32_t present = Get32le(record.data());
    const std::string service = present & kHasService ? ByteReader(record.subspan(kServiceAt)).Text(kServiceCodeSize) : "";
    if (service.empty()) WriteLog("Bad Headline Record: No Service..");
    SetServiceCode(service.empty() ? kNoService : service);
    if (present & kHasStory) m_news.storyNumber = std::to_string(int32_t(Get32le(&record[kStoryAt])));
    if (present & kHasValue1) m_news.value1 = int32_t(Get32le(&record[kValue1At]));
    if (present & kHasValue2) m_news.value2 = int32_t(Get32le(&record[kValue2At]));
    if (present & kHasStatus) m_status = {record[kStatusAt], record[kStatusAt + 1]};
    issue.LoadBinary(record, Options().timeZoneOffset, BinaryLayout::Headline, issue.source);
    if (issue.source & kFromFile) m_status[0] &= uint8_t(~kRealTimeBit);
    if (!(present & kHasTime)) return true;

    m_news.time = ReadTime(record);
    return m_news.time.has_value();
}

bool CHeadline::LoadNewsMessage(std::span<const uint8_t> body, std::string_view key) {
    return LoadMessage(body, key, {.listSize = 40, .categories = 192, .service = 232, .values = 252});
}

bool CHeadline::LoadNewsMessage2(std::span<const uint8_t> body, std::string_view key) {
    return LoadMessage(body, key, {tail::kListWidth, kTail + tail::kCategories, kTail + tail::kServices, kTail + tail::kKeyFirst});
}

bool CHeadline::LoadMessage(std::span<const uint8_t> body, std::string_view key, const MessageLayout& layout) {
    ByteReader in(body);
    in.Seek(layout.values);
    m_news.value1 = in.I32();
    m_news.value2 = in.I32();
    if (in.bad) return false; // all else lies before them
    const auto textAt = [&](size_t at, size_t size) { return ByteReader(body.subspan(at)).Text(size); };

    for (const std::string& word : SplitToArray(Upper(Trim(textAt(layout.categories, layout.listSize))), ' ', kMostWords))
        if (!Trim(word).empty()) AddSymbol('#' + Trim(word));
    for (const std::string& word : SplitToArray(Trim(textAt(kSymbolsAt, layout.listSize)), ' ', kMostWords)) AddSymbol(Trim(word));
    m_news.text = textAt(kTextAt, kTextSize);
    std::ranges::replace(m_news.text, '/', '\\'); // a slash begins a record in the text form
    const std::string service = textAt(layout.service, tail::kServicesWidth);
    SetServiceCode(service.empty() ? kNoService : service);
    if (key.size() > kServiceCodeSize) m_news.storyNumber = key.substr(kServiceCodeSize);
    if (const int64_t time = int32_t(Get32le(&body[kTimeAt])); IsValidTimeValue(time)) m_news.time = time;
    m_status = {'B', '@'};
    return true;
}

int CHeadline::MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    if ((outputFlags & kOutComma) || !(outputFlags & kOutBinary)) return MakeTextForm(outputFlags, buffer, options);
    FlatBlockWriter block;
    return block.AddGroup(kHeadlineRecord, GetSymbol(), BinaryBody(outputFlags, options.offsetMinutes)) ? CopyBlock(block.Block(), buffer)
                                                                                                        : 0;
}

std::vector<uint8_t> CHeadline::BinaryBody(uint32_t outputFlags, int offsetMinutes) const {
    std::array<uint8_t, kRecordSize> record{};
    uint32_t present = kHasService | kHasStatus;
    const auto put = [&](size_t at, uint32_t flag, std::optional<int32_t> value) {
        if (!value) return;
        present |= flag;
        Put32le(&record[at], uint32_t(*value));
    };
    if (!m_news.storyNumber.empty()) put(kStoryAt, kHasStory, ParseInt(m_news.storyNumber));
    put(kValue1At, kHasValue1, m_news.value1);
    put(kValue2At, kHasValue2, m_news.value2);
    if (const auto parts = SplitTime(m_news.time, offsetMinutes)) {
        present |= kTimeParts;
        Put16le(&record[kYearAt], uint16_t(parts->front()));
        std::copy(parts->begin() + 1, parts->end(), &record[kMonthAt]);
    }
    std::ranges::copy(m_news.service.size() == kServiceCodeSize ? m_news.service : std::string(kNoService), &record[kServiceAt]);
    std::ranges::copy(m_status, &record[kStatusAt]);
    if (outputFlags & kOutImage) record[kStatusAt] &= uint8_t(~kRealTimeBit);
    Put32le(record.data(), present);
    issue.FillBinary(record, offsetMinutes, BinaryLayout::Headline);

    ByteWriter out;
    WriteSection(out, m_news.symbols);
    WriteSection(out, {&m_news.text, m_news.text.empty() ? 0u : 1u});
    out.Write(record.data(), record.size());
    return out.Release();
}

int CHeadline::MakeTextForm(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    const char letter = options.letter ? options.letter : kLetter;
    VeskText out(outputFlags);
    const auto writeTime = [&] {
        const auto parts = SplitTime(m_news.time, 0);
        for (size_t i = 0; i < TimeParts().size(); ++i) out.Int(parts ? MaybeNumber((*parts)[i]) : std::nullopt);
    };
    const auto stamp = [](bool set, int64_t time) { return set ? std::optional(time) : std::nullopt; };

    if (outputFlags & kOutComma) {
        out.Raw(Format("%d,", kCommaFormNumber)).String(m_news.storyNumber);
        writeTime();
        out.String(m_news.service).Raw(SymbolList(m_news.symbols, false)).String(m_news.text).TickByte(uint8_t(letter));
        out.DateAndTime(stamp(issue.tradeTimeSet, issue.tradeTime), options.offsetMinutes);
        out.FlagByte(m_status[0]).TickByte(m_status[1]).Separator(2);
        out.DateAndTime(stamp(issue.updateTimeSet, issue.updateTime), options.offsetMinutes);
    } else {
        out.Raw(Format("/@@a,%c,", letter)).FlagByte(m_status[0]).TickByte(m_status[1]);
        writeTime();
        out.String(m_news.storyNumber).String(m_news.service).Raw(SymbolList(m_news.symbols, true)).Raw(m_news.text);
    }
    return out.EndLine(buffer);
}
