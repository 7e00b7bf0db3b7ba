// What hooks the program to the data-manager library and shares simple state between its views.
#include "ravolt/frame/GlobalsHelper.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/MsgWnd.h"
#include "quillmod/include/Settings.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/Connection.h"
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

static void ShowDataManager(bool on) {
    CMainFrame::SetIndicator(kPaneDataManager, on);
    CMainFrame::SetIndicator(kPanePassword, on);
}

void CMyStatusListener::OnFeedConnected(IFeed* feed, int) {
    CMainFrame::SetIndicator(PaneOf(feed->GetFeedKind()), true);
    ShowDataManager(true);
}

void CMyStatusListener::OnFeedDisconnected(IFeed* feed, int code) {
    CMainFrame::SetIndicator(PaneOf(feed->GetFeedKind()), false);
    if (feed->GetFeedKind() != kFeedQuotes) return;
    ShowDataManager(false);
    Session().programReady = false;                                                            // until the permissions come again
    if (code) PostMessage(Globals().m_hMainWnd, WM_OMBRISKCLIENT_CONNECTION, kAccountRefused); // a lost connection has no code
}

void CMyStatusListener::OnFeedEntitlements(IFeed* feed, int list) {
    if (feed->GetFeedKind() == kFeedQuotes && list == 0) PostMessage(Globals().m_hMainWnd, WM_ZENTRIK_PERMISSIONS);
}

static const void* s_hotlistOwner = nullptr;

bool MyHotlistSerializer::TryAcquire() {
    if (!s_hotlistOwner) s_hotlistOwner = m_owner;
    return s_hotlistOwner == m_owner;
}
void MyHotlistSerializer::Release() {
    if (s_hotlistOwner == m_owner) s_hotlistOwner = nullptr;
}

bool MySnapshotFieldFilter::IsQuoteFieldAvailable(uint8_t field) const {
    enum { kArkwell = 1, kZentrik = 2, kNever = 4 };
    struct Run { // from here on
        uint8_t first, flags;
    };
    // clang-format off
    static constexpr Run kRuns[] = {
        {0, 3}, {5, 0}, {6, 3}, {38, 1}, {44, 3}, {46, 1}, {49, 3}, {50, 1}, {51, 2}, {52, 0}, {53, 1}, {59, 3}, {62, 0}, {64, 3}, {67, 1}, {68, 3},
        {69, 1}, {74, 3}, {75, 1}, {76, 3}, {78, 1}, {85, 3}, {86, 1}, {88, 3}, {91, 1}, {92, 3}, {94, 1}, {97, 3}, {101, 1}, {110, 3}, {123, 1},
        {124, 3}, {126, 0}, {127, 3}, {130, 1}, {132, 2}, {135, 6}, {137, 2}, {138, 6}, {139, 2}, {140, 0}, {146, 2}, {147, 6}, {150, 3}, {157, 1},
        {159, 0}, {160, 1}, {161, 3}, {164, 6}, {165, 2}, {166, 6}, {167, 7}, {168, 2}, {170, 3}, {172, 6}, {173, 2}, {174, 3}, {175, 0}, {180, 3}};
    // clang-format on
    const CGlobals& globals = Globals();
    if (!globals.m_bFilterSnapshotFields || field >= 180) return true;
    int flags = 0;
    for (const Run& run : kRuns) {
        if (run.first > field) break;
        flags = run.flags;
    }
    return (flags & (globals.m_LogonSettings.UseZentrik ? kZentrik : kArkwell)) && !(flags & kNever);
}
