// Corrections of past trades and quotes: one record field spreads over several quote fields.
#include "formats/records/Fields.h"
#include "quillmod/base/Logging.h"
#include "quillmod/quotes/CIDEvent.h"
#include "quillmod/quotes/QuoteRecords.h"

#include <algorithm>

namespace {

using enum IQuote::EFIELD;

struct CorrectionTargets {
    IQuote::EFIELD price; // the field that the record names
    IQuote::EFIELD size = FIELD_NONE, time = FIELD_NONE, id = FIELD_NONE, firstText = FIELD_NONE, secondText = FIELD_NONE;
};

constexpr CorrectionTargets kTargets[] = {
    {FIELD_LAST, FIELD_LAST_SIZE, FIELD_LAST_TIME, FIELD_LAST_CID, FIELD_LAST_CODE, FIELD_LAST_EXCHANGE},
    {FIELD_FORMT_TRADE, FIELD_FORMT_SIZE, FIELD_FORMT_TIME, FIELD_FORMT_CID, FIELD_FORMT_CODE, FIELD_FORMT_EXCHANGE},
    {FIELD_SPECIAL_TRADE, FIELD_SPECIAL_TRADE_SIZE, FIELD_SPECIAL_TRADE_TIME, FIELD_SPECIAL_TRADE_CID, FIELD_SPECIAL_TRADE_CODE,
     FIELD_SPECIAL_TRADE_EXCHANGE},
    {FIELD_BID, FIELD_BID_SIZE, FIELD_BID_TIME, FIELD_BID_CID, FIELD_BID_CODE, FIELD_BID_EXCHANGE},
    {FIELD_ASK, FIELD_ASK_SIZE, FIELD_ASK_TIME, FIELD_ASK_CID, FIELD_ASK_CODE, FIELD_ASK_EXCHANGE},
    {FIELD_PAST_LAST},
    {FIELD_PAST_BID, FIELD_NONE, FIELD_NONE, FIELD_NONE, FIELD_NONE, FIELD_BID_EXCHANGE},
    {FIELD_PAST_ASK, FIELD_NONE, FIELD_NONE, FIELD_NONE, FIELD_NONE, FIELD_ASK_EXCHANGE},
    {FIELD_OPEN, FIELD_NONE, FIELD_OPEN_TIME, FIELD_NONE, FIELD_OPEN_CODE},
    {FIELD_PREVIOUS_CLOSE, FIELD_NONE, FIELD_PREVIOUS_CLOSE_TIME, FIELD_NONE, FIELD_PREVIOUS_CLOSE_CODE},
    {FIELD_PRICE_15, FIELD_NONE, FIELD_PRICE_15_TIME, FIELD_NONE, FIELD_PRICE_15_CODE, FIELD_PRICE_15_EXCHANGE},
    {FIELD_HIGH, FIELD_NONE, FIELD_HIGH_TIME, FIELD_NONE, FIELD_HIGH_CODE},
    {FIELD_LOW, FIELD_NONE, FIELD_LOW_TIME, FIELD_NONE, FIELD_LOW_CODE},
    {FIELD_SETTLEMENT, FIELD_NONE, FIELD_SETTLEMENT_TIME, FIELD_NONE, FIELD_SETTLEMENT_CODE},
    {FIELD_PRICE_31, FIELD_NONE, FIELD_PRICE_31_TIME},
    {FIELD_PRICE_32, FIELD_NONE, FIELD_PRICE_32_TIME},
    {FIELD_PRICE_33, FIELD_NONE, FIELD_PRICE_33_TIME},
    {FIELD_FURTHER_BID_1, FIELD_NONE, FIELD_FURTHER_BID_1_TIME},
    {FIELD_FURTHER_BID_2, FIELD_NONE, FIELD_FURTHER_BID_2_TIME},
    {FIELD_FURTHER_BID_3, FIELD_NONE, FIELD_FURTHER_BID_3_TIME},
    {FIELD_FURTHER_ASK_1, FIELD_NONE, FIELD_FURTHER_ASK_1_TIME},
    {FIELD_FURTHER_ASK_2, FIELD_NONE, FIELD_FURTHER_ASK_2_TIME},
    {FIELD_FURTHER_ASK_3, FIELD_NONE, FIELD_FURTHER_ASK_3_TIME},
    {FIELD_LAST_SOURCE, FIELD_NONE, FIELD_LAST_TIME},
    {FIELD_LAST_SOURCE_2, FIELD_NONE, FIELD_LAST_TIME},
    {FIELD_CLOSE},
    {FIELD_PRICE_23},
    {FIELD_SECOND_ASK},
    {FIELD_PRICE_27},
    {FIELD_PRICE_41},
    {FIELD_PRICE_42},
    {FIELD_PRICE_43},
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
