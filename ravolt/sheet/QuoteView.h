// The quote sheet: a row for each symbol, a column for each field. Changes of the quotes gather in the rows and come to the screen
// together, at the pace that the user has set. It belongs to its frame.
#pragma once
#include "ravolt/grid/GridView.h"
#include "ravolt/quotes/RowCommands.h"
#include "ravolt/sheet/PastedSymbols.h"
#include "ravolt/sheet/SheetChains.h"
#include "ravolt/sheet/SheetFiles.h"
#include "ravolt/sheet/SheetMeaning.h"
#include "ravolt/sheet/SheetSources.h"
#include "ravolt/statistics/RavoltStatistics.h"

class EQuoteView : public GridView {
public:
    static constexpr char kWaitingNotice[] = "Waiting\x85", kExpiredNotice[] = "Expired", kUnknownNotice[] = "Not found";

    EQuoteView();

    // Whoever changes the rows calls RowsChanged afterwards.
    SheetRows& Rows() { return m_rows; }
    void RowsChanged(bool byUser = true);
    QuoteRecord* AddRowFromExpression(int line, const std::string& text); // in place of what is there; an empty text clears the line
    void LoadSymbolList(std::span<const std::string> lines, const std::string& title, SymbolList kind = SymbolList::OneComment);
    void SetCurrentRow(int line, bool link);
    void SetSheetTitle(const std::string& title);
    void SetOrder(const SheetOrder& order);
    void SortRows(); // later, while the user works on a row
    void SetHotList(const HotListChoice& choice);
    void RequestSymbolList(std::string expression, InsertionMode mode); // an industry or an option chain

    SheetLayout GetLayout() const;
    void SetLayout(const SheetLayout& layout);
    SheetState GetState() const;
    void SaveState(StreamData& stream) const override;
    [[nodiscard]] bool LoadState(StreamData& stream) override;

    ChildWindowKind GetKind() const override { return kQuoteWindow; }
    bool Initialize(bool restoring) override;
    bool RefreshView() override;
    bool OnTitleFormatChanged() override { return true; } // the title is the user's own
    bool SetCaption(const std::string& text) override;
    bool FollowExpression(const std::string& expression) override;

    // These tell the user when they fail.
    void ImportQuoteFile(const std::string& path);
    void ImportSymbolFile(const std::string& path, SymbolList kind, InsertionMode mode = InsertionMode::Replace);
    bool ExportData(const std::string& path, char separator, bool decimal);

    std::string TextToCopy() const override; // its symbol; on a second line the comment that he has clicked, if any

    void PumpChanges();

    int LineCount() const override { return m_rows.Count(); }
    std::string ColumnTitle(int column) const override;
    GridCell Cell(int line, int column) const override;
    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;
    void OnFrameSizeChanged(const WINDOWPOS& place) override;
    void OnActivateView(BOOL activate, CView* active, CView* inactive) override;

private:
    enum Timer : UINT { kSecondTimer = 1, kSortTimer = 3, kSourceTimer = 4, kOpenTimer = 7, kLookTimer = 8, kUpdateTimer = 777 };

    // QuoteView.cpp: life, live quotes and cells
    LRESULT OnCursorTime(WPARAM, LPARAM time);
    void ShowChainColumns();
    void ChooseOrder(const SheetOrder& order); // the end of a sort gives the rows their own order back
    void Rearrange(const std::function<void()>& move);
    void LoadRows(std::vector<SheetRows::Row> rows, const std::string& title, SymbolList kind);
    void UpdateWindowTitle();
    void ArmUpdateTimer();
    void OnSecond();
    void OnSortTick();
    static constexpr uint64_t kNextEntryMs = 20000; // to read it; Down then leads to the row that stands below now
    void HoldOrder(uint64_t ms);
    bool IsOrderHeld() const; // for a click that is on its way, and for who goes through the rows by key
    void OpenWaitingRows();
    void SetQuotesReleased(bool released);
    void RefreshFields(const LiveRow& row, const FieldChangeSet& fields);
    void RefreshSums();
    RowColors LineColors(int line, const QuoteRecord* row) const;
    CellColors PlainColors(const QuoteRecord& row, FieldId field, CellColors ofLine) const;
    bool TradedAfterCursor(const QuoteRecord& row) const;
    int NoticeColumn(const QuoteRecord& row, const std::function<bool(FieldId)>& isPreferred) const;
    std::string Notice(const QuoteRecord& row, int column) const;
    std::string SumNotice(const QuoteRecord& sum, int column) const;
    void BeginCells() override;
    const void* RowOnLine(int line) const override { return m_rows.At(line); }
    std::string CellHint(int line, int column) const override;
    std::string TitleHint(int column) const override;
    SortMark ColumnSortMark(int column) const override;
    bool AreSymbolsInSight() const override;
    int NamingColumn() const override;
    void OnColumnsChanged() override;
    void OnLookChanged() override;

