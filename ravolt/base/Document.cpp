#include "ravolt/base/Document.h"

#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/messages.h"

BOOL EDocument::OnNewDocument() {
    std::string name;
    if (GetDocTemplate() && GetDocTemplate()->GetDocString(name, CDocTemplate::DocName)) SetTitle(name);
    return !Views().empty() && Views().front()->SendMessage(WM_INITIALIZE_VIEW, 1, Frame().IsReadingWorkspace()) != 0;
}

BOOL EDocument::OnOpenDocument(const std::string& expression) {
    m_expression = expression;
    return OnNewDocument();
}
