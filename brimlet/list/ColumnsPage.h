// The page that chooses the columns of a list and their order.
#pragma once
#include "brimlet/list/ColumnTable.h"
#include "platform/ui/include/ListCtrl.h"
#include "platform/ui/include/PropertySheet.h"

class CColumnsPage : public CPropertyPage {
public:
    enum Control : UINT { kList = 1018, kMoveDown = 1019, kMoveUp = 1020, kHide = 1021, kShow = 1022 };
    static constexpr UINT kNumber = 142;

    CColumnsPage(const ColumnTable& all, const ColumnTable& visible, std::function<void(const ColumnTable&)> apply);

private:
    BOOL OnInitDialog() override;
    BOOL OnApply() override;
    void OnListChanged(NMHDR& notice, LRESULT&);
    void OnShowOrHide(UINT id);
    void OnMoveRows(UINT id);
    void ShowRow(int row, bool ticked);
    void UpdateButtons();
    CListCtrl& List() const { return dynamic_cast<CListCtrl&>(*GetDlgItem(kList)); }

    ColumnTable m_columns; // as they are listed
    size_t m_visibleAtFirst;
    std::function<void(const ColumnTable&)> m_apply;
    CImageList m_images;
};
