#include "ravolt/base/DeferredSnapshots.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "ravolt/base/FrameCalls.h"

DeferredSnapshotSetCreation::DeferredSnapshotSetCreation() {
    if (Globals().m_bEnableDeferredSnapshots) pArkwellClient->SetParam(Param::DeferSnapshots);
}

DeferredSnapshotSetCreation::~DeferredSnapshotSetCreation() {
    if (!Globals().m_bEnableDeferredSnapshots) return;
    pArkwellClient->SetParam(Param::EndDeferral);
    Frame().RefreshEverythingSoon();
}
