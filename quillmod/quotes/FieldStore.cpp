#include "quillmod/quotes/FieldStore.h"

#include <utility>

static constexpr auto kFieldsBySlot = [] {
    std::array<int32_t, kFieldCount> fields{};
    size_t slot = 0;
    for (const FieldRange& range : kDeclaredFields)
        for (int32_t field = range.first; field <= range.last; ++field) fields[slot++] = field;
    return fields;
}();

IQuote::EFIELD FieldOfSlot(int slot) { return IQuote::EFIELD(kFieldsBySlot[size_t(slot)]); }

using enum IQuote::EFIELD;

// The forms in which a field is meant to be read.
static constexpr uint8_t kBool = 1, kDouble = 2, kText = 4, kTime = 8, kChar = 16, kLong = 32, kAnyNumber = kDouble | kText | kLong;

// Each row holds for all fields from its first to its last; those without a name are declared but never filled.
static constexpr struct {
    uint8_t types;
    FieldRange fields;
} kFieldTypes[] = {
    {kAnyNumber, {FIELD_TRADE, FIELD_LAST}},
    {kAnyNumber, {FIELD_OPEN, FIELD_BID}},
    {kAnyNumber, {FIELD_SETTLEMENT, FIELD_LAST_SOURCE}},
    {kAnyNumber, {FIELD_PRICE_15, FIELD_EXTENDED_LAST}},
    {kAnyNumber, {FIELD_YEAR_HIGH, FIELD_YEAR_LOW}},
    {kAnyNumber, {FIELD_PRICE_23, FIELD_PRICE_23}},
    {kAnyNumber, {FIELD_LAST_SOURCE_2, FIELD_PRICE_27}},
    {kAnyNumber, {FIELD_PRICE_31, FIELD_PRICE_43}},
    {kAnyNumber, {FIELD_TOTAL_VOLUME, FIELD_TOTAL_VOLUME}},
    {kAnyNumber, {FIELD_TRADE_SIZE, FIELD_BID_SIZE}},
    {kAnyNumber, {FIELD_LAST_SIZE, FIELD_VOLUME_10013}},
    {kAnyNumber, {FIELD_CURRENT_PRICE, FIELD_CURRENT_SETTLEMENT}},
    {kAnyNumber, {FIELD_DIVIDEND_INTERVAL, FIELD_SHARES}},
    {kAnyNumber, {FIELD_ASSETS, FIELD_HISTORY_DETAIL_ALIAS}},
    {kAnyNumber, {FIELD_MATURITY, FIELD_MATURITY}},
    {kAnyNumber, {FIELD_YIELD, FIELD_YIELD}},
    {kAnyNumber, {FIELD_EXPIRATION_STATE, FIELD_TRADING_DAYS_TO_EXPIRY}},
    {kAnyNumber, {FIELD_VALUE_60098, FIELD_VALUE_60098}},
    {kDouble | kText, {FIELD_NET_CHANGE, FIELD_NET_CHANGE}},
    {kDouble | kText, {IQuote::EFIELD(13), IQuote::EFIELD(13)}},
    {kDouble | kText, {FIELD_CHANGE_SINCE_OPEN, FIELD_DIVIDEND}},
    {kDouble | kText, {FIELD_EARNINGS_PER_SHARE, FIELD_EARNINGS_PER_SHARE}},
    {kDouble | kText, {FIELD_AVERAGE_VOLUME, FIELD_AVERAGE_VOLUME}},
    {kDouble | kText, {FIELD_PERCENT_CHANGE, FIELD_PERCENT_SINCE_OPEN}},
    {kDouble | kText, {FIELD_DIVIDEND_YIELD, FIELD_DIVIDEND_YIELD}},
    {kDouble | kText, {IQuote::EFIELD(60028), IQuote::EFIELD(60028)}},
    {kDouble | kText, {FIELD_MARKET_CAPITALIZATION, FIELD_MARKET_CAPITALIZATION}},
    {kChar, {FIELD_BASE_CODE, FIELD_STATUS_4}},
    {kChar, {FIELD_SIDE, FIELD_SIDE}},
    {kChar, {FIELD_VALUE_60089, FIELD_VALUE_60089}},
    {kLong, {FIELD_MARKET_STATUS, FIELD_MARKET_STATUS}},
    {kLong, {FIELD_CONTRACT_MONTH, FIELD_CONTRACT_YEAR}},
    {kLong, {FIELD_RECORD_DATE, FIELD_RECORD_DATE}},
    {kLong, {FIELD_DELAY, FIELD_DELAY}},
    {kLong, {FIELD_VALUE_60093, FIELD_POINT_VALUE}},
    {kTime, {FIELD_RECORD_DATE_TIME, FIELD_RECORD_TIME}},
    {kTime, {FIELD_BID_TIME, FIELD_FORMT_TIME}},
    {kTime, {FIELD_PRICE_31_TIME, FIELD_FURTHER_ASK_3_TIME}},
    {kTime, {FIELD_YEAR_LOW_DATE, FIELD_YEAR_HIGH_DATE}},
    {kTime, {FIELD_SETTLEMENT_TIME, FIELD_EX_DIVIDEND_DATE}},
    {kTime, {IQuote::EFIELD(60027), IQuote::EFIELD(60027)}},
    {kTime, {FIELD_BEACON_TIME, FIELD_BEACON_TIME}},
    {kText, {FIELD_SECOND_DATE, FIELD_SECOND_DATE}},
    {kText, {FIELD_EXPIRATION_DATE, FIELD_EXPIRATION_DATE}},
    {kText, {FIELD_EXPIRATION_DATE_2, FIELD_TRADING_DAY}},
    {kText, {FIELD_EXCHANGE, FIELD_TICK}},
    {kText, {FIELD_DESCRIPTION, FIELD_DESCRIPTION}},
    {kText, {FIELD_CUSIP, FIELD_SPEC_DESCRIPTION}},
    {kText, {FIELD_UNDERLYING, FIELD_UNDERLYING}},
    {kText, {FIELD_LAST_CODE, IQuote::EFIELD(60064)}},
    {kText, {FIELD_LAST_EXCHANGE, FIELD_LAST_EXCHANGE}},
    {kText, {FIELD_SECOND_SYMBOL, FIELD_SECOND_DESCRIPTION}},
    {kText, {FIELD_VALUE_60096, FIELD_CONTRACT_TEXT}},
    {kText, {FIELD_INFO_TEXT, FIELD_INFO_TEXT}},
    {kBool, {FIELD_STATUS_3_BIT_8, FIELD_IS_QUOTE_UPDATE}},
    {kBool, {FIELD_DELAYED, FIELD_REALTIME}},
    {kBool, {IQuote::EFIELD(60017), IQuote::EFIELD(60018)}},
    {kBool, {FIELD_QUOTE_ONLY, FIELD_QUOTE_ONLY}},
    {kDouble, {FIELD_UNIT_VALUE, FIELD_UNIT_VALUE}},
};

