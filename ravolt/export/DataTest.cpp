#include "ravolt/export/DataTest.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "client/include/RecordSpan.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/BarTime.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/TableWriter.h"

#include <algorithm>
#include <cstdio>

constexpr uint64_t kQuoteWaitMs = 10000;
constexpr uint64_t kOutageMs = 5 * 60 * 1000, kRefillMs = 20000; // to wait for a lost connection, and for what nobody heard live
constexpr uint64_t kSaveMs = 5000, kSavedBytesPerMs = 100;       // a day's ticks are too long to be written again and again
constexpr int32_t kChunk = 10000;                                // records that are asked for at once, until more are there
constexpr int32_t kWarmUp = 5000;         // records before a study's first row: far older ones no longer change an average
constexpr uint32_t kSettled = 30 / 2;     // units of ETime after a bar's span, by which its last trades have arrived
constexpr uint32_t kTicksSettled = 4 / 2; // and after a second, by which history has all its ticks
constexpr uint32_t kSlept = 90 / 2;       // between two looks, a second apart: a market may run 60 times as fast

std::optional<DataTestSpec> DataTestSpec::Parse(const std::string& line) {
    const size_t equals = line.find('='), bracket = line.find('[', equals);
    if (bracket == line.npos) return {};
    int count = 0, hours = 0, minutes = 0, seconds = 0, read = 0;
    const std::string numbers = Trim(line.substr(bracket));
    std::sscanf(numbers.c_str(), "[%7d ]%n", &count, &read);
    if (!read) std::sscanf(numbers.c_str(), "[%7d ,%4d :%2d :%2d ]%n", &count, &hours, &minutes, &seconds, &read);
    const std::string name = Trim(line.substr(0, equals)), expression = Trim(line.substr(equals + 1, bracket - equals - 1));
    if (size_t(read) != numbers.size() || count < 1 || std::min({hours, minutes, seconds}) < 0 || name.empty() || expression.empty())
        return {};
    const int64_t durationMs = ((hours * 60 + minutes) * 60 + seconds) * int64_t(1000);
    return DataTestSpec{
        .outputPath = PathJoin(GetProgramFolder(), name), .expression = expression, .recordCount = count, .durationMs = durationMs};
}

DataTest::DataTest(DataTestSpec spec, TRecordSet& set)
    : m_spec(std::move(spec)), m_set(set), m_warmUp(IsFormula(m_spec.expression.c_str()) ? kWarmUp : 0), m_startTick(TickCount64()) {
    WriteHeader();
    // Where history and live ticks meet some are missing for a while. Up to here all come with the history.
    if (IsTicks() && !m_spec.durationMs) m_end = pArkwellClient->GetServerETime() - ETime(kTicksSettled);
    m_set.SetSink(this);
    const int32_t unfinished = 1;
    m_set.Init(std::min(m_spec.recordCount, kChunk) + unfinished + m_warmUp, 0);
    if (m_set.GetIntervalDWord() < ETime::kDaily) return;
    for (const std::string& symbol : SymbolsOf(m_spec.expression)) // London's day is over before New York's
        if (TRecordSet* days = pArkwellClient->CreateTRecordSet((symbol + ",D").c_str())) m_days.push_back(days);
}

DataTest::~DataTest() {
    ArkwellClient::DeleteTRecordSet(&m_set);
    for (TRecordSet* days : m_days) ArkwellClient::DeleteTRecordSet(days);
}

void DataTest::WriteHeader() {
    TableWriter titles(',');
    char title[256];
    for (int16_t field = 0; m_set.GetFieldTitle(field, title, sizeof title); ++field) {
        if (!*title) continue;
        m_fields.push_back(field);
        titles.Cell(title);
    }
    m_output = "Bar,Date,Time," + titles.Text() + '\n';
}

