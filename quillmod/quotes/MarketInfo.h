// The market tables as hosts see them: each operation forwards to the symbol defaults. Of its own it keeps the exchanges that the user is
// entitled to.
#pragma once
#include "quillmod/include/IMarketInfo.h"

#include <vector>

class IFeed;

class CInternalMarketInfo : public IMarketInfo {
public:
    void NotifyListener(int value, IMarketInfoListener* listener) override;
    void CancelNotify(int, IMarketInfoListener*) override {}
    const char* GetTimeZoneName(const char* symbol) override;
    double GetMinimumTick(const char* symbol) override;
    int GetSessionCount(const char* symbol) override;
    void GetSessionTimes(const char* symbol, int session, int32_t& startHour, int32_t& startMinute, int32_t& endHour, int32_t& endMinute,
                         int side) override;
    void GetSessionDetails(const char* symbol, int session, int32_t& startHour, int32_t& startMinute, int32_t& endHour, int32_t& endMinute,
                           int32_t& length, int32_t& days, int side) override;
    void GetPriceFormatText(const char* symbol, char* buffer, int size) override;
    void GetSpecDescription(const char* symbol, char* buffer, int size) override;
    const ICalendar* GetSymbolCalendar(const char* symbol) override;
    void Refresh(int) override {}
    void GetSymbolExchangeOffsets(const char* symbol, int32_t& offset, int32_t& noSummerTime) override;
    int GetExchangeOffsetAt(int32_t time, const char* exchange) override;
    int IsSummerTimeForSymbol(int32_t time, const char* symbol) override;
    int GetExchangeIndex(const char* exchange) override;
    int GetExchangeCount() override;
    const char* GetExchangeName(int index, int declaredOnly) override;
    const char* GetExchangeDescription(int index) override;
    const char* GetExchangeTimeZoneName(int index) override;
    void GetExchangeZone(int index, int32_t& offset, int32_t& summerTime) override;
    const char* GetExchangeCalendarName(int index) override;
    int GetExchangeDelay(int index) override;
    const char* GetExchangeExtra(int index) override;
    const ICalendar* GetExchangeCalendarByName(const char* exchange) override;
    int GetEntitledExchangeCount() override { return int(m_entitledExchanges.size()); }
    const char* GetEntitledExchange(int index) override;
    ISymbolSplitContainer* CreateSplitContainer(const char* symbol) override;
    void DeleteSplitContainer(ISymbolSplitContainer* container) override;
    bool GetTsxBrokerName(int number, char* buffer, int size) override;
    int GetSymbolPriceFormatIndex(const char* symbol) override;
    double GetMinimumTickValue(const char* symbol) override;

    void TakeEntitlements(const IFeed& feed); // its list 1
    void ForgetEntitlements() { m_entitledExchanges.clear(); }

private:
    std::vector<const char*> m_entitledExchanges; // in text order; the market tables keep the texts
};
