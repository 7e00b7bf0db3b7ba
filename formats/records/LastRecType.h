// A typed record while it is made or read field by field, and the argument that carries one field's value in and out.
#pragma once
#include "formats/records/Fields.h"

#include <array>
#include <string>

enum RecordResult {
    kRecordOk = 0,
    kRecordBadData = -1,
    kRecordBadType = -2,
    kRecordEmptyValue = -3,
    kRecordFull = -4,
    kRecordEnd = -7 // no further field, or one that does not fit
};

class CLrtArg {
public:
    int id = 0;
    int type = 0; // which of the values below holds
    std::vector<std::string> texts;
    std::string text; // also a byte as one character, when a text was expected
    std::vector<uint8_t> bytes;
    double real = 0;
    int32_t number = 0; // of every whole type
    uint8_t baseCode = 0;
    std::array<uint8_t, kRecordIdSize> recordId{};
    std::array<uint8_t, kCorrectionSize> correction{};
    std::array<uint8_t, kShortCorrectionSize> shortCorrection{};

    void Clear() { *this = CLrtArg(); }
};

class CLastRecType {
public:
    CLastRecType() { Reset(); }

    int Reset(int capacity = 1000); // starts an empty record

    // All answer the bytes added, or a negative result that leaves the record as it was.
    int AddField(const CLrtArg& value);
    int AddByteField(int id, uint8_t value);
    int AddShortField(int id, int16_t value);
    int AddIntField(int id, int type, int32_t value); // kFieldInt or kFieldTime
    int AddLongField(int id, int32_t value);
    int AddDoubleField(int id, double value);
    int AddPriceField(int id, int32_t value, uint8_t baseCode);
    int AddStringField(int id, std::string_view text);
    int AddStringArrayField(int id, const std::vector<std::string>& texts); // empty texts are left out
    int AddRawField(int id, int type, std::span<const uint8_t> data);

    // 0 when a field was read.
    int ReadFirstField(CLrtArg& out);
    int ReadNextField(CLrtArg& out);
    int FindField(CLrtArg& inOut); // by its id; also 0 when there is none, the argument then keeps its type and value

    int GetTotalLength() const;                  // as a flat block of its own
    int CopyTo(uint8_t* buffer, int size) const; // the length, 0 when the buffer is too small
    std::vector<uint8_t> ToBlock() const;
    std::span<const uint8_t> FieldArea() const { return m_area; } // the end field included
    int LoadData(std::span<const uint8_t> area);                  // 1; 0 without data
    int MarkProcessed();                                          // 1 when it was not marked before

private:
    std::vector<uint8_t> m_area;
    uint16_t m_type = 0;
    size_t m_cursor = 0;
};

// Overwrites the value of the first field of that id and type kFieldLong in a received area; 1 when there is one.
int UpdateLongFieldInPlace(const CLrtArg& value, std::span<uint8_t> area);
