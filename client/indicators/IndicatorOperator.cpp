#include "client/indicators/IndicatorOperator.h"

#include "ECommon/EPrice.h"
#include "client/indicators/Calls.h"
#include "client/operators/ComputedBars.h"
#include "client/operators/OperatorMgr.h"
#include "client/operators/SeriesParameters.h"
#include "client/operators/SessionServices.h"
#include "client/refdata/Property.h"
#include "platform/core/include/Text.h"

#include <cstring>

static int32_t ToRecord(int64_t number) { return int32_t(std::clamp<int64_t>(number, INT32_MIN + 1, INT32_MAX - 1)); }

static constexpr Index kMostAtOnce = 20'000; // records whose columns may be made in one turn of the loop
static constexpr Index kBlock = 4096;        // records that are read at a time

static void Resize(Pass::Column& column, Index size) {
    if (Index(column.capacity()) < size) column.reserve(size_t(size + size / 4 + 64)); // with room for the bars to come
    column.resize(size_t(size));
}

// A double with all bits set is not a number, and memset writes several at a time.
static void Empty(std::span<double> values) {
    if (!values.empty()) std::memset(values.data(), 0xFF, values.size_bytes());
}

IndicatorOperator::IndicatorOperator(uint16_t type, SessionServices& session)
    : CustomPriceTypeOperator(type, session, kPriceUndefined), m_indicator(FindIndicator(type)), m_columns(m_indicator) {
    if (m_indicator.priceType != Indicator::kOfSource) SetPriceType(uint8_t(m_indicator.priceType));
}

bool IndicatorOperator::Parse(const OpRequest& request) {
    m_request = request;
    CTokenizer tokens(BetweenBrackets(request).c_str(), m_indicator.innerHasCommas ? "" : ",");
    const char* inner = tokens.NextTokenOutsideParens();
    if (!m_inputRequest.ParseWithin(request, inner)) return Refuse("the symbol is missing.");
    if (const std::string slip = m_arguments.Read(m_indicator.arguments, tokens); !slip.empty()) return Refuse(slip);
    if (!m_arguments.Doubt().empty()) m_session.GetOperatorMgr().NoteDoubt(Named(m_arguments.Doubt()));
    if (m_indicator.firstNeeded) m_inputRequest.SetParms(Format("%s%s=1", m_inputRequest.GetParms(), kEndsAtClose).c_str()); // whole days
    m_innerText = inner;
    m_offset = int32_t(m_arguments.Whole("offset"));
    const char* slip = m_indicator.check ? m_indicator.check(m_arguments) : nullptr;
    return !slip || Refuse(slip);
}

std::string IndicatorOperator::Named(const std::string& slip) const {
    const std::string_view keyword = FindOperatorType(m_type)->keyword;
    return Format("%s: %s", keyword.substr(0, keyword.size() - 1), slip);
}

bool IndicatorOperator::Refuse(const std::string& why) const {
    m_session.GetOperatorMgr().NoteRefusal(Named(why));
    return false;
}

bool IndicatorOperator::Create() {
    m_input.reset(m_session.CreateTRecordSetFromExpr(m_inputRequest, TRecordSet::WholeSeries));
    if (!m_input || !m_input->Init(0, 0)) return false;
    const auto refuse = [this](const char* field) { return Refuse(Format("%s has no \"%s\".", m_innerText, m_arguments.Fill(field, ""))); };
    if (m_indicator.alsoNeeds && m_input->GetFieldIx(m_indicator.alsoNeeds) < 0) return refuse(m_indicator.alsoNeeds);
    for (const InputField& field : m_indicator.inputs)
        if (m_inputFields.emplace_back(FindInputField(field)) < 0) return refuse(field.name);
    m_sourceField = m_indicator.sourceField ? FindInputField({.name = m_indicator.sourceField, .orFirst = true}) : m_inputFields.front();
    m_input->SetSink(this);
    return true;
}

SessionInfo IndicatorOperator::ReadHours() const {
    constexpr uint8_t kAllKinds = 255;
    HoursQuery hours = m_inputRequest.GetHoursQuery();
    hours.sessionId = GetSessionID();
    hours.kindMask = kAllKinds;
    SessionInfo sessions;
    sessions.Init(hours);
    return sessions;
}

