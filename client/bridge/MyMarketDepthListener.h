// Sends one operator the order book of a symbol: whole at first and after large changes, else row by row.
#pragma once
#include "client/bridge/MyListenerMap.h"
#include "client/include/ETrade.h"
#include "quillmod/include/IMarketDepth.h"

#include <map>

class MyMarketDepthListener : public MyListener, public IMarketDepthListener {
public:
    MyMarketDepthListener(const std::string& symbol, ServerKey key, OpId op, const std::string& description);
    ~MyMarketDepthListener() override { Unsubscribe(); }

    void Subscribe() override;
    void Unsubscribe() override;
    void Refresh() override;
    void OnTimer(uint32_t clock) override;
    bool IsSubscribed() const override { return m_book != nullptr; }

    void OnMarketDepthUpdate(IMarketDepth* book) override;

private:
    using Rows = std::map<uint32_t, ETrade>; // by the row's number, of both sides
    void AskForBook();
    void StopTimer();
    void Send();
    Rows ReadBook(uint8_t priceType);
    void AddRow(const IMarketDepthData& row, bool bid, uint8_t priceType, Rows& rows);
    void SendBook() const;
    void SendRow(const ETrade& row) const;

    IMarketDepth* m_book = nullptr;
    Rows m_sent;
    std::map<std::string, uint32_t> m_numbers; // of the rows that are there, by side and key
    bool m_everything = true;
    uint32_t m_lastSent = 0; // clock
    UINT m_timer = 0;        // runs while a change waits
};
MyListenerMap<MyMarketDepthListener>& MarketDepthListeners();
