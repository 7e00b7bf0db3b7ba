// The order book of one symbol: for each market maker or exchange a row, the one that changed last at the end.
#pragma once
#include "client/include/ETrade.h"
#include "client/operators/depth/DepthOperator.h"

#include <span>

class OpLevelII : public DepthOperator {
public:
    using DepthOperator::DepthOperator;

    const char* GetClassName() const override { return "OpLevelII"; }
    bool Parse(const OpRequest& request) override;
    void OnFirstFlag(bool) override { m_refresh = true; }
    bool OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) override;
    bool OnSymbolNotif(const char* lookup, SymbolHandle symbol, uint8_t delayed) override;
    void OnTimer(uint32_t clock) override;
    bool IsRequestPending() const override { return m_pending; }

    bool Start() override;
    int GetCount(int side) const override { return int(Rows(side).size()); }
    bool GetRecDWord(int side, int32_t row, int16_t field, uint32_t* out) const override;
    std::optional<std::string> GetRecString(int side, int32_t row, int16_t field) const override;

private:
    struct Change {
        int32_t position = -1; // -1: the row has gone, or never was
        int32_t flags = 0;     // a bit each field that changed
    };
    const std::vector<ETrade>& Rows(int side) const { return m_rows[side != 0]; }
    const ETrade* FindRow(int side, int32_t row) const;
    void Request();
    void TakeBook(const void* data, uint32_t length);
    Change Apply(const ETrade& record);
    std::string NameText(uint32_t id) const;

    std::vector<ETrade> m_rows[2]; // asks, bids
    std::vector<ETrade> m_waiting; // changes while a book arrives in parts
    bool m_marketMakers = true;    // else the rows stand for exchanges
    bool m_inParts = false, m_pending = false;
    bool m_refresh = true;
};
