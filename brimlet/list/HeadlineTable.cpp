#include "brimlet/list/HeadlineTable.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/LookColors.h"

constexpr int kCellMargin = 4, kRowPadding = 2, kBolder = 300;

CHeadlineTable::CHeadlineTable() {
    OnReflect(LVN_GETINFOTIP, &CHeadlineTable::OnInfoTip);
    OnReflect(LVN_GETDISPINFO, &CHeadlineTable::OnTextWanted);
}

bool CHeadlineTable::Create(CWnd& parent, const CGlimberDocument& document) {
    m_document = &document;
    if (!CListCtrl::Create(WS_VISIBLE | WS_TABSTOP | LVS_REPORT | LVS_OWNERDATA | LVS_OWNERDRAWFIXED | LVS_SHOWSELALWAYS, {}, &parent, kId))
        return false;
    SetExtendedStyle(LVS_EX_INFOTIP | LVS_EX_FULLROWSELECT);
    GetHeaderCtrl()->SetFont(GetStatusFont());
    TakeFont();
    TakeTimeFormat();
    SetColumns(LoadColumns().value_or(AllColumns()));
    return true;
}

// ---- Rows

// Where the headline of that row is now, or the first one below it on the page that is still there.
int CHeadlineTable::RowAfterChange(const HeadlineRows& before, int row) const {
    for (int next = row, end = row + GetCountPerPage(); next <= end; ++next)
        if (const int found = m_rows.RowOf(before.IdAt(next)); found >= 0) return found;
    return row;
}

void CHeadlineTable::SetRows(HeadlineRows rows, Successor successor) {
    const int oldFocus = FocusedRow(), oldMark = GetSelectionMark(), oldTop = GetTopIndex();
    const std::vector<RowRange> oldSelection = GetSelection();
    const HeadlineRows before = std::exchange(m_rows, std::move(rows));
    const int top = oldTop > 0 ? RowAfterChange(before, oldTop) : 0;

    std::vector<RowRange> selection = m_rows.RangesOf(before.IdsOf(oldSelection));
    int focus = m_rows.RowOf(before.IdAt(oldFocus));
    if (focus < 0) { // the row that takes the place of a lost one is never added to what the user has chosen
        focus = std::min(oldFocus, m_rows.Count() - 1);
        if (successor == Successor::SameRow && focus >= 0 && selection.empty() && !oldSelection.empty()) selection = {{focus, focus}};
    }

    int mark = m_rows.RowOf(before.IdAt(oldMark));
    const RowRange sinceMark{std::min(mark, focus), std::max(mark, focus)};
    const auto holdsAll = [&](const RowRange& range) { return range.first <= sinceMark.first && sinceMark.last <= range.last; };
    if (std::ranges::none_of(selection, holdsAll)) mark = focus; // others have come between them, or he has sorted the list

    const bool shrinks = m_rows.Count() < GetItemCount();
    if (shrinks) SetSelection({}, -1); // else the control would move the focus and scroll by itself
    SetItemCount(m_rows.Count());
    if (shrinks || selection != oldSelection || focus != oldFocus) SetSelection(selection, focus, mark);
    if (top != oldTop) SetTopIndex(top);
    Invalidate();

    if (successor == Successor::SameRow) { // by the user's own command, who knows
        m_seen = {};
    } else if (std::vector<int32_t> seen = InSight(before, oldTop); seen != InSight(m_rows, GetTopIndex())) {
        m_seen.Keep(std::move(seen));
    }
}

std::vector<int32_t> CHeadlineTable::InSight(const HeadlineRows& rows, int top) const {
    return rows.IdsOf({{top, top + GetCountPerPage()}});
}

// A new headline pushes the others down. A hand that was on its way to one, or rested on it, means that one wherever it is now.
int CHeadlineTable::TakePress(int row) {
    const std::vector<int32_t>* seen = m_seen.MeantByClick();
    const auto place = size_t(row - GetTopIndex());
    const int before = seen && place < seen->size() ? m_rows.RowOf((*seen)[place]) : -1, meant = before < 0 ? row : before;
    m_doubtful = m_seen.HaveJustMoved() ? m_rows.IdAt(meant) : kNoHeadline;
    return meant;
}

bool CHeadlineTable::IsChoiceInDoubt() const {
    const std::vector<RowRange> chosen = GetSelection();
    const int top = GetTopIndex();
    if (!chosen.empty() && (chosen.front().first < top || chosen.back().last > top + GetCountPerPage())) return true;
    return m_doubtful != kNoHeadline && m_rows.IdAt(FocusedRow()) == m_doubtful;
}

void CHeadlineTable::SelectOnly(int row) { SetSelection({{row, row}}, row); }

// ---- Columns

