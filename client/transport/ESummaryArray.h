// Daily bars as the servers send them: a day each record, with the fields that it has.
#pragma once
#include "client/transport/ZipArray.h"

#include <map>
#include <string>

class ESummaryArray {
public:
    enum Field : uint8_t { Open = 0, High = 1, Low = 2, Trade = 3, Volume = 10, OpenInt = 11 };

    int32_t GetNItems() const { return int32_t(m_date.GetNItems()); }
    uint32_t GetDate(int32_t i) const { return uint32_t(m_date.GetAt(uint32_t(i))); } // day number
    uint8_t GetPriceType(int32_t i) const { return uint8_t(m_priceType.GetAt(uint32_t(i))); }
    bool GetValue(int32_t i, uint8_t field, int32_t* out) const; // false: the day hasn't got it

    int32_t AddDay(uint32_t date, uint8_t priceType); // behind the last one
    void SetValue(int32_t i, uint8_t field, int32_t value);
    void Merge(const ESummaryArray& newer); // its values take the place of these; days stay in order

    void Save(ByteWriter& out) const;
    bool Load(ByteReader& in); // false for a damaged block; the array is empty then
    void Empty() { *this = {}; }
    std::string ToString() const;

private:
    void CopyDay(const ESummaryArray& source, int32_t day, int32_t i);
    ZipArrayDeltaArray m_date;
    ZipArrayDictArray m_flags, m_fields, m_priceType; // fields: a bit each that the day has
    std::map<uint8_t, ZipArrayDictArray> m_values;    // by field
};