void DataTest::Poll() {
    int32_t first = 0, last = 0;
    m_set.GetRecRange(&first, &last);
    if (m_endTick) return Collect(last);
    if (m_set.IsRequestPending()) return;
    // Bars may be there before the quote, which tells how their prices are written, and the float that some studies need.
    const bool quoteMayCome = TickCount64() - m_startTick < kQuoteWaitMs;
    if (quoteMayCome && m_set.GetPriceType(0) == kPriceUndefined) return;
    if (!FindFirstRow(last) && (m_foundRow || quoteMayCome)) return;
    if (!m_spec.durationMs && AwaitsLastTrades(last)) return;
    m_firstRow.time = TimeOf(m_next);
    m_firstRow.amongThose = m_next - FirstAt(m_firstRow.time);
    m_isRenewed = false;
    WriteFinished(last);
    if (!HasRecords() && quoteMayCome) return;
    m_collectedTime = pArkwellClient->GetServerETime();
    m_endTick = TickCount64() + uint64_t(m_spec.durationMs);
    m_hasEnded = !m_spec.durationMs;
    if (IsTicks() && m_spec.durationMs) m_wholeTick = TickCount64() + kRefillMs; // between history and live ticks some are missing
}

// Whether it is the end is decided before the last rows are written: what becomes known in between comes the next time.
void DataTest::Collect(int32_t last) {
    const ETime time = pArkwellClient->GetServerETime(), before = std::exchange(m_collectedTime, time);
    const bool hasSlept = time > before + ETime(kSlept); // the trades between are on their way
    if (hasSlept || !Frame().IsReady()) m_wholeTick = TickCount64() + kRefillMs;
    if (std::exchange(m_isRenewed, false)) WriteAgain();
    const uint64_t now = TickCount64();
    if (!m_end && now >= *m_endTick) m_end = pArkwellClient->GetServerETime();
    const bool lacks = LacksRecords();
    const bool hasEnded = m_end && (lacks ? now >= *m_endTick + kOutageMs : !AwaitsLastTrades(last));
    if (IsTicks() || !lacks) WriteFinished(last); // a bar would be over with a part of its trades
    m_hasEnded = hasEnded;
}

// The window has a record for each span of the session, whether anything was traded in it or not. So older ones are asked for until there
// are enough rows, or nothing older comes.
bool DataTest::FindFirstRow(int32_t last) {
    const auto loaded = LoadedRecords(m_set);
    if (!loaded) return true;
    int32_t missing = m_spec.recordCount;
    m_set.EnterRead();
    for (m_next = std::min(last, loaded->last) + 1; m_next > loaded->first && missing > 0;)
        if (--m_next; HasValue(m_next) && IsFinished(m_next, last)) --missing;
    m_set.LeaveRead();
    m_foundRow = missing < m_spec.recordCount;
    missing += std::max(m_warmUp - (m_next - loaded->first), 0);
    if (missing == 0 || std::exchange(m_oldest, loaded->first) == loaded->first) return true;
    const int32_t there = last - loaded->first + 1;
    m_set.SetNRecs(there + std::min(missing, std::max(there, kChunk)), true); // each answer takes seconds, however little it brings
    return false;
}

bool DataTest::HasValue(int32_t record) const {
    return std::ranges::any_of(m_fields, [&](int16_t field) { return !FieldText(record, field).empty(); });
}

bool DataTest::LacksRecords() const { return TickCount64() < m_wholeTick; }

bool DataTest::HasRowsToSave() const { return HasRecords() && m_output.size() > m_savedSize && TickCount64() >= m_nextSaveTick; }

int DataTest::Save() {
    m_savedSize = m_output.size();
    m_nextSaveTick = TickCount64() + std::max(kSaveMs, m_savedSize / kSavedBytesPerMs);
    CSafeFile file;
    const bool written = file.Open(m_spec.outputPath) && file.Write(m_output) && file.Commit();
    return written ? int(kFileOk) : file.Error();
}

// All are over with the session, a week, a month or a year with its last one. By a setting a day's last bar runs on for its full length.
ETime DataTest::EndOf(int32_t record) const {
    uint32_t open = 0, end = 0;
    record += LeadOf(m_set); // an average with a negative offset is made of later bars
    if (!m_set.GetETime(record, TRecordSet::OpenTime, &open) || !m_set.GetETime(record, TRecordSet::CloseTime, &end))
        return ETime::MaxValue();
    const bool runsOn = m_set.GetIntervalDWord() < ETime::kDaily && !Globals().m_bEnable_MultiMinuteBarSetOption_DivideBarsEvenly;
    if (runsOn) return std::max(end, open + m_set.GetIntervalDWord());
    const bool isDay = m_set.GetIntervalDWord() == ETime::kDaily;
    const uint32_t within =
        isDay ? (ETime(end).GetDate() + ETime::kDay / 2).GetValue() : end; // New York's begins behind the end of Tokyo's
    uint32_t latest = isDay ? end : 0;                                     // a week ends with its last session, not with its span
    for (const TRecordSet* days : m_days) {
        int32_t day = days->GetIndex(within, nullptr);
        if (!isDay && ShownTimeOf(*days, day) >= ETime(end)) --day; // the next month's first session opens the evening before
        if (uint32_t close; days->GetETime(day, TRecordSet::CloseTime, &close)) latest = std::max(latest, close);
    }
    return latest ? latest : end;
}

