#include "client/operators/bars/BarOperator.h"

#include "ECommon/EPrice.h"
#include "client/operators/CustomPriceTypeOperator.h"
#include "client/operators/SeriesParameters.h"
#include "client/operators/SessionServices.h"
#include "client/refdata/Property.h"
#include "client/refdata/RefData.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/ParsedSymbol.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

constexpr uint32_t kHistoricAfter = 300 / 2; // units of ETime

struct FieldRow {
    const char* name;
    int kind; // -1: that of the prices
    double BarRecord::*value;
};
constexpr FieldRow kFields[kBarFieldCount] = {
    {"Open", -1, &BarRecord::open},
    {"High", -1, &BarRecord::high},
    {"Low", -1, &BarRecord::low},
    {"Close", -1, &BarRecord::close},
    {"Volume", kFieldDoubles, &BarRecord::volume}, // that of an index or a year needs more than 32 bits
    {"OpenInt", kFieldDWords, &BarRecord::openInterest},
    {"CorpActs", kFieldWords, nullptr},
    {"CorpActsN", kFieldDoubles, nullptr},
    {"CorpActsD", kFieldDoubles, nullptr},
    {"AvgHL", -1, &BarRecord::avgHL},
    {"AvgHLC", -1, &BarRecord::avgHLC},
    {"AvgOHLC", -1, &BarRecord::avgOHLC},
    {"AvgOC", -1, &BarRecord::avgOC},
};
bool IsPrice(int16_t field) { return field >= 0 && field < kBarFieldCount && kFields[field].kind < 0; }
bool IsCount(int16_t field) { return field == kBarVolume || field == kBarOpenInt; }
uint32_t ToCount(double value) { return uint32_t(std::clamp(value, 0.0, double(UINT32_MAX))); }

void Set(double& average, double value) {
    if (!std::isnan(value)) average = value;
}

} // namespace

void BarRecord::Average() {
    Set(avgHL, (high + low) / 2);
    Set(avgHLC, (high + low + close) / 3);
    Set(avgOHLC, (open + high + low + close) / 4);
    Set(avgOC, (open + close) / 2);
}

void BarRecord::AddEarlier(const BarRecord& earlier) {
    time = earlier.time;
    open = earlier.open;
    high = std::fmax(high, earlier.high);
    low = std::fmin(low, earlier.low);
    if (std::isnan(volume))
        volume = earlier.volume;
    else if (!std::isnan(earlier.volume))
        volume += earlier.volume;
    Average();
}

BarOperator::BarOperator(uint16_t type, SessionServices& session, FieldKind priceKind)
    : MultiThreadedOperator(type, session), m_priceKind(priceKind) {}

static bool HasBarsAcrossTheClose(const OpRequest& request) {
    const uint32_t interval = request.GetInterval().eTime;
    SessionInfo sessions;
    return interval != ETime::kTicks && interval < ETime::kDaily && sessions.Init(request.GetHoursQuery())
           && !sessions.AllLengthsDivisibleBy(int(interval / ETime::kMinute));
}

bool BarOperator::Parse(const OpRequest& request) {
    m_request = request;
    m_symbol = m_session.GetEASymbol(request.GetSymbol(), &m_delayed, nullptr);
    if (!m_symbol) return false;
    AskByShortName(m_symbol);
    // Before the time index is made: calendars are shared without a look at the symbol.
    if (request.GetInterval().wSessionID == 0 && !ChooseHours()) return false;
    m_endsAtClose = GetPropertyInt(request.GetParms(), kEndsAtClose) && HasBarsAcrossTheClose(m_request);
    m_historic = request.GetTimeRange().eTimeZ + kHistoricAfter < m_session.GetServerETime();
    return true;
}

// "&Hours=XYZ - IBM" is said of a line over that chart: its records have the same times, whatever its own symbol's trading hours.
bool BarOperator::ChooseHours() {
    EInterval interval = m_request.GetInterval();
    if (const std::string chart = GetPropertyText(m_request.GetParms(), "&Hours"); chart.empty()) {
        interval.wSessionID = m_session.GetSessionInfoID(m_symbol);
    } else {
        OpRequest request = m_request;
        request.SetParms("");
        const bool parsed = request.Parse(chart.c_str());
        const std::unique_ptr<TRecordSet> set(parsed ? m_session.CreateTRecordSetFromExpr(request, TRecordSet::WholeSeries) : nullptr);
        if (!set) return false;
        interval.wSessionID = set->GetOperator()->GetSessionID();
    }
    m_request.SetInterval(interval);
    return true;
}

