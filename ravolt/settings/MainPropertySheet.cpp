#include "ravolt/settings/MainPropertySheet.h"

#include "platform/core/include/Services.h"
#include "ravolt/base/Program.h"
#include "ravolt/settings/AlertPages.h"
#include "ravolt/settings/CleardownPage.h"
#include "ravolt/settings/DataPages.h"
#include "ravolt/settings/DisplayPages.h"
#include "ravolt/settings/EmailPage.h"
#include "ravolt/settings/OptionMontagePage.h"
#include "ravolt/settings/WallpaperPage.h"

constexpr DWORD kHelpTopic = 1021;

template <class Page> Page& CMainPropertySheet::Add() {
    auto page = std::make_unique<Page>();
    AddPage(*page);
    return static_cast<Page&>(*m_ownPages.emplace_back(std::move(page)));
}

CMainPropertySheet::CMainPropertySheet(CWnd* parent) : CPropertySheet("Preferences", parent) {
    m_helpButton = true;
    Add<CMainPropertyPage_AlertManagement>();
    m_delivery = &Add<CMainPropertyPage_AlertDelivery>();
    m_email = &Add<CMainPropertyPage_EmailSetup>();
    Add<CMainPropertyPage_Browser>();
    Add<CMainPropertyPage_Connection>();
    Add<CMainPropertyPage_Workspaces>();
    Add<CMainPropertyPage_Display>();
    Add<CMainPropertyPage_Wallpaper>();
    Add<CMainPropertyPage_Charts>();
    Add<CMainPropertyPage_LevelII>();
    Add<CMainPropertyPage_Compatibility>();
    Add<CMainPropertyPage_TimeZone>();
    if (!Globals().m_LogonSettings.UseZentrik) return;
    Add<CMainPropertyPage_OptionMontage>();
    Add<CMainPropertyPage_MultiMinuteBars>();
    Add<CMainPropertyPage_Cleardown>();
    Add<CMainPropertyPage_HotLists>();
}

void CMainPropertySheet::SelectPageById(WPARAM id) {
    for (const auto& page : m_ownPages)
        if (page->Id() == id) SetActivePage(*page);
}

int CMainPropertySheet::DoModal() {
    const int answer = CPropertySheet::DoModal();
    uint32_t effects = kNoEffect;
    for (const auto& page : m_ownPages) effects |= answer == IDOK ? page->Commit() : page->Abandon();
    RunPreferenceEffects(effects);
    return answer;
}

bool CMainPropertySheet::NeedsEmailTest() const { return (m_email->IsChanged() || m_delivery->TurnsEmailOn()) && !m_email->IsTested(); }

BOOL CMainPropertySheet::OnHelpInfo(HELPINFO&) {
    WinHelp(kHelpTopic);
    return TRUE;
}
