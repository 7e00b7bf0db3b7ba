#include "outside/implode/Codes.h"
#include "outside/implode/implode.h"

#include <algorithm>
#include <cstring>

using namespace implode;

namespace {

constexpr unsigned kReadSize = 2048;
constexpr size_t kHistory = 4096;

class Bits {
public:
    Bits(ReadFn read, void* user) : m_read(read), m_user(user) {}

    // The shortest stream that is taken seriously has five bytes, however they come in.
    bool Start() {
        while (m_size < 5)
            if (!Fill()) return false;
        return true;
    }
    uint8_t Byte() { return uint8_t(m_buffer[m_position++]); }

    // Behind the end the stream reads as zeros; `ended` tells when such bits were used up.
    unsigned Peek(int count) {
        while (m_count < count) {
            if (m_position == m_size) {
                m_position = m_size = 0;
                if (m_finished || !Fill()) {
                    m_finished = true;
                    m_missing += 8;
                    m_count += 8;
                    continue;
                }
            }
            m_bits |= uint32_t(Byte()) << m_count;
            m_count += 8;
        }
        return m_bits & ((1u << count) - 1);
    }
    void Drop(int count) {
        m_bits >>= count;
        m_count -= count;
    }
    unsigned Take(int count) {
        const unsigned value = Peek(count);
        Drop(count);
        return value;
    }
    template <int Width> int Symbol(const Lookup<Width>& lookup) {
        const auto entry = lookup.entries[Peek(Width)];
        Drop(entry.length);
        return entry.symbol;
    }
    bool Ended() const { return m_count < m_missing; }

private:
    bool Fill() {
        unsigned wanted = kReadSize - m_size;
        const unsigned got = std::min(m_read(m_buffer + m_size, &wanted, m_user), kReadSize - m_size);
        m_size += got;
        return got != 0;
    }

    ReadFn m_read;
    void* m_user;
    char m_buffer[kReadSize];
    unsigned m_position = 0, m_size = 0;
    uint32_t m_bits = 0;
    int m_count = 0, m_missing = 0;
    bool m_finished = false;
};

// The last 4096 bytes written stay at hand for copies.
class Window {
public:
    Window(WriteFn write, void* user) : m_write(write), m_user(user) {}

    void Put(uint8_t byte) {
        m_bytes[m_position++] = char(byte);
        ++m_total;
        if (m_position == sizeof m_bytes) Flush();
    }
    bool Copy(size_t distance, int length) {
        if (distance > m_total) return false;
        while (length--) Put(uint8_t(m_bytes[m_position - distance]));
        return true;
    }
    void Flush() {
        unsigned size = unsigned(m_position - m_written);
        if (size) m_write(m_bytes + m_written, &size, m_user);
        if (m_position == sizeof m_bytes) {
            std::memcpy(m_bytes, m_bytes + m_position - kHistory, kHistory);
            m_position = kHistory;
        }
        m_written = m_position;
    }

private:
    WriteFn m_write;
    void* m_user;
    char m_bytes[2 * kHistory] = {};
    size_t m_position = 0, m_written = 0, m_total = 0;
};

} // namespace

int Explode(ReadFn read, WriteFn write, void* user) {
    Bits in(read, user);
    if (!in.Start()) return 3;
    const int mode = in.Byte();
    const int dictionaryBits = in.Byte();
    if (dictionaryBits < 4 || dictionaryBits > 6) return 1;
    if (mode != kImplodeBinary && mode != kImplodeText) return 2;

    Window out(write, user);
    int result = 4;
    while (!in.Ended()) {
        if (!in.Take(1)) {
            const unsigned literal = mode == kImplodeText ? in.Symbol(kTextLookup) : in.Take(8);
            if (in.Ended()) break;
            out.Put(uint8_t(literal));
            continue;
        }
        const int group = in.Symbol(kLengthLookup);
        const int length = 2 + kLengthBase[group] + int(in.Take(kLengthExtra[group]));
        if (in.Ended()) break;
        if (length == kEndLength) {
            result = 0;
            break;
        }
        const int lowBits = length == 2 ? 2 : dictionaryBits;
        const unsigned high = in.Symbol(kDistanceLookup);
        const unsigned distance = (high << lowBits | in.Take(lowBits)) + 1;
        if (in.Ended() || !out.Copy(distance, length)) break;
    }
    out.Flush();
    return result;
}

bool ExplodeText(std::string_view in, std::string& out, size_t limit) {
    struct Job {
        std::string_view in;
        std::string& out;
        size_t limit;
        bool full = false;
    } job{in, out, limit};
    out.clear();
    const auto read = [](char* buffer, unsigned* size, void* user) {
        auto& job = *static_cast<Job*>(user);
        const size_t count = job.in.copy(buffer, *size);
        job.in.remove_prefix(count);
        return unsigned(count);
    };
    const auto write = [](char* buffer, unsigned* size, void* user) {
        auto& job = *static_cast<Job*>(user);
        job.full = job.full || job.out.size() + *size > job.limit;
        if (!job.full) job.out.append(buffer, *size);
    };
    // An empty text makes a stream of four bytes, too short for Explode.
    if (in.size() == 4 && in.substr(2) == "\x01\xFF") return true;
    return Explode(read, write, &job) == 0 && !job.full;
}
