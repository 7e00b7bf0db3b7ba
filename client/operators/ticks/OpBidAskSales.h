// Ticks over the messages of the servers: tick charts, whatever the service.
#pragma once
#include "client/operators/ticks/TickOperator.h"

#include <memory>

class RTOpTrade;

class OpBidAskSales : public TickOperator, private ITRecSetSink {
public:
    using TickOperator::TickOperator;
    const char* GetClassName() const override { return "OpBidAskSales"; }
    bool Create() override;
    void OnTimer(uint32_t clock) override;
    void OnSecondFlag(uint8_t lostServices) override { SharedOnSecondFlag(*this, m_deleteTimer, lostServices); }
    bool IsRequestPending() const override { return m_blocks && m_blocks->IsRequestPending(); }

private:
    void RequestFrom(ETime from) override;
    void OnChange(TRecordSet* set, int code, int32_t a, int32_t b) override;
    std::vector<size_t> Read(int32_t first, int32_t last, std::vector<ETrade>& ticks) const;
    void TakeLive(int32_t record);

    std::unique_ptr<TRecordSet> m_blocks; // of OpTraces
    int32_t m_firstBlock = 0;
    std::deque<size_t> m_ticksOf; // each block, from the first one on
};
