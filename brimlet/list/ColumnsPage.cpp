#include "brimlet/list/ColumnsPage.h"

#include "platform/core/include/Services.h"

using namespace dlg;

static const DlgRow s_rows[] = {
    Table(CColumnsPage::kList, {"Title"}).Style(LVS_NOCOLUMNHEADER | LVS_SHOWSELALWAYS).Size(240, 180),
    Push(CColumnsPage::kShow, "&Show Column"),
    Push(CColumnsPage::kHide, "&Hide Column"),
    Push(CColumnsPage::kMoveUp, "Move &Up"),
    Push(CColumnsPage::kMoveDown, "Move &Down"),
};

CColumnsPage::CColumnsPage(const ColumnTable& all, const ColumnTable& visible, std::function<void(const ColumnTable&)> apply)
    : CPropertyPage(kNumber, "Columns", s_rows), m_columns(visible), m_visibleAtFirst(visible.size()), m_apply(std::move(apply)) {
    for (const ColumnInfo& column : all)
        if (!std::ranges::count(visible, column.field, &ColumnInfo::field)) m_columns.push_back(column);
    OnNotify(kList, LVN_ITEMCHANGED, &CColumnsPage::OnListChanged);
    OnCommandRange(kHide, kShow, &CColumnsPage::OnShowOrHide);
    OnCommandRange(kMoveDown, kMoveUp, &CColumnsPage::OnMoveRows);
}

BOOL CColumnsPage::OnInitDialog() {
    CPropertyPage::OnInitDialog();
    m_images.Create(kCellImageSide, kCellImageSide);
    List().SetImageList(&m_images);
    List().SetExtendedStyle(LVS_EX_FULLROWSELECT | LVS_EX_CHECKBOXES);
    for (size_t i = 0; i < m_columns.size(); ++i) ShowRow(List().InsertItem(int(i), ""), i < m_visibleAtFirst);
    SetModified(FALSE);
    UpdateButtons();
    return TRUE;
}

void CColumnsPage::ShowRow(int row, bool ticked) {
    const ColumnInfo& column = m_columns[size_t(row)];
    List().SetItemText(row, 0, column.title);
    List().SetItemImage(row, column.Picture() ? m_images.Add(*column.Picture()) : -1);
    List().SetCheck(row, ticked);
}

void CColumnsPage::UpdateButtons() {
    const std::vector<RowRange> chosen = List().GetSelection();
    GetDlgItem(kShow)->EnableWindow(!chosen.empty());
    GetDlgItem(kHide)->EnableWindow(!chosen.empty());
    GetDlgItem(kMoveUp)->EnableWindow(!chosen.empty() && chosen.front().first > 0);
    GetDlgItem(kMoveDown)->EnableWindow(!chosen.empty() && chosen.back().last < List().GetItemCount() - 1);
}

void CColumnsPage::OnListChanged(NMHDR& notice, LRESULT&) {
    if (static_cast<NMLISTVIEW&>(notice).uNewState & LVIS_STATEIMAGEMASK) SetModified();
    UpdateButtons();
}

void CColumnsPage::OnShowOrHide(UINT id) {
    for (const RowRange& range : List().GetSelection())
        for (int row = range.first; row <= range.last; ++row) List().SetCheck(row, id == kShow);
    SetModified();
}

// The row beside each selected block walks through it to its other side.
void CColumnsPage::OnMoveRows(UINT id) {
    const int step = id == kMoveUp ? -1 : 1;
    std::vector<RowRange> chosen = List().GetSelection();
    for (RowRange& block : chosen) {
        for (int row = step < 0 ? block.first : block.last; row >= block.first && row <= block.last; row -= step) {
            const bool ticked = List().GetCheck(row), otherTicked = List().GetCheck(row + step);
            std::swap(m_columns.at(size_t(row)), m_columns.at(size_t(row + step)));
            ShowRow(row, otherTicked);
            ShowRow(row + step, ticked);
        }
        block = {block.first + step, block.last + step};
    }
    List().SetSelection(chosen, chosen.front().first);
    SetModified();
    UpdateButtons();
}

BOOL CColumnsPage::OnApply() {
    ColumnTable ticked;
    for (size_t i = 0; i < m_columns.size(); ++i)
        if (List().GetCheck(int(i))) ticked.push_back(m_columns[i]);
    if (ticked.empty()) {
        AfxMessageBox("No columns are checked. Please, select one and repeat once more.", MB_ICONEXCLAMATION);
        return FALSE;
    }
    m_apply(ticked);
    return TRUE;
}
