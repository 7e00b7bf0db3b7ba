#include "brimlet/documents/ViewEx.h"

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