int16_t IndicatorOperator::FindInputField(const InputField& field) const {
    const std::string name = m_arguments.Fill(field.name, "");
    int16_t found = m_input->GetFieldIx(name.c_str());
    if (found < 0 && field.fallback) found = m_input->GetFieldIx(field.fallback);
    if (found >= 0 || !field.orFirst || !ComputedBars::IsFieldName(name)) return found;
    return std::max(m_input->GetFieldIx("Price"), int16_t(0)); // that of a tick, or what stands first in another study
}

void IndicatorOperator::OnTimer(uint32_t clock) {
    ExpireOnTimer(*this, m_deleteTimer, clock);
    if (yQueuedForDeletion) Release();
    if ((m_awaitsOlder || m_isWithheld) && !IsRequestPending()) FollowAll(); // the request ended without a word
}

void IndicatorOperator::Release() { m_input.reset(); }

int32_t IndicatorOperator::GetLead() const {
    const int32_t lead = (m_input ? m_input->GetOperator()->GetLead() : 0) + m_lookahead;
    return std::max(lead - m_offset, 0);
}

uint8_t IndicatorOperator::GetMinutesDelayed() const {
    const TimedOperator* source = m_input ? m_input->GetOperator() : nullptr;
    return source ? source->GetMinutesDelayed() : uint8_t(0);
}

// Asking the input. Whenever sets are told something, a host may delete the last one, and the input goes with it.

// Formulas count values, and an option has one only now and then. Where too few are held, the others are looked for at the same rate.
int32_t IndicatorOperator::WithLookback(int32_t wanted) const {
    constexpr Index kMostPerValue = 10;
    const Index lookback = m_indicator.lookback(m_arguments), most = kMostPerValue * lookback;
    const Index end = std::min(Index(wanted) - m_columns.first, Size()), oldest = std::max<Index>(end - most, 0);
    Index from = end, found = 0;
    while (from > oldest && found < lookback) found += !std::isnan(m_columns.inputs.front()[size_t(--from)]);
    const Index records = found > 0 ? (end - from) * lookback / found : end - from;
    return ToRecord(wanted - std::clamp(records, lookback, most));
}

ETime IndicatorOperator::NarrowToView() {
    const ETime from = CustomPriceTypeOperator::NarrowToView();
    if (const int32_t wanted = ToRecord(int64_t(GetIndex(from, nullptr)) - std::max(m_offset, 0)); wanted > m_wantedFirst) {
        m_wantedFirst = wanted;
        m_askedFirst = WithLookback(wanted);
    }
    uint32_t time = 0;
    GetETime(m_askedFirst, TRecordSet::OpenTime, &time);
    return time;
}

int IndicatorOperator::OnSize(int mode, int32_t first, int32_t last) {
    const DispatchGuard guard(*this);
    if (mode == AtTime) {
        if (m_input) m_input->RqDataAtTime(uint32_t(first), uint32_t(last));
        return Waiting;
    }
    if (Size() == 0 && !m_longer) FollowAll(); // a shared input has its records already, and won't report them again
    const int32_t wanted = ToRecord(int64_t(first) - std::max(m_offset, 0));
    const int32_t asked = WithLookback(wanted);
    m_wantedFirst = std::min(m_wantedFirst, wanted);
    m_wantedLast = std::max(m_wantedLast, last);
    m_askedFirst = std::min(m_askedFirst, asked);
    if (m_input) m_input->OnSize(asked, last);
    AskForHistory();
    return Waiting;
}

void IndicatorOperator::AskForHistory() {
    while (m_input && m_wantedFirst <= m_wantedLast) {
        const int32_t needed =
            m_indicator.firstNeeded
                ? ToRecord(m_columns.first + m_indicator.firstNeeded(MakePass(Size()), Index(m_wantedFirst) - m_columns.first))
                : WithLookback(m_wantedFirst);
        if (needed >= m_askedFirst) return;
        m_askedFirst = needed;
        m_input->OnSize(needed, m_wantedLast); // may answer at once
    }
}

// Following the input

void IndicatorOperator::OnChange(TRecordSet* set, int code, int32_t first, int32_t last) {
    const DispatchGuard guard(*this);
    if (code == 1) Follow(first, last);
    if (code != 2) return;
    const bool told = set->GetOperator()->IsResetTold();
    if (!told || m_awaitsOlder || m_isWithheld) FollowAll();
    AskForHistory();
    if (m_longer)
        m_heldReset = told && m_heldReset.value_or(true);
    else
        NotifyReset(told);
}

