// The kinds of child windows, numbered as workspaces store them. A kind can be opened once it has a row in app/WindowKinds.cpp.
#pragma once
#include "platform/ui/include/Document.h"

enum ChildWindowKind : uint8_t {
    kNoWindow = 0,
    kChartWindow = 1,
    kTimeAndSalesWindow = 2,
    kBarDataWindow = 3,
    kQuoteWindow = 4,
    kQuoteWindow5 = 5, // an older number of the same
    kBrowserWindow = 6,
    kMarketDepthWindow = 7,
    kHotListWindow = 8,
    kSingleQuoteWindow = 9,
    kOldMarketDepthWindow = 10, // stored only
    kHeadlinesWindow = 11,
    kOptionMontageWindow = 12,
    kMessageBoardWindow = 13,
    kRegionalsWindow = 14,
    kWindowKindCount
};

// What menus, keys and titles of a frame are found by.
enum WindowResource : UINT {
    kMainFrameResource = 128,
    kChartResource = 129,
    kTimeAndSalesResource = 130,
    kQuoteResource = 131,
    kBarDataResource = 132,
    kBrowserResource = 133,
    kSingleQuoteResource = 145,
    kMarketDepthResource = 346,
    kHotListResource = 355,
    kOptionMontageResource = 545,
    kMessageBoardResource = 592,
    kHeadlinesResource = 674,
    kRegionalsResource = 944
};

struct WindowKind {
    ChildWindowKind kind;
    WindowResource resource;
    std::function<CDocument*()> makeDocument;
    std::function<CView*()> makeView;
};

// The application tells of each kind that it has registered.
void SetWindowTemplate(ChildWindowKind kind, CDocTemplate& docTemplate);
void ForgetWindowTemplates();

ChildWindowKind OpenedKind(int storedKind); // kNoWindow: nothing can open it

// Null text: an empty document. Null result: the kind cannot be opened, or the document refused.
CDocument* OpenWindowOfKind(ChildWindowKind kind, const char* text = nullptr, bool visible = true);
CDocument* OpenStockOptionsWindow(const std::string& symbol, bool visible = true);
inline CDocument* OpenBrowserWindow(const std::string& address, bool visible = true) {
    return OpenWindowOfKind(kBrowserWindow, address.c_str(), visible);
}
ChildWindowKind GetLastOpenedKind(); // a view asks while it is being made
std::vector<CView*> GetAllViews();   // by kind, document, view
