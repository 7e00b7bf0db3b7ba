// Grids in a plain window of their own, and one whose cells come from the test.
#pragma once
#include "ravolt/base/messages.h"
#include "ravolt/grid/GridView.h"

#include <map>

template <class View> class ShownView {
public:
    explicit ShownView(CSize size) {
        m_around.Create("", "", WS_POPUP | WS_VISIBLE, {{0, 0}, size}, nullptr);
        m_view->Create("", "", WS_CHILD | WS_VISIBLE, {{0, 0}, size}, &m_around);
        m_view->SendMessage(WM_INITIALIZE_VIEW, 1);
        m_view->UpdateWindow();
    }
    ~ShownView() { m_around.DestroyWindow(); }
    View* operator->() const { return m_view; }
    View& operator*() const { return *m_view; }

private:
    CWnd m_around;
    View* m_view = new View; // belongs to its window
};

class TestGrid : public GridView {
public:
    static constexpr int kColumns = 12;
    TestGrid() : GridView(strip, {.openEnded = true}) {
        std::vector<GridColumn> columns;
        for (int16_t field = 0; field < kColumns; ++field) columns.push_back({field});
        strip.Assign(columns);
    }

    int LineCount() const override { return lines; }
    std::string ColumnTitle(int column) const override { return "Field " + std::to_string(strip.FieldAt(column)); }
    GridCell Cell(int line, int column) const override {
        ++asked[{line, column}];
        if (const auto found = cells.find({line, column}); found != cells.end()) return found->second;
        return {line < lines && column < kColumns ? "123.45" : "", {Colors().text, Colors().back}};
    }
    void OnHeaderClick(int column) override { clicked.push_back(column); }
    void OnLineDoubleClick(int line, int) override { doubleClicked = line; }
    std::string GroupTitle(int side) const override { return side ? "Puts" : "Calls"; }
    AlarmPreset SymbolAtCursor() const override { return {.symbol = symbol}; }
    using GridView::BeginEdit;
    using GridView::IsFramedMeant;
    using GridView::SetGroupLine;

    ColumnStrip strip;
    int lines = 100;
    std::string symbol;                            // on the cursor's line
    std::map<std::pair<int, int>, GridCell> cells; // by line and column
    mutable std::map<std::pair<int, int>, int> asked;
    std::vector<int> clicked;
    int doubleClicked = -1;
};
