#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/include/WinApp.h"

#include <algorithm>
#include <utility>

CDocTemplate::CDocTemplate(UINT resource, std::function<CDocument*()> doc, std::function<CFrameWnd*()> frame, std::function<CView*()> view)
    : m_resource(resource), m_makeDoc(std::move(doc)), m_makeFrame(std::move(frame)), m_makeView(std::move(view)) {}

CDocTemplate::~CDocTemplate() {
    for (CDocument* document : m_documents) document->m_template = nullptr;
}

bool CDocTemplate::GetDocString(std::string& out, Text which) const {
    const auto parts = Split(LoadString(m_resource), '\n', true);
    const bool there = size_t(which) < parts.size();
    out = there ? parts[size_t(which)] : "";
    return there;
}

CFrameWnd* CDocTemplate::CreateNewFrame(CDocument* document, CFrameWnd* other) {
    CCreateContext context{m_makeView, document, this, other};
    CFrameWnd* frame = m_makeFrame ? m_makeFrame() : nullptr;
    const bool child = dynamic_cast<CMDIChildWnd*>(frame);
    if (!frame || !frame->LoadFrame(m_resource, WS_OVERLAPPEDWINDOW | FWS_ADDTOTITLE, child ? AfxGetMainWnd() : nullptr, &context))
        return nullptr;
    return frame;
}

CDocument* CDocTemplate::CreateNewDocument() {
    CDocument* document = m_makeDoc();
    if (!document) return nullptr;
    document->m_template = this;
    m_documents.push_back(document);
    return document;
}

CDocument* CDocTemplate::OpenDocumentFile(const char* text, BOOL visible) {
    CDocument* document = CreateNewDocument();
    if (!document) return nullptr;
    const BOOL autoDelete = std::exchange(document->m_bAutoDelete, FALSE); // whatever fails, it goes only once
    CFrameWnd* frame = CreateNewFrame(document);
    const HWND window = frame ? frame->m_hWnd : 0;
    bool opened = frame;
    if (opened && !text) {
        std::string name;
        GetDocString(name, DocName);
        document->SetTitle(Format("%s%d", name.empty() ? "Untitled" : name, m_untitled + 1));
        opened = document->OnNewDocument();
        if (opened) ++m_untitled;
    } else if (opened) {
        CWaitCursor wait;
        opened = document->OnOpenDocument(text);
        if (opened) document->SetPathName(text);
    }
    if (!opened || !CWnd::FromWindowHandle(window)) {
        if (CWnd* still = CWnd::FromWindowHandle(window)) still->DestroyWindow();
        delete document;
        return nullptr;
    }
    document->m_bAutoDelete = autoDelete;
    frame->InitialUpdateFrame(document, visible);
    return std::find(m_documents.begin(), m_documents.end(), document) == m_documents.end() ? nullptr : document;
}

CDocTemplate::Match CDocTemplate::MatchDocType(const std::string& path, CDocument*& open) {
    open = nullptr;
    for (CDocument* document : m_documents)
        if (SamePath(document->GetPathName(), path)) {
            open = document;
            return AlreadyOpen;
        }
    std::string extension;
    return GetDocString(extension, FilterExt) && !extension.empty() && CompareNoCase(PathExt(path), extension) == 0 ? YesNative
                                                                                                                    : MaybeForeign;
}

void CDocTemplate::CloseAllDocuments(BOOL) {
    while (!m_documents.empty()) {
        CDocument* last = m_documents.back();
        last->OnCloseDocument();
        if (!m_documents.empty() && m_documents.back() == last) m_documents.pop_back(); // it stays, but not here
    }
}

// ---- All of them

void CDocManager::AddDocTemplate(std::unique_ptr<CDocTemplate> docTemplate) {
    if (docTemplate) m_templates.push_back(std::move(docTemplate));
}

CDocument* CDocManager::OpenDocumentFile(const std::string& text) {
    CDocTemplate* best = nullptr;
    CDocTemplate::Match most = CDocTemplate::NoMatch;
    for (const auto& docTemplate : m_templates) {
        CDocument* open = nullptr;
        const CDocTemplate::Match match = docTemplate->MatchDocType(text, open);
        if (match > most) most = match, best = docTemplate.get();
        if (match != CDocTemplate::AlreadyOpen || !open) continue;
        if (!open->Views().empty())
            if (CFrameWnd* frame = open->Views().front()->GetParentFrame()) {
                frame->ActivateFrame();
                if (CFrameWnd* top = frame->GetTopLevelFrame(); top && top != frame) top->ActivateFrame();
            }
        return open;
    }
    return best ? best->OpenDocumentFile(text.c_str()) : nullptr;
}

int CDocManager::GetOpenDocumentCount() const {
    size_t count = 0;
    for (const auto& docTemplate : m_templates) count += docTemplate->Documents().size();
    return int(count);
}

BOOL CDocManager::SaveAllModified() {
    for (const auto& docTemplate : m_templates)
        for (CDocument* document : std::vector<CDocument*>(docTemplate->Documents()))
            if (!document->SaveModified()) return FALSE;
    return TRUE;
}

void CDocManager::CloseAllDocuments(BOOL endSession) {
    for (const auto& docTemplate : m_templates) docTemplate->CloseAllDocuments(endSession);
}