// An option is split with its stock.
static std::string SplitSymbol(const std::string& symbol) {
    const size_t prefix = symbol.find(':') + 1; // 0 without one
    const std::string stock = StockOfOption(symbol.substr(prefix));
    return stock.empty() ? symbol : stock;
}

bool BarOperator::Create() {
    for (const FieldRow& field : kFields)
        if (!m_fields.AddField(field.name, field.kind < 0 ? m_priceKind : field.kind, field.value == &BarRecord::close ? 0x80000000 : 0))
            return false;
    std::string symbol;
    if (m_session.GetSymbolText(m_symbol, symbol)) m_corpActsId = TheRefData().corpActions.GetSymbolId(SplitSymbol(symbol).c_str());
    if (m_corpActsId && !m_hours.Init(m_request.GetHoursQuery())) return false;
    return m_index.Init(m_request, m_session);
}

void BarOperator::OnTimer(uint32_t clock) { ExpireOnTimer(*this, m_deleteTimer, clock); }

void BarOperator::OnUserDetached(int left) {
    if (left == 0) StartKeepAlive(Param::CacheBars, Param::BarCacheSeconds);
}

// A live series doesn't serve a range that has ended, and the other way round: the one would move, the other never. A range that runs
// up to now has nothing before its beginning, so it serves only its like.
int BarOperator::Compare(const Operator& other) const {
    const auto key = [](const BarOperator& op) {
        const ETimeRange& range = op.m_request.GetTimeRange();
        const ETime begin = op.m_historic || range.type == ETimeRange::ETRT_RANGE ? range.eTimeA : ETime(),
                    end = op.m_historic ? range.eTimeZ : ETime();
        return std::tuple(op.m_symbol, op.m_request.GetInterval(), op.m_endsAtClose, op.m_delayed, op.m_historic, begin, end);
    };
    const auto order = key(*this) <=> key(static_cast<const BarOperator&>(other));
    return order < 0 ? -1 : order > 0;
}

uint8_t BarOperator::GetMinutesDelayed() const { return m_delayed ? m_session.GetDelayMinutes(m_symbol) : uint8_t(0); }

std::optional<std::string> BarOperator::GetFieldTitle(int16_t field) const {
    return field >= 0 && field < kBarFieldCount ? std::optional(kFields[field].name) : std::nullopt;
}

std::string BarOperator::GetTitle() const {
    std::string title;
    if (!m_session.GetSymbolTitle(m_symbol, title)) return "";
    const uint8_t minutes = GetMinutesDelayed();
    return minutes ? title + Format(" {D%d}", minutes) : title;
}

std::string BarOperator::GetExpr(bool) const {
    std::string text;
    m_session.GetSymbolText(m_symbol, text);
    return text;
}

// Reading

uint8_t BarOperator::UnitType() const { return m_priceType == kPriceUndefined ? uint8_t(kPriceDecimal2) : m_priceType; }

bool BarOperator::GetRecDWord(int32_t record, int16_t field, uint32_t* out) const {
    const bool volume = field == kBarVolume;
    if (!volume && (!IsPrice(field) || m_priceKind != kFieldDoubles)) return m_fields.GetDWord(record, field, out);
    double value;
    if (!m_fields.GetDouble(record, field, &value)) return false;
    *out = volume ? ToCount(value) : uint32_t(DoubleToPrice(value, UnitType()));
    return true;
}

bool BarOperator::GetRecDouble(int32_t record, int16_t field, double* out) const {
    if (!IsPrice(field) || m_priceKind == kFieldDoubles) return m_fields.GetDouble(record, field, out);
    uint32_t value;
    if (!m_fields.GetDWord(record, field, &value)) return false;
    *out = PriceToDouble(int32_t(value), UnitType());
    return true;
}

void BarOperator::ReadColumn(int32_t first, int16_t field, std::span<double> out) const {
    m_fields.ReadColumn(first, field, out);
    if (!IsPrice(field) || m_priceKind == kFieldDoubles) return;
    for (double& value : out)
        if (!std::isnan(value)) value = PriceToDouble(int32_t(uint32_t(value)), UnitType());
}

