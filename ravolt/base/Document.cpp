#include "ravolt/base/Document.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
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

BOOL EDocument::CanCloseFrame(CFrameWnd* frame) {
    Frame().LeaveField(); // behind No the next symbol would go into it
    const std::string entries = NameEntries();
    if (!entries.empty()
        && Views().front()->MessageBox(Format("This %s. Close it?", entries), "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES)
        return FALSE;
    return CDocument::CanCloseFrame(frame);
}
