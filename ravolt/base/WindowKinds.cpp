#include "ravolt/base/WindowKinds.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/WinApp.h"

// Plain values, as the application object forgets them while the process ends.
static CDocTemplate* s_templates[kWindowKindCount];
static ChildWindowKind s_lastOpened = kNoWindow;

void SetWindowTemplate(ChildWindowKind kind, CDocTemplate& docTemplate) { s_templates[kind] = &docTemplate; }
void ForgetWindowTemplates() { std::ranges::fill(s_templates, nullptr); }

ChildWindowKind OpenedKind(int storedKind) {
    int kind = storedKind;
    if (kind == kQuoteWindow5) kind = kQuoteWindow;
    if (kind == kOldMarketDepthWindow) kind = kMarketDepthWindow;
    return kind >= 0 && kind < kWindowKindCount && s_templates[kind] ? ChildWindowKind(kind) : kNoWindow;
}

CDocument* OpenWindowOfKind(ChildWindowKind kind, const char* text, bool visible) {
    CDocTemplate* docTemplate = s_templates[OpenedKind(kind)];
    if (!docTemplate) return nullptr;
    s_lastOpened = kind;
    return docTemplate->OpenDocumentFile(text, visible);
}

CDocument* OpenStockOptionsWindow(const std::string& symbol, bool visible) {
    return OpenWindowOfKind(kQuoteWindow, Format("StockOptions,%s,,,,,,,%d", symbol, Globals().m_nOptionRequestCounter++).c_str(), visible);
}

ChildWindowKind GetLastOpenedKind() { return s_lastOpened; }

std::vector<CView*> GetAllViews() {
    std::vector<CView*> views;
    const CWinApp* app = AfxGetApp();
    if (!app || !app->m_pDocManager) return views;
    for (const auto& docTemplate : app->m_pDocManager->Templates())
        for (const CDocument* document : docTemplate->Documents())
            views.insert(views.end(), document->Views().begin(), document->Views().end());
    return views;
}
