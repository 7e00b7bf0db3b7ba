#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <zlib.h>

static constexpr uint32_t kLocalHeader = 0x04034B50, kDirectoryEntry = 0x02014B50, kDirectoryEnd = 0x06054B50;
static constexpr int kVersion = 20, kUtf8Names = 0x800;

static uint32_t DosTime() {
    std::tm now{};
    LocalTime(Now(), now);
    const int year = std::clamp(now.tm_year - 80, 0, 127);
    return uint32_t(year << 25 | (now.tm_mon + 1) << 21 | now.tm_mday << 16 | now.tm_hour << 11 | now.tm_min << 5 | now.tm_sec / 2);
}

// The part of a member's record that stands before its bytes and again in the directory.
template <class Member> static void WriteCommon(ByteWriter& out, const Member& member) {
    out.U16(kVersion);
    out.U16(kUtf8Names);
    out.U16(Z_DEFLATED);
    out.U32(member.time);
    out.U32(member.crc);
    out.U32(member.packed);
    out.U32(member.size);
    out.U16(uint16_t(member.name.size()));
    out.U16(0); // no further fields
}

template <class Member> static std::vector<uint8_t> LocalHeader(const Member& member) {
    ByteWriter out;
    out.U32(kLocalHeader);
    WriteCommon(out, member);
    out.Write(member.name.data(), member.name.size());
    return out.Release();
}

bool CZipWriter::Add(const std::string& name, CFile& source) {
    Member member = {.name = ToUtf8(name).substr(0, 0xFFFF), .crc = 0, .packed = 0, .size = 0, .offset = 0, .time = DosTime()};
    const int64_t start = m_target.GetPosition(), length = source.GetLength();
    if (m_failed || start < 0 || length < 0 || start + length > 0xFFF00000 || m_members.size() == 0xFFFF) return !(m_failed = true);
    member.offset = uint32_t(start);
    std::vector<uint8_t> header = LocalHeader(member);
    m_failed = !m_target.Write(header.data(), int(header.size())) || source.Seek(0, CFile::begin) != 0;

    z_stream packer{};
    if (deflateInit2(&packer, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY) != Z_OK) return !(m_failed = true);
    std::vector<uint8_t> in(1 << 16), out(1 << 16);
    for (int state = Z_OK; state != Z_STREAM_END && !m_failed;) {
        const int got = source.Read(in.data(), int(in.size()));
        m_failed = got < 0;
        packer.next_in = in.data();
        packer.avail_in = uInt(std::max(got, 0));
        member.crc = uint32_t(crc32(member.crc, in.data(), packer.avail_in));
        do {
            packer.next_out = out.data();
            packer.avail_out = uInt(out.size());
            state = deflate(&packer, got > 0 ? Z_NO_FLUSH : Z_FINISH);
            const int packed = int(out.size() - packer.avail_out);
            m_failed |= packed > 0 && !m_target.Write(out.data(), packed);
        } while (packer.avail_out == 0 && !m_failed);
    }
    member.packed = uint32_t(packer.total_out);
    member.size = uint32_t(packer.total_in);
    deflateEnd(&packer);

    // The sums are known only now.
    header = LocalHeader(member);
    const int64_t end = m_target.GetPosition();
    m_failed = m_failed || m_target.Seek(start, CFile::begin) != start || !m_target.Write(header.data(), int(header.size()))
               || m_target.Seek(end, CFile::begin) != end;
    if (!m_failed) m_members.push_back(std::move(member));
    return !m_failed;
}

bool CZipWriter::Close() {
    if (m_failed) return false;
    const uint32_t start = uint32_t(m_target.GetPosition());
    ByteWriter out;
    for (const Member& member : m_members) {
        out.U32(kDirectoryEntry);
        out.U16(kVersion);
        WriteCommon(out, member);
        out.Zeros(10); // no comment, first disk, no attributes
        out.U32(member.offset);
        out.Write(member.name.data(), member.name.size());
    }
    const uint32_t size = uint32_t(out.Size());
    out.U32(kDirectoryEnd);
    out.Zeros(4); // one disk
    out.U16(uint16_t(m_members.size()));
    out.U16(uint16_t(m_members.size()));
    out.U32(size);
    out.U32(start);
    out.U16(0); // no comment
    return !(m_failed = !m_target.Write(out.Data(), int(out.Size())) || !m_target.Flush());
}
