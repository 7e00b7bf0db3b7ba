// The option montage: the options of one underlying under its quote, calls and puts side by side or one a line. It belongs to its frame.
#pragma once
#include "ravolt/grid/GridView.h"
#include "ravolt/options/OptionChain.h"
#include "ravolt/options/OptionFiles.h"
#include "ravolt/quotes/RowCommands.h"
#include "ravolt/quotes/SingleQuotePane.h"

class CaptionBarControl;

class EOptionView : public GridView, private PaneHost {
public:
    EOptionView();

    void ChangeUnderlying(const std::string& text); // an interval behind it is dropped
    const MontageSettings& Settings() const { return m_settings; }
    void ChangeSettings(const MontageSettings& settings); // they become the last choice too
    OptionChain& Chain() { return m_chain; }
    void RowsChanged(); // whoever changes the chain's rows calls it
    void SetOrder(const OptionOrder& order);
    void Resort(); // later, while the user edits or drags a row

    OptionRecord* RowAt(int line, int side) const { return m_chain.At(m_lines.RowIndexAt(line, side)); } // as the columns show it
    int IndexAt(int line, int side) const;                                                               // as the user means it
    OptionRecord* MeantRow(int line, int side) const { return m_chain.At(IndexAt(line, side)); }
    OptionRecord* CursorRow() const { return MeantRow(CursorLine(), m_columns.editRecordOpRecType); }
    void MoveCursor(int line, int side, bool broadcast);

    OptionLayout GetLayout() const;
    void SetLayout(const OptionLayout& layout);
    void SaveState(StreamData& stream) const override;
    [[nodiscard]] bool LoadState(StreamData& stream) override;

    ChildWindowKind GetKind() const override { return kOptionMontageWindow; }
    bool Initialize(bool restoring) override;
    bool FollowExpression(const std::string& expression) override {
        return ChangeSymbol(expression), GridView::FollowExpression(expression);
    }
    ExprLink Link() const override { return {m_link.m_nSymbolLink, kLinkNever}; } // an interval is meant for the charts
    void OnCaptionButton(CaptionBarControl& button) override;
    bool RefreshView() override { return Repaint(), true; }
    bool OnTitleFormatChanged() override { return UpdateTitle(), true; }
    bool OnOptionSettingsChanged(bool interestSymbol) override;

    // These tell the user when they fail.
    void ImportContentFile(const std::string& path);
    bool ExportData(const std::string& path, char separator);

    void PumpChanges();

    int LineCount() const override { return m_lines.Count(); }
    std::string ColumnTitle(int column) const override { return FindQuoteField(m_columns.FieldAt(column)).name; }
    GridCell Cell(int line, int column) const override;
    void OnDraw(CDC& dc) override;
    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;
    void OnActivateView(BOOL activate, CView* active, CView* inactive) override;

private:
    enum Timer : UINT { kSecondTimer = 1, kSortTimer = 3, kRequestTimer = 4, kWorkTimer = 990, kUpdateTimer = 777 };

    // OptionView.cpp: life, live quotes and cells
    void ChangeSymbol(const std::string& text);
    void TakeBackUnknown();
    void RequestChain();
    SymbolStatus UnderlyingStatus() const;
    void UpdateTitle();
    std::unique_ptr<CSingleQuotePane> MakePane();
    void PlacePane();
    void StoreColumnSet() { m_sets[SlotOf(m_settings)] = CurrentColumnSet(); }
    ColumnSet CurrentColumnSet() const;
    void SelectColumnSet();
    int NeededWidth(FieldId field) const;
    void Wake();
    void Work();
    void OnNewChain(const OptionRecord* chosen); // the one under the cursor, which stays there unless it has left
    void RunAnalytics();
    void ArmUpdateTimer();
    void RefreshFields(const LiveRow& row, const FieldChangeSet& fields);
    void TellMissingOption();
    void OnSecond();
    void SortRows();
    void ShowLines(const OptionRecord* cursorRow);
    void Reveal(int line);
    const OptionRecord* FindShown(const std::string& symbol, bool isOver) const;
    const OptionRecord* FindTyped() const;
    int FrameSideOf(const OptionRecord& row) const { return m_settings.IsSideBySide() ? row.Side() : OpRecType_PutCall; }
    RowColors LineColors(int line, const OptionRecord* row) const;
    bool IsSortedBy(int column) const;
    void BeginCells() override;
    const void* RowOnLine(int line) const override { return RowAt(line, OpRecType_Shared); }
    SortMark ColumnSortMark(int column) const override;
    std::string GroupTitle(int side) const override;
    std::string TitleHint(int column) const override;
    std::pair<int, int> CursorColumns() const override;
    void OnCursorPlaced() override {
        m_typedOption = m_storedOption = "";
        m_hasClickedBelow = false;
    }
    void OnColumnsChanged() override;
    void OnLookChanged() override;
    void OnSize(UINT kind, int cx, int cy) override;
    CWnd* GetWnd() override { return m_hWnd ? this : nullptr; }
    void InvalidateArea(const CRect& client) override;

