// The end of the session, in the stages in which the host closes.
#include "ECommon/Globals.h"
#include "client/bridge/MyListenerMap.h"
#include "client/operators/OperatorMgr.h"
#include "client/session/KwoMain.h"
#include "client/web/WebData.h"

void KwoMain::BeginClosing() {
    if (m_closingStage >= 1) return;
    m_closingStage = 1;
    Globals().m_bClientClosing = 1;
    CloseQueues();
    TheWebData().shareServer.Stop();
}

// From here on the host may destroy the data manager.
void KwoMain::Unsubscribe() {
    if (m_closingStage >= 2) return;
    BeginClosing();
    for (ListenerMap* adapters : ListenerMap::All()) adapters->UnsubscribeAll();
    if (m_operators) m_operators->ReleaseDataManager();
    if (m_initialised) m_files.SaveOfficialSymbols();
    m_closingStage = 2;
}

void KwoMain::Shutdown() {
    Unsubscribe();
    {
        const HostLink::Waiting waiting(m_host); // threads that tell the host something must not wait for this one
        StopRemote();
        StopLocal();
        if (m_server) m_server->Shutdown();
    }
    // Sets that are still out answer nothing from now on. Operators ask for their manager until the last of them has gone.
    delete m_operators.get();
    m_operators.release();
    TheWebData().Stop();
    m_hasEnded = true;
}

bool KwoMain::IsClosingStageDone(int stage) const { return m_closingStage >= stage; }
