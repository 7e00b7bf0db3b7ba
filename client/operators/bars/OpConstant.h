// A number as a series, so that it can be added to one. It has every record but no times.
#pragma once
#include "client/operators/CustomPriceTypeOperator.h"

class OpConstant : public CustomPriceTypeOperator {
public:
    OpConstant(uint16_t type, SessionServices& session) : CustomPriceTypeOperator(type, session, 44) {}
    const char* GetClassName() const override { return "OpConstant"; }
    bool Parse(const OpRequest& request) override; // not for ticks
    void OnTimer(uint32_t clock) override { ExpireOnTimer(*this, m_deleteTimer, clock); }
    int OnSize(int mode, int32_t first, int32_t last) override;
    bool IsNumber() const override { return true; }
    int32_t GetIndex(ETime, bool*) override { return 0; }
    bool GetETime(int32_t, int16_t, uint32_t*) override { return false; }
    std::optional<std::string> GetFieldTitle(int16_t field) const override;
    std::string GetTitle() const override { return m_request.GetExpression(); }
    std::string GetExpr(bool) const override { return m_request.GetExpression(); }
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override;
    bool GetRecDouble(int32_t, int16_t, double* out) const override { return *out = m_value, true; }
    uint8_t GetPriceType(int16_t field) const override;
    int16_t GetNFields() const override;
    int16_t GetFieldIx(const char* name) const override;

private:
    double m_value = 0;
};
