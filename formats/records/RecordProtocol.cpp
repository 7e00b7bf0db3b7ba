#include "formats/records/RecordProtocol.h"

#include "platform/core/include/Bytes.h"

#include <algorithm>

namespace {

constexpr std::string_view kTag = "KVRQSHdr0300", kBriefTag = "KVRQSHdr0140";
constexpr uint32_t kGreeting = 2, kRedirect = 4;

std::vector<uint8_t> Frame(const RecordHead& head, std::span<const uint8_t> body) {
    ByteWriter out;
    out.U32(kRecordTag);
    out.U32(head.flags);
    out.U32(uint32_t(kRecordHeadSize + body.size()));
    out.U32(head.sequence);
    out.U32(head.time);
    out.Write(body.data(), body.size());
    return out.Release();
}

// These fields need no zero at their end when the text fills them.
void Fixed(ByteWriter& out, std::string_view text, size_t width) {
    text = text.substr(0, width);
    out.Write(text.data(), text.size());
    out.Zeros(width - text.size());
}

} // namespace

bool ReadRecordHead(std::span<const uint8_t> bytes, RecordHead& out) {
    ByteReader in(bytes);
    const uint32_t tag = in.U32();
    out.flags = in.U32();
    out.length = in.U32();
    out.sequence = in.U32();
    out.time = in.U32();
    return !in.bad && tag == kRecordTag;
}

std::vector<uint8_t> MakeRecord(std::span<const uint8_t> flatBlock, uint32_t sequence, uint32_t time) {
    return Frame({0, 0, sequence, time}, flatBlock);
}

std::vector<uint8_t> MakeRequest(RequestKind kind, std::string_view text, uint32_t time) {
    std::vector<uint8_t> body(text.begin(), text.end());
    if (!body.empty() && body.size() != kLongestRequest) body.push_back(0);
    return Frame({kind, 0, 1, time}, body);
}

std::vector<uint8_t> ConnectionHeader::Write() const {
    ByteWriter out;
    Fixed(out, brief ? kBriefTag : kTag, kConnectionTagSize);
    Fixed(out, protocol, 4);
    out.U32(uint32_t(Size()));
    Fixed(out, program, 32);
    out.U32(time);
    out.U32(0);
    out.U32(12);
    out.U32(redirect ? kRedirect : kGreeting);
    out.I32(status);
    Fixed(out, user, 50);
    Fixed(out, password, 50);
    if (brief) return out.Release();
    out.Text(clientAddress, 32);
    out.U16(build);
    out.U16(capability);
    out.U32(0);
    Fixed(out, machine, 50);
    out.U8(heartbeat);
    out.U8(heartbeatFactor);
    out.Zeros(kConnectionHeaderSize - out.Size());
    return out.Release();
}

int ConnectionHeader::Read(std::span<const uint8_t> bytes) {
    const std::string_view start(reinterpret_cast<const char*>(bytes.data()), std::min(bytes.size(), kConnectionTagSize));
    const bool isBrief = kBriefTag.starts_with(start);
    if (!isBrief && !kTag.starts_with(start)) return -1;
    if (start.size() < kConnectionTagSize) return 0;
    brief = isBrief;
    if (bytes.size() < Size()) return 0;

    ByteReader in(bytes.first(Size()));
    in.Skip(kConnectionTagSize);
    protocol = in.Text(4);
    if (in.U32() != Size()) return -1; // a web page can make a browser send the tag, but never the zeros of this number
    program = in.Text(32);
    time = in.U32();
    in.Skip(8);
    redirect = in.U32() == kRedirect;
    status = in.I32();
    user = in.Text(50);
    password = in.Text(50);
    if (!brief) {
        clientAddress = in.Text(32);
        build = in.U16();
        capability = in.U16();
        in.Skip(4);
        machine = in.Text(50);
        heartbeat = in.U8();
        heartbeatFactor = in.U8();
    }
    return int(Size());
}
