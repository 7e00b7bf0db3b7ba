// The preferences sheet. It lives for one showing and owns its pages.
#pragma once
#include "ravolt/settings/PreferencePage.h"

#include <memory>

class CMainPropertyPage_AlertDelivery;
class CMainPropertyPage_EmailSetup;

class CMainPropertySheet : public CPropertySheet {
public:
    explicit CMainPropertySheet(CWnd* parent);

    void SelectPageById(WPARAM id); // an id without a page changes nothing
    int DoModal() override;         // with OK the changes are stored and in force
    bool NeedsEmailTest() const;    // after OK

protected:
    BOOL OnHelpInfo(HELPINFO& info) override;

private:
    template <class Page> Page& Add();

    std::vector<std::unique_ptr<PreferencePage>> m_ownPages;
    CMainPropertyPage_AlertDelivery* m_delivery;
    CMainPropertyPage_EmailSetup* m_email;
};
