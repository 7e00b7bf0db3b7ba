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

// The oldest period of a set is left out unless it begins with its first month: its open would be wrong.
OpBar2::Range OpQYBar::LoadBarSet(const IBarSet& set, int from, int to) {
    if (from == 0 && to > 0 && set.GetBar(0)) {
        const BarRecord oldest = ToBarRecord(*set.GetBar(0));
        ETime month = oldest.time;
        month.SetToStartOfMonth();
        if (GetIndex(month - ETime(1), nullptr) == oldest.record)
            while (from < to && ToBarRecord(*set.GetBar(from)).record == oldest.record) ++from;
    }
    return OpBar2::LoadBarSet(set, from, to);
}