int FieldTypes(int32_t field) {
    static constexpr auto kTypes = [] {
        std::array<uint8_t, kFieldCount> types{};
        for (const auto& row : kFieldTypes)
            for (int32_t id = row.fields.first; id <= row.fields.last; ++id) types[size_t(FieldSlot(id))] = row.types;
        return types;
    }();
    return kTypes[size_t(FieldSlot(field))];
}

FieldValue::FieldValue(FieldValue&& other) noexcept { *this = std::move(other); }

FieldValue& FieldValue::operator=(const FieldValue& other) {
    if (this == &other) return *this;
    if (other.m_kind == kLongText || (other.m_kind == kShortText && m_kind == kLongText)) {
        SetText(other.GetText());
    } else {
        if (m_kind == kLongText) Clear();
        std::memcpy(m_data, other.m_data, sizeof m_data);
        m_kind = other.m_kind;
    }
    return *this;
}

FieldValue& FieldValue::operator=(FieldValue&& other) noexcept {
    if (this == &other) return *this;
    Clear();
    std::memcpy(m_data, other.m_data, sizeof m_data);
    m_kind = std::exchange(other.m_kind, kEmpty);
    return *this;
}

void FieldValue::Clear() {
    if (std::exchange(m_kind, kEmpty) == kLongText) delete[] Get<char*>();
}

