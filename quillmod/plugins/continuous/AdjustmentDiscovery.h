// Finds by how much the contract that takes over at a roll closed above the one before it, on the last day before the roll.
#pragma once
#include "quillmod/plugins/continuous/ContractBars.h"

class IAdjustmentDiscoveryListener {
public:
    virtual void OnAdjustment(double adjustment) = 0; // to add to every older price; 0 when a close cannot be had

protected:
    ~IAdjustmentDiscoveryListener() = default;
};

class CCCAdjustmentDiscovery {
public:
    CCCAdjustmentDiscovery(ManagerServices& manager, bool useSettlement, ContractBars::Detail& detail,
                           IAdjustmentDiscoveryListener& listener);

    void Start(int32_t rollDate, const std::string& olderContract, const std::string& newerContract);
    void Cancel();

private:
    struct Side {
        ContractBars request;
        bool done = false;
        double close = 0;
        int32_t barTime = 0;
    };
    void RequestDailyBars(Side& side, const std::string& contract);
    void OnBars(Side& side, const BarSet& bars, int error);
    void Report();

    IAdjustmentDiscoveryListener& m_listener;
    const bool m_useSettlement;
    int32_t m_rollDate = 0;
    Side m_older, m_newer;
};
