// One request for a chain of options or futures: its expression for the client library, and its place in a quote sheet's layout.
#pragma once
#include <cstdint>
#include <string>

class StreamData;

class COptionSymbolSetRequest {
public:
    static constexpr char kStockOptions[] = "StockOptions", kFutureOptions[] = "FutureOptions", kFutures[] = "Futures";

    std::string m_kind = kStockOptions;
    std::string m_root;
    std::string m_strikeMin, m_strikeMax; // empty: any
    std::string m_putCall;                // "Puts", "Calls", or empty for both
    std::string m_expirations;            // one character for each entry of the picker
    std::string m_strikeRange, m_price;   // passed on unchanged
    int32_t m_serial = 0;                 // this and the tail only tell what FromText has read
    std::string m_tail;

    // Its serial is the globals' counter of requests. A caller who raises that gets a new chain instead of sharing an earlier one.
    std::string ToText() const;
    void FromText(const std::string& text);
    void CopyFrom(const COptionSymbolSetRequest& other); // all but the tail
    void ClearFilters();                                 // the strikes and the side

    void Save(StreamData& stream) const; // into the block that is open
    void Load(StreamData& stream);
    bool IsChain() const { return m_kind == kStockOptions || m_kind == kFutureOptions || m_kind == kFutures; }
    bool operator==(const COptionSymbolSetRequest&) const = default;
};
