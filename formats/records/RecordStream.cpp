#include "formats/records/RecordStream.h"

#include "formats/records/FlatBlock.h"
#include "formats/records/RecordCodec.h"
#include "formats/records/RecordProtocol.h"
#include "outside/implode/implode.h"
#include "platform/core/include/Bytes.h"

namespace {

constexpr size_t kPackHeadSize = 12;
constexpr size_t kMostUnpacked = 1100000;
constexpr size_t kMostRecord = 1 << 20;

} // namespace

std::vector<uint8_t> PackRecords(std::span<const std::vector<uint8_t>> records, uint16_t sequence) {
    std::string plain, packed;
    for (const auto& record : records) plain.append(reinterpret_cast<const char*>(record.data()), record.size());
    ImplodeText(plain, packed, kImplodeBinary, 1024);
    if (plain.size() > kMostUnpacked || packed.size() > 0xFFFF || records.size() > 0xFFFF) return {};
    ByteWriter out;
    out.U16(kPacketTag);
    out.U16(uint16_t(packed.size()));
    out.U16(uint16_t(records.size()));
    out.U16(sequence);
    out.U32(uint32_t(plain.size()));
    out.Write(packed.data(), packed.size());
    return out.Release();
}

void RecordStream::Append(std::span<const uint8_t> bytes) {
    m_input.bytes.erase(m_input.bytes.begin(), m_input.bytes.begin() + ptrdiff_t(m_input.at));
    m_input.at = 0;
    m_input.bytes.insert(m_input.bytes.end(), bytes.begin(), bytes.end());
}

std::span<const uint8_t> RecordStream::Next() {
    std::span<const uint8_t> block;
    for (;;) {
        while (!m_unpacked.Left().empty()) {
            if (!TakeRecord(m_unpacked, block)) Drop(m_unpacked);
            if (!block.empty()) return block;
        }
        const auto left = m_input.Left();
        if (left.size() < 4) return {};
        ConnectionHeader header;
        if (Get16le(left.data()) == kPacketTag) {
            if (!Unpack()) return {};
        } else if (Get32le(left.data()) == kRecordTag) {
            if (!TakeRecord(m_input, block)) return {};
            if (!block.empty()) return block;
        } else if (const int size = header.Read(left); size >= 0) { // a server may send its header again
            if (!size) return {};
            m_input.at += size_t(size);
        } else {
            Drop(m_input);
        }
    }
}

bool RecordStream::TakeRecord(Pile& from, std::span<const uint8_t>& block) {
    const auto left = from.Left();
    RecordHead head;
    if (left.size() < kRecordHeadSize) return false;
    if (!ReadRecordHead(left, head) || head.length < kRecordHeadSize || head.length > kMostRecord) {
        Drop(from);
        return true;
    }
    if (head.length > left.size()) return false;
    from.at += head.length;
    if (m_sequence && head.sequence > m_sequence + 1) m_lost += int(head.sequence - m_sequence - 1);
    m_sequence = head.sequence;

    auto record = left.first(head.length);
    if (head.flags & kAnyCodingFlag) record = m_decoded = DecodeBlock(record);
    if (record.size() < kRecordHeadSize + kBlockHeadSize) {
        ++m_dropped;
        return true;
    }
    const auto body = record.subspan(kRecordHeadSize);
    const size_t length = Get32le(&body[4]);
    if (Get16le(body.data()) == kBlockTag && length >= kBlockHeadSize && length <= body.size())
        block = body.first(length);
    else
        ++m_dropped;
    return true;
}

bool RecordStream::Unpack() {
    const auto left = m_input.Left();
    if (left.size() < kPackHeadSize) return false;
    const size_t packed = Get16le(&left[2]);
    if (left.size() < kPackHeadSize + packed) return false;
    std::string plain;
    if (ExplodeText({reinterpret_cast<const char*>(left.data()) + kPackHeadSize, packed}, plain, kMostUnpacked)) {
        m_unpacked.bytes.assign(plain.begin(), plain.end());
        m_unpacked.at = 0;
    } else {
        ++m_dropped;
    }
    m_input.at += kPackHeadSize + packed;
    return true;
}

void RecordStream::Drop(Pile& pile) {
    pile.Clear();
    ++m_dropped;
}
