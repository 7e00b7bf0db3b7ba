// How far the data services are, for the whole process. The program is ready once every service in use is.
#pragma once
#include "platform/core/include/Types.h"

enum DataStatus : unsigned { kNotConnected = 0, kConnecting = 1, kConnected = 2, kLogon = 3, kSynchronizing = 4, kReady = 5 };

struct SessionState {
    unsigned dataStatus = kNotConnected; // read it by Frame().GetDataStatus
    bool programReady = false;
    bool zentrikReady = false, arkwellReady = false;         // its own logon is complete
    bool zentrikSatisfied = false, arkwellSatisfied = false; // complete, or not in use
    bool arkwellStarted = false;
    bool readyStepsDone = false;
    bool startWorkspaceRequested = false;
};
SessionState& Session();
