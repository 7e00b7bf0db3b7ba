#include "ravolt/frame/AlarmDelivery.h"

#include "ECommon/GUtil.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/alerts/AlarmCommands.h"
#include "ravolt/alerts/AlarmDialog.h"
#include "ravolt/alerts/AlarmList.h"
#include "ravolt/alerts/AlarmPlace.h"
#include "ravolt/alerts/AlarmSound.h"
#include "ravolt/alerts/AlarmText.h"
#include "ravolt/alerts/AlarmTree.h"
#include "ravolt/alerts/MailQueue.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/Interruptions.h"
#include "ravolt/frame/MainFrame.h"

#include <algorithm>

AlarmDelivery::AlarmDelivery(CMainFrame& frame) : FramePart(frame) {
    BindCommands();
    OnMessage(WM_REQUEST_ATTENTION, &AlarmDelivery::OnRequestAttention);
    OnMessage(WM_ATTENTION_ENDED, &AlarmDelivery::OnAttentionEnded);
    OnMessage(WM_CHECK_ALERT_SETTINGS, &AlarmDelivery::SuggestAlertDeliveryPage);
}

AlarmDelivery::~AlarmDelivery() = default;

// ---- Start and end

void AlarmDelivery::Start() {
    if (m_manager) return;
    LoadAlertDialogState();
    m_mails = std::make_unique<MailQueue>(PathJoin(GetUserFolder(), "AlertMail.dat"),
                                          [this](MailQueue::Trouble trouble, const std::string& text) {
                                              if (trouble == MailQueue::kGivenUp) return m_frame.TellLater(text);
                                              m_showsMailTrouble = true;
                                              m_frame.SetMessageText(text);
                                          });
    m_manager = std::make_unique<CAlarmManager>(PathJoin(GetUserFolder(), "Alerts.dat"));
    m_manager->AddObserver(*this);
    if (!m_manager->Load())
        m_frame.TellLater(Format("The file of your alerts is damaged, so some of them may be missing.\nIt has been kept as\n%s",
                                 m_manager->BackupPath()));
    m_list = std::make_unique<CDlgAlarmManager>(*m_manager);
    if (m_list->WasOpen()) m_list->Show(false);
    m_frame.PostMessage(WM_CHECK_ALERT_SETTINGS);
}

bool AlarmDelivery::MayClose() {
    if (!m_manager) return true;
    if (!MayLoseEntered()) return false;
    if (m_manager->IsModified()) m_manager->Save();
    if (!m_manager->HasFailedToSave() && m_mails->IsSafe()) return true;
    return AfxMessageBox(Format("The latest changes to your alerts could not be saved in\n%s\n\nClose Ravolt anyway, and lose them?",
                                GetUserFolder()),
                         MB_YESNO | MB_DEFBUTTON2 | MB_ICONEXCLAMATION)
           == IDYES;
}

void AlarmDelivery::PrepareExit() {
    if (!m_manager) return;
    m_list->SaveState();
    SaveAlertDialogState();
}

void AlarmDelivery::Stop() {
    if (!m_manager) return;
    m_list.reset();
    m_manager->RemoveObserver(*this);
    if (m_manager->IsModified()) m_manager->Save();
    m_manager.reset();
    m_mails.reset();
}

void AlarmDelivery::Housekeeping() {
    constexpr int kSecondsBetweenSounds = 10;
    if (!m_manager || IsProgramClosing()) return;
    m_manager->RetryWhatFailed();
    m_manager->FollowDay();
    if (const ETime day = ToDisplayTime(pArkwellClient->GetServerETime()).GetDate(); std::exchange(m_shownDay, day) != day) RefreshList();
    m_mails->Step(TickCount64());
    SettleOwedMails();
    TellOnceIfUnsaved(m_mails->IsSaved(), m_toldMailsUnsaved, "The waiting alert emails", m_mails->Path());
    if (!m_mails->Size() && std::exchange(m_showsMailTrouble, false)) m_frame.SetMessageText(kIdleMessage);

    if (!m_waitedSeconds) {
        if (NextToDisplay()) m_frame.PostMessage(WM_REQUEST_ATTENTION); // it was passed over while its dialog was open
        return;
    }
    if (IsUserFree() || m_manager->Fired().empty()) return EndAttention();
    m_frame.FlashWindow();
    if (++*m_waitedSeconds % kSecondsBetweenSounds == 0) PlayFiredSounds();
}

// ---- Commands

