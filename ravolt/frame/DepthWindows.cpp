#include "ravolt/frame/DepthWindows.h"

#include "platform/core/include/Services.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/messages.h"
#include "ravolt/depth/PenaltyBox.h"

DepthWindows::DepthWindows(CMainFrame& frame) : FramePart(frame) {
    PenaltyBox() = {}; // an earlier frame has shut it down
    OnMessage(WM_REFRESH_DEPTH_WINDOWS, &DepthWindows::OnRefresh);
    OnMessage(WM_AUTOSTALE_INTRODUCTION, &DepthWindows::OnAutoStaleIntroduction);
}

LRESULT DepthWindows::OnRefresh(WPARAM, LPARAM) {
    Frame().SendMessageToAllViews(WM_REFRESH_DEPTH_WINDOWS);
    return 0;
}

LRESULT DepthWindows::OnAutoStaleIntroduction(WPARAM, LPARAM) {
    AfxMessageBox("Message Box about Level II AutoStale", MB_OK, "LevelII AutoStale");
    Prefs().m_bAutoStaleIntroShown = 1;
    return 0;
}