int CHeadlineTable::WidestTime() {
    constexpr int64_t kWidestTime = 1'117'275'480; // 28 May 2005 10:18 AM
    int width = 0;
    for (int hour = 0; hour < kSecondsPerDay / kSecondsPerHour; ++hour) // whatever the zone, one of them has two digits
        width = std::max(width, BoldWidth(m_timeFormat.Text(kWidestTime + hour * kSecondsPerHour)));
    return width + 2 * kCellMargin;
}

ColumnTable CHeadlineTable::AllColumns() { return DefaultColumns(WidestTime()); }

// In a larger font their hours would be cut off.
void CHeadlineTable::WidenTimes() {
    for (int i = 0; i < std::ssize(m_columns); ++i)
        if (FieldOfColumn(i) == HeadlineField::Time && GetColumnWidth(i) < WidestTime()) {
            SetColumnWidth(i, WidestTime());
            KeepWidth(i);
        }
}

void CHeadlineTable::SetColumns(ColumnTable columns) {
    const std::vector<RowRange> selection = GetSelection();
    const int focus = FocusedRow(), top = GetTopIndex();
    SetSelection({}, -1);
    while (DeleteColumn(0)) {}
    m_columns = std::move(columns);
    m_drawnFields = {HeadlineField::Read};
    for (const ColumnInfo& column : m_columns) {
        InsertColumn(int(m_columns.size()), column.title, LVCFMT_LEFT, column.width);
        if (HeadlineRecord::PlaceOf(column.field)) m_drawnFields.push_back(column.field);
    }
    ShowHeaderPictures();
    SetSelection(selection, focus);
    SetTopIndex(top);
    SaveColumns(m_columns);
    WidenHeadlines();
}

void CHeadlineTable::WidenHeadlines() {
    int left = GetClientRect().Width() - GetSystemMetrics(SM_CXVSCROLL), place = -1;
    for (size_t i = 0; i < m_columns.size(); ++i)
        if (m_columns[i].field == HeadlineField::Headline)
            place = int(i);
        else
            left -= m_columns[i].width;
    if (place >= 0) SetColumnWidth(place, std::max(left, m_columns[size_t(place)].width));
}

std::optional<HeadlineField> CHeadlineTable::FieldOfColumn(int column) const {
    if (column < 0 || column >= std::ssize(m_columns)) return {};
    return m_columns[size_t(column)].field;
}

void CHeadlineTable::ShowHeaderPictures() {
    for (size_t i = 0; i < m_columns.size(); ++i)
        if (const CBitmap* picture = m_columns[i].Picture()) GetHeaderCtrl()->SetItemImage(int(i), *picture);
}

void CHeadlineTable::ShowOrder(const ListOptions& options) {
    for (size_t i = 0; i < m_columns.size(); ++i) {
        const ColumnInfo& column = m_columns[i];
        const bool marked = options.IsSortedBy(column.field) && !column.title.empty() && !column.Picture();
        GetHeaderCtrl()->SetSortMark(int(i), !marked ? 0 : options.descending ? -1 : 1);
    }
}

BOOL CHeadlineTable::OnNotifyNotice(UINT id, NMHDR& notice, LRESULT& result) {
    if (notice.code == HDN_DIVIDERDBLCLICK) FitColumn(static_cast<NMHEADER&>(notice).iItem);
    if (notice.code == HDN_ENDTRACK) KeepWidth(static_cast<NMHEADER&>(notice).iItem);
    return CListCtrl::OnNotifyNotice(id, notice, result);
}

void CHeadlineTable::FitColumn(int column) {
    const std::optional<HeadlineField> field = FieldOfColumn(column);
    int width = 0;
    for (int row = GetTopIndex(), end = row + GetCountPerPage(); field && row <= end; ++row)
        if (const HeadlineRecord* record = m_rows.Read(row, m_drawnFields)) width = std::max(width, BoldWidth(CellText(*record, *field)));
    if (!width) return;
    SetColumnWidth(column, width + kCellMargin);
    KeepWidth(column);
}

void CHeadlineTable::KeepWidth(int column) {
    if (!FieldOfColumn(column)) return;
    m_columns[size_t(column)].width = GetColumnWidth(column);
    SaveColumns(m_columns);
    if (m_columns[size_t(column)].field != HeadlineField::Headline) WidenHeadlines();
    Invalidate();
}

// ---- Drawing

void CHeadlineTable::TakeFont() {
    for (const bool unread : {false, true})
        for (const bool hot : {false, true}) {
            LOGFONT font = GetListFont();
            font.lfWeight += unread ? kBolder : 0;
            font.lfUnderline |= hot;
            FontOf(unread, hot).CreateFontIndirect(font);
        }
    CDC dc;
    dc.CreateCompatibleDC();
    dc.SelectObject(&FontOf(true, false));
    m_rowHeight = dc.GetTextExtent("X").cy + kRowPadding;
    SetFont(nullptr); // the control measures its rows again
    WidenTimes();
}

void CHeadlineTable::TakeTimeFormat() {
    m_timeFormat = HeadlineTimeFormat(m_document);
    m_timeFormatMinute = Now() / kSecondsPerMinute;
}

