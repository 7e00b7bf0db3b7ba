#include "daskel/dialogs/SettingsDialog.h"

#include "daskel/app/MainWindow.h"
#include "daskel/feed/Comm.h"
#include "outside/hemtok/hemtok.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Edit.h"

namespace {

using D = SettingsDialog;
constexpr int kReceiver = 0, kInternet = 1; // the values of InternetConnection, and the order of the choice
constexpr int kLongestAddress = 100, kLongestAccountText = 49, kPorts = 16;

std::vector<std::string> PortNames() {
    std::vector<std::string> names;
    for (int port = 0; port < kPorts; ++port) names.push_back(CCommSetup{.port = port}.FormatPort());
    return names;
}

using namespace dlg;
DlgRow Server(UINT id, const char* label, std::string Settings::*address) {
    return Text(id, label, address).Limit(kLongestAddress).If(D::kInput, Is(kInternet));
}

const DlgRow kRows[] = {
    Group("Input"),
    Choice(D::kInput, "&Data from:", &Settings::internetConnection, {"Broadcast receiver", "Internet link"}),
    Check(D::kKeepSymbols, "&Keep symbols and records from one run to the next", &Settings::keepSymbols),
    Group("Servers"),
    Server(D::kServer1, "Server &1:", &Settings::internetServer),
    Server(D::kServer2, "Server &2:", &Settings::internetServer2),
    Server(D::kServer3, "Server &3:", &Settings::internetServer3),
    Server(D::kServer4, "Server &4:", &Settings::internetServer4),
    Check(D::kBroadcast, "Take updates by &broadcast when the server offers it", &Settings::directedBroadcast).If(D::kInput, Is(kInternet)),
    Group("Account"),
    Text(D::kUser, "&User name:", &Settings::internetUserName).Limit(kLongestAccountText).If(D::kInput, Is(kInternet)),
    Text(D::kPassword, "&Password:", &Settings::internetPassword)
        .Limit(kLongestAccountText)
        .Style(ES_PASSWORD)
        .If(D::kInput, Is(kInternet)),
    Group("Receiver"),
    Choice(D::kPort, "&Serial port:", &Settings::port, PortNames()).If(D::kInput, Is(kReceiver)),
    Choice(D::kBaud, "B&aud:", &Settings::baud, {"2400", "4800", "9600", "19200", "38400", "57600", "115200"}).If(D::kInput, Is(kReceiver)),
    Buttons(DlgRow::kBottom),
    Push(D::kProxy, "Pro&xy..."),
    Push(IDOK, "OK"),
    Push(IDCANCEL, "Cancel")};

constexpr int Settings::*kNumbers[] = {&Settings::internetConnection, &Settings::directedBroadcast, &Settings::keepSymbols};
constexpr std::string Settings::*kPlaces[] = {&Settings::internetServer,
                                              &Settings::internetServer2,
                                              &Settings::internetServer3,
                                              &Settings::internetServer4,
                                              &Settings::port,
                                              &Settings::baud};

// As the dialog's controls can show them.
Settings ShownSettings() {
    Settings settings = Options();
    CCommSetup line;
    line.ParsePort(settings.port);
    line.ParseBaud(settings.baud);
    settings.port = line.FormatPort();
    settings.baud = std::to_string(line.baud);
    for (const auto number : kNumbers) settings.*number = settings.*number != 0;
    return settings;
}

} // namespace

SettingsDialog::SettingsDialog(CMainWindow& shell, CWnd* parent)
    : CDialog(kNumber, "Settings", kRows, &m_settings, parent), m_shell(shell), m_before(ShownSettings()), m_settings(m_before) {
    OnCommand(kProxy, &SettingsDialog::OnProxy);
}

void SettingsDialog::OnProxy() { EditProxySettings(m_hWnd); }

void SettingsDialog::OnOK() {
    if (!UpdateData()) return;
    for (const auto place : kPlaces) m_settings.*place = Trim(m_settings.*place);
    if (m_settings.internetConnection == kInternet && m_settings.internetServer.empty()) {
        MessageBox("Enter the address of the first server, as host or host:port.", Title(), MB_ICONEXCLAMATION);
        GotoDlgCtrl(GetDlgItem(kServer1));
        return;
    }
    const bool stored = StoreChanges();
    m_shell.OnSettingsChanged();
    if (!stored) MessageBox("The settings could not be written to daskel.ini. They hold until the program ends.", Title(), MB_ICONHAND);
    EndDialog(IDOK);
}

bool SettingsDialog::StoreChanges() {
    bool stored = true;
    const auto store = [&](auto setting) { stored &= m_shell.GetOptions().Store(setting, m_settings.*setting); };
    for (const auto number : kNumbers)
        if (m_settings.*number != m_before.*number) store(number);
    for (const auto place : kPlaces)
        if (m_settings.*place != m_before.*place) store(place);
    if (m_settings.internetUserName != m_before.internetUserName || m_settings.internetPassword != m_before.internetPassword)
        stored &= m_shell.StoreAccount(m_settings.internetUserName, m_settings.internetPassword);
    return stored;
}
