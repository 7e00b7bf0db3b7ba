// The quote of one symbol as a grid of labelled cells that the user fills and arranges. Owned by the window that shows it: that gives it a
// rectangle, passes on painting, the mouse and its commands, and calls ExpireFlashes every second.
#pragma once
#include "ravolt/panes/Pane.h"
#include "ravolt/quotes/LabelledQuote.h"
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
    void ResizeGrid(int columns, int rows);                // empties it
    void SetCellField(int column, int row, FieldId field); // ignores what the service lacks
    FieldId GetCellField(int column, int row) const;
    int CountCells() const;
    void FitColumn(int column, const std::string& value); // wide enough for each of its labels beside this
    const LOGFONT& GetFont() const { return m_logFont; }
    int GetHeight() const { return m_rows * m_rowHeight; } // WM_QUOTE_PANE_FONT goes to the host when the user changes it
    void SetEnabled(bool enabled) { m_bEnabled = enabled; }

    bool ChangeSymbol(const std::string& expression, int32_t storedLastDay = 0); // see LastDay
    int32_t StoredLastDay() const { return m_quote.Row().StoredLastDay(); }
    SnapshotSet* GetSet() const { return m_quote.Row().GetSet(); }
    std::string GetTitle() const; // "" without a set
    std::string GetExpr(bool full = false) const;
    bool CheckRequestPending(); // every 250 ms after ChangeSymbol until it is false; then the expression bar shows the symbol
    void ExpireFlashes();

    void Draw(CDC& dc) override;
    bool CellAt(CPoint point, int& column, int& row) const;
    CRect CellRect(int column, int row) const;
    std::string HintAt(CPoint point) const; // "" outside of the cells
    void ShowContextMenu(CPoint client);
    void OnCommand(UINT id); // kFirstCommand to kLastCommand

    void Save(StreamData& stream, bool toFile) const;
    bool Load(StreamData& stream, bool fromFile); // false: it is no such layout, and nothing has changed
    bool LoadDefaultLayout();

    bool m_bNotifyOwner = false; // WM_QUOTE_PANE_CHANGED goes to the host when title or layout change
    bool m_bLayoutItems = true;  // in the context menu
    bool m_bGrid = true, m_bLeadingZeros = true, m_bAbbreviations = true;
    GridColors m_colors = GridColors::Factory();

private:
    struct Place {
        int column = 0, row = 0;
        bool operator==(const Place&) const = default;
    };
    enum class Drag { None, Cell, Edge };

    void DrawContents(CDC& dc) override;
    void DrawGrid(CDC& dc, COLORREF color) const;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    int EdgeAt(int x) const; // the column whose right edge is there, or -1

    int Columns() const { return int(m_widths.size()); }
    bool IsInGrid(Place place) const { return place.column >= 0 && place.column < Columns() && place.row >= 0 && place.row < m_rows; }
    size_t IndexOf(Place place) const { return size_t(place.row * Columns() + place.column); }
    std::span<FieldId> RestOfRow(Place from);
    void InsertCell(Place place, FieldId field);
    void MoveCell(Place from, Place to);
    void Measure();
    int StandardWidth() const;
    int WidestLabel(const CellPainter& painter, int column) const;
    void OnFieldsChanged(const FieldChangeSet& changed);
    void OnLayoutChanged();
    void TellHost(UINT message);

    void ChooseFont();
    void ClearAll();
    bool LoadFile(const std::string& path);
    void LoadLayoutFile();
    void SaveFile(const std::string& path) const;

    LabelledQuote m_quote{[this](const FieldChangeSet& changed) { OnFieldsChanged(changed); }};
    std::vector<int> m_widths;    // of the columns
    std::vector<FieldId> m_cells; // row by row
    int m_rows = 0, m_rowHeight = 8;
    LOGFONT m_logFont;
    std::string m_layoutPath;
    bool m_bEnabled = true, m_bRequestPending = false;

    Place m_clicked, m_moved; // m_clicked is also where a moved cell would land, and the column that is sized
    Drag m_drag = Drag::None;
    CDragTracker m_tracker{1, 1};
    RavoltStatistics::Counter m_usage{RavoltStatistics::Window::SingleQuote};
};
