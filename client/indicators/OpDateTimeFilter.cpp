#include "client/indicators/OpDateTimeFilter.h"

#include "client/indicators/Calls.h"
#include "platform/core/include/Text.h"

static const OperatorMakerFor<OpDateTimeFilter> s_maker(OP_DTFILTER);

bool OpDateTimeFilter::Parse(const OpRequest& request) {
    m_request = request;
    CTokenizer tokens(BetweenBrackets(request).c_str(), "|,");
    if (!m_inputs.emplace_back().request.ParseWithin(request, tokens.NextTokenOutsideParens())) return false;
    for (Limit* limit : {&m_start, &m_end}) {
        const char* text = tokens.NextTokenOutsideParens();
        limit->time.Parse(text, true, true);
        if (limit->time != ETime()) limit->text = text;
    }
    return true;
}

bool OpDateTimeFilter::Create() {
    if (!ComputedBars::Create() || std::ranges::count(m_inputs[0].fields, -1) > 0) return false;
    for (Limit* limit : {&m_start, &m_end})
        if (limit->time != ETime()) limit->record = GetIndex(limit->time, nullptr);
    return true;
}

bool OpDateTimeFilter::CutToWindow(int32_t& first, int32_t& last) const {
    first = std::max(first, m_start.record);
    last = std::min(last, m_end.record);
    return first <= last;
}

int OpDateTimeFilter::OnSize(int mode, int32_t first, int32_t last) {
    if (mode != AtTime && !CutToWindow(first, last)) return Waiting;
    ComputedBars::OnSize(mode, first, last);
    return m_count > 0 ? Partly : Waiting;
}

bool OpDateTimeFilter::OnInputDataChanged(TRecordSet* set, int32_t first, int32_t last) {
    return !CutToWindow(first, last) || ComputedBars::OnInputDataChanged(set, first, last);
}

void OpDateTimeFilter::DecidePriceType() {
    if (const TRecordSet* set = Scale()) SetPriceType(set->GetPriceType(m_inputs[0].fields[Close]));
}

ComputedBars::Bar OpDateTimeFilter::Compute(int32_t record) const {
    return record >= m_start.record && record <= m_end.record ? m_inputs[0].Read(record) : Bar();
}

std::string OpDateTimeFilter::GetTitle() const {
    const std::string inner = TitleOf(Scale());
    return inner.empty() ? "" : Format("DT(%s,%s,%s)", inner, m_start.text, m_end.text);
}

std::string OpDateTimeFilter::GetExpr(bool) const { return Scale() ? m_request.GetSymbol() : ""; }
