// The chart's price series: the record set of its expression, where the fields lie in it, and its notices on their way to the chart.
#pragma once
#include "client/include/TRecordSet.h"
#include "ravolt/panes/ScalePane.h"

#include <optional>
#include <string>
#include <vector>

class ChartHost;
struct AlarmPreset;

// Holds a record set's read lock for a scope; a null set has none.
class CTRecordSetLocker {
public:
    explicit CTRecordSetLocker(const TRecordSet* set) : m_pRecSet(set) {
        if (m_pRecSet) m_pRecSet->EnterRead();
    }
    ~CTRecordSetLocker() {
        if (m_pRecSet) m_pRecSet->LeaveRead();
    }
    CTRecordSetLocker(const CTRecordSetLocker&) = delete;
    CTRecordSetLocker& operator=(const CTRecordSetLocker&) = delete;

private:
    const TRecordSet* m_pRecSet;
};

class TRecSetCurve : private ITRecSetSink {
public:
    explicit TRecSetCurve(ChartHost& view) : m_view(view) {}
    virtual ~TRecSetCurve();
    TRecSetCurve(const TRecSetCurve&) = delete;
    TRecSetCurve& operator=(const TRecSetCurve&) = delete;

    bool ChangeExpr(const std::string& text, bool rebind = true, bool announce = true); // false: the old set stays
    int Bind();
    void SetRecordSet(TRecordSet* set, bool ticks); // takes the set; ChangeExpr and tests give it
    TRecordSet* GetTRecordSet() const { return m_pRecSet; }
    uint64_t GetNumbering() const { return m_numbering; } // changes when the records may have got other numbers

    // Without a set, or for a field that it lacks (-1), the empty result
    uint8_t GetPriceType(int16_t field) const;
    double GetMaxDoubleInField(int16_t field) const;
    double GetMinDoubleInField(int16_t field) const;
    bool GetScaleInfo(ScaleInfo& info, int16_t maxField, int16_t minField) const;
    bool GetExpr(std::string& text, bool withInterval) const;
    bool GetLastDWord(uint32_t& value, uint8_t& priceType, int16_t field) const; // from the newest record that has one
    bool GetLastDouble(double& value, uint8_t& priceType, int16_t field) const;
    bool IsRequestPending() const;
    void Scroll(int32_t count);
    void SetNRecs(int32_t count);

    // For the curve's symbol, at the last price when none is given. A dialog may outlast the curve, so the caller touches it no more.
    bool AddAlert(std::optional<double> price) const;
    int AddAlerts(const std::vector<double>& prices) const; // without the dialog; answers how many there are

    bool m_bTick = false; // ticks, not bars
    int16_t m_ixOpen = -1, m_ixHigh = -1, m_ixLow = -1, m_ixClose = -1, m_ixVolume = -1, m_ixOpenInt = -1, m_ixFilterHigh = -1,
            m_ixFilterLow = -1, m_ixAvgHL = -1, m_ixAvgHLC = -1, m_ixAvgOHLC = -1, m_ixCorpActs = -1, m_ixCorpActsN = -1,
            m_ixCorpActsD = -1, m_ixBASCodes = -1, m_ixPrice = -1, m_ixAvgOC = -1;

private:
    std::optional<AlarmPreset> AlertAt(std::optional<double> price) const;
    void OnChange(TRecordSet* set, int code, int32_t a, int32_t b) override;
    ChartHost& m_view;
    TRecordSet* m_pRecSet = nullptr; // made and deleted through the client facade
    uint64_t m_numbering = 0;
    bool m_bResetSeen = false;
};
