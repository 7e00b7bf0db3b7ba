// Bars as the library stores and merges them.
#pragma once
#include "outside/tolbrin/PastAnswers.h"
#include "quillmod/include/IBarSet.h"

#include <span>
#include <string_view>

class IQuote;

// The start of the day, week (Monday) or month that holds the time, in UTC; minute bars keep their time.
int32_t NormalizeBarTime(int32_t time, IBar::EINTERVAL interval);
// The wall time of the symbol's exchange as if it were UTC, moved so that its day is the trading day: an evening's session counts to
// the next one. Unchanged when the tables don't know the exchange.
int32_t ToTradingDay(int32_t time, std::string_view symbol);

// Authoritative: the feed's own bar, not one built from live quotes. Complete: it will not change any more.
class CInternalBar : public IBar {
public:
    void setAuthoritative(bool on) { m_authoritative = on; }
    bool isAuthoritative() const { return m_authoritative; }
    void setComplete(bool on) { m_complete = on; }
    bool isComplete() const { return m_complete; }

private:
    bool m_authoritative = false, m_complete = false;
};

// A view of one 56-byte bar record of a tick feed's answer.
class CTolbrinBar : public CInternalBar {
public:
    static constexpr size_t kRecordSize = tolbrin::minute_bar::kSize;
    explicit CTolbrinBar(std::span<const uint8_t, kRecordSize> record) : m_record(record) {}
    EINTERVAL GetInterval() const override;
    double GetMultiplierValue() const override { return 1; }
    double GetLow() const override;
    double GetLast() const override;
    double GetHigh() const override;
    double GetOpen() const override;
    uint32_t GetVolume() const override;
    int32_t GetStartTime() const override;
    int32_t GetEndTime() const override;
    int GetTickIndex() const override { return 0; }

private:
    std::span<const uint8_t, kRecordSize> m_record;
};

class CGenericBar : public CInternalBar {
public:
    enum Flag { kFollowsLast = 1 }; // from a market without open, high and low: they follow the last price

    CGenericBar() = default;
    explicit CGenericBar(const CTolbrinBar& bar);
    explicit CGenericBar(const IBar& bar); // final and the feed's own
    // Today's bar from a live quote; not valid when the quote lacks something.
    CGenericBar(const IQuote& quote, EINTERVAL interval, bool dailySettlement);

    EINTERVAL GetInterval() const override { return m_interval; }
    int GetMultiplier() const override { return m_multiplier; }
    double GetMultiplierValue() const override { return m_multiplier; }
    double GetLow() const override { return m_low; }
    double GetLast() const override { return m_last; }
    double GetHigh() const override { return m_high; }
    double GetOpen() const override { return m_open; }
    double GetOpenInterest() const override { return m_openInterest; }
    uint32_t GetVolume() const override;
    double GetFullVolume() const override { return m_volume; }
    int32_t GetStartTime() const override { return m_startTime; }
    int32_t GetEndTime() const override { return m_endTime; }
    int GetTickIndex() const override { return 0; }

    void Clear() { *this = CGenericBar(); }
    void SetInterval(EINTERVAL v) { m_interval = v; }
    void SetMultiplier(int v) { m_multiplier = v; }
    void SetLow(double v) { m_low = v; }
    void SetLast(double v) { m_last = v; }
    void SetHigh(double v) { m_high = v; }
    void SetOpen(double v) { m_open = v; }
    void SetOpenInterest(double v) { m_openInterest = v; }
    void SetVolume(double v) { m_volume = v; }
    void SetStartTime(int32_t v) { m_startTime = v; }
    void SetEndTime(int32_t v) { m_endTime = v; }
    bool IsValid() const { return m_valid; }
    uint32_t GetFlags() const { return m_flags; }
    bool IsIntraday() const { return m_interval >= 0; }
    int32_t NormalizeStartTime() { return m_startTime = NormalizeBarTime(m_startTime, m_interval); }
    bool IsSame(const IBar& other) const; // but for what single precision loses

private:
    void TakeValues(const IBar& bar);
    bool ReadQuote(const IQuote& quote, bool dailySettlement);

    int32_t m_startTime = 0, m_endTime = 0;
    double m_high = 0, m_low = 0, m_open = 0, m_last = 0, m_openInterest = 0, m_volume = 0;
    EINTERVAL m_interval{};
    int32_t m_multiplier = 1;
    uint32_t m_flags = 0;
    bool m_valid = false;
};
