// The single objects, made in their order and destroyed in the reverse one. The application has one; so has a test that needs all of them.
#pragma once
#include <memory>
#include <string_view>

class CCmdLine;
class CDkAuths;
class CMainWindow;
class CND;
class CRecDiag;
class CVesk;

class DataManager {
public:
    explicit DataManager(std::string_view arguments = ""); // nothing runs before Shell().Start()
    ~DataManager();

    CMainWindow& Shell() { return *m_shell; }

private:
    std::unique_ptr<CCmdLine> m_options;
    std::unique_ptr<CRecDiag> m_diag;
    std::unique_ptr<CVesk> m_subscriptions;
    std::unique_ptr<CND> m_database;
    std::unique_ptr<CDkAuths> m_users;
    std::unique_ptr<CMainWindow> m_shell;
};
