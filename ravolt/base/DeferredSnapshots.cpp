#include "ravolt/base/DeferredSnapshots.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "ravolt/base/FrameCalls.h"

constexpr UINT kDeferSnapshots = 0x6001B, kMakeSnapshots = 0x6001C;

DeferredSnapshotSetCreation::DeferredSnapshotSetCreation() {
    if (Globals().m_bEnableDeferredSnapshots) pArkwellClient->SetParam(kDeferSnapshots, uintptr_t(0));
}

DeferredSnapshotSetCreation::~DeferredSnapshotSetCreation() {
    if (!Globals().m_bEnableDeferredSnapshots) return;
    pArkwellClient->SetParam(kMakeSnapshots, uintptr_t(0));
    Frame().RefreshEverythingSoon();
}
