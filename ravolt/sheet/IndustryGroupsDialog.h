// Chooses an industry from the tree of sectors, and how its members come into a quote sheet. It fills itself when the sectors arrive.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "ravolt/sheet/SheetSources.h"

class CTreeCtrl;

class CDlgIndustryGroups : public CDialog {
public:
    CDlgIndustryGroups(InsertionMode mode, CWnd* parent);

    InsertionMode GetMode() const { return m_values.mode; }
    const std::string& GetIndustry() const { return m_industry; }
    std::string GetSymbolSetExpression() const;

    struct Values {
        InsertionMode mode;
    };

private:
    BOOL OnInitDialog() override;
    void OnOK() override;
    void OnDoubleClick(NMHDR&, LRESULT&) {
        if (HasChosen()) OnOK(); // on a sector it only opens or closes that
    }
    bool HasChosen() const;
    CTreeCtrl& GetTree() const;
    void FillTree();

    Values m_values;
    std::string m_industry;
};
