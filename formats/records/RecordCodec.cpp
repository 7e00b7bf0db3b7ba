#include "formats/records/RecordCodec.h"

#include "formats/records/RecordProtocol.h"
#include "outside/implode/implode.h"
#include "platform/core/include/Bytes.h"

#include <algorithm>
#include <bit>

namespace {

constexpr size_t kMostBlock = 32768, kMostBuffer = 33768; // of run-length coded blocks
constexpr size_t kLeastImploded = 30;                     // readers refuse a shorter block
constexpr size_t kMostExploded = 1100000;
constexpr uint8_t kMarker = 0xF5;
constexpr uint8_t kSpaces = 0x80, kMarkers = 0x40, kLongestRun = 0x3F;

// Every writer and reader derives these from the time word alike.
struct Scramble {
    int turns; // below 0: the first byte turns the other way
    bool invert;
    uint8_t addend; // for the run-length code
};
Scramble ScrambleOf(std::span<const uint8_t> block) {
    const uint32_t time = Get32le(&block[16]);
    const int turns = int(time % 7);
    return {time & 0x10 ? -turns : turns, (time & 0x20) != 0, uint8_t(time % 251)};
}

void CopyHead(std::span<const uint8_t> block, std::span<uint8_t> out) { std::copy_n(block.begin(), kRecordHeadSize, out.begin()); }

// Right by `turns` for all bytes but the first, which turns by `first`.
size_t Turn(std::span<const uint8_t> in, std::span<uint8_t> out, int first, int turns, uint8_t before, uint8_t after) {
    if (in.empty() || out.size() < in.size()) return 0;
    for (size_t i = 0; i < in.size(); ++i) out[i] = uint8_t(std::rotr(uint8_t(in[i] ^ before), i ? turns : first) ^ after);
    return in.size();
}

bool ExplodeBody(std::span<const uint8_t> block, std::string& plain, size_t limit) {
    if (block.size() < kLeastImploded) return false;
    const auto body = block.subspan(kRecordHeadSize);
    const Scramble scramble = ScrambleOf(block);
    std::string coded(body.size(), 0);
    UnrotateBytes(body, {reinterpret_cast<uint8_t*>(coded.data()), coded.size()}, scramble.turns, scramble.invert);
    return ExplodeText(coded, plain, limit);
}

bool FitsRunLength(std::span<const uint8_t> block, std::span<uint8_t> out) {
    return block.size() > kRecordHeadSize && block.size() <= kMostBlock && out.size() >= block.size() && out.size() <= kMostBuffer;
}

} // namespace

size_t RotateBytes(std::span<const uint8_t> in, std::span<uint8_t> out, int count, bool invert) {
    return Turn(in, out, count, std::abs(count), 0, invert ? 0xFF : 0);
}

size_t UnrotateBytes(std::span<const uint8_t> in, std::span<uint8_t> out, int count, bool invert) {
    return Turn(in, out, -count, -std::abs(count), invert ? 0xFF : 0, 0);
}

size_t ImplodeBlock(std::span<const uint8_t> block, std::span<uint8_t> out) {
    if (block.size() < kLeastImploded || out.size() < kLeastImploded) return 0;
    const auto body = block.subspan(kRecordHeadSize);
    std::string coded;
    ImplodeText({reinterpret_cast<const char*>(body.data()), body.size()}, coded, kImplodeBinary, 1024);
    const Scramble scramble = ScrambleOf(block);
    const size_t length = RotateBytes({reinterpret_cast<const uint8_t*>(coded.data()), coded.size()}, out.subspan(kRecordHeadSize),
                                      scramble.turns, scramble.invert);
    if (length + kRecordHeadSize < kLeastImploded) return 0;
    CopyHead(block, out);
    Put32le(&out[4], Get32le(&out[4]) | kImplodedFlag);
    Put32le(&out[8], uint32_t(length + kRecordHeadSize));
    return length + kRecordHeadSize;
}

size_t ExplodeBlock(std::span<const uint8_t> block, std::span<uint8_t> out) {
    std::string plain;
    if (out.size() < kLeastImploded || !ExplodeBody(block, plain, out.size() - kRecordHeadSize)) return 0;
    CopyHead(block, out);
    std::copy(plain.begin(), plain.end(), out.begin() + kRecordHeadSize);
    return plain.size() + kRecordHeadSize;
}

