#include "client/operators/bars/OpGroup.h"

#include <cstring>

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

template <class F> static bool InBrackets(char* buffer, int size, F get) {
    if (buffer && size >= 3 && get(buffer + 1, size - 2)) {
        *buffer = '(';
        std::strcat(buffer, ")");
        return true;
    }
    CopyText("", buffer, size);
    return false;
}

bool OpGroup::GetTitle(char* buffer, int size) const {
    return InBrackets(buffer, size, [this](char* text, int length) { return Scale() && Scale()->GetTitle(text, length); });
}
bool OpGroup::GetExpr(char* buffer, int size, bool flag, uint32_t* out) const {
    return InBrackets(buffer, size, [&](char* text, int length) { return Scale() && Scale()->GetExpr(text, length, flag, out); });
}