// Its span is over, and either a newer record has begun or enough time has passed for the last trades to arrive.
bool DataTest::IsFinished(int32_t record, int32_t last) const {
    if (IsTicks()) return !m_end || TimeOf(record) <= *m_end;
    const ETime now = pArkwellClient->GetServerETime(), end = EndOf(record);
    if (end > m_end.value_or(now)) return false;
    if (end + ETime(kSettled) <= now) return true;
    for (double value = 0; ++record <= last;)
        if (std::ranges::any_of(m_fields, [&](int16_t field) { return m_set.GetRecDouble(record, field, &value); })) return true;
    return false;
}

// Right after the close no newer bar tells that the last one has all its trades, and a nightly run is to have it.
bool DataTest::AwaitsLastTrades(int32_t last) const {
    const ETime now = pArkwellClient->GetServerETime(), end = m_end.value_or(now);
    if (m_end && now < end + ETime(kTicksSettled)) return true;
    const auto loaded = LoadedRecords(m_set);
    if (IsTicks() || !loaded) return false;
    m_set.EnterRead();
    int32_t record = std::min(last, loaded->last);
    while (record >= loaded->first && (EndOf(record) > end || !HasValue(record))) --record;
    const bool awaits = record >= loaded->first && !IsFinished(record, last);
    m_set.LeaveRead();
    return awaits;
}

// Volumes are whole numbers here, however the screen shortens them.
std::string DataTest::FieldText(int32_t record, int16_t field) const {
    const uint8_t type = m_set.GetPriceType(field);
    if (double value = 0; (type == kPriceUndefined || type == kPriceCommas) && m_set.GetRecDouble(record, field, &value))
        return Format(type == kPriceCommas ? "%.0f" : "%.10g", value);
    char text[256] = "";
    return m_set.GetRecString(record, field, text, sizeof text) ? text : "";
}

void DataTest::OnChange(TRecordSet*, int code, int32_t, int32_t) {
    constexpr int kAllIsNew = 2;
    m_isRenewed |= code == kAllIsNew;
}

ETime DataTest::TimeOf(int32_t record) const {
    uint32_t time = 0;
    return m_set.GetETime(record, TRecordSet::OpenTime, &time) ? ETime(time) : ETime();
}

int32_t DataTest::FirstAt(ETime time) const {
    int32_t record = m_set.GetIndex(time.GetValue(), nullptr);
    while (time != ETime() && TimeOf(record - 1) == time) --record; // where there is no record there is no time
    return record;
}

void DataTest::WriteAgain() {
    m_next = FirstAt(m_firstRow.time) + m_firstRow.amongThose;
    m_output.resize(m_output.find('\n') + 1);
    m_rows = 0;
    m_savedSize = 0;
}

// A session that opens the evening before has its own day's date.
std::string DataTest::TimeText(int32_t record) const {
    constexpr size_t kDate = 8;
    const std::string text = TimeOf(record).FormatShort();
    return m_set.GetIntervalDWord() == ETime::kDaily ? ShownTimeOf(m_set, record).FormatShort().replace(kDate, text.npos, text, kDate)
                                                     : text;
}

void DataTest::WriteFinished(int32_t last) {
    m_set.EnterRead();
    for (; m_next <= last && IsFinished(m_next, last); ++m_next) {
        TableWriter fields(',');
        bool hasValue = false;
        for (const int16_t field : m_fields) {
            const std::string text = FieldText(m_next, field);
            fields.Cell(text);
            hasValue |= !text.empty();
        }
        if (hasValue) m_output += Format("%d,%s,%s\n", ++m_rows, TimeText(m_next), fields.Text());
    }
    m_set.LeaveRead();
}
