// The values of a quote or of one record. Costs what it holds: values lie in the order they first came, and a set of the present slots
// keeps the declared order of the fields.
#pragma once
#include "quillmod/include/IQuote.h"

#include <bitset>
#include <span>
#include <string>
#include <string_view>
#include <vector>

constexpr int kFieldCount = 267;
int FieldSlot(int32_t field);          // 0, the slot of FIELD_NONE, for every id that is not declared
IQuote::EFIELD FieldOfSlot(int slot);
int FieldTypes(int32_t field);         // what IQuote::GetFieldTypes answers

using FieldList = std::vector<IQuote::EFIELD>;

// 16 bytes. Texts of up to 14 characters lie inside, longer ones in a buffer that is used again when the next text fits.
class FieldValue {
public:
    enum Kind : uint8_t { kEmpty = 0, kInt = 1, kDouble = 2, kShortText = 3, kLongText = 4, kId = 5 };

    FieldValue() = default;
    FieldValue(const FieldValue& other);
    FieldValue(FieldValue&& other) noexcept;
    FieldValue& operator=(const FieldValue& other);
    FieldValue& operator=(FieldValue&& other) noexcept;
    ~FieldValue() { Clear(); }

    Kind GetKind() const { return m_kind; }
    void Clear();
    void SetInt(int32_t value);
    void SetDouble(double value);
    void SetText(std::string_view text);
    void SetId(const CID::Id& id);
    int32_t GetInt() const; // each getter: only for its own kind
    double GetDouble() const;
    std::string_view GetText() const;
    CID::Id GetId() const;

private:
    alignas(8) char m_data[15] = {}; // the value itself, or the buffer's address and capacity
    Kind m_kind = kEmpty;
};
static_assert(sizeof(FieldValue) == 16);

class FieldStore {
public:
    void Clear(); // keeps the memory for the next record

    void SetInt(int32_t field, int32_t value) { Place(field).SetInt(value); }
    void SetDouble(int32_t field, double value) { Place(field).SetDouble(value); }
    void SetText(int32_t field, std::string_view text) { Place(field).SetText(text); }
    void SetId(int32_t field, const CID::Id& id) { Place(field).SetId(id); }

    // False, and the output as it was, when the field holds nothing of the kind.
    bool GetInt(int32_t field, int32_t& out) const;
    bool GetChar(int32_t field, char& out) const;
    bool GetDoubleValue(int32_t field, double& out) const;
    bool GetNumber(int32_t field, double& out) const; // integers too
    bool GetText(int32_t field, std::string& out) const;
    bool GetTextInto(int32_t field, char* buffer, int size) const; // without an end mark when the text fills the buffer
    bool GetId(int32_t field, CID::Id& out) const;
    std::string_view TextOf(int32_t field) const; // "" when there is none
    const FieldValue* Find(int32_t field) const;  // null when empty

    bool HasValue(int32_t field) const { return m_present[size_t(FieldSlot(field))]; }
    bool ClearValue(int32_t field); // did it have one?
    bool CopyFieldFrom(const FieldStore& source, int32_t from, int32_t to, FieldList& changed);
    bool MergeFrom(const FieldStore& source, FieldList& changed);
    bool CollectPresent(std::span<const IQuote::EFIELD> fields, FieldList& out) const;
    bool IsEmpty() const { return m_present.none(); }

private:
    FieldValue& Place(int32_t field); // marks the field as present

    std::bitset<kFieldCount> m_present;
    uint16_t m_places[kFieldCount] = {}; // 1 + the value's index; 0: never had one
    std::vector<FieldValue> m_values;
};
