#include "daskel/dialogs/UserDialog.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/delivery/DkAuths.h"
#include "daskel/dialogs/SideDialog.h"
#include "daskel/tables/DkTables.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Edit.h"

namespace {

using D = UserDialog;
using namespace dlg;
constexpr int kLongestText = 49, kHighestService = 10000;
constexpr TableColumn kColumns[] = {{"Service", 100}, {"Description", 220}, {"Number", 70, LVCFMT_RIGHT}};
const std::vector<std::string> kLevels = {"Single symbols", "Symbols, chains, news", "Everything"}; // the levels 1 to 3

const DlgRow kRows[] = {Group("User"),
                        Text(D::kName, "&Name:", &D::Values::name).Limit(kLongestText),
                        Text(D::kPassword, "&Password:", &D::Values::password).Limit(kLongestText).Style(ES_PASSWORD),
                        Choice(D::kLevel, "&Level:", &D::Values::level, kLevels),
                        Group("Services"),
                        TableRow(D::kServices, 420, 220),
                        Text(D::kOtherServices, "&Other numbers:", &D::Values::otherServices),
                        Buttons(DlgRow::kBottom),
                        Push(IDOK, "OK"),
                        Push(IDCANCEL, "Cancel")};

std::set<int> ServicesOf(const CDkAuth& user) {
    std::set<int> numbers;
    for (const std::string& number : Split(user.serviceList, '|', false)) numbers.insert(ParseInt(number));
    for (int flag = 0; flag < kServicesPerText; ++flag) {
        if (ReadServiceBits(user.serviceFlags1, flag)) numbers.insert(flag + 1);
        if (ReadServiceBits(user.serviceFlags2, flag)) numbers.insert(flag + 1 + kServicesPerText);
    }
    return numbers;
}

std::string FlagsText(const std::set<int>& numbers, int first) {
    std::string text = AllServicesText();
    int number = first;
    for (char& flag : text)
        if (flag != ' ') flag = numbers.contains(number++) ? '1' : '0';
    return text;
}

} // namespace

std::string RightsLevelText(int level) { return level >= 1 && level <= std::ssize(kLevels) ? kLevels[size_t(level - 1)] : "Nothing"; }

std::string ServicesText(const CDkTables& tables, const CDkAuth& user) {
    std::string text;
    for (const int number : ServicesOf(user)) {
        const auto& known = tables.Services();
        const auto service = std::ranges::find(known, number, &CDkTables::Service::number);
        text += (text.empty() ? "" : ", ") + (service == known.end() ? std::to_string(number) : service->code);
    }
    return text.empty() ? "None" : text;
}

UserDialog::UserDialog(CDkAuths& users, const CDkTables& tables, const std::string& name, CWnd* parent)
    : CDialog(kNumber, name.empty() ? "Add User" : "Change User", kRows, &m_values, parent), m_users(users), m_tables(tables),
      m_isNew(name.empty()) {
    const CDkAuth* user = m_users.FindUser(name);
    const int level = user ? user->level : Options().defaultAuthorization;
    m_values = {name, user ? user->password : "", std::clamp(level, 1, int(kLevels.size())) - 1};
}

BOOL UserDialog::OnInitDialog() {
    CDialog::OnInitDialog();
    GetDlgItem(kName)->EnableWindow(m_isNew);
    m_services = &SetUpTable(*this, kServices, kColumns);
    m_services->SetExtendedStyle(LVS_EX_CHECKBOXES | LVS_EX_FULLROWSELECT);
    TableRows rows;
    for (const auto& service : m_tables.Services()) rows.push_back({service.code, service.description, std::to_string(service.number)});
    FillTable(*m_services, rows);

    const CDkAuth* user = m_users.FindUser(m_values.name);
    const std::set<int> granted = user ? ServicesOf(*user) : std::set<int>();
    std::set<int> others = granted;
    int row = 0;
    for (const auto& service : m_tables.Services()) {
        m_services->SetItemData(row, service.number);
        m_services->SetCheck(row++, granted.contains(service.number));
        others.erase(service.number);
    }
    std::string text;
    for (const int number : others) text += (text.empty() ? "" : " ") + std::to_string(number);
    SetDlgItemText(kOtherServices, text);
    return TRUE;
}

void UserDialog::Refuse(const char* text, UINT control) {
    MessageBox(text, Title(), MB_ICONEXCLAMATION);
    GotoDlgCtrl(GetDlgItem(control));
}

void UserDialog::OnOK() {
    if (!UpdateData()) return;
    m_values.name = Trim(m_values.name);
    if (m_values.name.empty()) return Refuse("Enter the user's name.", kName);
    if (m_isNew && m_users.FindUser(m_values.name)) return Refuse("There is a user of that name already.", kName);
    if (m_values.password.empty()) return Refuse("Enter a password.", kPassword);

    std::set<int> numbers;
    for (int row = 0; row < m_services->GetItemCount(); ++row)
        if (m_services->GetCheck(row)) numbers.insert(int(m_services->GetItemData(row)));
    std::ranges::replace(m_values.otherServices, ',', ' ');
    for (const std::string& word : Split(m_values.otherServices, ' ', false)) {
        if (!AllDigits(word) || ParseInt(word) < 1 || ParseInt(word) > kHighestService)
            return Refuse("Enter service numbers from 1 to 10000, with blanks between them.", kOtherServices);
        numbers.insert(ParseInt(word));
    }

    CDkAuth user{.password = m_values.password,
                 .serviceFlags1 = FlagsText(numbers, 1),
                 .serviceFlags2 = FlagsText(numbers, 1 + kServicesPerText),
                 .level = m_values.level + 1};
    for (const int number : numbers) user.serviceList += std::to_string(number) + '|';
    if (!m_users.UpdateUser(m_values.name, user, true))
        return Refuse("Name and password cannot hold commas or control characters, and the list of services must be shorter.", kPassword);
    EndDialog(IDOK);
}
