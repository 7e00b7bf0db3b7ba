// The control that shows the rows of a cursor in columns, and keeps the user's place when it gets a newer cursor. A member of the
// list view.
#pragma once
#include "brimlet/base/Settings.h"
#include "brimlet/documents/DocumentSettings.h"
#include "brimlet/documents/ListOptions.h"
#include "brimlet/list/ColumnTable.h"
#include "brimlet/list/HeadlineRows.h"
#include "platform/ui/include/RowsBeforeMove.h"

class CHeadlineTable : public CListCtrl {
public:
    static constexpr UINT kId = 59903;

    CHeadlineTable();
    [[nodiscard]] bool Create(CWnd& parent, const CGlimberDocument& document);

    // Selection and focus stay with their headlines. So does the top row, unless the list stands at its top.
    enum class Successor { SameRow, Unselected }; // of a focused headline that is gone; the second is that row too, only focused
    void SetRows(HeadlineRows rows, Successor successor);
    const HeadlineRows& Rows() const { return m_rows; }
    int FocusedRow() const { return GetNextItem(-1, LVNI_FOCUSED); }
    void SelectOnly(int row);     // -1: none
    bool IsChoiceInDoubt() const; // the rows had just moved as it was clicked, or a part of it is out of sight

    const ColumnTable& Columns() const { return m_columns; }
    ColumnTable AllColumns();
    void SetColumns(ColumnTable columns); // and saves them
    void WidenHeadlines();                // by what the other columns leave
    std::optional<HeadlineField> FieldOfColumn(int column) const;
    void ShowOrder(const ListOptions& options);

    void TakeFont();
    void TakeTimeFormat();
    void SetHotTracking(bool on);
    bool IsHotTracking() const { return m_hotTracking; }

private:
    int TakePress(int row) override;
    BOOL DrawItem(DRAWITEMSTRUCT& item) override;
    BOOL MeasureItem(MEASUREITEMSTRUCT& item) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnMouseLeave() override;
    void OnSysColorChange() override;
    BOOL OnInfoTip(NMHDR& notice, LRESULT&);
    BOOL OnTextWanted(NMHDR& notice, LRESULT&); // to be copied
    BOOL OnNotifyNotice(UINT id, NMHDR& notice, LRESULT& result) override;

    int RowAfterChange(const HeadlineRows& before, int row) const;
    std::vector<int32_t> InSight(const HeadlineRows& rows, int top) const;
    std::string CellText(const HeadlineRecord& record, HeadlineField field);
    CFont& FontOf(bool unread, bool hot) { return m_fonts[unread][hot]; }
    int BoldWidth(const std::string& text);
    int WidestTime();
    void WidenTimes();
    void ShowHeaderPictures();
    void FitColumn(int column);
    void KeepWidth(int column);
    void SetHotRow(int row);

    const CGlimberDocument* m_document = nullptr;
    HeadlineRows m_rows;
    RowsBeforeMove<int32_t> m_seen;   // headlines
    int32_t m_doubtful = kNoHeadline; // clicked as they had just moved
    ColumnTable m_columns;
    std::vector<HeadlineField> m_drawnFields;
    CFont m_fonts[2][2];
    int m_rowHeight = 0;
    HeadlineTimeFormat m_timeFormat;
    int64_t m_timeFormatMinute = 0; // it knows what today is, so it must not grow old
    bool m_hotTracking = false;
    int m_hotRow = -1;
};
