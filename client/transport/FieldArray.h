// The records of an operator, column by column. Records before the first one that was received have negative numbers.
#pragma once
#include "platform/core/include/Types.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

enum FieldKind { kFieldBytes = 0, kFieldWords = 1, kFieldDWords = 2, kFieldDoubles = 3, kFieldTimes = 4, kFieldHandles = 5 };

// One column of values of one width; it grows as needed, new values are 0.
class FieldData {
public:
    virtual ~FieldData() = default;
    virtual size_t GetByteSize() const = 0;
    virtual void SetSize(int32_t count) = 0;
    virtual void Reserve(size_t count) = 0;
    virtual int32_t GetSize() const = 0;
    virtual void InsertOne(int32_t i) = 0; // value 1
    virtual void RemoveOne(int32_t i) = 0;
    virtual uint32_t GetDWord(int32_t i) const = 0;
    virtual double GetDouble(int32_t i) const = 0;
    // Copies the values from i on, one for each mark, to out[0], out[step], ...; not-a-number where the mark is 0.
    virtual void CopyDoubles(int32_t i, std::span<const uint8_t> present, double* out, ptrdiff_t step) const = 0;
    virtual void SetDWord(int32_t i, uint32_t value) = 0;
    virtual void SetDouble(int32_t i, double value) = 0; // rounded to the kind
};
std::unique_ptr<FieldData> MakeFieldData(int kind); // null for an unknown one

class Field {
public:
    bool Init(const char* name, int kind, uint32_t attribute);
    const char* GetName() const;
    uint32_t GetAttribute() const { return m_attribute; }
    uint8_t GetPriceType() const { return m_priceType; }
    void SetPriceType(uint8_t type) { m_priceType = type; }

    // Getters answer false for a record without value.
    bool GetDWord(int32_t record, uint32_t* out) const;
    bool GetDouble(int32_t record, double* out) const;
    void ReadColumn(int32_t first, std::span<double> out) const;
    void SetDWord(int32_t record, uint32_t value);
    void SetDouble(int32_t record, double value);
    void EnsureRange(int32_t first, int32_t last);
    void Reserve(int32_t record);
    void ClearRange(int32_t first, int32_t last); // to "without value"

private:
    struct Side { // records from 0 on, or those before it
        std::vector<uint8_t> present;
        std::unique_ptr<FieldData> values;
    };
    static int32_t Place(int32_t record);
    const Side* Find(int32_t record) const; // null without a value
    Side& Mark(int32_t record);

    Side m_forward, m_backward;
    uint32_t m_attribute = 0;
    uint32_t m_name = 0; // atom
    uint8_t m_priceType = 0;
};

class FieldArray {
public:
    bool AddField(const char* name, int kind, uint32_t attribute, int16_t* index = nullptr);
    int16_t FindField(const char* name) const; // -1: none
    const char* GetFieldName(int16_t field) const;
    int16_t GetNFields() const { return int16_t(m_fields.size()); }
    Field& ElementAt(int16_t field) { return *m_fields[size_t(field)]; }
    const Field& ElementAt(int16_t field) const { return *m_fields[size_t(field)]; }

    // An index without a field reads as "no value" and stores nothing.
    bool GetDWord(int32_t record, int16_t field, uint32_t* out) const;
    bool GetDouble(int32_t record, int16_t field, double* out) const;
    void ReadColumn(int32_t first, int16_t field, std::span<double> out) const; // not-a-number for a record without value
    void SetDWord(int32_t record, int16_t field, uint32_t value);
    void SetDouble(int32_t record, int16_t field, double value);
    uint8_t GetPriceType(int16_t field) const;
    void SetPriceType(int16_t field, uint8_t type);
    void EnsureRange(int32_t first, int32_t last);
    void Reserve(int32_t record); // room up to there, so that what is held never moves while the records between come
    void ClearRange(int16_t field, int32_t first, int32_t last);

private:
    bool HasField(int16_t field) const { return field >= 0 && size_t(field) < m_fields.size(); }
    std::vector<std::unique_ptr<Field>> m_fields;
};
