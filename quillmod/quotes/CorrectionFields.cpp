// Corrections of past trades and quotes: one record field spreads over several quote fields.
#include "formats/records/Fields.h"
#include "quillmod/bars/CIDEvent.h"
#include "quillmod/manager/Logging.h"
#include "quillmod/quotes/QuoteRecords.h"

#include <algorithm>

namespace {

struct CorrectionTargets {
    int32_t price, size, time, id, firstText, secondText; // the price is the field that the record names
};

constexpr CorrectionTargets kTargets[] = {
    {2, 10012, 30015, 60066, 60052, 60084},
    {24, 10011, 30012, 60085, 60062, 60083},
    {20, 10008, 30014, 60081, 60079, 60080},
    {9, 10006, 30004, 60067, 60053, 60008},
    {8, 10005, 30006, 60068, 60054, 60009},
    {28, -1, -1, -1, -1, -1},
    {29, -1, -1, -1, -1, 60008},
    {30, -1, -1, -1, -1, 60009},
    {4, -1, 30007, -1, 60055, -1},
    {7, -1, 30009, -1, 60059, -1},
    {15, -1, 30013, -1, 60063, 60073},
    {5, -1, 30010, -1, 60057, -1},
    {6, -1, 30011, -1, 60058, -1},
    {11, -1, 30031, -1, 60060, -1},
    {31, -1, 30016, -1, -1, -1},
    {32, -1, 30017, -1, -1, -1},
    {33, -1, 30018, -1, -1, -1},
    {34, -1, 30019, -1, -1, -1},
    {35, -1, 30020, -1, -1, -1},
    {36, -1, 30021, -1, -1, -1},
    {37, -1, 30022, -1, -1, -1},
    {38, -1, 30023, -1, -1, -1},
    {39, -1, 30024, -1, -1, -1},
    {12, -1, 30015, -1, -1, -1},
    {26, -1, 30015, -1, -1, -1},
    {3, -1, -1, -1, -1, -1},
    {23, -1, -1, -1, -1, -1},
    {25, -1, -1, -1, -1, -1},
    {27, -1, -1, -1, -1, -1},
    {41, -1, -1, -1, -1, -1},
    {42, -1, -1, -1, -1, -1},
    {43, -1, -1, -1, -1, -1},
};

} // namespace

void QuoteRecords::ApplyCorrectionField(tolbrin::Block* block, int32_t field, int format) {
    CCIDData data;
    if (format == kFieldRecordId) {
        enum { kValid = 1 };
        uint8_t bytes[kRecordIdSize] = {};
        if (tolbrin::FieldRecordId(block, bytes) != tolbrin::kOk) return;
        data = CCIDData::FromRecordId(bytes);
        if (!(data.flags & kValid)) return;
        m_record.SetId(field, data.id);
        m_record.SetInt(IQuote::FIELD_BEACON_TIME, data.beaconTime);
        return;
    }
    if (format == kFieldCorrection) {
        uint8_t bytes[kCorrectionSize] = {};
        if (tolbrin::FieldCorrection(block, bytes) != tolbrin::kOk) return;
        data = CCIDData::FromCorrection(bytes);
    } else {
        uint8_t bytes[kShortCorrectionSize] = {};
        if (tolbrin::FieldShortCorrection(block, bytes) != tolbrin::kOk) return;
        data = CCIDData::FromShortCorrection(bytes);
    }
    const CID::Id id = data.Has(CCIDData::kIdentity) ? data.id : CID::Id();
    if (field == IQuote::FIELD_NEW_CIDID || field == IQuote::FIELD_TARGET_CIDID) return m_record.SetId(field, id);

    const auto* const targets = std::find_if(std::begin(kTargets), std::end(kTargets), [&](const auto& row) { return row.price == field; });
    if (targets == std::end(kTargets)) return;
    if (data.Has(CCIDData::kPrice)) m_record.SetDouble(targets->price, data.price);
    if (targets->size >= 0) {
        if (data.Has(CCIDData::kSize))
            m_record.SetDouble(targets->size, data.size);
        else
            m_record.SetInt(targets->size, 0);
    }
    if (targets->secondText >= 0 && data.Has(CCIDData::kSecondText)) m_record.SetText(targets->secondText, data.secondText);
    if (targets->id >= 0) m_record.SetId(targets->id, id);
    if (targets->time >= 0 && data.Has(CCIDData::kTime)) m_record.SetInt(targets->time, data.time);
    if (targets->firstText >= 0) m_record.SetText(targets->firstText, data.Has(CCIDData::kFirstText) ? data.firstText : "");
}

void QuoteRecords::ApplyCorrectionKind(int kind) {
    constexpr int kBits[] = {CID::kCorrection, CID::kDelete, CID::kInsert}; // kinds 2 to 4; 5 to 7 are the same by hand
    int32_t type = m_record.IntOf(IQuote::FIELD_CID_TYPE);
    if (kind >= 2 && kind <= 7)
        type |= kBits[(kind - 2) % 3] | (kind >= 5 ? CID::kManual : 0);
    else
        TraceMessage("LRT_TYPE_CIDR_TYPE (%d) encountered w/o a map handler\n", kind);
    m_record.SetInt(IQuote::FIELD_CID_TYPE, type);
}

void QuoteRecords::ApplyRecordCode(tolbrin::Block* block) {
    uint8_t bytes[kRecordIdSize] = {};
    if (tolbrin::FieldRecordId(block, bytes) == tolbrin::kOk)
        m_record.SetText(IQuote::FIELD_RECORD_CODE, CCIDData::FromRecordId(bytes).firstText);
}
