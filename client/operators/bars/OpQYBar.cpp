#include "client/operators/bars/OpQYBar.h"

static std::unique_ptr<Operator> MakeLongBars(uint16_t type, const OpRequest& request, SessionServices& session) {
    switch (request.GetInterval().eTime) {
    case ETime::kWeekly:
    case ETime::kMonthly: return std::make_unique<OpBar2>(type, session);
    case ETime::kQuarterly:
    case ETime::kYearly: return std::make_unique<OpQYBar>(type, session);
    default: break; // the data manager has no such bars
    }
    const OperatorMaker maker = FindOperatorMaker(type, DataPath::Server);
    return maker ? maker(type, request, session) : nullptr;
}
static const OperatorMakerEntry s_longBars(OP_WMQYBAR, DataPath::DataManager, MakeLongBars);
