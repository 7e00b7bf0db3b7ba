// Cuts a data server's byte stream into flat blocks, whatever their coding and whether they come one by one or packed.
#pragma once
#include <cstdint>
#include <span>
#include <vector>

// Several records compressed into one unit of the stream; empty when they are too long for one.
std::vector<uint8_t> PackRecords(std::span<const std::vector<uint8_t>> records, uint16_t sequence);

class RecordStream {
public:
    void Append(std::span<const uint8_t> bytes);

    // The next flat block, good until the following call; empty when more bytes are needed.
    std::span<const uint8_t> Next();
    int Dropped() const { return m_dropped; } // times that bytes made no sense and were thrown away
    int Lost() const { return m_lost; }       // numbers missing between records

private:
    // Bytes with a reading position.
    struct Pile {
        std::vector<uint8_t> bytes;
        size_t at = 0;
        std::span<const uint8_t> Left() const { return std::span(bytes).subspan(at); }
        void Clear() {
            bytes.clear();
            at = 0;
        }
    };
    bool TakeRecord(Pile& from, std::span<const uint8_t>& block); // false when the record is not complete
    bool Unpack();
    void Drop(Pile& pile);

    Pile m_input, m_unpacked;
    std::vector<uint8_t> m_decoded;
    int m_dropped = 0, m_lost = 0;
    uint32_t m_sequence = 0;
};
