#include "ravolt/base/QView.h"

#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/messages.h"

// The same questions as numbered messages, for senders within this program: pointers can't come from another one.
CQView::CQView() {
    OnMessage(WM_CHILDWINDOW_COMMAND, &CQView::OnWindowRequest);
    OnMessage(WM_VIEW_NOTICE, &CQView::OnViewNotice);
    BindMessage(WM_INITIALIZE_VIEW, [this](WPARAM wanted, LPARAM restoring) { return wanted == 1 && Initialize(restoring != 0); });
    BindMessage(WM_SET_EXPRESSION_TEXT, [this](WPARAM, LPARAM text) {
        const std::unique_ptr<std::string> owned(reinterpret_cast<std::string*>(text));
        return owned && FollowExpression(*owned);
    });
    BindMessage(WM_PAIR_REQUEST, [this](WPARAM text, LPARAM) {
        if (text) FollowPair(reinterpret_cast<const char*>(text));
        return 0;
    });
    BindMessage(WM_CAPTION_BUTTON, [this](WPARAM clicked, LPARAM button) {
        if (clicked == 1 && button) OnCaptionButton(*reinterpret_cast<CaptionBarControl*>(button));
        return 1;
    });
}

// He may have a drawing tool in hand from a chart, and no longer sees it here.
void CQView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    if (key == VK_ESCAPE) Frame().PutToolAway();
    CView::OnKeyDown(key, repeat, flags);
}

void CQView::OnDestroy() {
    const bool hadInterval = !Interval().empty();
    CView::OnDestroy();
    if (hadInterval) Frame().LeaveClosedInterval();
}

LRESULT CQView::OnWindowRequest(WPARAM code, LPARAM argument) {
    const auto text = [&] { return std::string(argument ? reinterpret_cast<const char*>(argument) : ""); };
    const auto stream = [&]() -> StreamData& { return *reinterpret_cast<StreamData*>(argument); };
    switch (code) {
    case kReportKind: return GetKind();
    case kChangeExpression: return FollowExpression(text());
    case kFollowCall: return FollowOption(text(), kLinkCalls);
    case kFollowPut: return FollowOption(text(), kLinkPuts);
    case kLoadState: RestoreState(stream()); return 1;
    case kSaveState: SaveState(stream()); return 1;
    case kSkipState: return SkipState(stream());
    case kRefreshView: return RefreshView();
    case kOptionSettingsChanged: return OnOptionSettingsChanged(false);
    case kInterestSymbolChanged: return OnOptionSettingsChanged(true);
    default: return 0;
    }
}

LRESULT CQView::OnViewNotice(WPARAM notice, LPARAM text) {
    switch (notice) {
    case kTitleFormatChanged: return OnTitleFormatChanged();
    case kSetCaption: return text && SetCaption(reinterpret_cast<const char*>(text));
    case kGetCaption:
        if (!text || !GetDocument()) return 0;
        *reinterpret_cast<std::string*>(text) = GetDocument()->GetTitle();
        return 1;
    default: return 0;
    }
}

static const char* NameOf(ChildWindowKind kind) {
    switch (kind) {
    case kTimeAndSalesWindow: return "time and sales";
    case kBarDataWindow: return "tabular bars";
    case kQuoteWindow: return "quote sheet";
    case kMarketDepthWindow:
    case kRegionalsWindow: return "market depth window";
    case kHotListWindow: return "hot list";
    case kOptionMontageWindow: return "option montage";
    default: return "window";
    }
}

void CQView::RestoreState(StreamData& stream) {
    if (!LoadState(stream)) Frame().RecordWorkspaceContentProblem(std::string("Damaged ") + NameOf(GetKind()));
}

void TellViews(const std::vector<CView*>& views, const std::function<void(CQView&)>& tell) {
    std::vector<HWND> windows;
    for (const CView* view : views) windows.push_back(view->m_hWnd);
    for (const HWND window : windows)
        if (auto* view = dynamic_cast<CQView*>(CWnd::FromWindowHandle(window))) tell(*view);
}
