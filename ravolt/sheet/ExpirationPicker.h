// A box whose list has a check for each choice of expirations, and stays open while they are ticked. Its field tells in a few words what
// is chosen. The parent reads the choice at CBN_CLOSEUP, or whenever it likes.
#pragma once
#include "platform/ui/include/ListBox.h"
#include "ravolt/base/SymbolText.h"

class COptionExpirationCheckedComboBox : public CComboBox {
public:
    COptionExpirationCheckedComboBox();
    void InsertItems(); // once it has its window

    const COptionExpirationData& GetData() const { return m_data; }
    void SetData(const COptionExpirationData& data);
    void Toggle(int item); // with what follows for the other items
    const char* SummaryText() const;

    BOOL PreCreateWindow(CREATESTRUCT& create) override;

private:
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnSysKeyDown(UINT key, UINT repeat, UINT flags) override;
    BOOL DrawItem(DRAWITEMSTRUCT& item) override;
    BOOL MeasureItem(MEASUREITEMSTRUCT& item) override;
    void OnItemClicked();
    void ShowChecks();

    COptionExpirationData m_data;
};
