// The kinds of child windows, numbered as workspaces store them. A kind can be opened once it has a row in WindowKinds.cpp.
#pragma once
#include "platform/ui/include/Document.h"

#include <span>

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
    kRegionalsWindow = 14
};

struct WindowKind {
    ChildWindowKind kind;
    UINT resource; // menu, icon and document texts
    std::function<CDocument*()> makeDocument;
    std::function<CView*()> makeView;
};
std::span<const WindowKind> WindowKinds();  // in the order of registration
ChildWindowKind OpenedKind(int storedKind); // kNoWindow: nothing can open it
