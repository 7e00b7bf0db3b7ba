#include "client/operators/ComputedBars.h"

#include "ECommon/EPrice.h"
#include "client/operators/SessionServices.h"

#include <algorithm>
#include <cmath>
#include <limits>

static constexpr const char* kNames[ComputedBars::FieldCount] = {"Open",   "High",    "Low",   "Close", "AvgHL",
                                                                 "AvgHLC", "AvgOHLC", "AvgOC", "Volume"};

bool ComputedBars::IsFieldName(std::string_view name) { return std::ranges::count(kNames, name) > 0; }

ComputedBars::Bar::Bar() { fill(std::numeric_limits<double>::quiet_NaN()); }

void ComputedBars::Bar::Average() {
    Bar& bar = *this;
    bar[AvgHL] = (bar[High] + bar[Low]) / 2;
    bar[AvgOC] = (bar[Open] + bar[Close]) / 2;
    bar[AvgHLC] = (bar[High] + bar[Low] + bar[Close]) / 3;
    bar[AvgOHLC] = (bar[Open] + bar[High] + bar[Low] + bar[Close]) / 4;
}

ComputedBars::Bar ComputedBars::Input::Read(int32_t record) const {
    Bar bar;
    if (isNumber) record = 0; // nobody tells a formula of numbers that there are new bars
    if (set && record != kNoRecord)
        for (size_t i = 0; i < bar.size(); ++i) set->GetRecDouble(record, fields[i], &bar[i]);
    return bar;
}

bool ComputedBars::OpenInput(Input& input) {
    input.set.reset(m_session.CreateTRecordSetFromExpr(input.request, TRecordSet::WholeSeries));
    if (!input.set || !input.set->Init(0, 0)) return false;
    for (size_t i = 0; i < input.fields.size(); ++i) input.fields[i] = input.set->GetFieldIx(kNames[i]);
    if (input.fields[Close] < 0) input.fields[Close] = 0; // a study stands for its first field
    uint32_t unused;
    input.hasTimes = input.set->GetETime(0, TRecordSet::OpenTime, &unused);
    input.isNumber = input.set->GetOperator()->IsNumber();
    m_assistant.Attach(input.set.get());
    return true;
}

bool ComputedBars::Create() {
    for (const char* name : kNames)
        if (!m_fields.AddField(name, kFieldDoubles, 0x80000000)) return false;
    for (Input& input : m_inputs)
        if (!OpenInput(input)) return false;
    while (m_scale + 1 < m_inputs.size() && !m_inputs[m_scale].hasTimes) ++m_scale;
    if (IsNumber()) Calculate({0, 0});
    return true;
}

void ComputedBars::OnTimer(uint32_t clock) {
    ExpireOnTimer(*this, m_deleteTimer, clock);
    if (yQueuedForDeletion) // lets the inputs end too
        for (Input& input : m_inputs) input.set.reset();
}

bool ComputedBars::IsRequestPending() const {
    return std::ranges::any_of(m_inputs, [](const Input& input) { return input.set && input.set->IsRequestPending(); });
}

int ComputedBars::OnSize(int mode, int32_t first, int32_t last) {
    for (Input& input : m_inputs)
        if (input.set && mode == AtTime) input.set->RqDataAtTime(uint32_t(first), uint32_t(last));
    if (mode == AtTime) return Waiting;
    AskInputs(first, last);
    Calculate({first, last});
    return Waiting;
}

void ComputedBars::AskInputs(int32_t first, int32_t last) {
    for (Input& input : m_inputs)
        if (input.set) input.set->OnSize(first, last);
}

bool ComputedBars::OnInputDataChanged(TRecordSet* set, int32_t first, int32_t last) {
    Calculate(ToOwnRecords(set, {first, last}));
    return true;
}

// Begins anew, as the input may have lost records at its ends, which no report names.
void ComputedBars::OnInputReset(TRecordSet* set) {
    Range range{INT32_MAX, INT32_MIN}, input;
    if (set->GetRecRange(&input.first, &input.last) > 0) range = ToOwnRecords(set, input);
    if (m_count > 0) {
        range = {std::min(range.first, m_dataFirst), std::max(range.last, m_dataLast)};
        for (int16_t field = 0; field < FieldCount; ++field) m_fields.ClearRange(field, m_dataFirst, m_dataLast);
        m_count = 0;
    }
    Calculate(range);
}

// Answers whether the field has changed or may have.
bool ComputedBars::Store(int32_t record, int16_t field, double value) {
    if (!std::isnan(value)) {
        m_fields.SetDouble(record, field, value);
        return true;
    }
    const bool had = m_fields.GetDouble(record, field, &value);
    if (had) m_fields.ClearRange(field, record, record);
    return had;
}

void ComputedBars::Calculate(Range range) {
    int32_t begin = kNoRecord, end = kNoRecord;
    DecidePriceType();
    for (int64_t i = range.first; i <= range.last; ++i) {
        const auto record = int32_t(i);
        const Bar bar = Compute(record);
        bool changed = false;
        for (int16_t field = 0; field < FieldCount; ++field) changed |= Store(record, field, bar[size_t(field)]);
        if (!changed) continue;
        if (begin == kNoRecord) begin = record;
        end = record;
    }
    if (begin != kNoRecord) OnDataChanged(begin, end, 0);
}

int32_t ComputedBars::GetLead() const {
    int32_t lead = 0;
    for (const Input& input : m_inputs)
        if (input.set) lead = std::max(lead, input.set->GetOperator()->GetLead());
    return lead;
}

int32_t ComputedBars::GetIndex(ETime time, bool* approximate) { return Scale() ? Scale()->GetIndex(time.GetValue(), approximate) : 0; }

bool ComputedBars::GetETime(int32_t record, int16_t which, uint32_t* out) { return Scale() && Scale()->GetETime(record, which, out); }

std::optional<std::string> ComputedBars::GetFieldTitle(int16_t field) const {
    return field >= 0 && field < FieldCount ? std::optional(kNames[field]) : std::nullopt;
}

bool ComputedBars::GetRecDWord(int32_t record, int16_t field, uint32_t* out) const {
    double value;
    if (!m_fields.GetDouble(record, field, &value)) return false;
    *out = field == Volume ? RoundToDWord(value) : ToUnits(value);
    return true;
}

uint8_t ComputedBars::GetPriceType(int16_t field) const {
    return field == Volume ? uint8_t(kPriceCommas) : CustomPriceTypeOperator::GetPriceType(field);
}
