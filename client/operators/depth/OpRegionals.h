// The bid and the ask of each exchange that quotes a stock, as the rows of a book. They come straight from the data manager, and stand in
// the order of its regional chain.
#pragma once
#include "ECommon/EPrice.h"
#include "client/operators/depth/DepthOperator.h"
#include "platform/core/include/Types.h"
#include "quillmod/include/IChain.h"
#include "quillmod/include/IQuote.h"

class Quillmod;

class OpRegionals : public DepthOperator, private IChainListener, private IQuoteListener {
public:
    using DepthOperator::DepthOperator;
    ~OpRegionals() override { OpRegionals::ReleaseDataManager(); }

    const char* GetClassName() const override { return "OpRegionals"; }
    void ReleaseDataManager() override;
    bool OnSymbolNotif(const char* lookup, SymbolHandle symbol, uint8_t delayed) override;
    void OnTimer(uint32_t clock) override;
    bool IsRequestPending() const override;
    std::string GetTitle() const override;

    bool Start() override;
    int GetCount(int side) const override { return int(m_listed[side != 0].size()); }
    bool GetRecDWord(int side, int32_t row, int16_t field, uint32_t* out) const override;
    std::optional<std::string> GetRecString(int side, int32_t row, int16_t field) const override;

private:
    struct Half {
        int32_t utc = 0, price = 0, size = 0;
        uint8_t priceType = kPriceDecimal4;
        int8_t priceDirection = 0, sizeDirection = 0;
        uint32_t exchange = 0; // its place in m_exchanges
        bool untold = false;
        bool IsValid() const { return price && size && utc; }
        double Value() const { return PriceToDouble(price, priceType); }
    };
    struct Row {
        IQuote* quote;
        Half halves[2]; // by LevelII::Side
    };

    IQuoteListener* OnChainItemQuote(IChain*, IChainItem*, IQuote*) override { return nullptr; }
    void OnChainItem(IChain* chain, IChainItem* item) override;
    void OnChainComplete(IChain*) override { m_isComplete = true; }
    void OnQuoteUpdate(IQuote* quote) override;

    bool IsServed() const;
    void RequestChain();
    void ReadHalf(const IQuote& quote, int side, Half& half);
    void ListValidHalves(int side);
    void TellChanges();
    void StopTimer();
    const Half* FindHalf(int side, int32_t row) const;

    Quillmod* m_manager = nullptr;
    IChain* m_chain = nullptr;
    bool m_isComplete = false; // the chain
    std::vector<Row> m_rows;
    std::vector<size_t> m_listed[2]; // the rows whose half is valid
    std::vector<std::string> m_exchanges{""};
    uint32_t m_toldTick = 0;
    UINT m_timer = 0; // runs while a change waits to be told
};
