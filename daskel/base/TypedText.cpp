#include "daskel/base/TypedText.h"

#include "daskel/base/Texts.h"
#include "formats/records/BaseCode.h"
#include "formats/records/PriceField.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr size_t kMostParts = 100;

const struct {
    FieldType type;
    std::vector<int> ids;
} kCommandFields[] = {{kFieldByte, {1}},
                      {kFieldText, {3, 13, 59, 63, 64, 73, 76, 77, 118, 448}},
                      {kFieldShort, {7}},
                      {kFieldTime, {14, 62}},
                      {kFieldLong, {60, 98, 99, 141, 156, 157}}};

FieldType TypeOfCommandField(int id) {
    for (const auto& row : kCommandFields)
        if (std::ranges::find(row.ids, id) != row.ids.end()) return row.type;
    return kFieldEnd;
}

std::optional<std::string> ValueText(const TypedField& field) {
    switch (field.type) {
    case kFieldByte: return field.Int() ? std::string(1, char(field.Int())) : "";
    case kFieldText: return std::string(field.Text());
    case kFieldTexts: {
        std::string joined;
        for (const std::string_view text : field.Texts()) joined.append(joined.empty() ? "" : "|").append(text);
        return joined;
    }
    case kFieldShort:
    case kFieldLong: return std::to_string(field.Int());
    case kFieldInt:
    case kFieldTime: return std::to_string(uint32_t(field.Int()));
    case kFieldDouble:
    case kFieldPrice: return ShortestDouble(TypedNumber(field).value_or(0));
    default: return {};
    }
}

} // namespace

bool IsLrtText(std::string_view text) { return Before(text, ',') == "101"; }

CLastRecType TextToLrt(std::string_view text) {
    CLastRecType record;
    const std::vector<std::string> parts = SplitToArray(text, ',', kMostParts);
    for (size_t at = 1; at + 1 < parts.size(); at += 2) {
        const std::string& value = parts[at + 1];
        CLrtArg field;
        field.id = StringToInt(parts[at]);
        field.type = TypeOfCommandField(field.id);
        if (field.type == kFieldEnd || value.empty()) continue;
        field.text = value;
        field.number = field.type == kFieldByte ? value[0] : StringToLong(value);
        record.AddField(field);
    }
    return record;
}

std::string LrtToText(std::span<const uint8_t> fieldArea, char separator) {
    std::string text = std::string("101") + separator;
    FieldCursor cursor(fieldArea);
    for (TypedField field; cursor.Next(field);) {
        std::optional<std::string> value = ValueText(field);
        if (!value) continue;
        std::ranges::replace(*value, separator, ' ');
        text += std::to_string(field.id) + separator + *value + separator;
    }
    return text;
}

std::optional<TypedField> FindTypedField(std::span<const uint8_t> fieldArea, int id) {
    FieldCursor cursor(fieldArea);
    for (TypedField field; cursor.Next(field);)
        if (field.id == id) return field;
    return {};
}

std::optional<double> TypedNumber(const TypedField& field) {
    constexpr size_t kCodeAt = 4;
    switch (field.type) {
    case kFieldByte:
    case kFieldShort:
    case kFieldLong:
    case kFieldDouble: return field.Double();
    case kFieldInt:
    case kFieldTime: return uint32_t(field.Int());
    case kFieldPrice:
        if (field.data.size() <= kCodeAt || !field.data[kCodeAt]) return {};
        return BaseCodeToPrice(field.Int(), char(field.data[kCodeAt]));
    case kFieldCorrection: return Block68ToPriceField(field.data).value;
    case kFieldShortCorrection: return Block69ToPriceField(field.data).value;
    default: return {};
    }
}
