// The members of the application that know the classes of its windows.
#include "brimlet/app/ChildFrame.h"
#include "brimlet/app/GlimberApplication.h"
#include "brimlet/app/MainFrame.h"
#include "brimlet/base/commands.h"
#include "brimlet/dialogs/AboutDialog.h"
#include "brimlet/dialogs/SettingsPage.h"
#include "brimlet/documents/GlimberDocManager.h"
#include "brimlet/list/GlimberView.h"
#include "brimlet/story/AlertPopup.h"
#include "brimlet/story/PreviewPane.h"

void CGlimberApplication::AddTemplates() {
    using Template = CGlimberDocTemplate;
    AddDocTemplate(std::make_unique<Template>(Template::Kind::HeadlineList, MakeFrame<CChildFrame>(), MakeView<CGlimberView>()));
    AddDocTemplate(std::make_unique<Template>(Template::Kind::Preview, MakeFrame<CChildFrame>(), MakeView<CPreviewPane>()));
}

void CGlimberApplication::BindWindowCommands() {
    constexpr std::pair<UINT, void (*)()> kDialogs[] = {{ID_SETTINGS, ShowSettingsSheet}, {ID_APP_ABOUT, ShowAbout}};
    for (const auto& [id, show] : kDialogs)
        BindCommand(id, id, CN_COMMAND, [show](UINT) {
            show();
            return TRUE;
        });
}

bool CGlimberApplication::CreateMainFrame() {
    auto* frame = new CMainFrame;
    if (!frame->LoadFrame(IDR_MAINFRAME)) return false;
    m_pMainWnd = frame;
    frame->DragAcceptFiles();
    return true;
}

void CGlimberApplication::ShowMainFrame() { static_cast<CMainFrame*>(m_pMainWnd)->ShowAsLeft(); }
void CGlimberApplication::ShowStoredFilter() { static_cast<CMainFrame*>(m_pMainWnd)->FilterBar().SetFilter(FilterValuesOf({})); }
void CGlimberApplication::AwaitQuery() { static_cast<CMainFrame*>(m_pMainWnd)->FilterBar().SelectSymbols(); }

void CGlimberApplication::ShowAlert(CView& list, NewsCursor& headlines) {
    if (!m_alertPopup) m_alertPopup = std::make_shared<CAlertPopup>();
    if (m_alertPopup->m_hWnd || m_alertPopup->Create()) m_alertPopup->AddAlerts(list, headlines);
}

void CGlimberApplication::ForgetAlertView(CView& list) {
    if (m_alertPopup) m_alertPopup->RemoveView(list);
}

void CGlimberApplication::ForgetAlerts(std::span<const int32_t> headlines) {
    if (m_alertPopup) m_alertPopup->RemoveHeadlines(headlines);
}

void CGlimberApplication::TellAlertPopup(SettingId changed) {
    if (m_alertPopup) m_alertPopup->OnSettingChanged(changed);
}
