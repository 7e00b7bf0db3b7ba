#include "ravolt/base/Document.h"

#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/QView.h"

BOOL EDocument::OnNewDocument() {
    std::string name;
    if (GetDocTemplate() && GetDocTemplate()->GetDocString(name, CDocTemplate::DocName)) SetTitle(name);
    auto* view = Views().empty() ? nullptr : dynamic_cast<CQView*>(Views().front());
    return view && view->Initialize(Frame().IsReadingWorkspace());
}

BOOL EDocument::OnOpenDocument(const std::string& expression) {
    m_expression = expression;
    return OnNewDocument();
}
