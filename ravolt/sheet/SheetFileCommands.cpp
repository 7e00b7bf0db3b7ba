// A quote sheet's way into and out of files. Their formats are in SheetFiles.cpp.
#include "ECommon/StreamData.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SymbolListFile.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/WritableFile.h"
#include "ravolt/sheet/QuoteView.h"

constexpr LayoutKind kContentFile{"Quote Sheet Content", "quo"};

static void Tell(const char* text, const std::string& path) { AfxMessageBox(Format("%s\n%s", text, path), MB_ICONEXCLAMATION); }

static std::string TitleOf(const std::string& path) {
    const std::string name = PathTail(path);
    return name.substr(0, name.rfind('.'));
}

// ---- Layouts and states

void EQuoteView::SaveLayout(StreamData& stream) const { WriteSheetLayout(stream, GetLayout()); }

bool EQuoteView::LoadLayout(StreamData& stream) {
    SheetLayout layout = GetLayout();
    if (!ReadSheetLayout(stream, layout)) return false;
    SetLayout(layout);
    return true;
}

SheetState EQuoteView::GetState() const {
    return {.layout = GetLayout(),
            .order = m_order,
            .title = m_title,
            .hotList = m_hotList.Choice(),
            .topLine = TopLine(),
            .firstColumn = m_strip.First(),
            .chosenLine = IsCursorPlaced() ? CursorLine() : -1,
            .chosenIsLatest = IsCursorLatest() || IsFramed(MeantSymbol()),
            .headerHeight = LinesTop(),
            .lineHeight = LineHeight(),
            .listRequest = m_listRequest,
            .chains = m_chains.All(),
            .ownLines = m_order.sorted ? m_rows.OwnLines() : std::vector<int>()};
}

void EQuoteView::SaveState(StreamData& stream) const { WriteSheetState(stream, GetState(), m_rows); }

// The rows come in the order in which they were last sorted, and keep it until their quotes are there.
bool EQuoteView::LoadState(StreamData& stream) {
    SheetState state = GetState();
    std::vector<SheetRows::Row> rows;
    if (!ReadSheetState(stream, state, m_rows, rows)) return false;
    SetLayout(state.layout);
    m_symbolSet.Close();
    m_rows.Assign(std::move(rows));
    m_rows.SetOwnLines(state.ownLines);
    m_order = state.order;
    m_listRequest = state.listRequest;
    m_chains.Replace(std::move(state.chains));
    SetSheetTitle(state.title);
    ResetView();
    ScrollTo(std::min(state.topLine, LastPage()));
    SetHotList(state.hotList);
    ScrollToColumn(state.firstColumn);
    if (state.chosenLine >= 0) {
        MoveCursorAlong(state.chosenLine);
        HoldCursor();
        NoteComeUp(); // a free line was for the list that he wrote then
    }
    RowsChanged();
    if (!state.chosenIsLatest) DoubtCursor(Doubt::OtherSymbol);
    return true;
}

void EQuoteView::OnExportQuoteFile() {
    std::string path = SafeFileName(m_title);
    if (!AskFile(this, kContentFile, true, GetQuotesFolder(), path) || !ConfirmFileNotReadOnly(path)) return;
    SaveStream(path, "The quote sheet", [this](StreamData& stream) { SaveState(stream); });
}

void EQuoteView::OnImportQuoteFile() {
    std::string path;
    if (!AskFile(this, kContentFile, false, GetQuotesFolder(), path)) return;
    if (EQuoteView* sheet = SheetToReplace()) sheet->ImportQuoteFile(path);
}

void EQuoteView::ImportQuoteFile(const std::string& path) {
    if (StreamData stream; !stream.Open(path, false) || !LoadState(stream)) Tell("This quote sheet is missing or damaged:", path);
}

// ---- Lists and data

void EQuoteView::ExportSymbols(SymbolList kind) {
    std::string path = SafeFileName(m_title);
    if (!AskSymbolListFile(this, true, path) || !SaveSymbolListFile(path, WriteSymbolList(m_rows, kind))) return;
    if (TitleOf(path) == m_title) return;
    SetSheetTitle(TitleOf(path));
    Frame().MarkWorkspaceDirty();
}

void EQuoteView::ImportSymbols(SymbolList kind) {
    std::string path;
    if (RefusesImport() || !AskSymbolListFile(this, false, path)) return;
    const std::optional<InsertionMode> place = m_rows.IsBlank() ? InsertionMode::Replace : AskPlace(true);
    EQuoteView* sheet = !place ? nullptr : *place == InsertionMode::NewSheet ? OpenNewSheet() : this;
    if (sheet) sheet->ImportSymbolFile(path, kind, *place);
}

void EQuoteView::ImportSymbolFile(const std::string& path, SymbolList kind, InsertionMode mode) {
    if (RefusesImport()) return;
    std::string text;
    if (!ReadWholeFile(path, text)) return Tell("This symbol list could not be read:", path);
    auto lines = SplitListLines(DecodeText(text));
    if (!lines) return Tell("This file is not a symbol list:", path);
    if (kind == SymbolList::Symbols) lines = WithSymbolsFirst(PartSymbols(std::move(*lines)));
    Frame().SetNote("", this); // that of an earlier import
    {
        const CWaitCursor wait;
        std::vector<SheetRows::Row> rows = ReadSymbolList(*lines, kind, m_rows);
        std::vector<std::string> comments;
        for (const SheetRows::Row& row : rows)
            if (row && row->IsQuote() && row->HasComments()) comments.push_back(row->JoinComments(',', true));
        if (mode == InsertionMode::Insert)
            InsertRows(CursorLine(), std::move(rows));
        else
            LoadRows(std::move(rows), TitleOf(path), kind);
        // They may have been meant as symbols, and the sheet may show no comments.
        if (kind == SymbolList::Symbols && !comments.empty() && !Frame().HasNote(this))
            Frame().SetNote("Read as comments:" + FirstNames(comments), this);
    }
    if (lines->size() > kMostListLines) Tell(Format("Only the first %d lines of this list were read:", kMostListLines).c_str(), path);
}

void EQuoteView::ShowInternalList(const std::string& title) {
    EQuoteView* sheet = SheetToReplace();
    if (!sheet) return;
    sheet->LoadLayoutFile(PathJoin(GetLayoutsFolder(), "Diagnostics_do_not_delete.qsl"));
    sheet->LoadSymbolList({}, title);
}

bool EQuoteView::ExportData(const std::string& path, char separator, bool decimal) {
    // Positions and sums must belong to the prices beside them, which the sets already have.
    if (pArkwellClient) pArkwellClient->Invoke(kInvokeSnapshots);
    PumpChanges();
    return WriteSheetData(m_rows, m_strip.Fields(), separator, {.decimal = decimal}).Save(path);
}