size_t RunLengthEncodeBlock(std::span<const uint8_t> block, std::span<uint8_t> out) {
    if (!FitsRunLength(block, out)) return 0;
    CopyHead(block, out);
    const uint8_t addend = ScrambleOf(block).addend;
    size_t written = kRecordHeadSize;
    for (size_t at = kRecordHeadSize; at < block.size();) {
        const uint8_t byte = block[at];
        const bool pair = at + 1 < block.size() && block[at + 1] == byte;
        const bool literal = byte != kMarker && !(pair && (byte == 0 || byte == ' '));
        if (written + (literal ? 1 : 2) >= block.size()) return 0; // would not be shorter
        if (literal) {
            out[written++] = uint8_t(byte + addend);
            ++at;
            continue;
        }
        uint8_t run = 0;
        for (; run < kLongestRun && at < block.size() && block[at] == byte; ++at) ++run;
        out[written++] = uint8_t(kMarker + addend);
        out[written++] = uint8_t((run | (byte == ' ' ? kSpaces : byte == kMarker ? kMarkers : 0)) + addend);
    }
    return written;
}

size_t RunLengthDecodeBlock(std::span<const uint8_t> block, std::span<uint8_t> out) {
    if (!FitsRunLength(block, out)) return 0;
    CopyHead(block, out);
    const uint8_t addend = ScrambleOf(block).addend;
    size_t written = kRecordHeadSize;
    for (size_t at = kRecordHeadSize; at < block.size(); ++at) {
        uint8_t byte = uint8_t(block[at] - addend);
        size_t run = 1;
        if (byte == kMarker) {
            if (++at == block.size()) return 0;
            const uint8_t count = uint8_t(block[at] - addend);
            if ((count & kSpaces) && (count & kMarkers)) return 0;
            byte = count & kSpaces ? ' ' : count & kMarkers ? kMarker : 0;
            run = count & kLongestRun;
        }
        if (run > out.size() - written) return 0;
        std::fill_n(out.begin() + ptrdiff_t(written), run, byte);
        written += run;
    }
    return written;
}

size_t ScrambleBlock(std::span<const uint8_t> block, std::span<uint8_t> out, int mode) {
    if (block.empty() || block.size() > kMostBlock || out.size() < block.size() || out.size() > kMostBuffer) return 0;
    if (const size_t length = mode & 1 ? RunLengthEncodeBlock(block, out) : 0) {
        Put32le(&out[4], Get32le(&out[4]) | kRunLengthFlag);
        Put32le(&out[8], uint32_t(length));
        return length;
    }
    std::copy(block.begin(), block.end(), out.begin());
    return block.size();
}

size_t UnscrambleBlock(std::span<const uint8_t> block, std::span<uint8_t> out) {
    if (block.size() < kRecordHeadSize || block.size() > kMostBlock || out.size() < block.size()) return 0;
    size_t length = 0;
    if (Get32le(&block[4]) & (kRunLengthFlag | kOtherRunLengthFlag)) {
        length = RunLengthDecodeBlock(block, out.first(std::min(out.size(), kMostBuffer)));
        if (length) Put32le(&out[8], uint32_t(length));
    }
    if (!length) {
        std::copy(block.begin(), block.end(), out.begin());
        length = block.size();
    }
    Put32le(&out[4], Get32le(&out[4]) & 0xFF);
    return length;
}

std::vector<uint8_t> CodeBlock(std::span<const uint8_t> block, RecordCoding coding) {
    std::vector<uint8_t> out(block.size() + 10);
    size_t length = 0;
    if (coding == kImploded) length = ImplodeBlock(block, out);
    if (!length && coding != kPlain) length = ScrambleBlock(block, out, 1);
    if (!length) return {block.begin(), block.end()};
    out.resize(length);
    return out;
}

std::vector<uint8_t> DecodeBlock(std::span<const uint8_t> block) {
    if (block.size() < kRecordHeadSize) return {};
    const uint32_t flags = Get32le(&block[4]);
    std::vector<uint8_t> out;
    if (flags & (kRunLengthFlag | kOtherRunLengthFlag)) {
        out.resize(kMostBuffer);
        out.resize(RunLengthDecodeBlock(block, out));
    } else if (flags & kImplodedFlag) {
        std::string plain;
        if (!ExplodeBody(block, plain, kMostExploded)) return {};
        out.assign(block.begin(), block.begin() + kRecordHeadSize);
        out.insert(out.end(), plain.begin(), plain.end());
    } else if (!(flags & kAnyCodingFlag)) {
        out.assign(block.begin(), block.end());
    }
    if (out.empty()) return out;
    Put32le(&out[4], flags & 0xFF);
    Put32le(&out[8], uint32_t(out.size()));
    return out;
}
