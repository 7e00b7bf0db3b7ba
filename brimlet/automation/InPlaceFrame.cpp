#include "brimlet/automation/InPlaceFrame.h"

#include "brimlet/base/commands.h"
#include "brimlet/documents/StoredFiles.h"
#include "platform/ui/include/WinApp.h"

constexpr CSize kUsualSize{720, 480};

CInPlaceFrame::CInPlaceFrame(CGlimberDoc& document, CSize& viewSize) : m_document(document), m_viewSize(viewSize) {
    OnCommand(ID_FILE_OPEN, &CInPlaceFrame::OnFileOpen);
    OnCommand(ID_FILE_SAVE_COPY_AS, &CInPlaceFrame::OnSaveCopyAs);
    OnCommand(ID_CANCEL_IN_PLACE, &CInPlaceFrame::OnCancelInPlace);
}

CInPlaceFrame* CInPlaceFrame::Open(CGlimberDoc& document, CSize& viewSize, int show) {
    const CSize wanted = viewSize.cx > 0 && viewSize.cy > 0 ? viewSize : kUsualSize;
    auto* docTemplate = static_cast<CGlimberDocTemplate*>(document.GetDocTemplate());
    CCreateContext context{docTemplate->ViewMaker(), &document, docTemplate};
    auto* frame = new CInPlaceFrame(document, viewSize);
    if (!frame->LoadFrame(IDR_IN_PLACE, WS_OVERLAPPEDWINDOW | FWS_ADDTOTITLE, nullptr, &context)) return nullptr;
    if (CWnd* main = AfxGetMainWnd()) frame->SetIcon(main->GetIcon());
    frame->SetViewSize(wanted);
    if (show >= 0) frame->m_nCmdShow = show;
    frame->InitialUpdateFrame(&document, TRUE);
    return frame;
}

CSize CInPlaceFrame::Border() const {
    const CSize outer = GetWindowRect().Size(), inner = GetClientRect().Size();
    return {outer.cx - inner.cx, outer.cy - inner.cy};
}

void CInPlaceFrame::SetViewSize(CSize size) {
    m_viewSize = size;
    m_border = Border();
    SetWindowPos(nullptr, 0, 0, size.cx + m_border.cx, size.cy + m_border.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// The desktop puts its own frame around the window only some time after it is shown; that must not come out of the view.
void CInPlaceFrame::OnSize(UINT kind, int cx, int cy) {
    CFrameWnd::OnSize(kind, cx, cy);
    if (kind == SIZE_MINIMIZED || !IsWindowVisible()) return;
    if (kind == SIZE_RESTORED && Border() != m_border)
        SetViewSize(m_viewSize);
    else
        m_viewSize = GetClientRect().Size();
}

BOOL CInPlaceFrame::OnHelpInfo(HELPINFO&) { return OnCmdMsg(ID_HELP, CN_COMMAND); }

void CInPlaceFrame::OnFileOpen() {
    const std::string path = AskForPath(FileAccess::Load, m_document.GetDocTemplate()->Resource(), "Open");
    if (!path.empty()) m_document.OnOpenDocument(path);
}

void CInPlaceFrame::OnSaveCopyAs() {
    const std::string path = AskForPath(FileAccess::Save, m_document.GetDocTemplate()->Resource(), "Save Copy As");
    if (!path.empty()) m_document.OnSaveDocument(path);
}
