#include "client/indicators/OpOptVol.h"

#include "ECommon/EPrice.h"
#include "client/indicators/Calls.h"
#include "client/operators/SessionServices.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"

#include <cmath>

static const OperatorMakerFor<OpOptVol> s_maker(OP_OPTVOL);

void OpOptVol::Range::Include(const Range& other) {
    first = std::min(first, other.first);
    last = std::max(last, other.last);
}

OpOptVol::OpOptVol(uint16_t type, SessionServices& session) : CustomPriceTypeOperator(type, session, kPriceWhole) {}

bool OpOptVol::Parse(const OpRequest& request) {
    m_request = request;
    const std::string arguments = BetweenBrackets(request);
    CTokenizer tokens(arguments.c_str(), ",");
    const char* inner = tokens.NextTokenOutsideParens();
    if (!m_template.ParseWithin(request, inner)) return false;
    m_templateText = inner;
    m_path = arguments.substr(size_t(tokens.GetPosition())); // commas and all
    return !m_path.empty();
}

// The path comes from an expression, which may come from a stranger's layout, and the lines go to the servers: so only symbol lists are
// read. Devices and pipes, which might never end, have no size.
static bool ReadSymbolList(const std::string& path, std::string& text) {
    const auto read = [&](const std::string& file) {
        FileStatusInfo status;
        return !IsFolder(file) && FileStatus(file, status) && status.size > 0 && ReadWholeFile(file, text);
    };
    const std::string lower = Lower(path);
    if (lower.ends_with(".sym")) return read(path.substr(0, path.rfind('.')) + ".syn") || read(path); // the companion goes first
    return lower.ends_with(".syn") && read(path);
}

void OpOptVol::ReadList(const std::string& text) {
    Side side = Calls;
    for (const std::string& line : Split(Upper(text), '\n')) {
        if (line.starts_with("#CALLS"))
            side = Calls;
        else if (line.starts_with("#PUTS"))
            side = Puts;
        else if (std::string symbol = Trim(line.substr(0, line.find(','))); !symbol.empty())
            m_series.push_back({std::move(symbol), side});
    }
    std::ranges::stable_sort(m_series, {}, &Series::side);
}

bool OpOptVol::Create() {
    std::string text;
    if (!ReadSymbolList(m_path, text)) return false;
    ReadList(text);
    for (Series& series : m_series)
        if (!Open(series)) m_session.GetEASymbol(series.symbol.c_str(), nullptr, this);
    return m_scale && m_totals.AddField("VolDailyPuts", kFieldDoubles, 0) && m_totals.AddField("VolDailyCalls", kFieldDoubles, 0);
}

bool OpOptVol::Open(Series& series) {
    OpRequest request = m_template;
    request.SetSymbol(series.symbol.c_str());
    series.set.reset(m_session.CreateTRecordSetFromExpr(request, TRecordSet::WholeSeries));
    if (!series.set) return false;
    series.set->Init(0, 0);
    m_assistant.Attach(series.set.get());
    if (!m_scale) m_scale = series.set.get();
    NoteAllOf(series); // a shared series has its records already
    return true;
}

bool OpOptVol::OnSymbolNotif(const char*, SymbolHandle symbol, uint8_t) {
    m_symbolsFound |= symbol != 0;
    return true;
}

void OpOptVol::OnTimer(uint32_t clock) {
    ExpireOnTimer(*this, m_deleteTimer, clock);
    if (yQueuedForDeletion) { // lets the series end too
        m_scale = nullptr;
        for (Series& series : m_series) series.set.reset();
        return;
    }
    if (std::exchange(m_symbolsFound, false))
        for (Series& series : m_series)
            if (m_scale && !series.set && Open(series)) Ask(series, m_wanted);
    if (m_scale && !m_changed.IsEmpty()) AddUp(std::exchange(m_changed, {}));
}

// Records of the same time belong together; their numbers differ where the trading hours do. Days are known by their ends, as a session may
// open on the evening before.
int32_t OpOptVol::Translate(const TRecordSet& from, int32_t record, const TRecordSet& to) const {
    const bool byEnd = m_template.GetInterval().eTime >= ETime::kDaily;
    uint32_t time;
    if (&from == &to || !from.GetETime(record, byEnd ? TRecordSet::CloseTime : TRecordSet::OpenTime, &time)) return record;
    return to.GetIndex(byEnd ? time - 1 : time, nullptr);
}

// At least those records of a series that belong to a range of ours.
OpOptVol::Range OpOptVol::Covering(const TRecordSet& set, Range range) const {
    return {Translate(*m_scale, range.first, set), Translate(*m_scale, range.last + 1, set)};
}

void OpOptVol::Ask(const Series& series, Range range) {
    if (!series.set || range.IsEmpty()) return;
    range = Covering(*series.set, range);
    series.set->OnSize(range.first, range.last);
}

int OpOptVol::OnSize(int mode, int32_t first, int32_t last) {
    if (mode != Calculate) return Waiting;
    const DispatchGuard guard(*this);
    m_wanted.Include({first, last});
    for (const Series& series : m_series) Ask(series, {first, last});
    return Waiting;
}

void OpOptVol::NoteAllOf(const Series& series) {
    if (Range held; series.set->GetRecRange(&held.first, &held.last) > 0) OnInputDataChanged(series.set.get(), held.first, held.last);
}

bool OpOptVol::OnInputDataChanged(TRecordSet* set, int32_t first, int32_t last) {
    m_changed.Include({Translate(*set, first, *m_scale), Translate(*set, last, *m_scale)});
    return true;
}

void OpOptVol::AddUp(Range range) {
    // Records without any trade have totals too, and a line begins at 0 before its first volume.
    if (m_count == 0 || range.first <= m_dataFirst) --range.first;
    if (m_count > 0) range = {std::min(range.first, m_dataLast + 1), std::max(range.last, m_dataFirst - 1)};

    const size_t count = size_t(range.last - range.first + 1);
    std::vector<double> totals[] = {std::vector<double>(count), std::vector<double>(count)}, volumes;
    for (const auto& [symbol, side, set] : m_series) {
        if (!set) continue;
        const Range theirs = Covering(*set, range);
        const bool sameNumbers = set->GetOperator()->GetRequest().GetInterval() == m_scale->GetOperator()->GetRequest().GetInterval();
        volumes.resize(size_t(std::max(theirs.last - theirs.first + 1, 0)));
        set->ReadColumn(theirs.first, set->GetFieldIx("Volume"), volumes);
        for (int32_t record = theirs.first; const double volume : volumes) {
            const int32_t ours = sameNumbers || std::isnan(volume) ? record : Translate(*set, record, *m_scale);
            if (!std::isnan(volume) && ours >= range.first && ours <= range.last) totals[side][size_t(ours - range.first)] += volume;
            ++record;
        }
    }
    for (const Side side : {Puts, Calls})
        for (int32_t record = range.first; const double total : totals[side]) m_totals.SetDouble(record++, side, total);
    OnDataChanged(range.first, range.last, 0);
}

std::optional<std::string> OpOptVol::GetFieldTitle(int16_t field) const {
    if (field != Puts && field != Calls) return std::nullopt;
    return field == Puts ? "PutVol" : "CallVol";
}

std::string OpOptVol::GetTitle() const { return Format("OptVol (%s,%s)", m_templateText, m_path); }
std::string OpOptVol::GetExpr(bool) const { return Format("OptVol(%s,%s)", m_templateText, m_path); }
