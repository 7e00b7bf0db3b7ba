// The quote of one symbol from the servers: its summary comes in parts as they are needed, trades and quotes move it.
#pragma once
#include "client/operators/quotes/SnapshotCore.h"

class OpSnapshot : public SnapshotCore {
public:
    using SnapshotCore::SnapshotCore;

    const char* GetClassName() const override { return "OpSnapshot"; }
    bool Parse(const OpRequest& request) override;
    bool OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) override;
    bool OnSymbolNotif(const char* lookup, SymbolHandle symbol, uint8_t delayed) override;
    void OnTimer(uint32_t clock) override;
    bool IsRequestPending() const override { return GetSymbolStatus() == SymbolStatus::LookingUp || m_pendingParts; }

    bool Init() override;
    SymbolStatus GetSymbolStatus() const override {
        return m_symbol ? SymbolStatus::Known : m_notFound ? SymbolStatus::NotFound : SymbolStatus::LookingUp;
    }
    void ForceRefresh() override { m_refresh = true; }
    void RequestChunkData() override;
    void SetWatching(SnapshotSet* set, bool watching) override;

private:
    void NeedPart(uint8_t index) override;
    void RequestParts(uint8_t parts);
    void RequestWatchedParts(const SnapshotSet& set);
    void TakeTrade(ETrade trade);
    bool TakeSummary(const void* data, uint32_t length); // false: it came with another delay than this operator has
    void PatchTime(ETrade& trade);

    uint8_t m_firstParts = 1;    // a bit each, as all of these
    uint8_t m_pendingParts = 0;  // asked for
    uint8_t m_answeredParts = 0; // also those of which the server has nothing
    bool m_refresh = false;      // everything again, with the next timer step
};
