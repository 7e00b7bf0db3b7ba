#include "ravolt/frame/StatusListener.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/MsgWnd.h"
#include "quillmod/include/Settings.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/Connection.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/StatusPanes.h"

static UINT PaneOf(int feedKind) {
    switch (feedKind) {
    case kFeedTicks: return kPaneDomesticTicks;
    case kFeedSecondTicks: return kPaneForeignTicks;
    case kFeedDepth: return kPaneDepth;
    case kFeedHistory: return kPaneHistory;
    case kFeedNews: return kPaneNews;
    }
    return kPaneText; // none of its own
}

// These two tell of the quotes alone: the other feeds go past the data manager, which logs on with the account.
static void ShowDataManager(bool on) {
    Frame().SetIndicator(kPaneDataManager, on);
    Frame().SetIndicator(kPanePassword, on);
}

void CMyStatusListener::OnFeedConnected(IFeed* feed, int) {
    Frame().SetIndicator(PaneOf(feed->GetFeedKind()), true);
    if (feed->GetFeedKind() != kFeedQuotes) return;
    ShowDataManager(true);
    if (const CMainFrame* frame = GetMainFrame()) frame->m_connection->OnQuotesConnected();
}

void CMyStatusListener::OnFeedDisconnected(IFeed* feed, int code) {
    Frame().SetIndicator(PaneOf(feed->GetFeedKind()), false);
    if (feed->GetFeedKind() != kFeedQuotes) return;
    ShowDataManager(false);
    if (const CMainFrame* frame = GetMainFrame()) frame->m_connection->OnQuotesLost();
    if (code) PostMessage(Globals().m_hMainWnd, WM_OMBRISKCLIENT_CONNECTION, kAccountRefused); // a lost connection has no code
}

void CMyStatusListener::OnFeedEntitlements(IFeed* feed, int list) {
    if (feed->GetFeedKind() == kFeedQuotes && list == 0) PostMessage(Globals().m_hMainWnd, WM_ZENTRIK_PERMISSIONS);
}
