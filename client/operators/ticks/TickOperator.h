// Base of the series of single ticks: a record each trade, bid or ask that the request's filter lets through. Older ticks are asked for
// day by day, until the windows are full.
#pragma once
#include "client/operators/TimedOperator.h"
#include "client/operators/ticks/TickRecords.h"
#include "client/refdata/BASFilter.h"
#include "client/refdata/SessionInfo.h"

#include <memory>

class TickOperator : public TimedOperator {
public:
    using TimedOperator::TimedOperator;

    bool Parse(const OpRequest& request) override; // refuses a symbol that is not known yet
    void OnTimer(uint32_t clock) override;
    void OnUserDetached(int left) override;
    int Compare(const Operator& other) const override;
    uint8_t GetMinutesDelayed() const override;
    std::optional<std::string> GetFieldTitle(int16_t field) const override;
    std::string GetTitle() const override;
    std::string GetExpr(bool regionalPrefix) const override;

    int OnSize(int mode, int32_t first, int32_t last) override;
    bool IsHistoric() const override { return m_historic; }
    int32_t GetIndex(ETime time, bool* approximate) override;
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override;
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override { return m_ticks.GetDWord(record, field, out); }
    bool GetRecDouble(int32_t record, int16_t field, double* out) const override { return m_ticks.GetDouble(record, field, out); }
    std::optional<std::string> GetRecString(int32_t record, int16_t field) const override { return m_ticks.GetText(record, field); }
    bool GetRecTrade(int32_t record, ETrade* out) const override;
    uint8_t GetPriceType(int16_t field) const override;
    int16_t GetNFields() const override { return kTickFieldCount; }
    int16_t GetFieldIx(const char* name) const override { return TickRecords::FindField(name); }

protected:
    virtual void RequestFrom(ETime from) = 0; // ticks from there up to the oldest one that is here; may answer at once
    void EndRequest();                        // its ticks are here; asks on, or tells the sets
    bool Accepts(const ETrade& tick) const;   // the filter and the trading hours
    void Append(const ETrade& tick);
    void Prepend(const std::vector<ETrade>& older);
    void Replace(size_t kept, const std::vector<ETrade>& ticks); // all behind the first `kept`

    class Hours { // of the main session; asked in order of time
    public:
        bool Init(const OpRequest& request) { return m_sessions.Init(request.GetHoursQuery()); }
        bool Contains(ETime time);
        ETime GetOpen() const { return m_open; } // of the session that was asked for last

    private:
        SessionInfo m_sessions;
        ETime m_asked, m_open, m_close;
    };

    SymbolHandle m_symbol = 0;
    uint8_t m_delayed = 0;
    bool m_historic = false;
    BASFilter m_filter;

private:
    void StepBack();
    TickRecords m_ticks;
    std::unique_ptr<Hours> m_hours;    // null: ticks of all sessions count
    ETime m_askedFrom;                 // as far back as requests have gone; 0: none yet
    int m_steps = 0;                   // that may still follow the running request
    int m_stride = 1;                  // how many of them it took at once
    int32_t m_wantedFirst = INT32_MAX; // the oldest record that a window shows
    int32_t m_countAsked = 0;          // ticks that were here when it was made
};
