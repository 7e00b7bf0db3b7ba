#include "platform/ui/include/Document.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/WinApp.h"

#include <algorithm>
#include <utility>

CDocument::CDocument() = default;

CDocument::~CDocument() {
    while (!m_views.empty()) {
        m_views.back()->m_document = nullptr;
        m_views.pop_back();
    }
    if (m_template) std::erase(m_template->m_documents, this);
}

BOOL CDocument::OnNewDocument() {
    DeleteContents();
    m_path.clear();
    SetModifiedFlag(FALSE);
    return TRUE;
}

BOOL CDocument::OnOpenDocument(const std::string&) {
    DeleteContents();
    SetModifiedFlag(FALSE);
    return TRUE;
}

BOOL CDocument::OnSaveDocument(const std::string&) {
    SetModifiedFlag(FALSE);
    return TRUE;
}

void CDocument::SetPathName(const std::string& path, BOOL addToRecent) {
    m_path = path;
    SetTitle(PathTail(path));
    CWinApp* app = AfxGetApp();
    if (addToRecent && app && app->m_pRecentFileList && FileExists(path)) app->m_pRecentFileList->Add(path);
}

void CDocument::SetTitle(const std::string& title) {
    m_title = title;
    UpdateFrameCounts();
}

// Frames may hold several views, and views of several documents.
static std::vector<CFrameWnd*> FramesOf(const std::vector<CView*>& views) {
    std::vector<CFrameWnd*> frames;
    for (const CView* view : views)
        if (CFrameWnd* frame = view->GetParentFrame(); frame && std::find(frames.begin(), frames.end(), frame) == frames.end())
            frames.push_back(frame);
    return frames;
}

void CDocument::OnCloseDocument() {
    const BOOL autoDelete = std::exchange(m_bAutoDelete, FALSE); // not by its last view
    std::vector<HWND> frames;
    for (CFrameWnd* frame : FramesOf(m_views)) frames.push_back(frame->m_hWnd);
    for (HWND window : frames)
        if (CWnd* frame = CWnd::FromWindowHandle(window)) frame->DestroyWindow();
    m_bAutoDelete = autoDelete;
    DeleteContents();
    if (autoDelete) delete this;
}

BOOL CDocument::SaveModified() {
    if (!IsModified()) return TRUE;
    const std::string name = m_path.empty() ? m_title.empty() ? "Untitled" : m_title : m_path;
    switch (AfxMessageBox(Format("Save changes to %s?", name), MB_YESNOCANCEL | MB_ICONEXCLAMATION)) {
    case IDCANCEL: return FALSE;
    case IDNO: return TRUE;
    }
    if (!m_path.empty()) return OnSaveDocument(m_path);
    std::string extension, filter;
    if (m_template && m_template->GetDocString(extension, CDocTemplate::FilterExt) && !extension.empty()
        && m_template->GetDocString(filter, CDocTemplate::FilterName))
        filter += Format("|*%s||", extension);
    CFileDialog dialog(FALSE, extension.empty() ? "" : extension.substr(1), SafeFileName(m_title), OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT,
                       filter);
    if (dialog.DoModal() != IDOK || !OnSaveDocument(dialog.GetPathName())) return FALSE;
    SetPathName(dialog.GetPathName());
    return TRUE;
}

// Only the last frame's end is the document's.
BOOL CDocument::CanCloseFrame(CFrameWnd*) { return FramesOf(m_views).size() > 1 || SaveModified(); }

void CDocument::AddView(CView* view) {
    if (!view || view->m_document == this) return;
    if (view->m_document) view->m_document->RemoveView(view);
    view->m_document = this;
    m_views.push_back(view);
    OnChangedViewList();
}

void CDocument::RemoveView(CView* view) {
    if (!std::erase(m_views, view)) return;
    view->m_document = nullptr;
    OnChangedViewList(); // may delete this
}

void CDocument::OnChangedViewList() {
    if (m_views.empty() && m_bAutoDelete)
        OnCloseDocument();
    else
        UpdateFrameCounts();
}

void CDocument::UpdateAllViews(CView* sender, LPARAM hint, void* object) {
    const std::vector<CView*> views = m_views; // one may leave while another is told
    for (CView* view : views)
        if (view != sender && std::find(m_views.begin(), m_views.end(), view) != m_views.end()) view->OnUpdate(sender, hint, object);
}

void CDocument::UpdateFrameCounts() {
    for (CFrameWnd* frame : FramesOf(m_views)) frame->OnUpdateFrameTitle(TRUE);
}

BOOL CDocument::OnCmdMsg(UINT id, int code, void* extra, CCmdInfo* info) {
    return CCmdTarget::OnCmdMsg(id, code, extra, info) || (m_template && m_template->OnCmdMsg(id, code, extra, info));
}
