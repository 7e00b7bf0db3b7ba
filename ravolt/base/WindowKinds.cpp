#include "ravolt/base/WindowKinds.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/WinApp.h"

// Title of the frame, name of a document, name of new ones
static constexpr StringRow kTitles[] = {
    {kMainFrameResource, "Ravolt"},
    {kChartResource, "\nChart\nChart\n\n\n\n"},
    {kTimeAndSalesResource, "\nTimeAndSales\nTAS\n\n\n\n"},
    {kQuoteResource, "\nQuote\nQuote\n\n\n\n"},
    {kBarDataResource, "\nBarData\nBAR\n\n\n\n"},
    {kBrowserResource, "\nBrowser\nBRW\n\n\n\n"},
    {kSingleQuoteResource, "\nSingleQuote\nSingleQuote\n\n\n\n"},
    {kMarketDepthResource, "\nMarket Depth\nMarket Depth\n\n\n\n"},
    {kHotListResource, "\nHot List\nHotList\n\n\n\n"},
    {kOptionMontageResource, "\nOption Montage\nOption Montage\n\n\n\n"},
    {kRegionalsResource, "\nRegionals\nRegionals\n\n\n\n"},
};
static const StringTable s_titles(kTitles);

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
