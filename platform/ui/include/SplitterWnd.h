// Views one above the other, with bars between them that the user drags. A member of the window that it fills; its views delete
// themselves with their windows.
#pragma once
#include "platform/ui/include/Document.h"

#include <optional>

class CSplitterWnd : public CWnd {
public:
    struct RowInfo {
        int ideal = 0; // pixels; below 0 the row is hidden. The last visible row takes what is left instead
        int least = 0;
        bool operator==(const RowInfo&) const = default;
    };

    bool CreateStatic(CWnd* parent, int rows, UINT id = AFX_IDW_PANE_FIRST);
    bool CreateView(int row, CView* view, CCreateContext* context);
    int GetRowCount() const { return int(m_rows.size()); }
    CWnd* GetPane(int row) const;

    RowInfo GetRowInfo(int row) const { return m_rows.at(size_t(row)).info; }
    void SetRowInfo(int row, RowInfo info) { m_rows.at(size_t(row)).info = info; } // shows with the next layout
    virtual void RecalcLayout();

protected:
    void OnSize(UINT kind, int cx, int cy) override;
    void OnPaint() override;
    BOOL OnSetCursor(CWnd* window, UINT hit, UINT message) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void OnCaptureChanged(CWnd* next) override;

    bool IsDragging() const { return m_drag.has_value(); }

private:
    struct Row {
        RowInfo info;
        int top = 0;
        CRect bar; // below it; empty when it is hidden or the last one
    };
    struct Drag {
        int row;
        int grip; // from the bar's upper edge to the pointer
    };
    std::optional<int> RowAboveBar(CPoint point) const;

    std::vector<Row> m_rows;
    std::optional<Drag> m_drag;
};
