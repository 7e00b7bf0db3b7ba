// Runs the client library's work on the GUI thread: the library's threads only tell the frame that there is some.
#pragma once
#include "ravolt/frame/FramePart.h"

class ClientPump : public FramePart {
public:
    explicit ClientPump(CMainFrame& frame);
    bool HandleEvent(UINT message, WPARAM wParam, LPARAM lParam); // 18050 to 18055, posted or queued; false for other numbers
    void RefreshAllWindows();

private:
    LRESULT OnWork(WPARAM step, LPARAM);
    LRESULT OnQueue(WPARAM, LPARAM);
    LRESULT OnRefreshAll(WPARAM, LPARAM);
    LRESULT OnServerLogoff(WPARAM, LPARAM reason);
    void OnWmOmbriskClient(WPARAM code, LPARAM data);
    void TellTicks(const char* text);
    void TellTicksComplete();
    void OnLibraryCommand(UINT id);
    void OnNextServer();
    void AwaitPackets();
    void AwaitSnapshots();
    void Step(); // one service at a time

    unsigned m_pending = 0, m_lastServed = 2; // 1 local packets, 2 remote ones
    uint64_t m_lastStepTick = 0, m_lastSnapshotsTick = 0;
    bool m_stepDue = false, m_inLogoff = false;
};