// The input's records first to last may have changed, and its range too.
void IndicatorOperator::Follow(int32_t first, int32_t last) {
    if (!m_input) return;
    int32_t heldFirst = m_columns.first, heldLast = 0;
    Index size = std::max(m_input->GetRecRange(&heldFirst, &heldLast), 0);
    const Index sizeBefore = Size();
    if (size == 0 && sizeBefore == 0) return;
    if (m_longer) m_longer->Resize(std::clamp<Index>(Index(first) - m_longer->first, 0, m_longer->Size())); // the others are read again

    // Years of minutes come in many parts. All outputs may follow from the oldest record, so they are computed once, when it is there.
    const bool overlaps = sizeBefore > 0 && heldFirst <= m_columns.first && m_columns.first <= heldLast;
    const Index older = overlaps ? Index(m_columns.first) - heldFirst : 0;
    m_awaitsOlder = older > 0 && m_input->IsRequestPending();
    const bool needsOthers = older > 0 || !overlaps;
    if (needsOthers && !m_awaitsOlder && !m_longer && size > kMostAtOnce) BeginLonger(heldFirst, size);
    if (m_awaitsOlder || m_longer) {
        if (!overlaps) return;
        heldFirst = m_columns.first;
        size -= older;
    }

    // Only records that were here before are compared; the others are copied as the range grows.
    const Index kept = Index(m_columns.first) - heldFirst;
    const Index begin = std::max({Index(first) - heldFirst, kept, Index(0)});
    const Index end = std::min({Index(last) - heldFirst + 1, kept + sizeBefore, size});
    m_input->EnterRead();
    Index from = FollowRange(heldFirst, size);
    from = std::min(from, CopyChanges(begin, end));
    m_input->LeaveRead();
    if (FollowPriceType() || (m_isWithheld && !LacksHistory())) from = 0;
    if (from < size || size != sizeBefore) ComputeFrom(from);
}

// Gives the copies the input's range. Answers the first index whose outputs no longer hold because of that.
Index IndicatorOperator::FollowRange(int32_t first, Index size) {
    const bool overlaps = Size() > 0 && first <= m_columns.first && m_columns.first < first + size;
    const Index older = overlaps ? Index(m_columns.first) - first : 0;
    const Index kept = overlaps ? std::min(Size(), size - older) : 0;
    for (size_t i = 0; i < m_columns.inputs.size(); ++i) {
        Pass::Column& column = m_columns.inputs[i];
        column.insert(column.begin(), size_t(older), kNoValue);
        Resize(column, size);
        const std::span<double> all(column);
        if (older > 0) m_input->ReadColumn(first, m_inputFields[i], all.first(size_t(older)));
        if (older + kept < size) m_input->ReadColumn(int32_t(first + older + kept), m_inputFields[i], all.subspan(size_t(older + kept)));
    }
    m_columns.first = first;
    return older > 0 ? 0 : kept;
}

// Answers the first index at which an input differs from its copy, or the size.
Index IndicatorOperator::CopyChanges(Index begin, Index end) {
    Index changed = Size();
    for (; begin < end; begin += kBlock) {
        m_fresh.resize(size_t(std::min(kBlock, end - begin)));
        for (size_t i = 0; i < m_columns.inputs.size(); ++i) {
            Pass::Column& column = m_columns.inputs[i];
            m_input->ReadColumn(int32_t(m_columns.first + begin), m_inputFields[i], m_fresh);
            const auto [fresh, held] = std::mismatch(m_fresh.begin(), m_fresh.end(), column.begin() + begin,
                                                     [](double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); });
            if (fresh == m_fresh.end()) continue;
            std::copy(fresh, m_fresh.end(), held);
            changed = std::min(changed, held - column.begin());
        }
    }
    return changed;
}

// Longer columns

void IndicatorOperator::Columns::Resize(Index size) {
    for (auto* columns : {&inputs, &outputs})
        for (Pass::Column& column : *columns) ::Resize(column, size);
}

