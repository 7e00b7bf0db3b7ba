#include "brimlet/automation/InPlaceFrame.h"

#include "brimlet/app/commands.h"
#include "brimlet/documents/StoredFiles.h"
#include "platform/ui/include/WinApp.h"

constexpr CSize kUsualSize{720, 480};

CInPlaceFrame::CInPlaceFrame(CGlimberDoc& document, CSize& viewSize) : m_document(document), m_viewSize(viewSize) {
    OnCommand(ID_FILE_OPEN, &CInPlaceFrame::OnFileOpen);
    OnCommand(ID_FILE_SAVE_COPY_AS, &CInPlaceFrame::OnSaveCopyAs);
    OnCommand(ID_CANCEL_IN_PLACE, &CInPlaceFrame::OnCancelInPlace);
}

CInPlaceFrame* CInPlaceFrame::Open(CGlimberDoc& document, CSize& viewSize) {
    const CSize wanted = viewSize.cx > 0 && viewSize.cy > 0 ? viewSize : kUsualSize;
    auto* docTemplate = static_cast<CGlimberDocTemplate*>(document.GetDocTemplate());
    CCreateContext context{docTemplate->ViewMaker(), &document, docTemplate};
    auto* frame = new CInPlaceFrame(document, viewSize);
    if (!frame->LoadFrame(IDR_IN_PLACE, WS_OVERLAPPEDWINDOW | FWS_ADDTOTITLE, nullptr, &context)) return nullptr;
    if (CWnd* main = AfxGetMainWnd()) frame->SetIcon(main->GetIcon());
    frame->SetViewSize(wanted);
    frame->InitialUpdateFrame(&document, TRUE);
    frame->SetViewSize(wanted); // only now is the menu's height known
    return frame;
}

CSize CInPlaceFrame::ViewSize() const {
    const CWnd* view = GetDlgItem(AFX_IDW_PANE_FIRST);
    return (view ? view : this)->GetClientRect().Size();
}

void CInPlaceFrame::SetViewSize(CSize size) {
    const CSize outer = GetWindowRect().Size(), inner = GetClientRect().Size();
    SetWindowPos(nullptr, 0, 0, size.cx + outer.cx - inner.cx, size.cy + outer.cy - inner.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void CInPlaceFrame::OnSize(UINT kind, int cx, int cy) {
    CFrameWnd::OnSize(kind, cx, cy);
    if (kind != SIZE_MINIMIZED) m_viewSize = ViewSize();
}

void CInPlaceFrame::OnFileOpen() {
    const std::string path = AskForPath(FileAccess::Load, m_document.GetDocTemplate()->Resource(), "Open");
    if (!path.empty()) m_document.OnOpenDocument(path);
}

void CInPlaceFrame::OnSaveCopyAs() {
    const std::string path = AskForPath(FileAccess::Save, m_document.GetDocTemplate()->Resource(), "Save Copy As");
    if (!path.empty()) m_document.OnSaveDocument(path);
}
