#include "ravolt/frame/Closing.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/MessageBoxHook.h"
#include "platform/ui/include/WinApp.h"
#include "quillmod/include/Quillmod.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/UnsavedValues.h"
#include "ravolt/depth/PenaltyBox.h"
#include "ravolt/export/DataTestRun.h"
#include "ravolt/frame/AlarmDelivery.h"
#include "ravolt/frame/Connection.h"
#include "ravolt/frame/ConnectionDialogs.h"
#include "ravolt/frame/CpuPanel.h"
#include "ravolt/frame/CustomColors.h"
#include "ravolt/frame/DaskelWatch.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/FrameBars.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/Workspace.h"
#include "ravolt/frame/WorkspaceDialogs.h"
#include "ravolt/quotes/SelectCleardownFields.h"

Closing::Closing(CMainFrame& frame) : FramePart(frame) {}

bool Closing::ProcessDirtyWorkspace() {
    Workspace* workspace = m_frame.m_workspace.get();
    if (!workspace || !workspace->IsDirty()) return true;
    const int choice = Prefs().m_nSavePromptChoice;
    if (choice == kAlwaysSave) return workspace->Save();
    if (choice == kNeverSave || (workspace->Name().empty() && Frame().ChildViews().empty())) {
        workspace->ForgetUnsaved();
        return true;
    }
    const std::string name = workspace->Name().empty() ? "<unnamed workspace>" : workspace->Name();
    PlaySound("SystemExclamation");
    CDlgSaveWorkspace dialog(workspace->Path().empty() ? "Save current workspace?" : Format("Save changes to %s?", name),
                             Prefs().m_nSavePromptChoice, &m_frame);
    const int answer = dialog.DoModal();
    workspace->SaveWorkspaceSaveOption(dialog.m_option);
    if (answer == IDNO) workspace->ForgetUnsaved();
    return answer == IDYES ? workspace->Save() : answer == IDNO;
}

void Closing::OnClose() {
    if (m_asking || m_bClosing) return;
    m_asking = true;
    m_frame.LeaveField();                                   // what is written there belongs to the workspace
    DataTestRun* const unattended = DataTestRun::Current(); // nobody is there to answer
    if (unattended) unattended->Stop();
    if (unattended || MayClose())
        Begin();
    else
        m_frame.m_connection->OnEndCalledOff();
    m_asking = false;
}

bool Closing::MayClose() {
    if (!m_frame.m_alarms->MayClose() || !ProcessDirtyWorkspace()) return false;
    Workspace* const workspace = m_frame.m_workspace.get();
    const bool hasDeclined = workspace && workspace->IsDirty();
    if (hasDeclined) workspace->MarkDirty(false); // what was declined is not kept by a logout that comes now
    if (AskAboutDataManager()) return true;
    if (hasDeclined && !m_bClosing) workspace->MarkDirty(true);
    return false;
}

bool Closing::AskAboutDataManager() {
    const Preferences& prefs = Prefs();
    if (!prefs.m_bCloseDmAtShutdownAskConfirmation || !m_frame.m_daskel || !DaskelWatch::FindDaskelWindow()) return true;
    CDlgCloseDmOnShutdown dialog(DaskelWatch::ServesOthers(), &m_frame);
    dialog.m_alsoClose = prefs.m_bCloseDmAtShutdown;
    dialog.m_askAgain = prefs.m_bCloseDmAtShutdownAskConfirmation;
    const int answer = dialog.DoModal();
    if (answer == IDCANCEL) return false;
    WriteProfileIntById("Connection", "Close Dm At Shutdown", dialog.m_alsoClose);
    WriteProfileIntById("Connection", "Close Dm At Shutdown Ask Confirmation", dialog.m_askAgain);
    m_endsDataManager = answer == IDYES;
    return true;
}

void Closing::CloseUnasked() {
    if (m_bClosing) return;
    SetMessageBoxHook([](const std::string& text, UINT type, int& answer) { // such as that the disk is full
        std::fputs((ToUtf8(text) + '\n').c_str(), stderr);
        answer = AnswerOfNobody(type);
        return true;
    });
    if (m_frame.m_workspace) m_frame.m_workspace->KeepUnsaved();
    Begin();
}

void Closing::Begin() {
    if (m_bClosing) return;                        // unasked, while the questions stood open
    pArkwellClient->SetParam(Param::BeginClosing); // the library begins to close; Step follows it

    const bool byPreference = Prefs().m_bCloseDmAtShutdown && !(DataTestRun::Current() && m_frame.m_daskel && m_frame.m_daskel->WasThere());
    if (Quillmod* manager = Globals().m_pQuillmod)
        manager->SetIntSetting(kSettingCloseDataManager, m_endsDataManager.value_or(byPreference));
    PrepareExit();
    m_bClosing = true;
}

void Closing::PrepareExit() {
    Cpu().Save();
    Prefs().Write();
    RetryUnsavedValues();
    m_frame.m_alarms->PrepareExit();
    CDlgSelectCleardownFields::WriteCleardownArrayToRegistry();
    Frame().SetStatusText("Exiting Ravolt...");
    if (Session().readyStepsDone && m_frame.m_workspace && !DataTestRun::Current())
        m_frame.m_workspace->Write(PathJoin(GetUserFolder(), "DefaultWorkspace.dat"));
    if (m_frame.m_toolbars) m_frame.m_toolbars->SaveState();
    WINDOWPLACEMENT placement;
    if (m_frame.GetWindowPlacement(placement)) WriteProfileBinaryById("Frame", "State", &placement, sizeof placement);
    PenaltyBox().Shutdown();
    m_frame.m_connection->CloseBoxes();
    CpuPanel::Close();
}

// The library closes in two stages; the frame goes when both are over.
void Closing::Step() {
    constexpr UINT kTimerNextDialog = 1232, kSoon = 20; // ms; many alerts' dialogs may stand open
    int& stage = Globals().m_nCloseStage;
    if (stage == 0 && pArkwellClient->GetParam(Param::BeginClosing)) {
        stage = 1;
        pArkwellClient->SetParam(Param::FinishClosing);
    } else if (stage == 1 && pArkwellClient->GetParam(Param::FinishClosing)) {
        if (CancelTopDialog()) // whoever waits for its answer still counts on his window
            return m_frame.StartTimer(
                kTimerNextDialog, kSoon, [this] { Step(); }, true);
        stage = 2;
        m_frame.FinishClose();
    }
}

void Closing::OnDestroy() {
    m_frame.m_alarms->Stop();
    pArkwellClient->Shutdown();
    if (m_frame.m_expression) m_frame.m_expression->SaveSymbolList();
    SaveCustomColors();
    CGlobalsHelper::SaveEditableSettings();
}