void IndicatorOperator::BeginLonger(int32_t first, Index size) {
    m_longer = std::make_unique<Columns>(m_indicator);
    m_longer->first = first;
    m_longer->Resize(size); // takes the room, but touches none of it
    m_longer->Resize(0);
    GetManager().WorkInTurns(*this, [this] { return FillLonger(); });
}

bool IndicatorOperator::FillLonger() {
    const DispatchGuard guard(*this);
    int32_t heldFirst = 0, heldLast = 0;
    const bool holds =
        m_input && m_input->GetRecRange(&heldFirst, &heldLast) > 0 && heldFirst <= m_longer->first && m_longer->first <= heldLast;
    if (holds && !FillPart(*m_longer, Index(heldLast) - m_longer->first + 1)) return true;

    const std::unique_ptr<Columns> longer = std::move(m_longer);
    if (holds) {
        std::swap(m_columns, *longer);
        FollowPriceType();
        ComputeFrom(0);
        Follow(INT32_MAX, INT32_MIN); // older records may have come meanwhile
    } else {                          // the records with which they begin are gone
        FollowAll();
    }
    AskForHistory();
    if (!m_longer && m_heldReset) NotifyReset(*std::exchange(m_heldReset, {}));
    return false;
}

// As much as a turn has time for, even where each fresh page of memory is dear. Answers whether that was the last part.
bool IndicatorOperator::FillPart(Columns& columns, Index size) {
    constexpr Index kValues = 128 * 1024;
    const Index begin = std::min(columns.Size(), size), count = kValues / (std::ssize(columns.inputs) + std::ssize(columns.outputs));
    columns.Resize(std::min(begin + count, size));
    m_input->EnterRead();
    for (size_t i = 0; i < m_inputFields.size(); ++i)
        m_input->ReadColumn(int32_t(columns.first + begin), m_inputFields[i], std::span(columns.inputs[i]).subspan(size_t(begin)));
    m_input->LeaveRead();
    for (Pass::Column& column : columns.outputs) Empty(std::span(column).subspan(size_t(begin)));
    return columns.Size() == size;
}

static uint8_t PriceTypeForAverages(uint8_t source) {
    constexpr uint8_t kDecimal6 = 16;
    if (IsBinaryFractionPriceType(source)) return kDecimal6;
    return IsDecimalPriceType(source) || source == kPriceCommas ? source : uint8_t(kPriceDecimal2);
}

bool IndicatorOperator::RepeatsPrices() const {
    const int type = m_indicator.type;
    return (type == OP_MA || type == OP_EMA || type == OP_DDO) && m_arguments.Whole("length") == 1
           && !m_arguments.Text("field").starts_with("Avg");
}

// Answers whether the unit of the input's prices has changed; bars learn it from a quote that may come after them.
bool IndicatorOperator::FollowPriceType() {
    const uint8_t source = m_input->GetPriceType(m_sourceField);
    if (std::exchange(m_sourceType, source) == source) return false;
    if (m_indicator.priceType == Indicator::kOfSource)
        SetPriceType(m_arguments.Text("field") == "Volume"                  ? uint8_t(kPriceCommas)
                     : IsBinaryFractionPriceType(source) && RepeatsPrices() ? source
                                                                            : PriceTypeForAverages(source));
    m_unitsPerPrice = 1 / PriceTypeFactor(source == kPriceUndefined ? uint8_t(kPriceDecimal2) : source);
    return true;
}

// Computing

Pass IndicatorOperator::MakePass(Index from) {
    return {m_arguments, m_columns.inputs, m_columns.outputs, Timeline(*m_input, m_columns.first, m_days), m_unitsPerPrice, from, Size()};
}

void IndicatorOperator::ComputeAnew() {
    const DispatchGuard guard(*this);
    if (m_input && Size() > 0) ComputeFrom(0);
    AskForHistory();
}

// An exponential average of too few records is another number that looks like the right one.
bool IndicatorOperator::LacksHistory() const { return Size() < m_indicator.lookback(m_arguments) && m_input->IsRequestPending(); }

