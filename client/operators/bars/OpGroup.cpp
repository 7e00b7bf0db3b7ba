#include "client/operators/bars/OpGroup.h"

static const OperatorMakerFor<OpGroup> s_maker(OP_GROUP);

bool OpGroup::Parse(const OpRequest& request) {
    m_request = request;
    const std::string text = request.GetSymbol();
    const size_t open = text.find('('), close = text.rfind(')');
    if (request.GetInterval().eTime == ETime::kTicks || open == text.npos || close == text.npos || close < open) return false;
    return m_inputs.emplace_back().request.ParseWithin(request, text.substr(open + 1, close - open - 1).c_str());
}

void OpGroup::DecidePriceType() {
    if (const TRecordSet* set = Scale()) SetPriceType(set->GetPriceType(m_inputs[0].fields[Close]));
}

static std::string InBrackets(const std::string& text) { return text.empty() ? "" : "(" + text + ")"; }
std::string OpGroup::GetTitle() const { return InBrackets(TitleOf(Scale())); }
std::string OpGroup::GetExpr(bool regionalPrefix) const { return InBrackets(ExprOf(Scale(), regionalPrefix)); }
