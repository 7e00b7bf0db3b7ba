#include "brimlet/dialogs/PageSheet.h"

#include "brimlet/base/commands.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/ListBox.h"

void ShowPageInSheet(const std::string& caption, CPropertyPage& page, CWnd* parent) {
    CPropertySheet sheet(caption, parent);
    sheet.m_applyButton = true;
    sheet.m_helpContext = kHelpContext;
    sheet.AddPage(page);
    sheet.DoModal();
}

bool IsChangeOfValue(const CWnd* control, int notice) {
    if (dynamic_cast<const CComboBox*>(control)) return notice == CBN_SELCHANGE || notice == CBN_EDITCHANGE;
    const auto* button = dynamic_cast<const CButton*>(control);
    return button && notice == BN_CLICKED && (button->GetStyle() & BS_TYPEMASK) > BS_DEFPUSHBUTTON;
}
