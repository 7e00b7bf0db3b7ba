// One user of another computer: password, rights level and services. OK puts it into the table of users.
#pragma once
#include "platform/ui/include/Dialog.h"

class CDkAuths;
class CDkTables;
struct CDkAuth;
class CListCtrl;

class UserDialog : public CDialog {
public:
    static constexpr UINT kNumber = 7003;
    enum Control : UINT { kName = 1001, kPassword, kLevel, kServices, kOtherServices };
    struct Values {
        std::string name, password;
        int level = 0; // its place in the choice
        std::string otherServices;
    };

    UserDialog(CDkAuths& users, const CDkTables& tables, const std::string& name, CWnd* parent); // an empty name: a new user
    const std::string& Name() const { return m_values.name; }

private:
    BOOL OnInitDialog() override;
    void OnOK() override;
    void Refuse(const char* text, UINT control);

    CDkAuths& m_users;
    const CDkTables& m_tables;
    const bool m_isNew;
    Values m_values;
    CListCtrl* m_services = nullptr;
};

std::string RightsLevelText(int level);
std::string ServicesText(const CDkTables& tables, const CDkAuth& user);
