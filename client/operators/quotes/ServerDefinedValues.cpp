#include "client/operators/quotes/ServerDefinedValues.h"

#include "ECommon/EPrice.h"
#include "client/web/WebData.h"
#include "platform/core/include/Text.h"

#include <cmath>

using ServerDefinedFields::ValueKind;

static ValueKind KindOf(int16_t id) {
    const auto* field = TheWebData().fields.field(id);
    return field ? field->kind : ValueKind::Unknown;
}

static std::optional<ETime> DateOf(const std::string& text) {
    ETime date;
    return date.ParseYYYYMMDD(text.c_str()) ? std::optional(date) : std::nullopt;
}

ServerDefinedValues::ServerDefinedValues(std::string symbol, ServerDefinedFieldValuesBind::Listener listener)
    : m_bind(TheWebData().fields, std::move(symbol), std::move(listener)) {}

uint8_t ServerDefinedValues::PriceTypeOf(int16_t id) {
    switch (KindOf(id)) {
    case ValueKind::Text: return kPriceAscii;
    case ValueKind::Price: return kPriceWhole;
    default: return kPriceUndefined;
    }
}

std::optional<double> ServerDefinedValues::Number(int16_t id) const {
    const std::string text = m_bind.valueText(id);
    if (KindOf(id) == ValueKind::Text || !IsNumber(text)) return std::nullopt;
    if (KindOf(id) != ValueKind::Date) return ParseDouble(text);
    const auto date = DateOf(text);
    return date ? std::optional<double>(date->GetValue() / ETime::kDay) : std::nullopt;
}

std::optional<std::string> ServerDefinedValues::Text(int16_t id) const {
    constexpr double kLargestVolume = 1e15;
    const std::string text = m_bind.valueText(id);
    if (text.empty()) return std::nullopt;
    const auto number = Number(id);
    if (!number) return text;
    switch (KindOf(id)) {
    case ValueKind::Price: return Format("%.2f", *number);
    case ValueKind::Volume: return std::abs(*number) < kLargestVolume ? PriceToText64(std::llround(*number), kPriceCommas) : text;
    case ValueKind::Date: return DateOf(text)->Format(true, false);
    default: return text;
    }
}
