#include "quillmod/quotes/MarketInfo.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/IFeed.h"
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <algorithm>
#include <set>
#include <string_view>

static constexpr int kExchangeEntitlements = 1; // the list that names them

static std::string_view Text(const char* text) { return text ? text : ""; }

void CInternalMarketInfo::NotifyListener(int value, IMarketInfoListener* listener) {
    if (listener)
        listener->OnMarketInfo(value);
    else
        ReportCheck("MarketInfo", __LINE__, __func__, "pListener");
}

const char* CInternalMarketInfo::GetTimeZoneName(const char* symbol) {
    const char* const name = SymbolDefaults().GetTimeZoneName(Text(symbol));
    return !*name && IsOptionName(Text(symbol)) ? "OPTS" : name;
}

double CInternalMarketInfo::GetMinimumTick(const char* symbol) { return SymbolDefaults().GetMinimumTick(Text(symbol)); }
double CInternalMarketInfo::GetMinimumTickValue(const char* symbol) { return SymbolDefaults().GetMinimumTickValue(Text(symbol)); }
int CInternalMarketInfo::GetSessionCount(const char* symbol) { return SymbolDefaults().GetSessionCount(Text(symbol)); }

void CInternalMarketInfo::GetSessionTimes(const char* symbol, int session, int32_t& startHour, int32_t& startMinute, int32_t& endHour,
                                          int32_t& endMinute, int side) {
    SymbolDefaults().GetSpecSessionTimes(Text(symbol), startHour, startMinute, endHour, endMinute, session, side);
}

void CInternalMarketInfo::GetSessionDetails(const char* symbol, int session, int32_t& startHour, int32_t& startMinute, int32_t& endHour,
                                            int32_t& endMinute, int32_t& length, int32_t& days, int side) {
    SymbolDefaults().GetSpecSessionDetails(Text(symbol), startHour, startMinute, endHour, endMinute, length, days, session, side);
}

void CInternalMarketInfo::GetPriceFormatText(const char* symbol, char* buffer, int size) {
    CopyText(SymbolDefaults().GetPriceFormatText(Text(symbol)), buffer, size);
}
int CInternalMarketInfo::GetSymbolPriceFormatIndex(const char* symbol) { return SymbolDefaults().GetSymbolPriceFormatIndex(Text(symbol)); }
void CInternalMarketInfo::GetSpecDescription(const char* symbol, char* buffer, int size) {
    CopyText(SymbolDefaults().GetSpecDescription(Text(symbol)), buffer, size);
}
const ICalendar* CInternalMarketInfo::GetSymbolCalendar(const char* symbol) { return SymbolDefaults().GetSymbolCalendar(Text(symbol)); }

void CInternalMarketInfo::GetSymbolExchangeOffsets(const char* symbol, int32_t& offset, int32_t& noSummerTime) {
    SymbolDefaults().GetSymbolExchangeOffsets(Text(symbol), offset, noSummerTime);
}
int CInternalMarketInfo::GetExchangeOffsetAt(int32_t time, const char* exchange) {
    const int offset = SymbolDefaults().GetExchangeOffsetAt(time, Text(exchange));
    return offset == -1 ? 0 : offset;
}
int CInternalMarketInfo::IsSummerTimeForSymbol(int32_t time, const char* symbol) {
    return SymbolDefaults().IsSummerTimeForSymbol(time, Text(symbol));
}

int CInternalMarketInfo::GetExchangeIndex(const char* exchange) { return SymbolDefaults().GetExchangeIndex(Text(exchange)); }
int CInternalMarketInfo::GetExchangeCount() { return SymbolDefaults().GetExchangeCount(); }
const char* CInternalMarketInfo::GetExchangeName(int index, int declaredOnly) {
    return SymbolDefaults().GetExchangeName(index, declaredOnly);
}
const char* CInternalMarketInfo::GetExchangeDescription(int index) { return SymbolDefaults().GetExchangeDescription(index); }
const char* CInternalMarketInfo::GetExchangeTimeZoneName(int index) { return SymbolDefaults().GetExchangeTimeZoneName(index); }
void CInternalMarketInfo::GetExchangeZone(int index, int32_t& offset, int32_t& summerTime) {
    SymbolDefaults().GetExchangeZone(index, offset, summerTime);
}
const char* CInternalMarketInfo::GetExchangeCalendarName(int index) { return SymbolDefaults().GetExchangeCalendarName(index); }
int CInternalMarketInfo::GetExchangeDelay(int index) { return SymbolDefaults().GetExchangeDelay(index); }
const char* CInternalMarketInfo::GetExchangeExtra(int index) { return SymbolDefaults().GetExchangeExtra(index); }
const ICalendar* CInternalMarketInfo::GetExchangeCalendarByName(const char* exchange) {
    return SymbolDefaults().GetExchangeCalendarByName(Text(exchange));
}

const char* CInternalMarketInfo::GetEntitledExchange(int index) {
    return unsigned(index) < m_entitledExchanges.size() ? m_entitledExchanges[size_t(index)] : nullptr;
}

void CInternalMarketInfo::TakeEntitlements(const IFeed& feed) {
    CSOLSymbolDefaultCollection& defaults = SymbolDefaults();
    std::set<std::string_view> entitled; // also of delayed data
    for (int i = 0; i < feed.GetEntitlementCount(kExchangeEntitlements); ++i) {
        const IEntitlement* const entitlement = feed.GetEntitlement(kExchangeEntitlements, i);
        std::string_view name = Text(entitlement ? entitlement->GetName() : nullptr);
        if (name.starts_with("D-")) name.remove_prefix(2);
        if (!name.empty()) entitled.insert(name);
    }
    m_entitledExchanges.clear();
    for (const std::string_view name : entitled)
        if (const char* known = defaults.GetExchangeName(defaults.GetExchangeIndex(name), true); known && *known)
            m_entitledExchanges.push_back(known);
}

ISymbolSplitContainer* CInternalMarketInfo::CreateSplitContainer(const char* symbol) {
    return SymbolDefaults().CreateSplitContainer(Text(symbol)).release();
}
void CInternalMarketInfo::DeleteSplitContainer(ISymbolSplitContainer* container) {
    delete dynamic_cast<InternalSymbolSplitContainer*>(container); // another's object is left alone
}

bool CInternalMarketInfo::GetTsxBrokerName(int number, char* buffer, int size) {
    std::string name;
    if (!SymbolDefaults().GetTsxBrokerName(number, name) || name.empty()) return false;
    CopyText(name, buffer, size);
    return true;
}
