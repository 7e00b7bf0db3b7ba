// The kinds of operators: one row a type. The parser takes its keywords from here, the manager its counters and the choice of a class.
#pragma once
#include "client/include/OperatorStats.h"

#include <memory>
#include <span>
#include <string>

class Operator;
class OpRequest;
class SessionServices;

enum OperatorType : uint16_t {
    OP_BAR = 1,
    OP_TRACES = 2,
    OP_TIMEBINS = 3,
    OP_SNAPSHOT = 4,
    OP_BASALES = 5,
    OP_MUL = 6,
    OP_DIV = 7,
    OP_ADD = 8,
    OP_SUB = 9,
    OP_ESARRAY = 10,
    OP_DAILYBAR = 11,
    OP_WMQYBAR = 12,
    OP_TOPLIST = 13,
    OP_MA = 14,
    OP_HEADLINES = 15,
    OP_STOC = 16,
    OP_EMA = 17,
    OP_BB = 18,
    OP_MACD = 19,
    OP_RSI = 20,
    OP_MOM = 21,
    OP_OBV = 22,
    OP_LEVELII = 23,
    OP_PRV = 24,
    OP_SYMBOLSET = 25,
    OP_ADX = 26,
    OP_CHOP = 27,
    OP_GROUP = 28,
    OP_LT = 29,
    OP_GT = 30,
    OP_CONSTANT = 31,
    OP_VWAP = 32,
    OP_WMSR = 33,
    OP_SRSI = 34,
    OP_ATR = 35,
    OP_AMA = 36,
    OP_VOLAEVM = 37,
    OP_DDO = 38,
    OP_MFLOI = 39,
    OP_ADI = 40,
    OP_CCI = 41,
    OP_KE = 42,
    OP_FTC = 43,
    OP_WLAB = 44,
    OP_PVT = 45,
    OP_PPO = 46,
    OP_TSV = 47,
    OP_VBAR = 48,
    OP_ZIG = 49,
    OP_OPTVOL = 50,
    OP_IDAY = 51,
    OP_JMA = 52,
    OP_VEL = 53,
    OP_DMX = 54,
    OP_RSX = 55,
    OP_JMAEX = 56,
    OP_PSAR = 57,
    OP_DTFILTER = 58,
    OP_ORVANE_CYCLES = 59,
    OP_REGIONALS = 62
};

