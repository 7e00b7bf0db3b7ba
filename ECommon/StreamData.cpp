#include "ECommon/StreamData.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

namespace {

enum ElementCode : uint8_t { kByte, kWord, kDWord, kFloat, kDouble };
constexpr uint32_t kSizes[8] = {1, 2, 4, 4, 8, 0, 0, 0};
constexpr uint8_t kTypeBits = 0x07, kWidthBits = 0x18, kOneByte = 0x08, kTwoBytes = 0x10, kFourBytes = 0x18, kTypedBlock = 0x20,
                  kBlock = 0x80;
constexpr uint32_t kWidths[4] = {0, 1, 2, 4}; // by the width bits
constexpr size_t kLongestText = 32766;        // its length plus one is a signed 16-bit number

template <class T> constexpr uint8_t CodeOf() {
    if constexpr (std::is_same_v<T, float>)
        return kFloat;
    else if constexpr (std::is_same_v<T, double>)
        return kDouble;
    else
        return sizeof(T) == 1 ? kByte : sizeof(T) == 2 ? kWord : kDWord;
}

// Signs are not stored: narrower numbers widen as unsigned ones.
template <class T> T Convert(const uint8_t* stored, uint8_t code) {
    double real = 0;
    uint32_t number = 0;
    switch (code) {
    case kByte: number = *stored; break;
    case kWord: number = Get16le(stored); break;
    case kDWord: number = Get32le(stored); break;
    case kFloat: {
        float f;
        std::memcpy(&f, stored, sizeof f);
        real = f;
        break;
    }
    default: real = GetDoubleLe(stored);
    }
    if constexpr (std::is_floating_point_v<T>) {
        return T(code >= kFloat ? real : number);
    } else {
        if (code >= kFloat) number = std::isnan(real) ? 0 : uint32_t(int64_t(std::clamp(real, -2147483648.0, 4294967295.0)));
        return T(number);
    }
}

} // namespace

bool StreamData::Open(const std::string& path, bool write) {
    m_blocks.clear();
    m_bytes.clear();
    m_position = 0;
    m_blockCount = 0;
    m_file.reset();
    m_reading = !write;
    if (write) {
        m_file = std::make_unique<CSafeFile>();
        m_bytes = {1, 0}; // the version word
        return m_file->Open(path);
    }
    std::string content;
    if (!ReadWholeFile(path, content)) return false;
    m_bytes.assign(content.begin(), content.end());
    m_position = std::min<size_t>(2, m_bytes.size());
    return true;
}

bool StreamData::Commit() {
    while (CloseBlock()) {}
    if (!m_file) return false;
    const bool done = m_bytes.size() <= INT32_MAX && m_file->Write(m_bytes.data(), int(m_bytes.size())) && m_file->Commit();
    m_file.reset();
    return done;
}

StreamData::Header StreamData::ReadHeader(size_t end) {
    Header header;
    if (m_position >= end) return header;
    header.bits = m_bytes[m_position++];
    const uint32_t width = kWidths[(header.bits & kWidthBits) >> 3];
    header.count = width == 0;
    if (end - m_position < width) {
        m_position = end;
        m_cut = true;
        return header;
    }
    for (uint32_t i = 0; i < width; ++i) header.count |= uint32_t(m_bytes[m_position++]) << 8 * i;
    return header;
}

int StreamData::OpenBlock() {
    Block block;
    block.number = ++m_blockCount;
    if (!m_reading) {
        m_bytes.insert(m_bytes.end(), {kBlock | kTypedBlock | kFourBytes, 0, 0, 0, 0});
        block.start = m_bytes.size();
        m_blocks.push_back(block);
        return block.number;
    }
    const size_t end = m_blocks.empty() ? m_bytes.size() : m_blocks.back().end;
    const bool exhausted = m_position >= end;
    const Header header = ReadHeader(end);
    const uint64_t size = uint64_t(header.count) * kSizes[header.bits & kTypeBits];
    const bool isBlock = header.bits & kBlock;
    if (isBlock) block.typed = header.bits & kTypedBlock;
    m_cut |= isBlock && size > end - m_position;
    // An element in its place is read as the content, so that closing goes past it.
    block.end = m_position + size_t(std::min<uint64_t>(size, end - m_position));
    m_blocks.push_back(block);
    return isBlock && !exhausted ? block.number : 0;
}

bool StreamData::CloseBlock(int number) {
    while (!m_blocks.empty()) {
        const Block block = m_blocks.back();
        m_blocks.pop_back();
        if (m_reading)
            m_position = block.end;
        else
            Put32le(&m_bytes[block.start - 4], uint32_t(m_bytes.size() - block.start));
        if (number == 0 || number == block.number) return true;
    }
    return false;
}

uint32_t StreamData::BytesLeft() const { return m_reading && !m_blocks.empty() ? uint32_t(m_blocks.back().end - m_position) : 0; }

