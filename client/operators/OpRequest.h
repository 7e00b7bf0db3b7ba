// A parsed request: "XYZ,5", "(XYZ + IBM) / 2,D", "RSI(XYZ,14),D,&BegDate=...".
#pragma once
#include "ECommon/Tokenizer.h"
#include "client/include/ETimeRange.h"
#include "client/operators/OperatorTypes.h"

struct HoursQuery;

struct EInterval {
    uint32_t eTime = ETime::kDaily;
    uint16_t wSessionID = 0;                            // number of the trading hours' text
    uint8_t ySessionMap = 1;                            // kinds of sessions, a bit each; above 1: also extended hours
    auto operator<=>(const EInterval&) const = default; // in this order
};

class OpRequest {
public:
    explicit OpRequest(ETime now = ETime()); // daily, ten records up to now
    // What the text leaves open stays as it is, so that operands inherit from the request around them.
    bool Parse(const char* text);
    [[nodiscard]] bool ParseWithin(const OpRequest& whole, const char* text); // an operand, or what stands in brackets

    uint16_t GetType() const { return m_type; }
    void SetType(uint16_t type) { m_type = type; }
    const char* GetExpression() const; // exactly as given; texts are never freed
    const char* GetSymbol() const;     // a plain symbol, the operands "left,right", or the whole call of a study
    uint32_t GetSymbolAtom() const { return m_symbol; }
    void SetSymbol(const char* text);
    const char* GetParms() const; // from the second comma on
    void SetParms(const char* text);
    const EInterval& GetInterval() const { return m_interval; }
    void SetInterval(const EInterval& interval) { m_interval = interval; }
    const ETimeRange& GetTimeRange() const { return m_range; }
    ETimeRange& TimeRange() { return m_range; }
    HoursQuery GetHoursQuery() const;

    std::string GetIntervalString(bool longForm) const; // ", 5 minute" or "5"
    std::string ToString() const;

private:
    void ParseBody(const std::string& body);
    void ParseInterval(const char* text);
    void ParseParameters(const char* text);

    uint32_t m_expression = 0, m_symbol = 0, m_parms = 0; // atoms
    uint16_t m_type = 0;
    EInterval m_interval;
    ETimeRange m_range;
};

// The tokenizer of requests: a last token of a single character counts as none.
class Tokenizer : public CTokenizer {
public:
    Tokenizer(const char* text, const char* delimiters) : CTokenizer(text, delimiters) { m_shortestLast = 2; }
};
