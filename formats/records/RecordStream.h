// Cuts a data server's byte stream into flat blocks and short units, whatever their coding and whether they come one by one or packed.
#pragma once
#include "formats/records/RecordProtocol.h"

// Several records compressed into one unit of the stream; empty when they are too long for one.
std::vector<uint8_t> PackRecords(std::span<const std::vector<uint8_t>> records, uint16_t sequence);

struct PackHead {
    uint16_t packedSize = 0, records = 0, sequence = 0;
    uint32_t plainSize = 0;
};

class RecordStream {
public:
    // Hears, from within Next, what the stream holds besides blocks. It must not call the stream.
    class Listener {
    public:
        virtual void OnRecordHead(const RecordHead&) {}
        virtual void OnPack(const PackHead&) {}
        virtual void OnHeader(const ConnectionHeader&) {}
        virtual void OnDropped() {}

    protected:
        ~Listener() = default;
    };
    explicit RecordStream(Listener* listener = nullptr) : m_listener(listener) {}

    void Append(std::span<const uint8_t> bytes);
    void AppendPacket(std::span<const uint8_t> packet); // a datagram: what the one before has left unfinished is dropped

    // The next flat block or short unit (see ShortUnits.h), good until the following call; empty when more bytes are needed.
    std::span<const uint8_t> Next();
    int Dropped() const { return int(m_dropped); } // times that bytes made no sense and were thrown away
    int Lost() const { return int(m_lost); }       // numbers missing between records
    bool HasStrayed() const { return m_strayed; }  // it lost its place once, and short units with it, which carry no numbers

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
    // These answer false when the unit is not complete.
    bool TakeNext(std::span<const uint8_t>& block);
    bool TakeUnit(Pile& from, std::span<const uint8_t>& block);
    bool TakeRecord(Pile& from, std::span<const uint8_t>& block);
    bool TakeShortUnit(Pile& from, std::span<const uint8_t>& block);
    bool Unpack();
    void SkipNonsense(Pile& pile);
    void CountDropped();

    Listener* m_listener;
    Pile m_input, m_unpacked;
    std::vector<uint8_t> m_decoded;
    uint32_t m_dropped = 0, m_lost = 0, m_sequence = 0;
    bool m_strayed = false;
    uint64_t m_lastBytes = 0, m_waited = 0; // ms, for the rest of a unit
};
