// The fields of typed records, read in place: nothing is copied, every length is checked.
#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

enum FieldType : uint16_t {
    kFieldEnd = 0,
    kFieldByte = 1,
    kFieldText = 2,
    kFieldTexts = 3,
    kFieldShort = 4,
    kFieldInt = 5,
    kFieldLong = 6, // may be overwritten in place
    kFieldDouble = 7,
    kFieldPrice = 8, // 32 bits and the letter of its unit
    kFieldTime = 9,  // seconds since 1970
    kFieldBytes = 10,
    kFieldUnsigned64 = 13,
    kFieldRecordId = 67,
    kFieldCorrection = 68,
    kFieldShortCorrection = 69
};
constexpr size_t kFieldHeadSize = 8;
constexpr size_t kRecordIdSize = 20, kCorrectionSize = 36, kShortCorrectionSize = 24;

struct TypedField {
    uint16_t id = 0;
    uint16_t type = kFieldEnd;
    std::span<const uint8_t> data;

    int32_t Int() const;           // of every type with a whole number, else 0
    double Double() const;         // of every type with a number
    std::string_view Text() const; // up to its zero
    std::vector<std::string_view> Texts() const;
};

// Walks a field area. The end field, or the first field that does not fit, ends the walk.
class FieldCursor {
public:
    FieldCursor() = default;
    explicit FieldCursor(std::span<const uint8_t> area) : m_area(area) {}

    bool Next(TypedField& out);
    size_t Position() const { return m_position; } // behind the field last read; the end field is not passed

private:
    std::span<const uint8_t> m_area;
    size_t m_position = 0;
};
