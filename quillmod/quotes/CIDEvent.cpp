#include "quillmod/quotes/CIDEvent.h"

#include "platform/core/include/Bytes.h"
#include "quillmod/base/Logging.h"

CIDEvent::CIDEvent(const FieldStore& values) : m_values(values) {
    const auto require = [](bool found, const char* name) {
        if (!found) TraceMessage("CIDEvent: ! \"%s was not found in the map of values.\"", name);
    };
    require(values.GetInt(IQuote::FIELD_CID_TYPE, m_type), "FIELD_CID_TYPE");
    require(values.GetId(IQuote::FIELD_TARGET_CIDID, m_target), "FIELD_TARGET_CIDID");
    require(values.GetId(IQuote::FIELD_NEW_CIDID, m_new), "FIELD_NEW_CIDID");
    for (const int32_t field : {IQuote::FIELD_LAST, IQuote::FIELD_TRADE_SIZE, IQuote::FIELD_LAST_CID, IQuote::FIELD_LAST_CODE,
                                IQuote::FIELD_TRADE_EXCHANGE, IQuote::FIELD_TRADE_TIME, IQuote::FIELD_PAST_LAST})
        if (values.HasValue(field)) m_barFields.push_back(field);
    m_barFields.push_back(IQuote::FIELD_NONE);
}

CCIDData CCIDData::FromRecordId(std::span<const uint8_t, 20> data) {
    enum { kWithoutThirdPart = 0x10 };
    ByteReader in(data);
    CCIDData result;
    result.id.c = in.U32();
    result.id.a = in.U16();
    result.id.b = in.U8() & 3;
    result.flags = in.U8();
    result.beaconTime = in.I32();
    result.time = result.id.d = in.I32();
    result.firstText = in.Text(4);
    if (result.flags & kWithoutThirdPart) result.id.c = 0;
    return result;
}

CCIDData CCIDData::FromCorrection(std::span<const uint8_t, 36> data) {
    ByteReader in(data);
    CCIDData result;
    result.price = in.Double();
    result.size = in.Double();
    result.time = result.id.d = in.I32();
    result.id.c = in.U32();
    result.id.a = in.U16();
    result.id.b = in.U8() & 3;
    result.flags = in.U8();
    result.firstText = in.Text(4);
    result.secondText = in.Text(4);
    return result;
}

CCIDData CCIDData::FromShortCorrection(std::span<const uint8_t, 24> data) {
    ByteReader in(data);
    CCIDData result;
    result.id.c = in.U32();
    result.price = in.Double();
    result.time = result.id.d = in.I32();
    result.id.a = in.U16();
    result.id.b = in.U8() & 3;
    result.flags = in.U8();
    result.firstText = in.Text(4);
    return result;
}
