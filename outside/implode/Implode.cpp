#include "outside/implode/implode.h"
#include "outside/implode/Codes.h"

#include <algorithm>
#include <vector>

using namespace implode;

namespace {

constexpr int kLongestMatch = 516;
constexpr size_t kBlockSize = 4096;
constexpr unsigned kWriteSize = 2048;

class BitWriter {
public:
    BitWriter(WriteFn write, void* user) : m_write(write), m_user(user) {}

    void Put(unsigned bits, int count) {
        m_bits |= uint32_t(bits) << m_count;
        for (m_count += count; m_count >= 8; m_count -= 8, m_bits >>= 8) Byte(uint8_t(m_bits));
    }
    void Put(Code code) { Put(code.bits, code.length); }
    void Byte(uint8_t byte) {
        m_buffer[m_size++] = char(byte);
        if (m_size == kWriteSize) Flush();
    }
    void Finish() {
        if (m_count) Byte(uint8_t(m_bits));
        Flush();
    }

private:
    void Flush() {
        unsigned size = m_size;
        if (size) m_write(m_buffer, &size, m_user);
        m_size = 0;
    }

    WriteFn m_write;
    void* m_user;
    char m_buffer[kWriteSize];
    unsigned m_size = 0;
    uint32_t m_bits = 0;
    int m_count = 0;
};

struct Match {
    int length = 0;
    size_t distance = 0;

    // Two bytes are worth a copy only when they lie near.
    bool Useful() const { return length > 2 || (length == 2 && distance <= 256); }
};

// Earlier positions by their first two bytes, oldest first.
class Matcher {
public:
    Matcher(const std::vector<uint8_t>& data, size_t dictionary)
        : m_data(data), m_dictionary(dictionary), m_first(kSlots, kNone), m_last(kSlots, kNone), m_next(data.size(), kNone) {}

    // The longest match, of equal ones the nearest; a match of full length ends the search, so there the oldest wins.
    Match Find(size_t position) {
        Match best;
        const int limit = int(std::min<size_t>(kLongestMatch, m_data.size() - position));
        if (limit < 2) return best;
        for (; m_added + 2 <= position; ++m_added) Add(m_added); // never the byte just before
        uint32_t& first = m_first[Slot(position)];
        while (first != kNone && position - first >= m_dictionary) first = m_next[first];
        const uint8_t* here = &m_data[position];
        for (uint32_t candidate = first; candidate != kNone && best.length < limit; candidate = m_next[candidate]) {
            const uint8_t* there = &m_data[candidate];
            if (best.length && there[best.length - 1] != here[best.length - 1]) continue;
            const int length = int(std::mismatch(here, here + limit, there).first - here);
            if (length >= 2 && length >= best.length) best = {length, position - candidate};
        }
        return best;
    }

private:
    static constexpr size_t kSlots = 2304;
    static constexpr uint32_t kNone = 0xFFFFFFFF;

    size_t Slot(size_t position) const { return 4u * m_data[position] + 5u * m_data[position + 1]; }
    void Add(size_t position) {
        const size_t slot = Slot(position);
        if (m_first[slot] == kNone)
            m_first[slot] = uint32_t(position);
        else
            m_next[m_last[slot]] = uint32_t(position);
        m_last[slot] = uint32_t(position);
    }

    const std::vector<uint8_t>& m_data;
    size_t m_dictionary;
    std::vector<uint32_t> m_first, m_last, m_next;
    size_t m_added = 0;
};

std::vector<uint8_t> ReadAll(ReadFn read, void* user) {
    std::vector<uint8_t> data;
    for (;;) {
        const size_t size = data.size();
        data.resize(size + kBlockSize);
        unsigned wanted = kBlockSize;
        const unsigned got = std::min<unsigned>(read(reinterpret_cast<char*>(&data[size]), &wanted, user), kBlockSize);
        data.resize(size + got);
        if (!got) return data;
    }
}

// Where the data end that are coded in one go: behind each full block but for a look-ahead, and at the very end.
bool EndsRun(size_t position, size_t size) {
    return position >= size || (position + kLongestMatch <= size && (position + kLongestMatch) % kBlockSize == 0);
}

void PutCopy(BitWriter& out, const Match& match, int dictionaryBits) {
    const int extra = match.length - 2;
    const int group = int(std::upper_bound(kLengthBase.begin(), kLengthBase.end(), extra) - kLengthBase.begin()) - 1;
    out.Put(1, 1);
    out.Put(kLengthCodes[group]);
    out.Put(unsigned(extra - kLengthBase[group]), kLengthExtra[group]);
    const int lowBits = match.length == 2 ? 2 : dictionaryBits;
    const unsigned distance = unsigned(match.distance - 1);
    out.Put(kDistanceCodes[distance >> lowBits]);
    out.Put(distance & ((1u << lowBits) - 1), lowBits);
}

} // namespace

// Every choice here shows in the stream: the suite's other writers make the same ones, so equal data give equal bytes.
int Implode(ReadFn read, WriteFn write, void* user, int literalMode, int dictionary) {
    const int dictionaryBits = dictionary == 1024 ? 4 : dictionary == 2048 ? 5 : dictionary == 4096 ? 6 : 0;
    if (!dictionaryBits) return 1;
    if (literalMode != kImplodeBinary && literalMode != kImplodeText) return 2;

    const std::vector<uint8_t> data = ReadAll(read, user);
    BitWriter out(write, user);
    out.Byte(uint8_t(literalMode));
    out.Byte(uint8_t(dictionaryBits));

    Matcher matcher(data, size_t(dictionary));
    Match match;
    bool known = false;
    for (size_t position = 0; position < data.size();) {
        if (!known) match = matcher.Find(position);
        known = false;
        if (match.Useful() && match.length < 8 && !EndsRun(position + 1, data.size())) {
            // The next byte may begin a better copy.
            const Match next = matcher.Find(position + 1);
            if (next.length > match.length && (next.length > match.length + 1 || match.distance > 129)) {
                match = next;
                known = true;
            }
        }
        if (!known && match.Useful()) {
            PutCopy(out, match, dictionaryBits);
            position += size_t(match.length);
            continue;
        }
        out.Put(0, 1);
        if (literalMode == kImplodeText)
            out.Put(kTextCodes[data[position]]);
        else
            out.Put(data[position], 8);
        ++position;
    }

    out.Put(1, 1);
    out.Put(kLengthCodes[15]);
    out.Put(0xFF, 8);
    out.Finish();
    return 0;
}

bool ImplodeText(std::string_view in, std::string& out, int literalMode, int dictionary) {
    struct Job {
        std::string_view in;
        std::string& out;
    } job{in, out};
    out.clear();
    const auto read = [](char* buffer, unsigned* size, void* user) {
        auto& job = *static_cast<Job*>(user);
        const size_t count = job.in.copy(buffer, *size);
        job.in.remove_prefix(count);
        return unsigned(count);
    };
    const auto write = [](char* buffer, unsigned* size, void* user) { static_cast<Job*>(user)->out.append(buffer, *size); };
    return Implode(read, write, &job, literalMode, dictionary) == 0;
}