struct OperatorTypeRow {
    uint16_t number;
    const char* name;    // null: only the number is shown
    const char* keyword; // of requests like "RSI(...)"
    bool shared;         // equal requests are served by one operator
    int32_t OPERATOR_STATISTICS::*statistic;
};
inline constexpr OperatorTypeRow kOperatorTypes[] = {
    {OP_BAR, "OP_BAR", nullptr, true, &OPERATOR_STATISTICS::nBar},
    {OP_TRACES, "OP_TRACES", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_TIMEBINS, "OP_TIMEBINS", nullptr, true, &OPERATOR_STATISTICS::nTimeBins},
    {OP_SNAPSHOT, "OP_SNAPSHOT", nullptr, true, &OPERATOR_STATISTICS::nSnapshot},
    {OP_BASALES, "OP_BASALES", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_MUL, "OP_MUL", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_DIV, "OP_DIV", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_ADD, "OP_ADD", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_SUB, "OP_SUB", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_ESARRAY, "OP_ESARRAY", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_DAILYBAR, "OP_DAILYBAR", nullptr, true, &OPERATOR_STATISTICS::nDailyBar},
    {OP_WMQYBAR, "OP_WMQYBAR", nullptr, true, &OPERATOR_STATISTICS::nWMQYBar},
    {OP_TOPLIST, "OP_TOPLIST", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_MA, "OP_MA", "MA(", false, &OPERATOR_STATISTICS::nOther},
    {OP_HEADLINES, "OP_HEADLINES", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_STOC, "OP_STOC", "STOC(", false, &OPERATOR_STATISTICS::nOther},
    {OP_EMA, "OP_EMA", "EMA(", false, &OPERATOR_STATISTICS::nOther},
    {OP_BB, "OP_BB", "BB(", false, &OPERATOR_STATISTICS::nOther},
    {OP_MACD, "OP_MACD", "MACD(", false, &OPERATOR_STATISTICS::nOther},
    {OP_RSI, "OP_RSI", "RSI(", false, &OPERATOR_STATISTICS::nOther},
    {OP_MOM, "OP_MOM", "MOM(", false, &OPERATOR_STATISTICS::nOther},
    {OP_OBV, "OP_OBV", "OBV(", false, &OPERATOR_STATISTICS::nOther},
    {OP_LEVELII, "OP_LEVELII", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_PRV, "OP_PRV", "PRC(", false, &OPERATOR_STATISTICS::nOther},
    {OP_SYMBOLSET, "OP_SYMBOLSET", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_ADX, "OP_ADX", "ADX(", false, &OPERATOR_STATISTICS::nOther},
    {OP_CHOP, "OP_CHOP", "CHOP(", false, &OPERATOR_STATISTICS::nOther},
    {OP_GROUP, "OP_GROUP", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_LT, "OP_LT", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_GT, "OP_GT", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_CONSTANT, "OP_CONSTANT", nullptr, false, &OPERATOR_STATISTICS::nOther},
    {OP_VWAP, "OP_VWAP", "VWAP(", false, &OPERATOR_STATISTICS::nOther},
    {OP_WMSR, "OP_WMSR", "WMSR(", false, &OPERATOR_STATISTICS::nOther},
    {OP_SRSI, "OP_SRSI", "SRSI(", false, &OPERATOR_STATISTICS::nOther},
    {OP_ATR, "OP_ATR", "ATR(", false, &OPERATOR_STATISTICS::nOther},
    {OP_AMA, "OP_AMA", "AMA(", false, &OPERATOR_STATISTICS::nOther},
    {OP_VOLAEVM, "OP_VOLAEVM", "VOLAEVM(", false, &OPERATOR_STATISTICS::nOther},
    {OP_DDO, "OP_DDO", "DDO(", false, &OPERATOR_STATISTICS::nOther},
    {OP_MFLOI, "OP_MFLOI", "MFLOI(", false, &OPERATOR_STATISTICS::nOther},
    {OP_ADI, "OP_ADI", "ADI(", false, &OPERATOR_STATISTICS::nOther},
    {OP_CCI, "OP_CCI", "CCI(", false, &OPERATOR_STATISTICS::nOther},
    {OP_KE, "OP_KE", "KE(", false, &OPERATOR_STATISTICS::nOther},
    {OP_FTC, "OP_FTC", "FTC(", false, &OPERATOR_STATISTICS::nOther},
    {OP_WLAB, "OP_WLAB", "WLAB(", false, &OPERATOR_STATISTICS::nOther},
    {OP_PVT, "OP_PVT", "PVT(", false, &OPERATOR_STATISTICS::nOther},
    {OP_PPO, "OP_PPO", "PPO(", false, &OPERATOR_STATISTICS::nOther},
    {OP_TSV, "OP_TSV", "TSV(", false, &OPERATOR_STATISTICS::nOther},
    {OP_VBAR, "OP_VBAR", nullptr, true, &OPERATOR_STATISTICS::nOther},
    {OP_ZIG, "OP_ZIG", "ZIG(", false, &OPERATOR_STATISTICS::nOther},
    {OP_OPTVOL, "OP_OPTVOL", "OPTVOL(", false, &OPERATOR_STATISTICS::nOther},
    {OP_IDAY, "OP_IDAY", "IDAY(", false, &OPERATOR_STATISTICS::nOther},
    {OP_JMA, "OP_JMA", "JMA(", false, &OPERATOR_STATISTICS::nOther},
    {OP_VEL, "OP_VEL", "VEL(", false, &OPERATOR_STATISTICS::nOther},
    {OP_DMX, "OP_DMX", "DMX(", false, &OPERATOR_STATISTICS::nOther},
    {OP_RSX, "OP_RSX", nullptr, false, &OPERATOR_STATISTICS::nOther},
    {OP_JMAEX, "OP_JMAEX", nullptr, false, &OPERATOR_STATISTICS::nOther},
    {OP_PSAR, "OP_PSAR", "PSAR(", false, &OPERATOR_STATISTICS::nOther},
    {OP_DTFILTER, "OP_DTFILTER", "DT(", false, &OPERATOR_STATISTICS::nOther},
    {OP_ORVANE_CYCLES, "OP_ORVANE_CYCLES", "CYC(", false, &OPERATOR_STATISTICS::nOther},
    {OP_REGIONALS, nullptr, nullptr, true, &OPERATOR_STATISTICS::nOther},
};
const OperatorTypeRow* FindOperatorType(int type);
std::string OpTypeName(int type); // "Unknown=60" for a number without name

// Where the data of an operator come from. Some types have a class for each way.
enum class DataPath { Any, Server, DataManager };

using OperatorMaker = std::unique_ptr<Operator> (*)(uint16_t type, const OpRequest& request, SessionServices& session);
void AddOperatorMaker(uint16_t type, DataPath path, OperatorMaker maker);
OperatorMaker FindOperatorMaker(uint16_t type, DataPath path); // null: such requests are refused

struct OperatorMakerEntry {
    OperatorMakerEntry(uint16_t type, DataPath path, OperatorMaker maker) { AddOperatorMaker(type, path, maker); }
};

template <class T> std::unique_ptr<Operator> MakeOperator(uint16_t type, const OpRequest&, SessionServices& session) {
    return std::make_unique<T>(type, session);
}

// Stands beside the class, in its source file: static OperatorMakerFor<OpTimeBins> maker(OP_TIMEBINS);
template <class T> struct OperatorMakerFor {
    explicit OperatorMakerFor(uint16_t type, DataPath path = DataPath::Any) { AddOperatorMaker(type, path, MakeOperator<T>); }
};
