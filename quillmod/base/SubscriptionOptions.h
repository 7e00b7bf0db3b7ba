// The library's own options of bar and tick subscriptions.
#pragma once
#include "quillmod/include/IBarSet.h"
#include "quillmod/include/ITicSet.h"

class BarSubscriptionOptions : public IBarSubscriptionOptions {
public:
    BarSubscriptionOptions(); // 300 bars up to now, kept up to date
    explicit BarSubscriptionOptions(const IBarSubscriptionOptions* source);

    void Clone(IBarSubscriptionOptions** out) const override;
    int32_t GetStartTime() const override { return m_startTime; }
    // clang-format off
    BarSubscriptionOptions& SetStartTime(int32_t time) override { m_startTime = time; m_barCount = -1; return *this; }
    int32_t GetEndTime() const override { return m_endTime; }
    BarSubscriptionOptions& SetEndTime(int32_t time) override { m_endTime = time; return *this; }
    int GetBarCount() const override { return m_barCount; }
    BarSubscriptionOptions& SetBarCount(int count) override { m_barCount = count; m_startTime = -1; return *this; }
    int GetOptionSwitch() const override { return m_optionSwitch; }
    BarSubscriptionOptions& SetOptionSwitch(int on) override { m_optionSwitch = on; return *this; }
    BarSubscriptionOptions& SetSessionStart(int hour, int minute) override { m_startHour = hour; m_startMinute = minute; return *this; }
    int GetSessionStartHour() const override { return m_startHour; }
    int GetSessionStartMinute() const override { return m_startMinute; }
    BarSubscriptionOptions& SetSessionEnd(int hour, int minute) override { m_endHour = hour; m_endMinute = minute; return *this; }
    // clang-format on
    int GetSessionEndHour() const override { return m_endHour; }
    int GetSessionEndMinute() const override { return m_endMinute; }
    int GetSessionFilter() const override { return m_sessionFilter; }
    // clang-format off
    BarSubscriptionOptions& SetSessionFilter(int on) override { m_sessionFilter = on; return *this; }
    int GetRealTime() const override { return m_realTime; }
    BarSubscriptionOptions& SetRealTime(int on) override { m_realTime = on; return *this; }
    int GetMidnightSwitch() const override { return m_midnightSwitch; }
    BarSubscriptionOptions& SetMidnightSwitch(int on) override { m_midnightSwitch = on; return *this; }
    int GetMultiplier() const override { return int(m_multiplier); }
    BarSubscriptionOptions& SetMultiplier(int multiplier) override { m_multiplier = multiplier; return *this; }
    double GetMultiplierValue() const override { return m_multiplier; }
    BarSubscriptionOptions& SetMultiplierValue(double multiplier) override { m_multiplier = multiplier; return *this; }
    uint8_t GetSplitAdjust() const override { return m_splitAdjust; }
    BarSubscriptionOptions& SetSplitAdjust(uint8_t on) override { m_splitAdjust = on; return *this; }
    uint8_t GetUseSettlement() const override { return m_useSettlement; }
    BarSubscriptionOptions& SetUseSettlement(uint8_t on) override { m_useSettlement = on; return *this; }
    // clang-format on

private:
    int32_t m_startTime = -1, m_endTime;
    double m_multiplier = 1;
    int m_barCount = 300;
    int m_startHour = 0, m_startMinute = 0, m_endHour = 23, m_endMinute = 59;
    int m_sessionFilter = 1, m_realTime = 1, m_midnightSwitch = 0, m_optionSwitch = 0;
    uint8_t m_splitAdjust = 0, m_useSettlement = 0;
};

class TicSubscriptionOptions : public ITicSubscriptionOptions {
public:
    TicSubscriptionOptions();                                               // 300 ticks up to now, kept up to date
    explicit TicSubscriptionOptions(const ITicSubscriptionOptions* source); // keeps the values as read, also a start time beside a count

    int32_t GetStartTime() const override { return m_startTime; }
    // clang-format off
    TicSubscriptionOptions& SetStartTime(int32_t time) override { m_startTime = time; m_ticCount = -1; return *this; }
    int32_t GetEndTime() const override { return m_endTime; }
    TicSubscriptionOptions& SetEndTime(int32_t time) override { m_endTime = time; return *this; }
    int GetTicCount() const override { return m_ticCount; }
    TicSubscriptionOptions& SetTicCount(int count) override { m_ticCount = count; m_startTime = -1; return *this; }
    TicSubscriptionOptions& SetHourMinute(int hour, int minute) override { m_hour = hour; m_minute = minute; return *this; }
    // clang-format on
    int GetHour() const override { return m_hour; }
    int GetMinute() const override { return m_minute; }
    int GetRealTime() const override { return m_realTime; }
    // clang-format off
    TicSubscriptionOptions& SetRealTime(int on) override { m_realTime = on; return *this; }
    int GetFilter() const override { return m_filter; }
    TicSubscriptionOptions& SetFilter(int on) override { m_filter = on; return *this; }
    int GetFormT() const override { return m_formT; }
    TicSubscriptionOptions& SetFormT(int on) override { m_formT = on; return *this; }
    int GetTradesOnly() const override { return m_tradesOnly; }
    TicSubscriptionOptions& SetTradesOnly(int on) override { m_tradesOnly = on; m_quotesOnly = 0; return *this; }
    int GetQuotesOnly() const override { return m_quotesOnly; }
    TicSubscriptionOptions& SetQuotesOnly(int on) override { m_quotesOnly = on; m_tradesOnly = 0; return *this; }
    uint8_t GetAdjust() const override { return m_adjust; }
    TicSubscriptionOptions& SetAdjust(uint8_t on) override { m_adjust = on; return *this; }
    uint8_t GetCID() const override { return m_cid; }
    TicSubscriptionOptions& SetCID(uint8_t on) override { m_cid = on; return *this; }
    // clang-format on

private:
    int32_t m_startTime = -1, m_endTime;
    int m_ticCount = 300, m_hour = 0, m_minute = 0, m_realTime = 1, m_filter = 0, m_formT = 0, m_tradesOnly = 0, m_quotesOnly = 0;
    uint8_t m_adjust = 0, m_cid = 1;
};