bool BarOperator::GetRecSummary(int32_t record, BarSummary* out) const {
    BarSummary summary;
    for (int16_t field = 0; field < kBarFieldCount; ++field)
        if (GetRecDouble(record, field, &summary.v[field])) summary.present |= 1u << field;
    if (!summary.present) return false;
    summary.priceType = m_priceType;
    m_index.GetETime(record, TRecordSet::CloseTime, &summary.time);
    *out = summary;
    return true;
}

uint8_t BarOperator::GetPriceType(int16_t field) const {
    if (field >= kBarCorpActs && field <= kBarCorpActsD) return kPriceWhole;
    return IsCount(field) ? uint8_t(kPriceCommas) : m_priceType;
}

// Writing

// Tokyo's day opens on New York's evening before. Bars of a day and more come with their date.
ETime BarOperator::TradingDayOf(ETime time) const {
    uint32_t open = 0;
    if (GetIntervalDWord() >= ETime::kDaily || !m_index.GetETime(m_index.GetIndex(time, nullptr), TRecordSet::OpenTime, &open)) return time;
    m_hours.Seek(open + 1, false); // the open itself may also be the close of the session before
    return m_hours.GetTradingDay();
}

// With the day's first main session; a series of extended hours alone has none and takes its first session.
bool BarOperator::OpensItsDay(int32_t record) const {
    constexpr uint16_t kMainSession = 1;
    if (GetIntervalDWord() >= ETime::kDaily) return true;
    uint32_t open = 0;
    if (!m_index.GetETime(record, TRecordSet::OpenTime, &open)) return false;
    m_hours.Seek(open + 1, false);
    const ETime day = m_hours.GetTradingDay();
    const uint16_t kind = m_hours.GetInfo();
    if (m_hours.GetOpen() != ETime(open) || (kind != kMainSession && m_request.GetHoursQuery().kindMask & kMainSession)) return false;
    for (ETime later = open; m_hours.StepBack(), m_hours.GetOpen() < later && m_hours.GetTradingDay() == day; later = m_hours.GetOpen())
        if (m_hours.GetInfo() == kind) return false;
    return true;
}

double BarOperator::SplitFactor(ETime time) const {
    double factor = 1;
    if (m_corpActsId) TheRefData().corpActions.GetFactor(m_corpActsId, TradingDayOf(time), factor);
    return factor;
}

void BarOperator::MarkSplit(const BarRecord& bar) {
    double first, second;
    uint16_t packed;
    if (!m_corpActsId || !TheRefData().corpActions.IsSplitDate(m_corpActsId, TradingDayOf(bar.time), first, second, packed)) return;
    if (!OpensItsDay(bar.record)) return; // else the legend is written over itself
    m_fields.SetDWord(bar.record, kBarCorpActs, packed);
    m_fields.SetDouble(bar.record, kBarCorpActsD, first);
    m_fields.SetDouble(bar.record, kBarCorpActsN, second);
}

void BarOperator::WriteBar(const BarRecord& bar) {
    for (int16_t field = 0; field < kBarFieldCount; ++field) {
        if (!kFields[field].value) continue;
        const double value = bar.*kFields[field].value;
        if (std::isnan(value)) continue;
        if (field == kBarVolume)
            m_fields.SetDouble(bar.record, field, std::round(std::max(value, 0.0)));
        else if (field == kBarOpenInt)
            m_fields.SetDWord(bar.record, field, ToCount(value));
        else if (m_priceKind == kFieldDoubles)
            m_fields.SetDouble(bar.record, field, value);
        else
            m_fields.SetDWord(bar.record, field, uint32_t(int32_t(value)));
    }
}

void BarOperator::BarWriter::Add(const BarRecord& bar) {
    if (bar.record == kNoRecord) return;
    if (bar.record == m_joined.record) return m_joined.AddEarlier(bar);
    Finish();
    m_joined = bar;
}

BarOperator::Range BarOperator::BarWriter::Finish() {
    if (m_joined.record == kNoRecord) return m_written;
    m_target.WriteBar(m_joined);
    m_written.first = m_joined.record;
    if (m_written.last == kNoRecord) m_written.last = m_joined.record;
    return m_written;
}

void BarOperator::ClearBars() {
    for (int16_t field = 0; field < kBarFieldCount && m_count; ++field) m_fields.ClearRange(field, m_dataFirst, m_dataLast);
    m_count = 0;
}
