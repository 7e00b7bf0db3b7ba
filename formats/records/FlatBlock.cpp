#include "formats/records/FlatBlock.h"

#include "platform/core/include/Bytes.h"

#include <algorithm>

size_t FixedRecordSize(uint16_t type) {
    switch (type) {
    case kIssueRecord:
    case kIssueUpdate: return 128;
    case kFundRecord:
    case kFundUpdate: return 106;
    case kLongIssueRecord:
    case kLongIssueUpdate: return 202;
    case 2: return 168;
    case 4: return 146;
    case 11: return 258;
    case 20: return 58;
    case 21: return 94;
    case 22: return 50;
    case 23: return 82;
    case 30: return 44;
    case 31: return 60;
    default: return 0;
    }
}

FlatBlockReader::FlatBlockReader(std::span<const uint8_t> block) : m_block(block) {
    ByteReader in(block);
    const uint16_t tag = in.U16();
    in.Skip(6);
    m_left = in.U32();
    m_position = in.Position();
    m_single = m_left == 1;
    if (in.bad || (tag != kBlockTag && tag != kPacketTag)) {
        m_damaged = true;
        m_left = 0;
    }
}

bool FlatBlockReader::Next(RecordGroup& out) {
    if (!m_left) return false;
    ByteReader in(m_block.subspan(m_position));
    out.type = in.U16();
    size_t length = in.U16();
    const size_t nameSize = in.U16();
    out.count = in.U16();
    // The only group of a block may be longer than its 16-bit length can tell: the rest of the block is its own.
    if (m_single && in.Size() > 0xFFFF && uint16_t(in.Size()) == length) length = in.Size();
    if (in.bad || nameSize > kMostNameSize || length < kGroupHeadSize + nameSize || length > in.Size()) {
        m_damaged = true;
        m_left = 0;
        return false;
    }
    const auto name = in.Take(nameSize);
    out.name = {reinterpret_cast<const char*>(name.data()), size_t(std::find(name.begin(), name.end(), 0) - name.begin())};
    out.records = in.Take(length - kGroupHeadSize - nameSize);
    m_position += length;
    --m_left;
    return true;
}

// The text stands between the head and a trailer whose place the first word tells.
bool MessageRecord::Read(std::span<const uint8_t> record) {
    ByteReader in(record);
    const size_t trailer = in.U16();
    in.Skip(4);
    if (in.bad || trailer < in.Position()) return false;
    text = in.Text(trailer - in.Position());
    flags = in.U32();
    in.Skip(2);
    kind = in.U16();
    value = in.I32();
    if (in.bad) return false;
    // Shorter trailers than ours are in use.
    secondValue = in.I32();
    in.Skip(4);
    linkKey = in.U32();
    return true;
}

std::vector<uint8_t> MessageRecord::Write() const {
    ByteWriter out;
    const std::string_view shown = std::string_view(text).substr(0, 1900); // readers take no message above 2000 bytes
    const bool linked = (flags & kHasLinkKey) == kHasLinkKey;
    out.U16(uint16_t(shown.size() + 7));
    out.U16(1);
    out.U16(uint16_t(shown.size() + 1));
    out.TextZ(shown);
    out.U32(flags);
    out.U16(0);
    out.U16(kind);
    out.I32(value);
    out.I32(secondValue);
    out.U32(linked);
    out.U32(linked ? linkKey : 0);
    return out.Release();
}

void FlatBlockWriter::Clear() {
    m_block.assign(kBlockHeadSize, 0);
    Put16le(m_block.data(), kBlockTag);
    Put32le(&m_block[4], kBlockHeadSize);
}

bool FlatBlockWriter::AddGroup(uint16_t type, std::string_view name, std::span<const uint8_t> records, uint16_t count) {
    const size_t nameSize = name.empty() ? 0 : name.size() + 1;
    const size_t length = kGroupHeadSize + nameSize + records.size();
    const bool first = m_block.size() == kBlockHeadSize;
    if (nameSize > kMostNameSize || (length > 0xFFFF && !first)) return false;
    ByteWriter out;
    out.U16(type);
    out.U16(uint16_t(length));
    out.U16(uint16_t(nameSize));
    out.U16(count);
    if (nameSize) out.TextZ(name);
    const auto head = out.Bytes();
    m_block.reserve(m_block.size() + length);
    m_block.insert(m_block.end(), head.begin(), head.end());
    m_block.insert(m_block.end(), records.begin(), records.end());
    Put32le(&m_block[4], uint32_t(m_block.size()));
    Put32le(&m_block[8], Get32le(&m_block[8]) + 1);
    return true;
}
