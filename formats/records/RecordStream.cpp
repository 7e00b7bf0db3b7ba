#include "formats/records/RecordStream.h"

#include "formats/records/FlatBlock.h"
#include "formats/records/RecordCodec.h"
#include "formats/records/ShortUnits.h"
#include "outside/implode/implode.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"

#include <algorithm>

namespace {

constexpr size_t kPackHeadSize = 12, kBlockLengthAt = 4;
constexpr size_t kMostUnpacked = 1100000;
constexpr size_t kMostRecord = 1 << 20;

// A damaged length looks like a long unit. Pauses count little: the program itself may have stood still.
constexpr uint64_t kUnitTime = 5000, kLongestPause = 1000;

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
    const uint64_t now = TickCount64();
    m_waited = m_input.bytes.empty() ? 0 : m_waited + std::min(now - m_lastBytes, kLongestPause);
    m_lastBytes = now;
    m_input.bytes.insert(m_input.bytes.end(), bytes.begin(), bytes.end());
}

void RecordStream::AppendPacket(std::span<const uint8_t> packet) {
    if (!m_input.Left().empty()) CountDropped();
    m_input.Clear();
    Append(packet);
}

std::span<const uint8_t> RecordStream::Next() {
    std::span<const uint8_t> block;
    while (!TakeNext(block) && m_waited >= kUnitTime && !m_input.Left().empty()) {
        SkipNonsense(m_input);
        m_waited = 0;
    }
    if (!block.empty()) m_waited = 0;
    return block;
}

bool RecordStream::TakeNext(std::span<const uint8_t>& block) {
    for (;;) {
        while (!m_unpacked.Left().empty()) {
            if (!TakeUnit(m_unpacked, block)) SkipNonsense(m_unpacked);
            if (!block.empty()) return true;
        }
        const auto left = m_input.Left();
        if (left.size() < kShortestUnit) return false;
        if (Get16le(left.data()) == kPacketTag) {
            if (!Unpack()) return false;
        } else if (Get32le(left.data()) == kRecordTag || IsShortUnit(left[0])) {
            if (!TakeUnit(m_input, block)) return false;
            if (!block.empty()) return true;
        } else {
            ConnectionHeader header; // a server may send it again
            const int size = header.Read(left);
            if (size == 0) return false;
            if (size < 0) {
                SkipNonsense(m_input);
                continue;
            }
            m_input.at += size_t(size);
            if (m_listener) m_listener->OnHeader(header);
        }
    }
}

bool RecordStream::TakeUnit(Pile& from, std::span<const uint8_t>& block) {
    return IsShortUnit(from.Left()[0]) ? TakeShortUnit(from, block) : TakeRecord(from, block);
}

bool RecordStream::TakeShortUnit(Pile& from, std::span<const uint8_t>& block) {
    const auto left = from.Left();
    const std::optional<size_t> length = ShortUnitLength(left);
    if (!length || *length > left.size()) return false;
    if (*length < kShortestUnit) {
        SkipNonsense(from);
        return true;
    }
    block = left.first(*length);
    from.at += *length;
    return true;
}

bool RecordStream::TakeRecord(Pile& from, std::span<const uint8_t>& block) {
    const auto left = from.Left();
    RecordHead head;
    if (left.size() < kRecordHeadSize) return false;
    if (!ReadRecordHead(left, head) || head.length < kRecordHeadSize || head.length > kMostRecord) {
        SkipNonsense(from);
        return true;
    }
    // A plain record tells its length twice.
    constexpr size_t kHeads = kRecordHeadSize + kBlockHeadSize;
    const bool tellsTwice = !(head.flags & kAnyCodingFlag) && head.length >= kHeads && left.size() >= kHeads;
    if (tellsTwice && Get32le(&left[kRecordHeadSize + kBlockLengthAt]) != head.length - kRecordHeadSize) {
        SkipNonsense(from);
        return true;
    }
    if (head.length > left.size()) return false;
    from.at += head.length;
    if (m_sequence && head.sequence > m_sequence + 1) m_lost += head.sequence - m_sequence - 1;
    m_sequence = head.sequence;
    if (m_listener) m_listener->OnRecordHead(head);

    auto record = left.first(head.length);
    if (head.flags & kAnyCodingFlag) record = m_decoded = DecodeBlock(record);
    if (record.size() < kRecordHeadSize + kBlockHeadSize) {
        CountDropped();
        return true;
    }
    const auto body = record.subspan(kRecordHeadSize);
    const size_t length = Get32le(&body[kBlockLengthAt]);
    if (Get16le(body.data()) == kBlockTag && length >= kBlockHeadSize && length <= body.size())
        block = body.first(length);
    else
        CountDropped();
    return true;
}

bool RecordStream::Unpack() {
    const auto left = m_input.Left();
    if (left.size() < kPackHeadSize) return false;
    ByteReader in(left.subspan(sizeof kPacketTag));
    const PackHead head{in.U16(), in.U16(), in.U16(), in.U32()};
    const size_t packed = head.packedSize;
    if (left.size() < kPackHeadSize + packed) return false;
    if (m_listener) m_listener->OnPack(head);
    std::string plain;
    if (ExplodeText({reinterpret_cast<const char*>(left.data()) + kPackHeadSize, packed}, plain, kMostUnpacked)) {
        m_unpacked.bytes.assign(plain.begin(), plain.end());
        m_unpacked.at = 0;
    } else {
        CountDropped();
    }
    m_input.at += kPackHeadSize + packed;
    return true;
}

// Only the tag of a record is long enough to be trusted in the middle of nonsense.
void RecordStream::SkipNonsense(Pile& pile) {
    uint8_t tag[sizeof kRecordTag];
    Put32le(tag, kRecordTag);
    const auto next = std::ranges::search(pile.Left().subspan(1), tag).begin();
    pile.at += size_t(next - pile.Left().begin());
    m_strayed = true;
    CountDropped();
}

void RecordStream::CountDropped() {
    ++m_dropped;
    if (m_listener) m_listener->OnDropped();
}
