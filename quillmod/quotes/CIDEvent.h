// Corrections as the feed's records carry them.
#pragma once
#include "quillmod/include/CID.h"
#include "quillmod/quotes/FieldStore.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

class CIDEvent : public CID::IEvent {
public:
    explicit CIDEvent(const FieldStore& values); // a missing type or identity is reported and stays 0
    CIDEvent* Clone() const override { return new CIDEvent(*this); }
    int GetType() const override { return m_type; }
    int AffectsBars() const override { return m_barFields.size() > 1; }
    void SetTargetWord(int32_t d) override { m_target.d = d; }
    const CID::Id* GetTargetCID() const override { return &m_target; }
    const CID::Id* GetNewCID() const override { return &m_new; }
    const int32_t* GetBarFields() const override { return m_barFields.data(); }
    bool GetLong(int32_t field, int32_t* out) const override { return m_values.GetInt(field, *out); }
    bool GetString(int32_t field, char* buffer, int length) const override { return m_values.GetTextInto(field, buffer, length); }
    bool GetDouble(int32_t field, double* out) const override { return m_values.GetDoubleValue(field, *out); }

private:
    FieldStore m_values;
    int32_t m_type = 0;
    CID::Id m_target, m_new;
    std::vector<int32_t> m_barFields; // ended by -1
};

// One corrected value: a price with what belongs to it.
class CCIDData {
public:
    enum Part { kPrice = 1, kSize = 2, kSecondText = 4, kTime = 8, kFirstText = 0x10, kIdentity = 0x20 };

    // From the structures that the data-access library fills for the record formats 67, 68 and 69.
    static CCIDData FromRecordId(std::span<const uint8_t, 20> data);
    static CCIDData FromCorrection(std::span<const uint8_t, 36> data);
    static CCIDData FromShortCorrection(std::span<const uint8_t, 24> data);

    bool Has(Part part) const { return flags & part; }

    double price = 0, size = 0;
    int32_t time = 0;
    int32_t beaconTime = 0; // of a record's identity only
    CID::Id id;
    uint8_t flags = 0; // of Part
    std::string firstText, secondText;
};
