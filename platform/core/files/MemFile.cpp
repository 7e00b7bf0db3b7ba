#include "platform/core/include/File.h"

#include <algorithm>
#include <cstring>
#include <utility>

CMemFile::CMemFile(const void* borrowed, size_t size) : m_borrowed(static_cast<const uint8_t*>(borrowed)), m_borrowedSize(size) {}

std::string_view CMemFile::Ahead(size_t) {
    const char* bytes = reinterpret_cast<const char*>(m_borrowed ? m_borrowed : m_bytes.data());
    const size_t length = size_t(GetLength());
    return m_position < length ? std::string_view(bytes + m_position, length - m_position) : std::string_view();
}

int CMemFile::Read(void* buffer, int size) {
    const std::string_view bytes = Ahead(1).substr(0, size_t(std::max(size, 0)));
    if (!bytes.empty()) std::memcpy(buffer, bytes.data(), bytes.size());
    m_position += bytes.size();
    return int(bytes.size());
}

bool CMemFile::Write(const void* data, int size) {
    if (size < 0) return false;
    Own();
    const size_t end = m_position + size_t(size);
    if (end > m_bytes.size()) m_bytes.resize(end);
    if (size) std::memcpy(m_bytes.data() + m_position, data, size_t(size));
    m_position = end;
    return true;
}

int64_t CMemFile::Seek(int64_t offset, int from) {
    const int64_t base = from == begin ? 0 : from == current ? GetPosition() : GetLength();
    if (offset < -base) return -1;
    m_position = size_t(base + offset);
    return GetPosition();
}

int64_t CMemFile::GetLength() { return int64_t(m_borrowed ? m_borrowedSize : m_bytes.size()); }

bool CMemFile::SetLength(int64_t length) {
    if (length < 0) return false;
    Own();
    m_bytes.resize(size_t(length));
    m_position = std::min(m_position, size_t(length));
    return true;
}

std::vector<uint8_t> CMemFile::Detach() {
    Own();
    m_position = 0;
    return std::exchange(m_bytes, {});
}

void CMemFile::Own() {
    if (!m_borrowed) return;
    m_bytes.assign(m_borrowed, m_borrowed + m_borrowedSize);
    m_borrowed = nullptr;
}
