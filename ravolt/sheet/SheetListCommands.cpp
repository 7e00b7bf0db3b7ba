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
#include "ravolt/sheet/SheetDialogs.h"

constexpr UINT kSourceMs = 50;

void EQuoteView::WakeSources() {
    if (m_hWnd) SetTimer(kSourceTimer, kSourceMs, [this] { OnSourceTick(); });
}

void EQuoteView::OnSourceTick() {
    if (IsRowInUse()) return;
    if ((m_rows.IsBlank() || !IsOrderHeld()) && m_hotList.IsHotListReady()) MoveRows([this] { RebuildHotListRows(); });
    if (!m_hotList.HasNews()) KillTimer(kSourceTimer);
    if (m_symbolSet.IsReady()) FillFromSymbolSet();
    if (m_chains.IsReady()) RenewChain();
}

// ---- Where lists go

EQuoteView* EQuoteView::OpenNewSheet(const std::string& expression) {
    const CDocument* document = OpenWindowOfKind(kQuoteWindow, expression.c_str());
    return document ? dynamic_cast<EQuoteView*>(document->Views().front()) : nullptr;
}

std::optional<InsertionMode> EQuoteView::AskPlace(bool canInsert) {
    const std::string held = m_rows.HasEntries() ? m_rows.NameEntries() : "symbols";
    return AskInsertionMode(Format("This quote sheet holds %s. Where shall the new symbols go?", held), canInsert, this);
}

EQuoteView* EQuoteView::SheetToReplace() {
    if (m_hotList.IsOn() ? !m_rows.CountOwnSymbols() : m_rows.IsBlank()) return this;
    const std::optional<InsertionMode> place = AskPlace(false);
    return !place ? nullptr : *place == InsertionMode::Replace ? this : OpenNewSheet();
}

// ---- Hot lists

void EQuoteView::OnHotLists() {
    CDlgTopNListsWithFilter dialog(m_hotList.Choice(), this);
    if (dialog.DoModal() != IDOK) return;
    const HotListChoice choice = dialog.GetChoice();
    EQuoteView* sheet = choice.on ? SheetToReplace() : this;
    if (!sheet) return;
    if (choice.on) sheet->m_rows.Assign({});
    sheet->SetHotList(choice);
    Frame().MarkWorkspaceDirty();
}

void EQuoteView::SetHotList(const HotListChoice& choice) {
    const bool wasOn = m_hotList.IsOn();
    m_hotList.Choose(choice);
    if (CWnd* frame = GetParentFrame(); frame && wasOn != choice.on) frame->SetIcon(choice.on ? LoadIcon("hot-list") : nullptr, FALSE);
    if (choice.on) {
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
    const bool showsOldRanking = m_hotList.HasNews() && !m_rows.IsBlank(); // it keeps its time
    if (!showsOldRanking && m_title != m_hotList.Title()) SetSheetTitle(m_hotList.Title());
}

// These rows are not saved, so the workspace stays as it is.
void EQuoteView::RebuildHotListRows() {
    const QuoteRecord* chosen = ChosenRow();
    m_hotList.RebuildHotListRows(m_rows, QuietGround(Colors().back, Colors().low));
    SetSheetTitle(m_hotList.Title());
    if (chosen && m_rows.LineOf(chosen) < 0) DoubtCursor(Doubt::RowGone);
    RowsRebuilt(chosen);
}

void EQuoteView::RowsRebuilt(const QuoteRecord* chosen) {
    if (const int line = m_rows.LineOf(chosen); line >= 0) MoveCursorAlong(line);
    OpenWaitingRows();
    SortRows();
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
    EQuoteView* sheet = SheetForList(dialog.GetSymbolSetExpression());
    if (sheet && sheet != this) return sheet->SetSheetTitle(dialog.GetIndustry());
    if (sheet && m_insertionMode == InsertionMode::Replace) m_industry = dialog.GetIndustry();
}

void EQuoteView::OnOptionChains() {
    COptionSymbolSetRequest request = m_listRequest;
    request.ClearFilters();
    if (CurrentQuote()) ProposeChain(request, GetSymbolWithoutPrefix(CurrentQuote()->GetExpr()));
    AskChain(request);
}

void EQuoteView::AskChain(const COptionSymbolSetRequest& proposed) {
    CDlgOptions1 dialog(proposed, m_insertionMode, this);
    if (dialog.DoModal() != IDOK) return;
    m_listRequest = dialog.GetRequest();
    m_insertionMode = dialog.GetMode();
    if (Globals().m_bDebug_RequestNewOptionChainAlways) ++Globals().m_nOptionRequestCounter;
    if (EQuoteView* sheet = SheetForList(m_listRequest.ToText())) sheet->m_isChainEntered = true;
}

EQuoteView* EQuoteView::SheetForList(const std::string& expression) {
    if (m_insertionMode == InsertionMode::Replace && m_rows.HasEntries()) {
        const std::optional<InsertionMode> place = AskPlace(true);
        if (!place) return nullptr;
        m_insertionMode = *place;
    }
    if (m_insertionMode == InsertionMode::NewSheet) return OpenNewSheet(expression);
    RequestSymbolList(expression, m_insertionMode);
    return this;
}

void EQuoteView::RequestSymbolList(std::string expression, InsertionMode mode) {
    HotListChoice choice = m_hotList.Choice(); // its next refresh would take the new rows away
    choice.on = false;
    SetHotList(choice);
    m_insertionMode = mode;
    COptionSymbolSetRequest request;
    request.FromText(expression);
    if (request.IsChain()) {
        const std::string asked = request.m_root;
        ProposeChain(request, asked);
        if (request.m_root != asked) expression = request.ToText();
        m_listRequest.CopyFrom(request);
    }
    m_awaitedChain = request.IsChain() ? expression : "";
    m_isChainEntered = false;
    m_industry.clear();
    m_symbolSet.Request(expression);
}

void EQuoteView::FillFromSymbolSet() {
    std::vector<SheetRows::Row> rows = m_symbolSet.TakeRows(m_rows);
    const std::string industry = std::exchange(m_industry, "");
    if (rows.empty()) {
        const bool asksAgain = std::exchange(m_isChainEntered, false);
        if (asksAgain && m_insertionMode == InsertionMode::NewSheet) m_insertionMode = InsertionMode::Replace; // this is the new one
        const HWND self = m_hWnd;
        AfxMessageBox("No symbols fitting your criteria were found.", MB_ICONASTERISK);
        if (asksAgain)
            PostFunction([self] {
                if (auto* sheet = dynamic_cast<EQuoteView*>(FromWindowHandle(self))) sheet->AskChain(sheet->m_listRequest);
            });
        return;
    }
    if (m_insertionMode != InsertionMode::Insert) m_chains.Replace({});
    if (!m_awaitedChain.empty()) m_chains.Add(m_awaitedChain, rows);
    if (m_insertionMode == InsertionMode::Insert) return MoveRows([&] { InsertRows(CursorLine(), std::move(rows)); });
    m_rows.Assign(std::move(rows));
    ResetView();
    if (!industry.empty()) SetSheetTitle(industry);
    if (!IsCursorLatest()) { // he has gone on to another symbol since he asked for them
        Frame().MarkWorkspaceDirty();
        return RowsRebuilt(nullptr);
    }
    RowsChanged();
    SortRows();
}

void EQuoteView::RenewChain() {
    const QuoteRecord* chosen = ChosenRow();
    if (!m_chains.Renew(m_rows)) return;
    RowsRebuilt(chosen);
    Frame().MarkWorkspaceDirty();
}
