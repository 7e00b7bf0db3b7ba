#include "daskel/records/VeskText.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Texts.h"
#include "daskel/records/DBBase.h"
#include "formats/records/BaseCode.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint8_t kPrintableBit = 0x40, kHighBit = 0x80;

int DecimalsOf(char baseCode) {
    constexpr std::string_view kCodesByDecimals[] = {"ABCDEFabcdefi", "GIMgm", "HNhn", "JOTjo", "KPkp", "LSlw", "QUqx", "Rrsy", "z{|"};
    constexpr int kUsualDecimals = 6;
    const auto row = std::ranges::find_if(kCodesByDecimals, [&](std::string_view codes) { return Contains(codes, baseCode); });
    return row == std::end(kCodesByDecimals) ? kUsualDecimals : int(row - std::begin(kCodesByDecimals)) + 1;
}

std::string WholeText(double value) { return Format("%.0f", std::trunc(value) + 0.0); } // adding 0 takes the sign from -0

} // namespace

VeskText& VeskText::Raw(std::string_view text) {
    m_text += text;
    return *this;
}

VeskText& VeskText::Char(char character) { return Raw({&character, 1}); }

VeskText& VeskText::FlagByte(uint8_t status) {
    if (!(m_flags & kOutValues)) return *this;
    if (m_flags & kOutImage) status &= uint8_t(~kRealTimeBit);
    return Char(status & kHighBit ? '`' : char(status | kPrintableBit));
}

VeskText& VeskText::CommaHead(int number, std::string_view symbol) { return Raw(Format("%d,%s,", number, symbol.empty() ? " " : symbol)); }

VeskText& VeskText::TextHead(char letter, std::string_view symbol) { return Raw(Format("/@@a,%c,%s,", letter, symbol)); }

VeskText& VeskText::Separator(int count) {
    for (; count > 0; --count) {
        // Spreadsheets lose empty fields.
        if ((m_flags & (kOutComma | kOutBinary)) == kOutComma && m_text.ends_with(',')) m_text += ' ';
        if (m_flags & kOutSeparator) m_text += ',';
    }
    return *this;
}

VeskText& VeskText::Value(std::string_view text) { return String(m_flags & kOutValues ? text : ""); }

VeskText& VeskText::Int(MaybeNumber value) { return String(value ? WholeText(*value) : ""); }

VeskText& VeskText::Unsigned(MaybeNumber value) { return Value(value ? WholeText(*value) : ""); }

VeskText& VeskText::Double(MaybeNumber value) { return Value(value ? Format("%.12f", *value) : ""); }

VeskText& VeskText::WholeNumber(MaybeNumber value) { return Value(value ? FormatFixed(*value, -1) : ""); }

VeskText& VeskText::Price(MaybeNumber price, char baseCode) {
    if (!price) return Separator();
    const EncodedPrice encoded = EncodePrice(*price, baseCode);
    if (!(m_flags & kOutDecimal)) return Unsigned(encoded.units);
    const bool coded = baseCode && encoded.rounding != EncodedPrice::TooLarge;
    return Value(FormatFixed(coded ? BaseCodeToPrice(encoded.units, baseCode) : *price, DecimalsOf(baseCode)));
}

VeskText& VeskText::String(std::string_view text) { return Raw(text).Separator(); }

VeskText& VeskText::CodeChar(uint8_t code) { return Value(std::string(1, char(code | kPrintableBit))); }

VeskText& VeskText::TickByte(uint8_t byte) { return CodeChar(byte & kHighBit ? 0 : byte); }

VeskText& VeskText::DateAndTime(std::optional<int64_t> time, int offsetMinutes) {
    if (!time || !IsValidTimeValue(*time)) return Separator(2);
    return String(FormatDateTime(*time, TimeText::Date, offsetMinutes)).String(FormatDateTime(*time, TimeText::Time, offsetMinutes));
}

int VeskText::CopyTo(std::span<uint8_t> buffer) const {
    if (m_text.size() >= buffer.size()) return 0;
    *std::ranges::copy(m_text, buffer.begin()).out = 0;
    return int(m_text.size());
}

int VeskText::EndLine(std::span<uint8_t> buffer) { return Raw("\r\n").CopyTo(buffer); }

std::string_view EntitledText(std::string_view text) { return Options().HasServiceEntitlement() ? text : "Not Auth"; }

int MakeMessageVesk(const MessageRecord& message, std::string_view symbol, char letter, uint32_t outputFlags, std::span<uint8_t> buffer) {
    const bool comma = outputFlags & kOutComma;
    if (!comma && (outputFlags & kOutBinary)) return BuildRecordBlock(kMessageRecord, symbol, message.Write(), buffer);
    VeskText out(outputFlags);
    if (comma)
        out.Raw(Format("%d,%s,0,%d,%s,", kMessageRecord, symbol, message.kind, message.text));
    else
        out.TextHead(letter, symbol).Raw(Format("%s,0,%d,", message.text, message.kind));
    uint32_t flag = MessageRecord::kHasValue;
    for (const int32_t value : {message.value, message.secondValue, 1, int32_t(message.linkKey)}) {
        if (message.flags & flag)
            out.Raw(Format("%d,", value));
        else if (comma)
            out.Separator();
        else
            out.Char(',');
        flag >>= 1;
    }
    return out.EndLine(buffer);
}
