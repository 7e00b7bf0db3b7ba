#include "daskel/app/DataManager.h"

#include "daskel/app/MainWindow.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/RecDiag.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DkAuths.h"
#include "daskel/subscriptions/Vesk.h"

DataManager::DataManager(std::string_view arguments) : m_options(std::make_unique<CCmdLine>()) {
    m_options->Read(arguments);
    if (m_options->debug) m_options->SetLogging(true);
    m_diag = std::make_unique<CRecDiag>();
    m_subscriptions = std::make_unique<CVesk>();
    m_database = std::make_unique<CND>();
    m_users = std::make_unique<CDkAuths>();
    m_shell = std::make_unique<CMainWindow>();
}

DataManager::~DataManager() = default;
