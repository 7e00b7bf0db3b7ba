// How a quote sheet takes its symbols from hot lists, industries and option chains. The lists themselves are in SheetSources.cpp.
#include "ECommon/Globals.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/sheet/ChainsDialog.h"
#include "ravolt/sheet/HotListDialogs.h"
#include "ravolt/sheet/IndustryGroupsDialog.h"
#include "ravolt/sheet/QuoteView.h"

constexpr UINT kSourceMs = 50;

void EQuoteView::WakeSources() {
    if (m_hWnd) SetTimer(kSourceTimer, kSourceMs, [this] { OnSourceTick(); });
}

void EQuoteView::OnSourceTick() {
    if (IsRowInUse()) return;
    if (m_hotList.IsHotListReady()) RebuildHotListRows();
    if (!m_hotList.HasNews()) KillTimer(kSourceTimer);
    if (m_symbolSet.IsReady()) FillFromSymbolSet();
}

// ---- Hot lists

void EQuoteView::OnHotLists() {
    CDlgTopNListsWithFilter dialog(m_hotList.Choice(), this);
    if (dialog.DoModal() != IDOK) return;
    SetHotList(dialog.GetChoice());
    Frame().MarkWorkspaceDirty();
}

void EQuoteView::SetHotList(const HotListChoice& choice) {
    const bool wasOn = m_hotList.IsOn();
    m_hotList.Choose(choice);
    if (CWnd* frame = GetParentFrame(); frame && wasOn != choice.on) frame->SetIcon(choice.on ? LoadIcon("hot-list") : nullptr, FALSE);
    if (choice.on) {
        m_rows.Assign({});
        ResetView();
        RunHotList();
    }
    UpdateWindowTitle();
}

void EQuoteView::RunHotList() {
    if (!m_hotList.IsOn()) return;
    if (m_rows.IsReleased())
        m_hotList.Stop();
    else
        m_hotList.Start();
    if (m_title != m_hotList.Title()) SetSheetTitle(m_hotList.Title());
}

// These rows are not saved, so the workspace stays as it is.
void EQuoteView::RebuildHotListRows() {
    m_hotList.RebuildHotListRows(m_rows, QuietGround(Colors().back, Colors().low));
    SetSheetTitle(m_hotList.Title());
    OpenWaitingRows();
    SortRows();
    if (TopLine() >= LineCount()) ScrollTo(std::max(LineCount() - VisibleLines(), 0));
    LinesChanged();
}

bool EQuoteView::RefusesImport() {
    if (m_hotList.IsOn()) AfxMessageBox("Please disable the hot list before importing symbols.", MB_ICONEXCLAMATION);
    return m_hotList.IsOn();
}

// ---- Lists that are fetched once

void EQuoteView::OnSectorLists() {
    CDlgIndustryGroups dialog(m_insertionMode, this);
    if (dialog.DoModal() != IDOK) return;
    m_insertionMode = dialog.GetMode();
    const std::string expression = dialog.GetSymbolSetExpression();
    if (m_insertionMode == InsertionMode::NewSheet) {
        const CDocument* document = OpenWindowOfKind(kQuoteWindow, expression.c_str());
        if (auto* sheet = document ? dynamic_cast<EQuoteView*>(document->Views().front()) : nullptr)
            sheet->SetSheetTitle(dialog.GetIndustry());
        return;
    }
    RequestSymbolList(expression, m_insertionMode);
    if (m_insertionMode == InsertionMode::Replace) m_industry = dialog.GetIndustry();
}

void EQuoteView::OnOptionChains() {
    COptionSymbolSetRequest request = m_listRequest;
    request.ClearFilters();
    if (CurrentQuote()) request.m_root = GetSymbolWithoutPrefix(CurrentQuote()->GetExpr());
    CDlgOptions1 dialog(request, m_insertionMode, this);
    if (dialog.DoModal() != IDOK) return;
    m_listRequest = dialog.GetRequest();
    m_insertionMode = dialog.GetMode();
    const std::string expression = m_listRequest.ToText();
    if (Globals().m_bDebug_RequestNewOptionChainAlways) ++Globals().m_nOptionRequestCounter;
    if (m_insertionMode == InsertionMode::NewSheet)
        OpenWindowOfKind(kQuoteWindow, expression.c_str());
    else
        RequestSymbolList(expression, m_insertionMode);
}

void EQuoteView::RequestSymbolList(const std::string& expression, InsertionMode mode) {
    HotListChoice choice = m_hotList.Choice(); // its next refresh would take the new rows away
    choice.on = false;
    SetHotList(choice);
    m_insertionMode = mode;
    COptionSymbolSetRequest request;
    request.FromText(expression);
    if (request.IsChain()) m_listRequest.CopyFrom(request);
    m_industry.clear();
    m_symbolSet.Request(expression);
}

void EQuoteView::FillFromSymbolSet() {
    std::vector<SheetRows::Row> rows = m_symbolSet.TakeRows(m_rows);
    const std::string industry = std::exchange(m_industry, "");
    if (rows.empty()) {
        AfxMessageBox("No symbols fitting your criteria were found.", MB_ICONASTERISK);
        return;
    }
    if (m_insertionMode == InsertionMode::Insert)
        m_rows.Insert(CursorLine(), std::move(rows));
    else {
        m_rows.Assign(std::move(rows));
        ResetView();
        if (!industry.empty()) SetSheetTitle(industry);
    }
    RowsChanged();
    SortRows();
}