    // OptionInput.cpp
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void OnRButtonUp(UINT flags, CPoint point) override;
    void OnHeaderClick(int column) override;
    void OnHeaderMenu(int column, CPoint screen) override;
    void OnLineClick(int line, int column) override;
    void OnLinePulled(int line, int column) override { MoveCursor(line, m_columns.SideAt(column), false); }
    void OnLineDoubleClick(int line, int column) override;
    void OnLineMenu(int line, int column, CPoint screen) override;
    bool OnTyped(const std::string& text) override;
    bool OnEdited(const std::string& text, UINT key) override;
    std::string DragText(int line) const override;
    int32_t LastDayOfDragged(int line) const override;
    bool AcceptsDrops() const override { return !m_settings.IsSideBySide(); }
    bool OnDropText(int line, const std::string& text) override;
    void Broadcast();
    void TellLinkedWindows(); // those that follow calls and puts
    void FocusToolBar();
    static void TellToolBar();
    int RowIndexOfLine(int line) const; // one a line; behind the last one too
    SheetRows::Row MakeRow(const std::string& text);
    void EditSymbol();
    bool StoreTypedSymbol(const std::string& symbol); // false: the user keeps what is there
    void EditComment(int column);
    void EditClickedCell();

    // OptionCommands.cpp
    void BindCommands();
    void BindRowCommands();
    void BindSwitch(UINT id, std::function<bool()> isOn, std::function<void()> toggle);
    OptionRecord* CursorOption() const; // null for a sum
    // Behind a typed symbol the cursor stands on an option that nobody has chosen.
    bool IsRowChosen() const { return IsCursorPlaced() && m_typedOption.empty(); }
    bool IsRowMeant() const;
    AlarmPreset SymbolAtCursor() const override;
    bool GoesOnNaming(const std::string& typed) const override { // it is about one stock
        return !typed.empty() && IsSameSymbol(typed, m_typedOption);
    }
    bool IsFramedMeant() const override { return IsCursorPlaced() && GridView::IsFramedMeant(); } // until then it is the underlying
    void StopSorting();
    void InsertRow(const std::string& text);
    void DeleteRow(bool keepPlace);
    void EditPosition(FieldId focus);
    void EditRowColors();
    void OnChooseField(UINT id);
    void SetColumnField(int column, FieldId field);
    void OnSortOrder();
    void OnColors();
    void OnTitle();
    void ShowColumnProperties();
    void DumpRows() const;

    // OptionFileCommands.cpp
    void BindFileCommands();
    bool MayReplace(const std::vector<OptionEntries<SheetRows::Row>>& entries); // asks when such are held
    void SaveLayout(StreamData& stream) const override;
    bool LoadLayout(StreamData& stream) override;
    void ExportSymbols();

    ColumnSet m_columns; // the one that is shown; its slot in m_sets is out of date meanwhile
    ColumnSets m_sets;
    MontageSettings m_settings = MontageSettings::LastChosen();
    OptionSwitches m_switches;
    std::string m_title; // proposed for exports
    std::unique_ptr<CSingleQuotePane> m_pane = MakePane();
    OptionChain m_chain{[this] { ArmUpdateTimer(); }, [this] { Wake(); }};
    Rows m_lines;
    RowCommands m_rowCommands;
    ExprLink m_link;                           // only that of the symbol
    CaptionBarControl* m_linkButton = nullptr; // the frame's

    bool m_keepsOrder = false; // the user has put the rows where they are, or stopped a sort
    int m_clickedColumn = 0;
    bool m_hasClickedBelow = false; // the last row, since he chose one; the next one comes there
    FieldId m_editedField = Snap::Symbol;
    bool m_workArmed = false, m_updateArmed = false, m_resortNeeded = false;
    int m_ticksToAnalytics = 0, m_ticks = 0;
    std::optional<uint32_t> m_loadingSince; // tick count of the newest chain
    int m_lastSide = OpRecType_Call;        // of an option that he has chosen
    std::string m_typedOption;              // to which the cursor goes as soon as it has a line
    bool m_missingTold = false;             // that the chain lacks it
    std::string m_storedOption;             // the same, when its workspace was saved
    int32_t m_lastDayOfStored = 0;
    int m_restoredTop = -1;                                               // first line in sight since then, while the chain loads
    std::string m_nextUnderlying;                                         // waits for a row's dialog
    std::string m_underlyingBefore;                                       // the one to stay with when the next one is unknown
    std::string m_notice;                                                 // in place of lines
    bool m_wasReady = false, m_shownReady = false, m_showsCursor = false; // the last two as the cells were last asked for
    RavoltStatistics::Counter m_usage{RavoltStatistics::Window::OptionMontage};
};
