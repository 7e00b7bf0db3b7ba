#include "formats/records/ShortUnits.h"

#include "platform/core/include/Bytes.h"

namespace {

constexpr size_t kLengthOffset = 10, kShortHeadSize = 10;

// The bits of the head's second, third and fourth byte
constexpr uint8_t kOwnLength = 0x40, kHasLetter = 0x80;
constexpr uint8_t kSymbolLength = 0x3F;
constexpr uint8_t kHasId = 0x80, kTrailingWidth = 0x60, kBriefId = 0x18, kHasLast = 1, kHasBid = 2, kHasAsk = 4, kCompactLength = 0x1F;

// The width that two neighbouring bits choose.
size_t Width(unsigned flags, unsigned twoBits, const size_t (&widths)[3]) {
    const unsigned choice = (flags & twoBits) >> std::countr_zero(twoBits);
    return choice ? widths[choice - 1] : 0;
}

uint16_t SkipPrice(ByteReader& in) {
    constexpr uint16_t kPresent = 0x100, kReal = 0x200, kSize = 0xC0, kExchange = 0x30, kText = 3, kTime = 0x2000, kExtras = 4;
    const uint16_t flags = in.U16();
    if (flags & kPresent)
        in.Skip((flags & kReal ? 8 : 4) + Width(flags, kSize, {1, 2, 8}) + Width(flags, kExchange, {1, 2, 4})
                + Width(flags, kText, {1, 3, 4}) + (flags & kTime ? 4 : 0) + (flags & kExtras ? 7 : 0));
    return flags;
}

void SkipNumber(ByteReader& in) {
    constexpr uint8_t kPresent = 0x20, kCode = 0x10, kValue = 3, kExchange = 0x0C, kExtra = 0x40;
    const uint8_t flags = in.U8();
    if (flags & kPresent)
        in.Skip((flags & kCode ? 1 : 0) + Width(flags, kValue, {2, 4, 8}) + Width(flags, kExchange, {1, 2, 4}) + (flags & kExtra ? 4 : 0));
}

void SkipValue(ByteReader& in) {
    constexpr uint8_t kPresent = 1, kCode = 0x10, kReal = 2, kExchange = 0xC0, kExtra = 8;
    const uint8_t flags = in.U8();
    if (flags & kCode) in.Skip(1);
    if (flags & kPresent) in.Skip((flags & kReal ? 8 : 4) + Width(flags, kExchange, {1, 2, 4}) + (flags & kExtra ? 4 : 0));
}

// Without a length of its own a record has to be walked.
void SkipShortRecord(ByteReader& in, std::span<const uint8_t> head) {
    constexpr uint16_t kVolumeFollows = 0x4000, kChangeFollows = 0x8000;
    const uint8_t parts = head[3];
    in.Skip(kShortHeadSize + (head[1] & kHasLetter ? 1 : 0) + (head[2] & kSymbolLength));
    in.Skip((parts & kHasId ? 1 : 0) + (parts & kBriefId ? 1 : 4) + Width(parts, kTrailingWidth, {1, 2, 4}));
    if (parts & kHasLast) {
        const uint16_t last = SkipPrice(in);
        if (last & kVolumeFollows) SkipNumber(in);
        if (last & kChangeFollows) SkipValue(in);
    }
    if (parts & kHasBid) SkipPrice(in);
    if (parts & kHasAsk) SkipPrice(in);
    in.Skip(1); // the closing zero
}

} // namespace

std::optional<size_t> ShortUnitLength(std::span<const uint8_t> bytes) {
    if (bytes.size() < kShortestUnit) return {};
    if (bytes[0] >= 'v') return kShortestUnit + (bytes[3] & kCompactLength);
    ByteReader in(bytes);
    size_t length = 0;
    if (bytes[1] & kOwnLength) {
        in.Skip(kLengthOffset);
        length = in.U16();
    } else {
        SkipShortRecord(in, bytes);
        length = in.Position();
    }
    if (in.bad) return {};
    return length;
}