void FieldValue::SetText(std::string_view text) {
    if (m_kind != kLongText && text.size() < sizeof m_data) {
        text.copy(m_data, text.size());
        m_data[text.size()] = 0;
        m_kind = kShortText;
        return;
    }
    uint32_t capacity = 0;
    if (m_kind == kLongText) std::memcpy(&capacity, m_data + kCapacityPlace, sizeof capacity);
    if (text.size() >= capacity) {
        capacity = uint32_t(text.size()) + 1;
        char* const buffer = new char[capacity];
        Clear();
        std::memcpy(m_data, &buffer, sizeof buffer);
        std::memcpy(m_data + kCapacityPlace, &capacity, sizeof capacity);
        m_kind = kLongText;
    }
    char* const buffer = Get<char*>();
    text.copy(buffer, text.size());
    buffer[text.size()] = 0;
}

FieldStore& FieldStore::operator=(const FieldStore& other) {
    if (this == &other) return *this;
    Clear();
    other.ForEachSlot([&](int slot) { Place(slot) = other.ValueAt(slot); });
    return *this;
}

FieldValue& FieldStore::Place(int slot) {
    m_present[size_t(slot) / 64] |= uint64_t(1) << (slot % 64);
    if (m_places[slot] == 0) {
        m_values.emplace_back();
        m_places[slot] = uint16_t(m_values.size());
    }
    return m_values[m_places[slot] - 1u];
}

const FieldValue* FieldStore::Find(int32_t field) const {
    const int slot = FieldSlot(field);
    return IsPresent(slot) ? &ValueAt(slot) : nullptr;
}

bool FieldStore::GetInt(int32_t field, int32_t& out) const {
    const FieldValue* const value = Find(field);
    if (!value || value->GetKind() != FieldValue::kInt) return false;
    out = value->GetInt();
    return true;
}

bool FieldStore::GetChar(int32_t field, char& out) const {
    int32_t value;
    if (!GetInt(field, value)) return false;
    out = char(value);
    return true;
}

bool FieldStore::GetDoubleValue(int32_t field, double& out) const {
    const FieldValue* const value = Find(field);
    if (!value || value->GetKind() != FieldValue::kDouble) return false;
    out = value->GetDouble();
    return true;
}

bool FieldStore::GetNumber(int32_t field, double& out) const {
    int32_t value;
    if (!GetInt(field, value)) return GetDoubleValue(field, out);
    out = value;
    return true;
}

static const FieldValue* TextOrNull(const FieldValue* value) {
    return value && (value->GetKind() == FieldValue::kShortText || value->GetKind() == FieldValue::kLongText) ? value : nullptr;
}

bool FieldStore::GetText(int32_t field, std::string& out) const {
    const FieldValue* const value = TextOrNull(Find(field));
    if (value) out = value->GetText();
    return value;
}

bool FieldStore::GetTextInto(int32_t field, char* buffer, int size) const {
    const FieldValue* const value = TextOrNull(Find(field));
    if (!value || size <= 0) return false;
    const std::string_view text = value->GetText();
    const size_t copied = text.copy(buffer, size_t(size));
    if (copied < size_t(size)) buffer[copied] = 0;
    return true;
}

bool FieldStore::GetId(int32_t field, CID::Id& out) const {
    const FieldValue* const value = Find(field);
    if (!value || value->GetKind() != FieldValue::kId) return false;
    out = value->GetId();
    return true;
}

int32_t FieldStore::IntOf(int32_t field) const {
    int32_t value = 0;
    GetInt(field, value);
    return value;
}

std::string_view FieldStore::TextOf(int32_t field) const {
    const FieldValue* const value = TextOrNull(Find(field));
    return value ? value->GetText() : std::string_view();
}

bool FieldStore::ClearValue(int32_t field) {
    const int slot = FieldSlot(field);
    if (!IsPresent(slot)) return false;
    m_present[size_t(slot) / 64] &= ~(uint64_t(1) << (slot % 64));
    m_values[m_places[slot] - 1u].Clear();
    return true;
}

bool FieldStore::CopyField(int32_t from, int32_t to) {
    if (!HasValue(from)) return false;
    FieldValue& target = Place(FieldSlot(to)); // may move the values, so the source is looked up after it
    target = *Find(from);
    return true;
}

void FieldStore::MergeFrom(const FieldStore& source, FieldList& changed) {
    source.ForEachSlot([&](int slot) {
        Place(slot) = source.ValueAt(slot);
        changed.push_back(FieldOfSlot(slot));
    });
}
