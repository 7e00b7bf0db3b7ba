#include "platform/core/include/Bytes.h"

#include <algorithm>

std::span<const uint8_t> ByteReader::Take(size_t size) {
    if (size > Left()) {
        bad = true;
        m_position = m_size;
        return {};
    }
    m_position += size;
    return {m_data + m_position - size, size};
}

bool ByteReader::Read(void* out, size_t size) {
    const auto bytes = Take(size);
    if (bytes.size() != size) {
        std::memset(out, 0, size);
        return false;
    }
    if (size) std::memcpy(out, bytes.data(), size);
    return true;
}

std::string ByteReader::Text(size_t size) {
    const auto field = Take(size);
    return {field.begin(), std::find(field.begin(), field.end(), 0)};
}

std::string ByteReader::TextZ() {
    const void* zero = Left() ? std::memchr(m_data + m_position, 0, Left()) : nullptr;
    if (!zero) {
        bad = true;
        m_position = m_size;
        return {};
    }
    const auto field = Take(size_t(static_cast<const uint8_t*>(zero) - m_data) - m_position + 1);
    return {field.begin(), field.end() - 1};
}

void ByteReader::Seek(size_t position) {
    if (position > m_size) bad = true;
    m_position = std::min(position, m_size);
}

void ByteWriter::Write(const void* data, size_t size) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    if (!m_fixed) {
        m_grown.insert(m_grown.end(), bytes, bytes + size);
    } else if (size > m_limit - m_position) {
        full = true;
        return;
    } else if (size) {
        std::memcpy(m_fixed + m_position, bytes, size);
    }
    m_position += size;
}

void ByteWriter::Text(std::string_view text, size_t width) {
    if (!width) return;
    text = text.substr(0, width - 1);
    if (m_fixed && width > m_limit - m_position) { // a field is written whole or not at all
        full = true;
        return;
    }
    Write(text.data(), text.size());
    Zeros(width - text.size());
}

void ByteWriter::TextZ(std::string_view text) { Text(text, text.size() + 1); }

void ByteWriter::Zeros(size_t count) {
    if (!m_fixed) {
        m_grown.resize(m_grown.size() + count);
    } else if (count > m_limit - m_position) {
        full = true;
        return;
    } else {
        std::memset(m_fixed + m_position, 0, count);
    }
    m_position += count;
}

void ByteWriter::Patch16(size_t position, uint16_t v) {
    if (position > m_position || sizeof v > m_position - position)
        full = true;
    else
        Put16le((m_fixed ? m_fixed : m_grown.data()) + position, v);
}

void ByteWriter::Patch32(size_t position, uint32_t v) {
    if (position > m_position || sizeof v > m_position - position)
        full = true;
    else
        Put32le((m_fixed ? m_fixed : m_grown.data()) + position, v);
}
