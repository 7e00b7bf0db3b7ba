#include "formats/records/LastRecType.h"

#include "formats/records/FlatBlock.h"
#include "platform/core/include/Bytes.h"

#include <algorithm>

namespace {

constexpr int kMostCapacity = 50005;
constexpr size_t kMostBytes = 100000; // peers keep no larger record

bool IsFieldType(int type) { return (type >= 0 && type <= kFieldBytes) || (type >= kFieldRecordId && type <= kFieldShortCorrection); }

template <size_t N> void CopyBlock(std::span<const uint8_t> data, std::array<uint8_t, N>& out) {
    std::copy_n(data.begin(), std::min(N, data.size()), out.begin());
}

} // namespace

int CLastRecType::Reset(int capacity) {
    if (capacity < 0) return kRecordBadData;
    if (capacity > kMostCapacity) return kRecordBadType;
    m_area.clear();
    m_area.reserve(size_t(capacity));
    m_area.assign({0, 0, 0, 0, kFieldHeadSize, 0, 0, 0});
    m_type = kTypedRecord;
    m_cursor = 0;
    return kRecordOk;
}

int CLastRecType::AddRawField(int id, int type, std::span<const uint8_t> data) {
    if (!IsFieldType(type)) return kRecordBadType;
    if (data.empty()) return kRecordEmptyValue;
    const size_t length = kFieldHeadSize + data.size();
    if (m_area.size() + length >= kMostBytes) return kRecordFull;
    // The end field moves back by the new field's length.
    const size_t at = m_area.size() < kFieldHeadSize ? 0 : m_area.size() - kFieldHeadSize;
    uint8_t head[kFieldHeadSize];
    Put16le(head, uint16_t(id));
    Put16le(head + 2, uint16_t(type));
    Put32le(head + 4, uint32_t(length));
    m_area.resize(at);
    m_area.insert(m_area.end(), head, head + sizeof head);
    m_area.insert(m_area.end(), data.begin(), data.end());
    m_area.insert(m_area.end(), {0, 0, 0, 0, kFieldHeadSize, 0, 0, 0});
    return int(length);
}

int CLastRecType::AddByteField(int id, uint8_t value) { return AddRawField(id, kFieldByte, {&value, 1}); }

int CLastRecType::AddShortField(int id, int16_t value) {
    uint8_t data[2];
    Put16le(data, uint16_t(value));
    return AddRawField(id, kFieldShort, data);
}

int CLastRecType::AddIntField(int id, int type, int32_t value) {
    uint8_t data[4];
    Put32le(data, uint32_t(value));
    return AddRawField(id, type, data);
}

int CLastRecType::AddLongField(int id, int32_t value) { return AddIntField(id, kFieldLong, value); }

int CLastRecType::AddDoubleField(int id, double value) {
    uint8_t data[8];
    PutDoubleLe(data, value);
    return AddRawField(id, kFieldDouble, data);
}

int CLastRecType::AddPriceField(int id, int32_t value, uint8_t baseCode) {
    uint8_t data[5];
    Put32le(data, uint32_t(value));
    data[4] = baseCode;
    return AddRawField(id, kFieldPrice, data);
}

int CLastRecType::AddStringField(int id, std::string_view text) {
    if (text.empty()) return kRecordEmptyValue;
    std::vector<uint8_t> data(text.begin(), text.end());
    data.push_back(0);
    return AddRawField(id, kFieldText, data);
}

int CLastRecType::AddStringArrayField(int id, const std::vector<std::string>& texts) {
    if (texts.empty()) return kRecordEmptyValue;
    ByteWriter out;
    out.U32(0);
    uint16_t count = 0;
    for (const std::string& text : texts) {
        if (text.empty()) continue;
        if (text.size() > 0xFFFF - 5) return kRecordFull;
        out.U16(uint16_t(text.size() + 5));
        out.U16(1);
        out.TextZ(text);
        ++count;
    }
    out.Patch16(0, uint16_t(out.Size()));
    out.Patch16(2, count);
    return AddRawField(id, kFieldTexts, out.Bytes());
}

