#include "brimlet/dialogs/NumberChoice.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/TypedNumber.h"

constexpr char kUnlimited[] = "ALL";

void DDX_NumberChoice(CDataExchange& dx, UINT id, int32_t& value) {
    std::string text = std::to_string(value);
    DDX_CBString(dx, id, text);
    value = ParseInt(PlainNumber(Trim(text), NumberMarks::Whole).value_or(""));
}

void DDX_LimitChoice(CDataExchange& dx, UINT id, int32_t& value) {
    std::string text = value < 0 ? kUnlimited : std::to_string(value);
    DDX_CBString(dx, id, text);
    text = PlainNumber(Trim(text), NumberMarks::Whole).value_or("");
    value = StartsWithDigit(text) ? ParseInt(text) : -1;
}

DlgRow LimitRow(UINT id, const std::string& label) {
    return dlg::Choice(id, label, {}, {"10", "25", "50", "100", "150", "200", kUnlimited}).Editable();
}