void AlarmDelivery::BindCommands() {
    const auto bind = [this](UINT id, auto action, bool needsData = false) {
        const auto possible = [this, needsData] { return m_manager && (!needsData || m_frame.IsReady()); };
        BindCommand(id, id, CN_COMMAND, [=](UINT) {
            if (possible()) action();
            return TRUE;
        });
        BindUpdate(id, id, [=](CCmdUI& ui) { ui.Enable(possible()); });
    };
    const auto confirmed = [this](const std::string& question) {
        return AfxMessageBox(question, MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES && m_manager;
    };

    bind(ID_ADD_ALERT, [this] { OnAddAlert(); });
    bind(
        ID_DUMP_ALERTS, [this] { DumpAlerts(); }, true);
    bind(ID_VIEW_ALERTS, [this] { m_list->Open(false); });
    bind(ID_FIND_ALERT_LIST, [this] { m_list->Open(true); });
    bind(ID_BACK_UP_ALERTS, [this] {
        m_toldAlertsUnsaved = false; // who asks for it is told each time
        m_manager->Save();
        const size_t count = m_manager->Select(true).size() + m_manager->Select(false).size();
        if (!m_manager->HasFailedToSave()) m_frame.SetNote(Format("Alerts saved: %zu, in %s", count, m_manager->Path()));
    });
    bind(ID_DELETE_PENDING_ALERTS, [=, this] {
        if (confirmed("Delete all pending alerts?")) m_manager->DeleteAllPending();
    });
    const auto deleteTriggered = [=, this](const std::string& question) {
        const std::vector<AlarmId> triggered = m_manager->Select(false); // one that fires while the question stands is still to be seen
        const auto unseen = std::ranges::count_if(triggered, [this](AlarmId id) { return IsUnseen(*m_manager, id); });
        const std::string warning = unseen ? Format("\n\n%td of them you haven't seen yet.", unseen) : "";
        if (!confirmed(question + warning)) return false;
        m_manager->DeleteAlarms(triggered);
        return true;
    };
    bind(ID_DELETE_TRIGGERED_ALERTS, [=] { deleteTriggered("Delete all triggered alerts?"); });
    bind(ID_DELETE_ALL_ALERTS, [=, this] {
        if (deleteTriggered("Permanently delete all alerts?")) m_manager->DeleteAllPending();
    });
}

// Its stock is meant then. Who has only pulled it aside by its title means the main window's.
static const CDlgAlarmManual* ClickedDialog() {
    const CWnd* focus = CWnd::GetFocus();
    const auto* dialog = dynamic_cast<const CDlgAlarmManual*>(focus ? focus->GetTopLevelParent() : nullptr);
    if (!dialog) return nullptr;
    CPoint place = PressPlace();
    dialog->ScreenToClient(place);
    return dialog->GetClientRect().PtInRect(place) ? dialog : nullptr;
}

void AlarmDelivery::OnAddAlert() {
    const CAlarm* another = m_list->Tree() ? m_list->Tree()->InHand() : nullptr;
    const CDlgAlarmManual* dialog = ClickedDialog();
    CView* top = m_frame.GetTopView();
    if (!another && !dialog && top && top->OnCmdMsg(ID_ADD_ALERT, CN_COMMAND)) return; // it has a symbol of its own
    if (m_frame.m_interruptions->TellRefusal()) return;
    AlarmPreset preset{.field = int16_t(Prefs().m_nAlertFieldIxDefault)};
    if (another) {
        preset.symbol = m_manager->SymbolOf(another->m_id)->m_strExpr;
        if (!NamesPosition(preset.symbol)) preset.lastDay = another->m_lastDay;
    } else if (dialog) {
        preset.symbol = dialog->Symbol();
        preset.lastDay = dialog->Alarm().m_lastDay;
    } else {
        m_frame.GetToolbarExpression(preset.symbol, true, false);
        preset.lastDay = LastDayOfLinked(preset.symbol);
    }
    m_frame.AskNewAlarm(preset);
}

void AlarmDelivery::DumpAlerts() {
    const std::string path = TempFile("AlertList");
    if (!path.empty() && WriteWholeFile(path, DumpToText(m_manager->Symbols())))
        GUtil::OpenInNotepad(path);
    else
        TellUnsaved("The list of alerts", path);
}

LRESULT AlarmDelivery::SuggestAlertDeliveryPage(WPARAM, LPARAM) {
    if (IsProgramClosing() || Prefs().m_bDoDialogAlert || Prefs().m_bDoEmailAlert) return 0;
    if (AfxMessageBox(
            "We suggest you visit the Alert Delivery\r\nproperty page and confirm those settings.\r\n\r\nWould you like to do that now?",
            MB_YESNO | MB_ICONASTERISK, "Suggest You Confirm Alert Delivery Preferences")
        == IDYES)
        m_frame.PostMessage(WM_SHOW_DELIVERY_OPTIONS);
    return 0;
}

// ---- Alerts that have fired

// Nothing is delivered before it is on disk, or saving has at least been tried.
void AlarmDelivery::OnAlarmsSaved(bool fired) {
    TellOnceIfUnsaved(!m_manager->HasFailedToSave(), m_toldAlertsUnsaved, "The alerts", m_manager->Path());
    CloseDialogsOfDeleted();
    if (!fired) return;
    QueueMails();
    m_frame.PostMessage(WM_REQUEST_ATTENTION);
}

// An alert owes its mail until the queue's file has it. After a crash in between, the queue knows the mail by its id.
void AlarmDelivery::QueueMails() {
    std::vector<MailMessage> messages;
    for (const AlarmId id : m_manager->OwingMail())
        if (const CAlarm& alarm = *m_manager->Find(id); m_queuedMails.insert(alarm.m_strOwedMail).second)
            messages.push_back(BuildAlarmMail(*m_manager->SymbolOf(id), alarm));
    if (!messages.empty()) m_mails->Add(std::move(messages));
    SettleOwedMails();
}

void AlarmDelivery::SettleOwedMails() {
    if (!m_mails->IsSafe()) return;
    for (const AlarmId id : std::set(m_manager->OwingMail()))
        if (m_queuedMails.contains(m_manager->Find(id)->m_strOwedMail)) m_manager->MarkMailQueued(id);
    m_queuedMails.clear();
}

// Over night the screen would fill with dialogs. One that opens in the way of a click takes it, but a restless mouse doesn't keep it away.
bool AlarmDelivery::IsUserFree() {
    constexpr uint64_t kLongestWait = 900; // ms; it is asked each second
    const CAlarm* next = m_manager ? NextToDisplay() : nullptr;
    const bool isRoom = next ? IsRoomToTell(next->m_id) : IsRoomForFired(0);
    if (!isRoom || !m_frame.m_interruptions->AreWelcome()) return m_mouseAwaited = 0, false;
    if (!m_mouseAwaited) m_mouseAwaited = TickCount64();
    return !IsMouseMoving() || TickCount64() - m_mouseAwaited > kLongestWait;
}

LRESULT AlarmDelivery::OnRequestAttention(WPARAM, LPARAM) {
    if (!m_manager || m_manager->Fired().empty()) return 0;
    if (IsUserFree()) return DisplayAlarms(), 0;
    if (!m_waitedSeconds) m_frame.SetIcon(LoadIcon("ravolt-alert"));
    m_waitedSeconds = 0;
    PlayFiredSounds();
    return 0;
}

void AlarmDelivery::OnActivated() {
    if (m_waitedSeconds && IsUserFree()) EndAttention();
}

void AlarmDelivery::RefreshList() {
    if (AlarmTree* tree = m_list ? m_list->Tree() : nullptr) tree->RefreshTimes();
}

void AlarmDelivery::EndAttention() {
    m_waitedSeconds.reset();
    if (m_frame.IsIconic() && IsUserFree()) m_frame.ShowWindow(SW_RESTORE);
    m_frame.PostMessage(WM_ATTENTION_ENDED);
}

LRESULT AlarmDelivery::OnAttentionEnded(WPARAM, LPARAM) {
    if (!m_waitedSeconds) m_frame.SetIcon(LoadIcon("ravolt"));
    DisplayAlarms();
    return 0;
}

void AlarmDelivery::PlayFiredSounds() {
    if (!Prefs().m_bDoSoundAlert) return;
    std::set<std::string> played;
    for (const AlarmId id : m_manager->Fired())
        if (const CAlarm& alarm = *m_manager->Find(id);
            alarm.Delivers(ALARM_EVENT_SOUND) && !IsShownAsFired(id) && played.insert(alarm.m_strSound).second)
            PlayAlertSound(alarm);
}

// Those of today come first, as he can still act on them. Of each day it is the oldest.
const CAlarm* AlarmDelivery::NextToDisplay() const {
    const auto turn = [](const CAlarm& alarm) { return std::pair(!alarm.HasFiredToday(), alarm.m_tTriggered); };
    const CAlarm* next = nullptr;
    for (const AlarmId id : m_manager->Fired())
        if (const CAlarm* alarm = m_manager->Find(id); !IsShownAsFired(id) && (!next || turn(*alarm) < turn(*next))) next = alarm;
    return next;
}

// One after another. While he goes on beside an open dialog, the next comes, too: he may leave the first for hours. The answer to one
// dialog is a key or click, too, and the next may be meant for something else.
void AlarmDelivery::DisplayAlarms() {
    const HWND frame = m_frame.m_hWnd;
    while (m_manager && !IsProgramClosing() && NextToDisplay()) {
        if (!IsUserFree()) {
            m_waitedSeconds = 0;
            break;
        }
        const CAlarm alarm = *NextToDisplay();
        m_mouseAwaited = 0;
        if (alarm.Delivers(ALARM_EVENT_SOUND)) PlayAlertSound(alarm);
        if (alarm.ShowsDialog())
            TellFired(alarm.m_id);
        else
            m_manager->MarkSeen(alarm.m_id);
        if (!IsWindow(frame)) return; // and this object has gone with it
    }
}

// ---- Trouble

void AlarmDelivery::TellOnceIfUnsaved(bool saved, bool& told, const char* what, const std::string& path) {
    if (!std::exchange(told, !saved) && !saved)
        m_frame.TellLater(Format("%s could not be saved in\n%s\n\nRavolt keeps them and goes on trying.", what, path));
}
