// What adapters ask of the session beyond what operators do.
#pragma once
#include "client/operators/SessionServices.h"

class AdapterSession : public SessionServices {
public:
    virtual OperatorMgr* FindOperatorMgr() = 0;               // null before the first connection and after Shutdown
    virtual bool IsWanted(ServerKey key, int list) const = 0; // some operator is on that notification list
};
AdapterSession& TheSession(); // KwoMain, which makes itself known here
