#include "platform/core/include/Archive.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"

#include <utility>

// A length is one byte, or kLongerByte and 16 bits, or both marks and 32 bits. kWideMark in place of the 16 bits announces UTF-16, and
// the length follows anew.
constexpr uint8_t kLongerByte = 0xFF;
constexpr uint16_t kWideMark = 0xFFFE, kLongerWord = 0xFFFF;

int64_t CArchive::Left() { return m_file.GetLength() - m_file.GetPosition(); }

std::string CArchive::ReadBytes(uint64_t size) {
    if (int64_t(size) > std::min<int64_t>(Left(), INT32_MAX)) throw CArchiveException{CArchiveException::Cause::EndOfFile};
    std::string bytes(size, 0);
    if (size && m_file.Read(bytes.data(), int(size)) != int(size)) throw CFileException{m_file.Error()};
    return bytes;
}

int32_t CArchive::ReadNumber() { return ByteReader(ReadBytes(sizeof(int32_t))).I32(); }

uint32_t CArchive::ReadLength(bool& wide) {
    const uint8_t byte = ByteReader(ReadBytes(sizeof byte)).U8();
    if (byte != kLongerByte) return byte;
    const uint16_t word = ByteReader(ReadBytes(sizeof word)).U16();
    if (word == kLongerWord) return uint32_t(ReadNumber());
    if (word != kWideMark) return word;
    if (std::exchange(wide, true)) throw CArchiveException{CArchiveException::Cause::BadIndex};
    return ReadLength(wide);
}

std::string CArchive::ReadText() {
    bool wide = false;
    const uint64_t length = ReadLength(wide);
    if (!wide) return ReadBytes(length);
    const std::string bytes = ReadBytes(length * sizeof(char16_t));
    std::u16string text;
    for (ByteReader in(bytes); in.Left();) text += char16_t(in.U16());
    return From16(text);
}

void CArchive::WriteBytes(const void* data, size_t size) {
    if (size && !m_file.Write(data, int(size))) throw CFileException{m_file.Error()};
}

void CArchive::WriteNumber(int32_t value) { WriteBytes(&value, sizeof value); }

void CArchive::WriteText(std::string_view text) {
    ByteWriter length;
    length.U8(uint8_t(std::min<size_t>(text.size(), kLongerByte)));
    if (text.size() >= kLongerByte) length.U16(text.size() < kWideMark ? uint16_t(text.size()) : kLongerWord);
    if (text.size() >= kWideMark) length.U32(uint32_t(text.size()));
    WriteBytes(length.Data(), length.Size());
    WriteBytes(text.data(), text.size());
}
