#include "outside/hemtok/hemtok.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Edit.h"

namespace {

enum Control : UINT { kUse = 1001, kHost, kPort, kUser, kPassword };
constexpr int kUsualPort = 1080, kHighestPort = 65535, kLongestText = 120;

using namespace dlg;
const DlgRow kRows[] = {Group("SOCKS proxy"),
                        Check(kUse, "&Connect through a proxy server", &ProxySettings::use),
                        Text(kHost, "&Host:", &ProxySettings::host).Limit(kLongestText).If(kUse),
                        Number(kPort, "P&ort:", &ProxySettings::port, 1, kHighestPort).If(kUse),
                        Text(kUser, "&User name:", &ProxySettings::user).Limit(kLongestText).If(kUse),
                        Text(kPassword, "&Password:", &ProxySettings::password).Limit(kLongestText).Style(ES_PASSWORD).If(kUse),
                        Buttons(),
                        Push(IDOK, "OK"),
                        Push(IDCANCEL, "Cancel")};

class ProxyDialog : public CDialog {
public:
    explicit ProxyDialog(CWnd* owner) : CDialog(kProxyDialog, "Proxy Settings", kRows, &m_settings, owner) {
        if (!m_settings.port) m_settings.port = kUsualPort;
    }

private:
    void OnOK() override {
        if (!UpdateData()) return;
        m_settings.host = Trim(m_settings.host);
        if (m_settings.use && m_settings.host.empty()) {
            MessageBox("Enter the host of the proxy server.", Title(), MB_ICONEXCLAMATION);
            GotoDlgCtrl(GetDlgItem(kHost));
        } else if (WriteProxySettings(m_settings)) {
            EndDialog(IDOK);
        } else {
            MessageBox("The proxy settings could not be saved.", Title(), MB_ICONHAND);
        }
    }

    ProxySettings m_settings = ReadProxySettings();
};

} // namespace

bool EditProxySettings(HWND owner) { return ProxyDialog(CWnd::FromWindowHandle(owner)).DoModal() == IDOK; }
