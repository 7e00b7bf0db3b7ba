// The frame's share in alerts: it owns them, has their commands, and brings those that have fired to the user by sound, dialog and mail.
#pragma once
#include "ravolt/alerts/AlarmManager.h"
#include "ravolt/frame/FramePart.h"

class CDlgAlarmManager;
class MailQueue;

class AlarmDelivery : public FramePart, private AlarmObserver {
public:
    explicit AlarmDelivery(CMainFrame& frame);
    ~AlarmDelivery() override;

    void Start();        // at the first "Ready"; before it the commands are grey
    void Housekeeping(); // each second
    void OnActivated();  // of the frame
    bool MayClose();     // asks the user when closing would lose what could not be saved
    void PrepareExit();
    void Stop();

    void RefreshList(); // its times are in the zone that the user has chosen, and have dates from the next day on
    CDlgAlarmManager* List() const { return m_list.get(); }
    MailQueue* Mails() const { return m_mails.get(); }

private:
    void BindCommands();
    void OnAddAlert();
    void DumpAlerts();
    LRESULT SuggestAlertDeliveryPage(WPARAM, LPARAM);

    void OnAlarmsSaved(bool fired) override;
    void QueueMails();
    void SettleOwedMails();
    bool IsUserFree();
    LRESULT OnRequestAttention(WPARAM, LPARAM);
    void EndAttention();
    LRESULT OnAttentionEnded(WPARAM, LPARAM);
    void PlayFiredSounds();
    const CAlarm* NextToDisplay() const;
    void DisplayAlarms();

    void TellOnceIfUnsaved(bool saved, bool& told, const char* what, const std::string& path);

    std::unique_ptr<CAlarmManager> m_manager;
    std::unique_ptr<MailQueue> m_mails;
    std::unique_ptr<CDlgAlarmManager> m_list;

    std::set<std::string> m_queuedMails; // the ids that the queue has got and their alerts still carry
    ETime m_shownDay;                    // on which the list's times were last written
    std::optional<int> m_waitedSeconds;  // since an alert fired while the user was elsewhere or busy
    uint64_t m_mouseAwaited = 0;         // tick count since when only the mouse holds a dialog back
    bool m_toldAlertsUnsaved = false, m_toldMailsUnsaved = false;
    bool m_showsMailTrouble = false; // in the status bar
};