int CLastRecType::AddField(const CLrtArg& value) {
    switch (value.type) {
    case kFieldByte: return AddByteField(value.id, uint8_t(value.number));
    case kFieldText: return AddStringField(value.id, value.text);
    case kFieldTexts: return AddStringArrayField(value.id, value.texts);
    case kFieldShort: return AddShortField(value.id, int16_t(value.number));
    case kFieldInt:
    case kFieldLong:
    case kFieldTime: return AddIntField(value.id, value.type, value.number);
    case kFieldDouble: return AddDoubleField(value.id, value.real);
    case kFieldPrice: return AddPriceField(value.id, value.number, value.baseCode);
    case kFieldBytes: return AddRawField(value.id, value.type, value.bytes);
    case kFieldRecordId: return AddRawField(value.id, value.type, value.recordId);
    default: return kRecordBadType;
    }
}

int CLastRecType::ReadFirstField(CLrtArg& out) {
    m_cursor = 0;
    return ReadNextField(out);
}

int CLastRecType::ReadNextField(CLrtArg& out) {
    FieldCursor cursor(std::span<const uint8_t>(m_area).subspan(m_cursor));
    TypedField field;
    if (!cursor.Next(field)) {
        const bool atEnd = m_area.size() - m_cursor >= kFieldHeadSize && (!field.id || !field.type);
        m_cursor = atEnd ? m_cursor : 0;
        return kRecordEnd;
    }
    m_cursor += cursor.Position();

    const bool wantsText = out.type == kFieldText;
    out.Clear();
    out.id = field.id;
    out.type = field.type;
    out.number = field.Int();
    switch (field.type) {
    case kFieldByte:
        if (wantsText) out.text.assign(1, char(out.number));
        break;
    case kFieldText: out.text = field.Text(); break;
    case kFieldTexts:
        for (std::string_view text : field.Texts()) out.texts.emplace_back(text);
        break;
    case kFieldDouble: out.real = field.Double(); break;
    case kFieldPrice: out.baseCode = field.data.size() > 4 ? field.data[4] : 0; break;
    case kFieldBytes: out.bytes.assign(field.data.begin(), field.data.end()); break;
    case kFieldRecordId: CopyBlock(field.data, out.recordId); break;
    case kFieldCorrection: CopyBlock(field.data, out.correction); break;
    case kFieldShortCorrection: CopyBlock(field.data, out.shortCorrection); break;
    default: break;
    }
    return kRecordOk;
}

int CLastRecType::FindField(CLrtArg& inOut) {
    FieldCursor cursor(m_area);
    TypedField field;
    for (size_t start = 0; cursor.Next(field); start = cursor.Position()) {
        if (field.id != inOut.id) continue;
        m_cursor = start;
        return ReadNextField(inOut);
    }
    return kRecordOk;
}

int CLastRecType::GetTotalLength() const { return int(m_area.size() + kBlockHeadSize + kGroupHeadSize); }

int CLastRecType::CopyTo(uint8_t* buffer, int size) const {
    if (size < GetTotalLength()) return 0;
    ByteWriter out(buffer, size_t(size));
    out.U16(kBlockTag);
    out.U16(0);
    out.I32(GetTotalLength());
    out.I32(1);
    out.U16(m_type);
    out.U16(uint16_t(kGroupHeadSize + m_area.size()));
    out.U16(0);
    out.U16(1);
    out.Write(m_area.data(), m_area.size());
    return GetTotalLength();
}

std::vector<uint8_t> CLastRecType::ToBlock() const {
    std::vector<uint8_t> block(size_t(GetTotalLength()), 0);
    CopyTo(block.data(), int(block.size()));
    return block;
}

int CLastRecType::LoadData(std::span<const uint8_t> area) {
    if (area.empty()) return 0;
    m_area.assign(area.begin(), area.end());
    m_cursor = 0;
    return 1;
}

int CLastRecType::MarkProcessed() {
    if (m_type != kTypedRecord) return 0;
    m_type = kProcessedRecord;
    return 1;
}

int UpdateLongFieldInPlace(const CLrtArg& value, std::span<uint8_t> area) {
    FieldCursor cursor(area);
    TypedField field;
    while (value.type == kFieldLong && cursor.Next(field)) {
        if (field.id != value.id || field.type != kFieldLong || field.data.size() < 4) continue;
        Put32le(&area[cursor.Position() - field.data.size()], uint32_t(value.number));
        return 1;
    }
    return 0;
}
