// One hot list as a table of symbol, value and rank, whose columns share the window's width. It belongs to its frame.
#pragma once
#include "ravolt/grid/GridView.h"
#include "ravolt/quotes/LiveRows.h"
#include "ravolt/sheet/TopList.h"

#include <array>
#include <set>

class CHotListView : public GridView {
public:
    CHotListView();

    void LoadHotList(const std::string& name, const std::string& chosen = ""); // which is framed while it is listed
    const std::string& GetListName() const { return m_name; }
    bool ExportSymbols(const std::string& path) const; // tells the user when it fails
    void SaveState(StreamData& stream) const override;
    [[nodiscard]] bool LoadState(StreamData& stream) override;
    ChildWindowKind GetKind() const override { return kHotListWindow; }
    bool Initialize(bool restoring) override;
    bool RefreshView() override;

    int LineCount() const override { return int(m_rows.size()); }
    std::string ColumnTitle(int column) const override;
    GridCell Cell(int line, int column) const override;
    void OnInitialUpdate() override;
    bool FollowExpression(const std::string& expression) override;
    void OnActivateView(BOOL activate, CView* active, CView* inactive) override;

private:
    enum Column { kSymbolColumn, kValueColumn, kRankColumn, kColumnCount };
    struct Row {
        const std::string* symbol; // in m_symbols
        std::string value;
    };

    void OpenLists();
    void OnTopListChanged();
    void ShowNewRows();
    void TakeRows();
    std::string SymbolAt(int line) const { return line >= 0 && line < LineCount() ? *m_rows[size_t(line)].symbol : ""; }
    bool IsChosenListed() const { return !IsCursorPlaced() || SymbolAt(CursorLine()) == m_chosenSymbol; }
    void ChooseFirst();
    void OnSecond();
    void FollowNames(); // the service sends symbols only
    void UpdateTitle();
    int Edge(int column) const; // its right one, in pixels
    void LayOutColumns();

    bool ChooseHotList();
    void Browse(int step);
    void ShowOtherList(const std::string& name);
    void LinkSymbol(int line);
    void ToggleSymbols();
    void OnColors();
    void OnExportSymbols();

    void BeginCells() override;
    const void* RowOnLine(int line) const override { return line >= 0 && line < LineCount() ? m_rows[size_t(line)].symbol : nullptr; }
    void OnColumnsChanged() override;
    void OnLookChanged() override;
    void OnCursorPlaced() override { m_chosenSymbol = SymbolAt(CursorLine()); }
    AlarmPreset SymbolAtCursor() const override { return {.symbol = IsCursorPlaced() && IsChosenListed() ? m_chosenSymbol : ""}; }
    bool IsCursorShown() const override { return IsChosenListed() && GridView::IsCursorShown(); }
    void OnSize(UINT kind, int cx, int cy) override;
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnHeaderClick(int column) override;
    void OnHeaderMenu(int, CPoint screen) override { ShowMenu(screen); }
    void OnLineClick(int line, int column) override;
    void OnLineMenu(int line, int column, CPoint screen) override;
    std::string DragText(int line) const override { return SymbolAt(line); }
    void ShowMenu(CPoint screen);

    ColumnStrip m_strip{kColumnCount};
    std::array<int, kColumnCount> m_shares{500, 400, 100}; // of the width, in thousandths
    int16_t m_firstField = TopListSet::kSymbol;
    std::string m_name, m_chosenSymbol;
    std::string m_linkedSymbol; // which the charts show
    TopList m_masterList, m_list{[this] { OnTopListChanged(); }};
    std::set<std::string> m_symbols; // all that were ever listed here: a row is known again wherever it goes
    std::vector<Row> m_rows;         // as shown
    bool m_hasNewRows = false;       // they wait while the user presses one
    LiveRows m_quotes{[] {}};
    std::map<std::string, LiveRow> m_names; // by symbol, while they are shown
    bool m_isNew = false, m_shownReady = false;
    bool m_choosesFirst = false; // as soon as the list is there
};