int CHeadlineTable::BoldWidth(const std::string& text) {
    CDC dc;
    dc.CreateCompatibleDC();
    dc.SelectObject(&FontOf(true, false));
    return dc.GetTextExtent(text).cx;
}

BOOL CHeadlineTable::MeasureItem(MEASUREITEMSTRUCT& item) {
    item.itemHeight = UINT(m_rowHeight);
    return TRUE;
}

static const char* CellPicture(const HeadlineRecord& record, HeadlineField field) {
    static constexpr struct {
        HeadlineField field;
        int32_t value;
        const char* picture;
    } kPictures[] = {
        {HeadlineField::Priority, 0, "low-priority"}, {HeadlineField::Priority, 2, "high-priority"}, {HeadlineField::Bodiless, 0, "page"}};
    if (field == HeadlineField::Flagged) return record.Number(field) ? "flagged" : nullptr;
    for (const auto& row : kPictures)
        if (row.field == field && row.value == record.Number(field)) return row.picture;
    return nullptr;
}

std::string CHeadlineTable::CellText(const HeadlineRecord& record, HeadlineField field) {
    if (field != HeadlineField::Time) return field == HeadlineField::Location ? "" : record.Text(field);
    if (Now() / kSecondsPerMinute != m_timeFormatMinute) TakeTimeFormat();
    return m_timeFormat.Text(record.Number(field));
}

BOOL CHeadlineTable::DrawItem(DRAWITEMSTRUCT& item) {
    CDC& dc = *item.hDC;
    if (item.itemAction == ODA_FOCUS) {
        dc.FrameRect(item.rcItem, GetSysColorBrush(COLOR_HIGHLIGHT));
        return TRUE;
    }
    const bool selected = item.itemState & ODS_SELECTED, highlighted = selected && GetFocus() == this, hot = item.itemID == m_hotRow;
    if (selected && !highlighted) dc.FillSolidRect(item.rcItem, GetLookColor(LookColor::Line));
    const HeadlineRecord* record = m_rows.Read(item.itemID, m_drawnFields);
    if (!record) return TRUE;
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextColor(GetSysColor(highlighted ? COLOR_HIGHLIGHTTEXT : hot ? COLOR_HIGHLIGHT : COLOR_WINDOWTEXT));
    const CSelect font(dc, FontOf(!record->Number(HeadlineField::Read), hot));
    CRect cell = item.rcItem;
    for (size_t i = 0; i < m_columns.size(); ++i, cell.left = cell.right) {
        cell.right = cell.left + GetColumnWidth(int(i));
        const CRect inside(cell.left + kCellMargin, cell.top, cell.right, cell.bottom);
        const char* name = CellPicture(*record, m_columns[i].field);
        if (const CBitmap* picture = name ? LoadBitmap(name, kCellImageSide) : nullptr)
            dc.DrawBitmap(inside.left, inside.CenterPoint().y - kCellImageSide / 2, *picture);
        else
            dc.DrawText(CellText(*record, m_columns[i].field), inside, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    }
    return TRUE;
}

void CHeadlineTable::OnSysColorChange() {
    CListCtrl::OnSysColorChange();
    ShowHeaderPictures();
}

// ---- The mouse

BOOL CHeadlineTable::OnInfoTip(NMHDR& notice, LRESULT&) {
    auto& tip = static_cast<NMLVGETINFOTIP&>(notice);
    tip.text = m_rows.Text(tip.iItem, HeadlineField::Headline);
    return TRUE;
}

BOOL CHeadlineTable::OnTextWanted(NMHDR& notice, LRESULT&) {
    auto& wanted = static_cast<NMLVDISPINFO&>(notice);
    const std::optional<HeadlineField> field = FieldOfColumn(wanted.iSubItem);
    if (const HeadlineRecord* record = field ? m_rows.Read(wanted.iItem, {&*field, 1}) : nullptr) wanted.text = CellText(*record, *field);
    return TRUE;
}

void CHeadlineTable::SetHotTracking(bool on) {
    m_hotTracking = on;
    if (!on) SetHotRow(-1);
}

void CHeadlineTable::SetHotRow(int row) {
    constexpr CPoint kFingertip{8, 1};
    const int old = std::exchange(m_hotRow, row);
    if (old == row) return;
    RedrawItems(old, old);
    RedrawItems(row, row);
    SetRowCursor(row >= 0 ? LoadCursor("pointer-hand", kFingertip) : nullptr);
}

void CHeadlineTable::OnMouseMove(UINT flags, CPoint point) {
    CListCtrl::OnMouseMove(flags, point);
    if (!m_hotTracking) return;
    TrackMouseLeave();
    SetHotRow(HitTest(point));
}

void CHeadlineTable::OnMouseLeave() {
    CListCtrl::OnMouseLeave();
    SetHotRow(-1);
}
