// Live trades as a few bits relative to the one before. Sender and receiver keep equal states, so every message of a stream counts.
#pragma once
#include "client/include/ETrade.h"
#include "client/include/Ids.h"
#include "client/transport/BitStream.h"

#include <array>
#include <map>
#include <memory>
#include <string>

// Up to seven values that come again and again; one that is used moves a place to the front.
class TradeDict {
public:
    uint32_t ReadValue(BitReader& in);
    void WriteValue(BitWriter& out, uint32_t value);
    void Load(BitReader& in);
    void Save(BitWriter& out) const;

private:
    void Use(uint32_t i);
    void Insert(uint32_t value);
    std::array<uint32_t, 7> m_values{};
    uint8_t m_count = 0;
};

enum TradeDictKind { kDictFlags, kDictSizes, kDictPriceSteps, kDictIndicators, kDictExchanges, kDictCount };

// One stream. Its first message brings the whole state, each later one a trade.
struct ETradeMsgCompress {
    ETrade trade; // the last one
    uint32_t streamId = UINT32_MAX;
    ServerKey serverKey = 0;
    uint32_t priceUnit = 1, sizeUnit = 1;
    std::array<TradeDict, kDictCount> dicts;

    bool LoadState(BitReader& in);
    void SaveState(BitWriter& out) const;
    bool DecodeTrade(BitReader& in); // behind the stream id; false for a damaged message, the trade is then the old one
};

// The receiver's streams by id.
class ETradeMsgCompressArray {
public:
    void Set(std::unique_ptr<ETradeMsgCompress> stream) { m_streams[stream->streamId] = std::move(stream); }
    ETradeMsgCompress* Get(uint32_t id) const; // null for an unknown one
    void RemoveAll() { m_streams.clear(); }
    std::string Dump() const;

private:
    std::map<uint32_t, std::unique_ptr<ETradeMsgCompress>> m_streams;
};

// Many trades in one message, as market depth sends them.
std::vector<uint8_t> EncodeTrades(std::span<const ETrade> trades);
bool DecodeTrades(std::span<const uint8_t> data, std::vector<ETrade>& trades); // false for a damaged message

// The steps of time in front of both codings; zero is the caller's.
int32_t ReadTimeStep(BitReader& in); // seconds
void WriteTimeStep(BitWriter& out, int32_t step);
