// Which ticks a window shows: by kind, size, exchange and price. The choice goes into the request itself.
#pragma once
#include "platform/ui/include/Dialog.h"

class StreamData;

struct BidAskSalesFilteringOptions {
    int32_t m_bFilterByType = 0, m_bBids = 0, m_bAsks = 0, m_bTrades = 0, m_bInfo = 0;
    int32_t m_bFilterByVolume = 0;
    uint32_t m_dwVolume = 0;
    int32_t m_bFilterByExchange = 0;
    std::string m_strExchanges;
    int32_t m_bFilterByPrice = 0;
    float m_fMinPrice = 0, m_fMaxPrice = 0;

    static constexpr float kHighestPrice = 9'999'999;
    static BidAskSalesFilteringOptions OfNewWindow() {
        return {.m_bFilterByType = 1, .m_bTrades = 1, .m_dwVolume = 10000, .m_fMaxPrice = kHighestPrice};
    }
    bool IsFiltering() const { return m_bFilterByType || m_bFilterByExchange || m_bFilterByVolume || m_bFilterByPrice; }
    bool LeavesOutTrades() const;
    std::string NoTicksNotice(const std::string& symbol) const; // in a window without any
    bool operator==(const BidAskSalesFilteringOptions&) const = default;
};

class DlgBASFilter : public CDialog {
public:
    explicit DlgBASFilter(CWnd* parent = nullptr);
    std::string GetDescription() const; // for the window's title; "" without a filter
    void AppendRequestParameters(std::string& expr) const;
    void Save(StreamData& stream) const;
    void Load(StreamData& stream);
    BidAskSalesFilteringOptions m_options;

private:
    bool IsTypeFilterActive() const;
};
