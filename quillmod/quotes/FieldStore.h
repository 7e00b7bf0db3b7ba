// The values of a quote or of one record. Costs what it holds: values lie in the order they first came, and a set of the present slots
// keeps the declared order of the fields.
#pragma once
#include "quillmod/include/IQuote.h"

#include <array>
#include <bit>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The fields in their declared order, in which a quote also reports its changes. The numbers at both ends of a class are declared too.
struct FieldRange {
    int32_t first, last;
};
constexpr FieldRange kDeclaredFields[] = {
    {-1, 46},       {57, 57},       {9999, 10014},  {19999, 20013}, {29999, 30013}, {30028, 30034}, {30014, 30014},
    {30035, 30036}, {30015, 30026}, {30038, 30038}, {39999, 40023}, {49999, 50007}, {59999, 60011}, {47, 47},
    {60012, 60032}, {49, 49},       {60033, 60033}, {48, 48},       {60034, 60042}, {52, 53},       {50, 50},
    {54, 55},       {51, 51},       {56, 56},       {60043, 60101}, {60103, 60103}, {60102, 60102},
};
constexpr int kFieldCount = [] {
    int count = 0;
    for (const FieldRange& range : kDeclaredFields) count += range.last - range.first + 1;
    return count;
}();

// Every class of fields begins at a multiple of 10,000, less one for its lower bound, and is short.
constexpr auto kFieldSlots = [] {
    std::array<std::array<uint16_t, 128>, 7> slots{};
    uint16_t slot = 0;
    for (const FieldRange& range : kDeclaredFields)
        for (int32_t field = range.first; field <= range.last; ++field)
            slots[size_t(field + 1) / 10000][size_t(field + 1) % 10000] = slot++;
    return slots;
}();

// 0, the slot of FIELD_NONE, for every id that is not declared.
constexpr int FieldSlot(int32_t field) {
    const uint32_t shifted = uint32_t(field) + 1, group = shifted / 10000, place = shifted % 10000;
    return group < kFieldSlots.size() && place < kFieldSlots[0].size() ? kFieldSlots[group][place] : 0;
}
IQuote::EFIELD FieldOfSlot(int slot);
int FieldTypes(int32_t field); // what IQuote::GetFieldTypes answers

using FieldList = std::vector<IQuote::EFIELD>;

// 16 bytes. Texts of up to 14 characters lie inside, longer ones in a buffer that is used again when the next text fits.
class FieldValue {
public:
    enum Kind : uint8_t { kEmpty = 0, kInt = 1, kDouble = 2, kShortText = 3, kLongText = 4, kId = 5 };

    FieldValue() = default;
    FieldValue(const FieldValue& other) { *this = other; }
    FieldValue(FieldValue&& other) noexcept;
    FieldValue& operator=(const FieldValue& other);
    FieldValue& operator=(FieldValue&& other) noexcept;
    ~FieldValue() { Clear(); }

    Kind GetKind() const { return m_kind; }
    void Clear();
    void SetInt(int32_t value) { Set(kInt, value); }
    void SetDouble(double value) { Set(kDouble, value); }
    void SetText(std::string_view text);
    void SetId(const CID::Id& id) { Set(kId, id); }
    int32_t GetInt() const { return Get<int32_t>(); } // each getter: only for its own kind
    double GetDouble() const { return Get<double>(); }
    std::string_view GetText() const { return m_kind == kLongText ? Get<char*>() : m_data; }
    CID::Id GetId() const { return Get<CID::Id>(); }

private:
    static constexpr size_t kCapacityPlace = sizeof(char*);

    template <class T> void Set(Kind kind, const T& value) {
        if (m_kind == kLongText) Clear();
        std::memcpy(m_data, &value, sizeof value);
        m_kind = kind;
    }
    template <class T> T Get() const {
        T value;
        std::memcpy(&value, m_data, sizeof value);
        return value;
    }

    alignas(8) char m_data[15] = {}; // the value itself, or the buffer's address and capacity
    Kind m_kind = kEmpty;
};
static_assert(sizeof(FieldValue) == 16);

class FieldStore {
public:
    FieldStore() = default;
    FieldStore(const FieldStore& other) { *this = other; }
    FieldStore& operator=(const FieldStore& other);

    void Clear() { m_present = {}; } // keeps the memory for the next record

    void SetInt(int32_t field, int32_t value) { Place(FieldSlot(field)).SetInt(value); }
    void SetDouble(int32_t field, double value) { Place(FieldSlot(field)).SetDouble(value); }
    void SetText(int32_t field, std::string_view text) { Place(FieldSlot(field)).SetText(text); }
    void SetId(int32_t field, const CID::Id& id) { Place(FieldSlot(field)).SetId(id); }

    // False, and the output as it was, when the field holds nothing of the kind.
    bool GetInt(int32_t field, int32_t& out) const;
    bool GetChar(int32_t field, char& out) const;
    bool GetDoubleValue(int32_t field, double& out) const;
    bool GetNumber(int32_t field, double& out) const; // integers too
    bool GetText(int32_t field, std::string& out) const;
    bool GetTextInto(int32_t field, char* buffer, int size) const; // without an end mark when the text fills the buffer
    bool GetId(int32_t field, CID::Id& out) const;
    int32_t IntOf(int32_t field) const;           // 0 when there is none
    std::string_view TextOf(int32_t field) const; // "" when there is none
    const FieldValue* Find(int32_t field) const;  // null when empty

    bool HasValue(int32_t field) const { return IsPresent(FieldSlot(field)); }
    bool ClearValue(int32_t field);           // did it have one?
    bool CopyField(int32_t from, int32_t to); // within the store; false, and nothing done, when the source is empty
    void MergeFrom(const FieldStore& source, FieldList& changed);
    bool IsEmpty() const { return m_present == decltype(m_present){}; }

    // In the declared order.
    template <class Call> void ForEachSlot(Call call) const {
        for (size_t word = 0; word < m_present.size(); ++word)
            for (uint64_t bits = m_present[word]; bits; bits &= bits - 1) call(int(word * 64) + std::countr_zero(bits));
    }

private:
    bool IsPresent(int slot) const { return m_present[size_t(slot) / 64] >> (slot % 64) & 1; }
    const FieldValue& ValueAt(int slot) const { return m_values[m_places[slot] - 1u]; }
    FieldValue& Place(int slot); // marks the slot as present

    std::array<uint64_t, (kFieldCount + 63) / 64> m_present{};
    uint16_t m_places[kFieldCount] = {}; // 1 + the value's index; 0: never had one
    std::vector<FieldValue> m_values;    // also those that are no longer present
};
