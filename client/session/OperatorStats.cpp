#include "client/include/OperatorStats.h"

#include "client/operators/OperatorMgr.h"
#include "client/session/KwoMain.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

void GetOperatorStats(OPERATOR_STATISTICS* stats) {
    if (!E_ASSERT(stats)) return;
    *stats = {};
    if (const OperatorMgr* manager = KwoMain::Instance().FindOperatorMgr()) manager->GetStats(*stats);
}
