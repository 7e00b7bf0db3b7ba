// Numbers the flat blocks of one stream and codes them for their way.
#pragma once
#include "market/server/Market.h"

#include <string>
#include <vector>

class BlockCoder {
public:
    explicit BlockCoder(BlockCoding coding) : m_coding(coding) {}

    void Add(std::vector<uint8_t> flatBlock) { m_blocks.push_back(std::move(flatBlock)); }
    size_t Waiting() const { return m_blocks.size(); }
    std::vector<std::vector<uint8_t>> TakeUnits(int64_t time); // of what has gathered
    std::string TakeBytes(int64_t time);                       // the same, one behind the other

private:
    const BlockCoding m_coding;
    std::vector<std::vector<uint8_t>> m_blocks;
    uint32_t m_sequence = 0; // of records
    uint16_t m_packet = 0;   // of units of several records
    unsigned m_batches = 0;
};
