// The snapshot bar: a strip of cells that floats over a chart and shows the day's quote of its symbol. Owned by the chart.
#pragma once
#include "platform/ui/include/Wnd.h"
#include "ravolt/panes/Pane.h"
#include "ravolt/quotes/LabelledQuote.h"

#include <array>

class StreamData;

class ESnapshot : public CWnd {
public:
    static constexpr int kCells = 50;
    enum Command : UINT {
        kClear = 44000,
        kDelete,
        kInsert,
        kVertical,
        kAbbreviations,
        kFont,
        kLoadLayout,
        kSaveLayout,
        kSetDefault,
        kRestoreDefault
    };

    ESnapshot();
    bool Create(CWnd& parent); // with the default layout
    void SetSymbol(const std::string& expression);
    const LiveRow& Quote() const { return m_quote.Row(); }
    void SetLeadingZeros(bool keep);
    bool IsShown() const { return m_hWnd && GetStyle() & WS_VISIBLE; }

    FieldId GetCellField(int cell) const { return m_cells[size_t(cell)].field; }
    CRect GetCellRect(int cell) const { return m_rects[size_t(cell)]; }
    void SetCellField(int cell, FieldId field);
    void InsertCell(int cell);
    void DeleteCell(int cell);

    void SaveState(StreamData& stream) const;
    bool LoadState(StreamData& stream); // false: there is none, and nothing has changed
    void SaveLayoutFile(const std::string& path) const;
    bool LoadLayoutFile(const std::string& path);

private:
    using CWnd::Create;
    struct Cell {
        FieldId field = Field::None;
        int16_t extraWidth = 0; // side by side; stacked cells share m_extraWidth
    };

    void OnPaint() override;
    void DrawGrip(CDC& dc, COLORREF dots) const;
    UINT OnNcHitTest(CPoint screen) override;
    void OnMove(int x, int y) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void OnRButtonUp(UINT flags, CPoint point) override;
    BOOL OnSetCursor(CWnd* window, UINT hit, UINT message) override;
    void OnMenuCommand(UINT id);

    int CellFromPoint(CPoint point) const; // -1: none, as in the next
    int EdgeAt(CPoint point) const;        // the cell whose right edge is there
    void DragEdge(int dx);
    void DragCell(CPoint point);
    int UsedCells() const; // up to the last one with a field, and at least 1
    void RecalcLayout();
    void OnCellsChanged(bool layout = true);
    void OnFieldsChanged(const FieldChangeSet& changed);

    LabelledQuote m_quote{[this](const FieldChangeSet& changed) { OnFieldsChanged(changed); }};
    std::array<Cell, kCells> m_cells;
    std::array<CRect, kCells> m_rects;
    LabelledLook m_look{GridColors::Factory(), {QuoteWindow::SnapshotBar}};
    LOGFONT m_logFont = FactoryGridFont();
    bool m_vertical = false;
    int16_t m_extraWidth = 0;
    int m_valueWidth = 0; // without any extra
    int m_widestLabel = 0;
    std::string m_layoutFile;

    int m_menuCell = 0, m_sizedCell = -1, m_movedCell = -1;
    CDragTracker m_tracker{1, 1};
};