const uint8_t* StreamData::Take(size_t size) {
    if (size > BytesLeft()) {
        if (!m_blocks.empty()) m_position = m_blocks.back().end;
        return nullptr;
    }
    const uint8_t* data = m_bytes.data() + m_position;
    m_position += size;
    return data;
}

template <class T> void StreamData::Put(const T* values, uint32_t count) {
    if (m_reading || m_blocks.empty()) {
        ReportCheck(__FILE__, __LINE__, __func__, "m_pBlock");
        return;
    }
    constexpr uint8_t code = CodeOf<T>();
    const uint8_t width = count == 1 ? 0 : count < 256 ? kOneByte : count < 65536 ? kTwoBytes : kFourBytes;
    m_bytes.push_back(code | width);
    for (uint32_t i = 0; i < kWidths[width >> 3]; ++i) m_bytes.push_back(uint8_t(count >> 8 * i));
    const auto* bytes = reinterpret_cast<const uint8_t*>(values);
    m_bytes.insert(m_bytes.end(), bytes, bytes + size_t(count) * sizeof(T));
}

template <class T> void StreamData::Get(T* values, uint32_t count, T fallback) {
    uint32_t got = 0;
    if (!m_blocks.empty() && m_blocks.back().typed) {
        const Header header = ReadHeader(m_blocks.back().end);
        const uint8_t code = header.bits & kTypeBits;
        const uint32_t size = kSizes[code];
        if (size) {
            const uint32_t stored = std::min(header.count, BytesLeft() / size);
            const uint8_t* data = Take(size_t(stored) * size);
            for (; got < std::min(stored, count); ++got, data += size) {
                if (code == CodeOf<T>() && !std::is_same_v<T, bool>)
                    std::memcpy(&values[got], data, sizeof(T));
                else
                    values[got] = Convert<T>(data, code);
            }
            if (stored < header.count) Take(BytesLeft()); // cut in the middle of a value
        }
    } else {
        for (; got < count; ++got) {
            const uint8_t* data = Take(sizeof(T));
            if (!data) break;
            values[got] = Convert<T>(data, CodeOf<T>());
        }
    }
    std::fill(values + got, values + count, fallback);
}

void StreamData::PutChar(const char* values, uint32_t count) { Put(values, count); }
void StreamData::PutChar(const bool* values, uint32_t count) { Put(values, count); }
void StreamData::PutByte(const uint8_t* values, uint32_t count) { Put(values, count); }
void StreamData::PutShort(const int16_t* values, uint32_t count) { Put(values, count); }
void StreamData::PutWord(const uint16_t* values, uint32_t count) { Put(values, count); }
void StreamData::PutInt(const int32_t* values, uint32_t count) { Put(values, count); }
void StreamData::PutLong(const int32_t* values, uint32_t count) { Put(values, count); }
void StreamData::PutDWord(const uint32_t* values, uint32_t count) { Put(values, count); }
void StreamData::PutFloat(const float* values, uint32_t count) { Put(values, count); }
void StreamData::PutDouble(const double* values, uint32_t count) { Put(values, count); }

void StreamData::GetChar(char* values, uint32_t count, char fallback) { Get(values, count, fallback); }
void StreamData::GetChar(bool* values, uint32_t count, bool fallback) { Get(values, count, fallback); }
void StreamData::GetByte(uint8_t* values, uint32_t count, uint8_t fallback) { Get(values, count, fallback); }
void StreamData::GetShort(int16_t* values, uint32_t count, int16_t fallback) { Get(values, count, fallback); }
void StreamData::GetWord(uint16_t* values, uint32_t count, uint16_t fallback) { Get(values, count, fallback); }
void StreamData::GetInt(int32_t* values, uint32_t count, int32_t fallback) { Get(values, count, fallback); }
void StreamData::GetLong(int32_t* values, uint32_t count, int32_t fallback) { Get(values, count, fallback); }
void StreamData::GetDWord(uint32_t* values, uint32_t count, uint32_t fallback) { Get(values, count, fallback); }
void StreamData::GetFloat(float* values, uint32_t count, float fallback) { Get(values, count, fallback); }
void StreamData::GetDouble(double* values, uint32_t count, double fallback) { Get(values, count, fallback); }

void StreamData::PutString(const std::string& text) {
    const std::string cut(WholeLetters(text, kLongestText));
    PutShort(int16_t(cut.size() + 1));
    PutChar(cut.c_str(), uint32_t(cut.size() + 1));
}

void StreamData::GetString(std::string& text) {
    const int16_t length = GetShort();
    text.clear();
    if (length == 0) return;
    text.resize(size_t(std::max<int16_t>(length, 0)));
    GetChar(text.data(), uint32_t(text.size()));
    text.resize(std::min(text.find('\0'), text.size()));
}

bool SaveStream(const std::string& path, const std::string& what, const std::function<void(StreamData&)>& write) {
    StreamData stream;
    CreateFolders(PathFolder(path));
    if (stream.Open(path, true)) {
        write(stream);
        if (stream.Commit()) return true;
    }
    TellUnsaved(what, path);
    return false;
}
