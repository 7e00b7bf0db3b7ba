// Bounded little-endian access to bytes from outside. Every file and wire format goes through these.
#pragma once
#include "platform/core/include/Types.h"

#include <bit>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <vector>

static_assert(std::endian::native == std::endian::little);

// clang-format off
inline uint16_t Get16le(const void* p) { uint16_t v; std::memcpy(&v, p, sizeof v); return v; }
inline uint32_t Get32le(const void* p) { uint32_t v; std::memcpy(&v, p, sizeof v); return v; }
inline uint64_t Get64le(const void* p) { uint64_t v; std::memcpy(&v, p, sizeof v); return v; }
inline double GetDoubleLe(const void* p) { double v; std::memcpy(&v, p, sizeof v); return v; }
// clang-format on
inline void Put16le(void* p, uint16_t v) { std::memcpy(p, &v, sizeof v); }
inline void Put32le(void* p, uint32_t v) { std::memcpy(p, &v, sizeof v); }
inline void Put64le(void* p, uint64_t v) { std::memcpy(p, &v, sizeof v); }
inline void PutDoubleLe(void* p, double v) { std::memcpy(p, &v, sizeof v); }
// At most so many characters; what follows them stays as it is.
inline void PutText(void* p, std::string_view text, size_t most) { text.copy(static_cast<char*>(p), most); }

// Reads in order; a read past the end gives 0 and sets `bad`, so a caller may test once at the end.
class ByteReader {
public:
    ByteReader(const void* data, size_t size) : m_data(static_cast<const uint8_t*>(data)), m_size(size) {}
    explicit ByteReader(std::span<const uint8_t> bytes) : ByteReader(bytes.data(), bytes.size()) {}
    explicit ByteReader(std::string_view bytes) : ByteReader(bytes.data(), bytes.size()) {}

    uint8_t U8() { return Number<uint8_t>(); }
    uint16_t U16() { return Number<uint16_t>(); }
    uint32_t U32() { return Number<uint32_t>(); }
    uint64_t U64() { return Number<uint64_t>(); }
    int32_t I32() { return Number<int32_t>(); }
    double Double() { return Number<double>(); }
    float Float() { return Number<float>(); }
    bool Read(void* out, size_t size);          // all or nothing; zeros when it fails
    std::span<const uint8_t> Take(size_t size); // a view into the data; empty when it fails
    std::string Text(size_t size);              // a field of that width, cut at its first zero
    std::string TextZ();                        // up to the next zero, which is skipped; fails without one
    void Skip(size_t size) { Take(size); }
    void Seek(size_t position);

    size_t Position() const { return m_position; }
    size_t Left() const { return m_size - m_position; }
    size_t Size() const { return m_size; }
    bool bad = false;

private:
    template <class T> T Number() {
        T v{};
        if (Left() < sizeof v) {
            bad = true;
            m_position = m_size;
            return v;
        }
        std::memcpy(&v, m_data + m_position, sizeof v);
        m_position += sizeof v;
        return v;
    }
    const uint8_t* m_data;
    size_t m_size;
    size_t m_position = 0;
};

// The twin: into a buffer of fixed size, or growing when made without one. A write past a fixed end sets `full`.
class ByteWriter {
public:
    ByteWriter() = default;
    ByteWriter(void* buffer, size_t size) : m_fixed(static_cast<uint8_t*>(buffer)), m_limit(size) {}

    void U8(uint8_t v) { Number(v); }
    void U16(uint16_t v) { Number(v); }
    void U32(uint32_t v) { Number(v); }
    void U64(uint64_t v) { Number(v); }
    void I32(int32_t v) { Number(v); }
    void Double(double v) { Number(v); }
    void Float(float v) { Number(v); }
    void Write(const void* data, size_t size);
    void Text(std::string_view text, size_t width); // cut or filled with zeros; the last byte is always zero
    void TextZ(std::string_view text);
    void Zeros(size_t count);
    void Patch16(size_t position, uint16_t v);
    void Patch32(size_t position, uint32_t v);

    const uint8_t* Data() const { return m_fixed ? m_fixed : m_grown.data(); }
    size_t Size() const { return m_position; }
    std::span<const uint8_t> Bytes() const { return {Data(), m_position}; }
    std::vector<uint8_t> Release() {
        m_position = 0;
        return std::move(m_grown);
    }
    bool full = false;

private:
    template <class T> void Number(T v) { Write(&v, sizeof v); }
    uint8_t* m_fixed = nullptr;
    size_t m_limit = 0;
    size_t m_position = 0;
    std::vector<uint8_t> m_grown;
};
