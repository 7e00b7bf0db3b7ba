#include "ravolt/frame/NewWindows.h"

#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/Workspace.h"

#include <algorithm>

static constexpr struct {
    UINT command;
    ChildWindowKind kind;
} kWindows[] = {{ID_NEW_CHART, kChartWindow},
                {ID_NEW_TIME_AND_SALES, kTimeAndSalesWindow},
                {ID_NEW_BAR_DATA, kBarDataWindow},
                {ID_NEW_QUOTE_SHEET, kQuoteWindow},
                {ID_NEW_BROWSER, kBrowserWindow},
                {ID_NEW_MARKET_DEPTH, kMarketDepthWindow},
                {ID_NEW_HOT_LIST, kHotListWindow},
                {ID_NEW_SINGLE_QUOTE, kSingleQuoteWindow},
                {ID_NEW_HEADLINES, kHeadlinesWindow},
                {ID_NEW_OPTION_MONTAGE, kOptionMontageWindow},
                {ID_NEW_MESSAGE_BOARD, kMessageBoardWindow},
                {ID_NEW_REGIONALS, kRegionalsWindow},
                {ID_NEW_OPTION_CHAIN, kQuoteWindow}};

static constexpr struct {
    UINT command;
    const char* address; // its name
} kPages[] = {{ID_RESEARCH_HEADLINES, "HEADLINES"},
              {ID_RESEARCH_SEC, "SEC_S"},
              {ID_RESEARCH_PRESS, "PRESS_S"},
              {ID_RESEARCH_COMPANY, "COMPANY_PROFILE_S"},
              {ID_RESEARCH_PREMIUM, "PREMIUM_PROFILE_S"},
              {ID_RESEARCH_FIRST_CALL, "FIRST_CALL_S"},
              {ID_RESEARCH_ZACKS, "ZACKS_S"},
              {ID_RESEARCH_INSIDER, "INSIDER_TRADING_S"}};

bool OpensNewWindow(UINT command) {
    return std::ranges::any_of(kWindows, [command](const auto& row) { return row.command == command; });
}

static ChildWindowKind KindOf(UINT command) {
    for (const auto& row : kWindows)
        if (row.command == command) return row.kind;
    return kBrowserWindow;
}

NewWindows::NewWindows(CMainFrame& frame) : FramePart(frame) {
    for (const auto& row : kWindows) OnCommand(row.command, &NewWindows::OnNewWindow);
    for (const auto& row : kPages) OnCommand(row.command, &NewWindows::OnResearch);
    for (const auto& row : kWindows) OnUpdateCommand(row.command, &NewWindows::OnUpdateNewWindow);
    for (const auto& row : kPages) OnUpdateCommand(row.command, &NewWindows::OnUpdateNewWindow);
}

void NewWindows::OnUpdateNewWindow(CCmdUI& ui) { ui.Enable(Frame().IsReady() && OpenedKind(KindOf(ui.m_nID)) != kNoWindow); }

void NewWindows::OnNewWindow(UINT id) {
    const CViewSizeCloner cloner;
    if (id != ID_NEW_OPTION_CHAIN) {
        const bool dirty = m_frame.m_workspace->IsDirty();
        if (!OpenWindowOfKind(KindOf(id))) m_frame.m_workspace->MarkDirty(dirty); // the user has cancelled, so nothing has changed
        return;
    }
    std::string symbol;
    Frame().GetToolbarExpression(symbol, false, false);
    OpenStockOptionsWindow(symbol);
}

void NewWindows::OnResearch(UINT id) {
    std::string symbol;
    if (!Frame().GetToolbarExpression(symbol, false, false)) return;
    for (const auto& row : kPages)
        if (row.command == id) OpenBrowserWindow(NamedUrl(row.address) + " " + symbol);
}

CViewSizeCloner::CViewSizeCloner() {
    const CView* top = Frame().GetTopView();
    m_armed = top && IsKeyPressed(VK_CONTROL);
    if (m_armed) m_size = top->GetParentFrame()->GetWindowRect().Size();
}

CViewSizeCloner::~CViewSizeCloner() {
    const CView* top = m_armed ? Frame().GetTopView() : nullptr;
    if (top) top->GetParentFrame()->SetWindowPos(nullptr, 0, 0, m_size.cx, m_size.cy, SWP_NOMOVE | SWP_NOZORDER);
}
