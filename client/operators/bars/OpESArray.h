// Daily bars as the servers send them: one record that holds all of them. Trades keep the day up to date.
#pragma once
#include "client/operators/TimedOperator.h"
#include "client/transport/ESummaryArray.h"

class OpESArray : public TimedOperator {
public:
    enum Field : int16_t { Days, TimeA, TimeZ, Changed, FieldCount }; // Changed: the first day of the last change

    using TimedOperator::TimedOperator;
    const char* GetClassName() const override { return "OpESArray"; }
    bool Parse(const OpRequest& request) override;
    bool Create() override;
    bool OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) override;
    void OnTimer(uint32_t clock) override;
    void OnFirstFlag(bool loggedOn) override;
    void OnSecondFlag(uint8_t lostServices) override;
    void OnUserDetached(int left) override;
    int Compare(const Operator& other) const override;
    bool IsRequestPending() const override { return m_requesting; }
    void Dump(std::string& text) const override;

    int OnSize(int mode, int32_t first, int32_t last) override; // only times are requests
    int32_t GetIndex(ETime, bool*) override { return 0; }
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override;
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override;
    bool GetRecDouble(int32_t, int16_t, double*) const override { return false; }
    void* GetRecPointer(int32_t record, int16_t field) const override; // of Days: an ESummaryArray
    uint8_t GetPriceType(int16_t) const override { return 0; }
    int16_t GetNFields() const override { return FieldCount; }
    int16_t GetFieldIx(const char* name) const override;

private:
    void Request(ETime from, ETime to); // to 0: until now, and live from then on
    void TakeTrade(const ETrade& trade);
    bool IsLive() const { return m_request.GetTimeRange().type == ETimeRange::ETRT_NRECS; }

    SymbolHandle m_symbol = 0;
    uint8_t m_delayed = 0;
    mutable ESummaryArray m_days;
    int32_t m_changed = 0;
    ETime m_askedFrom, m_changedFrom; // the latter: history that was corrected; 0: none
    bool m_requesting = false;
};
