// The session's tables about symbols, in one place. They live from their first use to the end of the process.
#pragma once
#include "client/refdata/A2ZSymbolMapper.h"
#include "client/refdata/CorpActions.h"
#include "client/refdata/EAtomTable.h"
#include "client/refdata/MExchangeCodes.h"
#include "client/refdata/OfficialSymbols.h"
#include "client/refdata/SessionStrings.h"
#include "client/refdata/UxServerKeys.h"

struct RefData {
    EAtomTable atoms; // symbols, field names, request texts
    MExchangeCodes exchanges;
    UxServerKeys serverKeys;
    A2ZSymbolMapper a2z;
    Z2ASymbolMapper z2a;
    SessionStrings sessions;
    MyMapSessionInfo sessionTexts;
    CorpActions corpActions;
    MyMapOfficialSymbols officialSymbols;
    MyMapOfficialSymbolToDelay delays;
};
RefData& TheRefData();
