#include "brimlet/dialogs/NumberChoice.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/TypedNumber.h"

constexpr char kUnlimited[] = "ALL";

// Nothing, and the message, for marks that no whole number has.
static std::optional<std::string> ReadChoice(CDataExchange& dx, UINT id, std::string text) {
    DDX_CBString(dx, id, text);
    const auto plain = PlainNumber(Trim(text), NumberMarks::Whole);
    if (!plain) dx.Fail("Enter an integer." + MarksHint(text, NumberMarks::Whole));
    return plain;
}

void DDX_NumberChoice(CDataExchange& dx, UINT id, int32_t& value) {
    const auto text = ReadChoice(dx, id, std::to_string(value));
    if (!text || !dx.m_bSaveAndValidate) return;
    if (AllDigits(*text))
        value = ParseInt(*text);
    else
        dx.Fail("Enter an integer.");
}

void DDX_LimitChoice(CDataExchange& dx, UINT id, int32_t& value) {
    const auto text = ReadChoice(dx, id, value < 0 ? kUnlimited : std::to_string(value));
    if (!text) return;
    if (dx.m_bSaveAndValidate && StartsWithDigit(*text) && !AllDigits(*text)) return dx.Fail("Enter an integer."); // 1o0 is a slip for 100
    value = StartsWithDigit(*text) ? ParseInt(*text) : -1;
}

DlgRow LimitRow(UINT id, const std::string& label) {
    return dlg::Choice(id, label, {}, {"10", "25", "50", "100", "150", "200", kUnlimited}).Editable();
}
