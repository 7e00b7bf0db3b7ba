#include "brimlet/documents/ViewEx.h"

#include "platform/core/include/Services.h"

CViewEx::CViewEx() { OnMessage(kFindMessage, &CViewEx::OnFindMessage); }

void CViewEx::OnDestroy() {
    s_finder.CloseDialogOf(*this);
    CView::OnDestroy();
}

BOOL CViewEx::OnCmdMsg(UINT id, int code, void* extra, CCmdInfo* info) {
    if (HandleItself(id, code, extra, info)) return TRUE;
    const CFrameWnd* frame = GetParentFrame();
    return frame && (code == CN_COMMAND || code == CN_UPDATE_COMMAND_UI) && OfferBelow(*frame, id, code, extra, info);
}

// The state of a command is told by the view that would run it, also when that has no rule for it.
bool CViewEx::HandleItself(UINT id, int code, void* extra, CCmdInfo* info) {
    if (CView::OnCmdMsg(id, code, extra, info)) return true;
    CCmdInfo handler;
    return code == CN_UPDATE_COMMAND_UI && CView::OnCmdMsg(id, CN_COMMAND, nullptr, &handler);
}

bool CViewEx::OfferBelow(const CWnd& window, UINT id, int code, void* extra, CCmdInfo* info) const {
    const std::vector<CWnd*> newestFirst = window.GetChildren();
    for (auto child = newestFirst.rbegin(); child != newestFirst.rend(); ++child) {
        if (!((*child)->GetStyle() & WS_VISIBLE)) continue;
        auto* view = dynamic_cast<CViewEx*>(*child);
        if (view && view != this && view->AcceptsRoutedCommand(id) && view->HandleItself(id, code, extra, info)) return true;
        if (OfferBelow(**child, id, code, extra, info)) return true;
    }
    return false;
}

// ---- Finding

TextFinder CViewEx::s_finder;

// The dialog stays open while he goes to another list or story.
LRESULT CViewEx::OnFindMessage(WPARAM, LPARAM sender) {
    const CFindReplaceDialog* dialog = s_finder.TakeRequest(sender);
    auto* active = dynamic_cast<CViewEx*>(GetTopLevelFrame()->GetActiveFrame()->GetActiveView());
    if (dialog) (active ? active : this)->Find(*dialog);
    return 0;
}

void CViewEx::TellNotFound() {
    MessageBeep();
    AfxMessageBox("Finished Searching the document.");
}