    // SheetInput.cpp
    void OnVScroll(UINT code, UINT position, CWnd* bar) override {
        GridView::OnVScroll(code, position, bar);
        m_hasScrolled = true;
    }
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    AlarmPreset SymbolAtCursor() const override {
        const QuoteRecord* row = CurrentQuote();
        return row ? AlarmPreset{.symbol = row->GetExpr(), .lastDay = row->StoredLastDay()} : AlarmPreset{};
    }
    bool IsFreeLineMeant() const;        // for the next symbol
    bool IsFramedMeant() const override; // likewise, while the sheet has the keys
    void OnHeaderClick(int column) override;
    void OnHeaderMenu(int column, CPoint screen) override;
    void OnLineClick(int line, int column) override;
    void OnLineDoubleClick(int line, int column) override;
    void OnLineMenu(int line, int column, CPoint screen) override;
    void OnCursorPlaced() override {
        m_added = nullptr;
        m_nextLine = -1;
        m_hasScrolled = false;
    }
    std::string DragText(int line) const override { return m_rows.Label(line); }
    int32_t LastDayOfDragged(int line) const override { return m_rows.QuoteAt(line) ? m_rows.QuoteAt(line)->StoredLastDay() : 0; }
    bool NamesSymbol(int line) const override { return m_rows.QuoteAt(line); }
    bool AcceptsDrops() const override { return !m_hotList.IsOn(); }
    bool OnDropText(int line, const std::string& text) override;
    void OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) override;
    void RunMenu(CMenu& menu, CPoint screen);
    void BeginCellEdit(const std::string& first = "");
    void EditClickedSymbol();
    void BeginCommentEdit(int column);
    void MeanField(FieldId field); // by F2, in all rows
    int EntryColumn() const override;
    bool IsCommentClicked() const;     // in a row that can have one
    void RefuseComment(FieldId field); // of a total
    void EditClickedCell();

    // SheetEntries.cpp
    bool OnTyped(const std::string& text) override;
    bool OnEdited(const std::string& text, UINT key) override;
    SheetRows::Row MakeTypedRow(const std::string& typed);
    int WithoutGap(int line) const;
    bool StoreTypedSymbol(const std::string& typed); // false: the user keeps what is there
    SheetRows::Row KnownStock(const QuoteRecord& row);
    void TakeBackUnknown();
    std::optional<int> StoreTypedLines(const std::string& text);
    static PastedSymbols ReadPasted(const std::string& text);
    void TellLeftOut(const PastedSymbols& pasted);
    void InsertRows(int line, std::vector<SheetRows::Row> rows, bool sorts = true); // the frame stays on its row
    void InsertLines(int line, std::span<const std::string> texts, bool sorts = true);
    void ShowAdded(const QuoteRecord* row);
    void Paste();
    void PasteComment(const std::string& text);
    void PasteSymbols(const std::string& text);

    // SheetCommands.cpp
    void BindCommands();
    QuoteRecord* CurrentQuote() const { return m_rows.QuoteAt(CursorLine()); }
    std::string MeantSymbol() const;                   // the chosen row's, or another that he has typed since
    int LineOfSymbol(const std::string& symbol) const; // -1: none
    bool IsMeantForDialog() const;                     // Enter
    bool IsRowMeant() const;
    int MeantLine() const;
    int WrittenLine() const; // of the stock that he has just written, while the frame is on the next line; else -1
    bool MayMeanFramed() const;
    int ChooseMeant();
    void GoOn(int line);
    std::string NameAtCursor() const; // its symbol, or a divider's text
    int CommentColumn() const;        // the clicked one, or the first
    const QuoteRecord* ChosenRow() const { return IsCursorPlaced() ? m_rows.At(CursorLine()) : nullptr; }
    bool MayDelete(const char* verb = "Delete"); // the row under the cursor
    void StopSorting();
    void InsertRow(const std::string& text);
    bool GoToTotal(); // false: there is none
    void DeleteRow();
    void ClearRow();
    void NameSymbolAbove();
    void OnClearSheet();
    void OnChooseField(UINT id);
    void OnDecimals(UINT id);
    void OnColors();
    void OnColumnFormat();
    void OnTitle();
    void InsertColumn(int column);
    void EditSortOrder(FieldId field);
    void EditMeantPosition();
    void EditMeantComment(int column);
    void AddAlertForMeant();
    void EditPosition(FieldId focus, bool asksToReplace = false);
    void EditRowColors();
    void ReportSymbol(bool all);
    void LookEdited();

    // SheetListCommands.cpp
    void WakeSources();
    void OnSourceTick();
    static EQuoteView* OpenNewSheet(const std::string& expression = "");
    std::optional<InsertionMode> AskPlace(bool canInsert); // nothing: the user wants the list nowhere
    EQuoteView* SheetToReplace();                          // another one when he keeps what he has entered in this; null: none
    void OnHotLists();
    void RunHotList(); // unless the quotes are released
    void RebuildHotListRows();
    bool RefusesImport(); // and tells the user
    void OnSectorLists();
    void OnOptionChains();
    void AskChain(const COptionSymbolSetRequest& proposed);
    EQuoteView* SheetForList(const std::string& expression); // that the last dialog's mode asks for; null: none
    void FillFromSymbolSet();
    void RenewChain();
    void RowsRebuilt(const QuoteRecord* chosen); // the one under the cursor, which stays there

    // SheetFileCommands.cpp
    void SaveLayout(StreamData& stream) const override;
    bool LoadLayout(StreamData& stream) override;
    void OnExportQuoteFile();
    void OnImportQuoteFile();
    void ExportSymbols(SymbolList kind);
    void ImportSymbols(SymbolList kind);
    void ShowInternalList(const std::string& title);

    ColumnStrip m_strip;
    SheetRows m_rows{[this] { ArmUpdateTimer(); }};
    SheetSwitches m_switches;
    SheetOrder m_order;
    std::string m_title;
    RowCommands m_rowCommands;
    HotListSource m_hotList{[this] { WakeSources(); }};
    SymbolSetSource m_symbolSet{[this] { WakeSources(); }};
    SheetChains m_chains{[this] { WakeSources(); }};
    COptionSymbolSetRequest m_listRequest;
    InsertionMode m_insertionMode = InsertionMode::NewSheet;
    std::string m_industry;        // that is to replace the rows, and then names the sheet
    std::string m_awaitedChain;    // its request; empty for other lists
    bool m_isChainEntered = false; // in the dialog, which comes back with it when nothing fits

    struct Replaced {
        SheetRows::Row stock;
        const QuoteRecord* by; // a row whose symbol the market may not know; only compared, until it is found
    };
    std::vector<Replaced> m_replaced;

    const QuoteRecord* m_added = nullptr; // stays in sight until its quote has come or another row is chosen; only compared
    SheetMeaning m_meaning;
    int m_clickedColumn = -1;   // none since he has come to this window
    int m_nextLine = -1;        // free, for the next stock: the frame is there behind a symbol, or goes back there behind its comment
    bool m_hasScrolled = false; // himself, since he placed the frame; the sheet does so, too, to show where a new symbol has gone
    FieldId m_editedField = Snap::Symbol;  // or that he has clicked since
    FieldId m_clickedField = Snap::Symbol; // or chosen in a menu: which F2 edits in all rows
    uint64_t m_textClosed = 0;             // by itself, as a tick count
    ETime m_cursorTime;
    bool m_updateArmed = false, m_resortNeeded = false, m_minimized = false;
    int m_sortTicks = 0;
    uint64_t m_orderHeldUntil = 0;                    // as a tick count
    bool m_shownReady = false, m_showsCursor = false; // as the cells were last asked for
    RavoltStatistics::Counter m_usage{RavoltStatistics::Window::Quote};
};
