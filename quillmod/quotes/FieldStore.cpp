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

static constexpr struct {
    uint8_t types;
    FieldRange fields;
} kFieldTypes[] = {
    {38, {1, 2}},         {38, {4, 9}},         {38, {11, 12}},       {38, {15, 16}},       {38, {18, 19}},       {38, {23, 23}},
    {38, {26, 27}},       {38, {31, 43}},       {38, {10001, 10001}}, {38, {10003, 10006}}, {38, {10012, 10013}}, {38, {50005, 50006}},
    {38, {60013, 60015}}, {38, {60020, 60022}}, {38, {60026, 60026}}, {38, {60029, 60029}}, {38, {60087, 60088}}, {38, {60098, 60098}},
    {6, {10, 10}},        {6, {13, 13}},        {6, {44, 45}},        {6, {47, 47}},        {6, {10007, 10007}},  {6, {50001, 50002}},
    {6, {60012, 60012}},  {6, {60028, 60028}},  {6, {60032, 60032}},  {16, {20001, 20009}}, {16, {20012, 20012}}, {16, {60089, 60089}},
    {32, {20011, 20011}}, {32, {50003, 50004}}, {32, {60001, 60001}}, {32, {60030, 60030}}, {32, {60093, 60095}}, {8, {30001, 30002}},
    {8, {30004, 30012}},  {8, {30016, 30024}},  {8, {30028, 30029}},  {8, {30031, 30032}},  {8, {60027, 60027}},  {8, {60099, 60099}},
    {4, {30030, 30030}},  {4, {60002, 60002}},  {4, {60004, 60005}},  {4, {60007, 60011}},  {4, {60016, 60016}},  {4, {60024, 60025}},
    {4, {60031, 60031}},  {4, {60052, 60064}},  {4, {60084, 60084}},  {4, {60090, 60092}},  {4, {60096, 60097}},  {4, {60103, 60103}},
    {1, {40001, 40007}},  {1, {40010, 40015}},  {1, {60017, 60018}},  {1, {60101, 60101}},  {2, {60019, 60019}},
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