void IndicatorOperator::ComputeFrom(Index from) {
    const bool wasWithheld = m_isWithheld, isFirst = m_columns.outputs.front().empty();
    const Index begin = wasWithheld ? 0 : from;
    for (Pass::Column& column : m_columns.outputs) {
        column.resize(size_t(begin)); // so that no more is moved than stays
        Resize(column, Size());
        Empty(std::span(column).subspan(size_t(begin)));
    }
    Pass pass = MakePass(begin);
    Compute(pass);
    m_lookahead = int32_t(m_indicator.lookahead(pass));
    m_isWithheld = (isFirst || wasWithheld) && LacksHistory();
    if (m_isWithheld)
        for (Pass::Column& column : m_columns.outputs) Empty(column);
    Report(m_isWithheld ? from : pass.from);
}

// The report reaches the input's newest record also where that has no value, so that a sliding set keeps step with the chart's.
void IndicatorOperator::Report(Index from) {
    const int32_t first = ToRecord(int64_t(m_columns.first) + m_offset),
                  last = ToRecord(m_columns.first + Size() - 1 + std::max(m_offset, 0));
    const bool shrank = m_count > 0 && (Size() == 0 || first > m_dataFirst || last < m_dataLast);
    m_dataFirst = first;
    m_dataLast = last;
    m_count = Size() > 0 ? last - first + 1 : 0;
    if (m_count > 0) OnDataChanged(std::min(ToRecord(first + from), last), last, 0);
    if (shrank) NotifyReset(); // no report can name records that are gone
}

// Reading

int32_t IndicatorOperator::GetIndex(ETime time, bool* approximate) { return m_input ? m_input->GetIndex(time.GetValue(), approximate) : 0; }

bool IndicatorOperator::GetETime(int32_t record, int16_t which, uint32_t* out) { return m_input && m_input->GetETime(record, which, out); }

bool IndicatorOperator::GetRecDouble(int32_t record, int16_t field, double* out) const {
    const Index i = Index(record) - m_offset - m_columns.first;
    if (size_t(field) >= m_indicator.outputs.size() || i < 0 || i >= Size()) return false;
    const double value = m_columns.outputs[size_t(field)][size_t(i)];
    if (Has(value)) *out = value;
    return Has(value);
}

bool IndicatorOperator::GetRecDWord(int32_t record, int16_t field, uint32_t* out) const {
    double value;
    if (!GetRecDouble(record, field, &value)) return false;
    *out = ToUnits(value);
    return true;
}

void IndicatorOperator::ReadColumn(int32_t first, int16_t field, std::span<double> out) const {
    const Index size = size_t(field) < m_indicator.outputs.size() ? Size() : 0;
    const double* values = size > 0 ? m_columns.outputs[size_t(field)].data() : nullptr;
    Index i = Index(first) - m_offset - m_columns.first;
    for (double& value : out) {
        value = i >= 0 && i < size && Has(values[i]) ? values[i] : kNoValue;
        ++i;
    }
}

int16_t IndicatorOperator::GetFieldIx(const char* name) const {
    const std::vector<Output>& outputs = m_indicator.outputs;
    if (m_indicator.standsForClose && CompareNoCase(name, "Close") == 0) name = m_indicator.standsForClose;
    const auto found = std::ranges::find(outputs, std::string_view(name), &Output::name);
    return found == outputs.end() ? int16_t(-1) : int16_t(found - outputs.begin());
}

// Texts

std::string IndicatorOperator::WriteCall(const std::string& inner) const {
    return (m_indicator.spelling ? m_indicator.spelling : FindOperatorType(m_type)->keyword) + inner + m_arguments.Written() + ")";
}

std::optional<std::string> IndicatorOperator::GetFieldTitle(int16_t field) const {
    if (size_t(field) >= m_indicator.outputs.size()) return std::nullopt;
    const char* pattern = m_indicator.outputs[size_t(field)].title.choose(m_arguments);
    return pattern ? m_arguments.Fill(pattern, m_innerText) : "";
}

std::string IndicatorOperator::GetTitle() const { return m_arguments.Fill(m_indicator.title.choose(m_arguments), ExprOf(m_input.get())); }

std::string IndicatorOperator::GetExpr(bool regionalPrefix) const {
    const std::string inner = ExprOf(m_input.get(), regionalPrefix);
    return inner.empty() ? "" : WriteCall(inner);
}

std::string IndicatorOperator::GetNewExpr(const std::string& expression) const {
    const size_t comma = expression.rfind(',');
    return comma == expression.npos ? "" : WriteCall(expression.substr(0, comma)) + expression.substr(comma);
}
