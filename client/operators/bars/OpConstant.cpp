#include "client/operators/bars/OpConstant.h"

#include "ECommon/EPrice.h"
#include "platform/core/include/Text.h"

#include <iterator>

static const OperatorMakerFor<OpConstant> s_maker(OP_CONSTANT);

static constexpr const char* kNames[] = {"Open", "High", "Low", "Close", "Volume"};
static constexpr int16_t kVolume = 4;

bool OpConstant::Parse(const OpRequest& request) {
    m_request = request;
    m_value = ParseDouble(request.GetSymbol());
    return request.GetInterval().eTime != ETime::kTicks;
}

int OpConstant::OnSize(int mode, int32_t first, int32_t last) {
    if (mode == Calculate) OnDataChanged(first, last, 0);
    return Waiting;
}

bool OpConstant::GetRecDWord(int32_t, int16_t field, uint32_t* out) const {
    *out = field == kVolume ? RoundToDWord(m_value) : ToUnits(m_value);
    return true;
}

uint8_t OpConstant::GetPriceType(int16_t field) const {
    return field == kVolume ? uint8_t(kPriceCommas) : CustomPriceTypeOperator::GetPriceType(field);
}

int16_t OpConstant::GetNFields() const { return int16_t(std::size(kNames)); }

int16_t OpConstant::GetFieldIx(const char* name) const {
    for (int16_t i = 0; i < GetNFields(); ++i)
        if (std::string_view(kNames[i]) == name) return i;
    return -1;
}

std::optional<std::string> OpConstant::GetFieldTitle(int16_t field) const {
    return field >= 0 && field < GetNFields() ? std::optional(kNames[field]) : std::nullopt;
}
