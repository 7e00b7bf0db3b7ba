// The quote of one symbol as a grid of labelled cells that the user fills and arranges. Owned by the window that shows it: that gives it a
// rectangle, passes on painting, the mouse and its commands, and calls ExpireFlashes every second.
#pragma once
#include "ravolt/panes/Pane.h"
#include "ravolt/quotes/LabelledCell.h"
#include "ravolt/statistics/RavoltStatistics.h"

class StreamData;

class CSingleQuotePane : public CPane {
public:
    enum Command : UINT {
        kFirstCommand = 44000,
        kClear = 44000,
        kDelete,
        kInsert,
        kFont,
        kColors,
        kGrid,
        kLeadingZeros,
        kAbbreviations,
        kLoadLayout,
        kSaveLayout,
        kLoadDefaultLayout,
        kSaveDefaultLayout,
        kClearAll,
        kLastCommand = 45100
    };

    explicit CSingleQuotePane(PaneHost& host);
    void ResizeGrid(int columns, int rows, bool keepColumns = false); // empties it
    void SetCellField(int column, int row, FieldId field);            // ignores what the service lacks
    FieldId GetCellField(int column, int row) const;
    int CountCells() const;
    int GetRowHeight() const { return m_rowHeight; }
    int GetHeight() const { return m_rows * m_rowHeight; }
    void SetEnabled(bool enabled) { m_bEnabled = enabled; }

    bool ChangeSymbol(const std::string& expression);
    SnapshotSet* GetSet() const { return m_quote.Row().GetSet(); }
    std::string GetTitle() const; // "" without a set, like the next
    std::string GetExpr(bool full = false) const;
    bool CheckRequestPending(); // every 250 ms after ChangeSymbol until it is false; then the expression bar shows the symbol
    void ExpireFlashes();

    void Draw(CDC& dc) override;
    bool CellAt(CPoint point, int& column, int& row) const;
    CRect CellRect(int column, int row) const;
    void ShowContextMenu(CPoint client);
    void OnCommand(UINT id); // kFirstCommand to kLastCommand

    void Save(StreamData& stream, bool toFile) const;
    bool Load(StreamData& stream, bool fromFile); // false: it is no such layout, and nothing has changed
    bool LoadDefaultLayout();

    bool m_bNotifyOwner = false; // WM_QUOTE_PANE_CHANGED goes to the host when title or layout change
    bool m_bLayoutItems = true;  // in the context menu
    bool m_bGrid = true, m_bLeadingZeros = true, m_bAbbreviations = true;
    LabelledColors m_colors;
    LOGFONT m_logFont;

private:
    void DrawContents(CDC& dc) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;

    LabelledQuote m_quote;
    int m_columns = 0, m_rows = 0, m_rowHeight = 8;
    bool m_bEnabled = true;
};
