#include "ravolt/browser/DlgBrowserProperties.h"

#include "platform/core/include/Services.h"
#include "ravolt/base/NamedUrls.h"

namespace {

constexpr UINT kDialog = 212;
enum Control : UINT { kHomePage = 1083, kBrokerPage = 1084, kLoadDefault = 2614 };
constexpr int kAddressWidth = 380;

} // namespace

CDlgBrowserProperties::CDlgBrowserProperties(CWnd* parent) : CDialog(kDialog, "BrowserOptions", {}, nullptr, parent) {
    static const DlgRow rows[] = {dlg::Group("Home Page"),
                                  dlg::Line(""),
                                  dlg::Text(kHomePage, "", &Pages::home).Size(kAddressWidth),
                                  dlg::Push(kLoadDefault, "Load Default"),
                                  dlg::Group("Broker Page"),
                                  dlg::Text(kBrokerPage, "", &Pages::broker),
                                  dlg::Buttons(),
                                  dlg::Push(IDOK, "OK"),
                                  dlg::Push(IDCANCEL, "Cancel")};
    SetRows(rows, &m_pages);
    OnCommand(kLoadDefault, &CDlgBrowserProperties::OnLoadDefault);
}

void CDlgBrowserProperties::OnLoadDefault() {
    SetDlgItemText(kHomePage, NamedUrl("HEADLINES"));
    GotoFirstField();
}
