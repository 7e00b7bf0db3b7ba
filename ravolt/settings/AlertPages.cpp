#include "ravolt/settings/AlertPages.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Edit.h"
#include "ravolt/alerts/AlarmManager.h"
#include "ravolt/alerts/AlarmSound.h"
#include "ravolt/settings/MainPropertySheet.h"

using namespace dlg;
using P = Preferences;

// ---- Management

static constexpr struct {
    UINT id;
    const char* text;
    AlertOpenAction action;
} kOpenActions[] = {
    {1075, "Display Dialog", kOpenAlertDialog}, {1076, "Go to Workspace", kOpenAlertWorkspace}, {1077, "Show Symbol", kOpenAlertSymbol}};

static std::vector<DlgRow> ManagementRows() {
    const auto days = [](UINT id, AlertStatePlace place) {
        return Number(
            id, "", [place](PreferenceDraft& draft) -> int32_t& { return draft[&P::m_alertState][place]; }, 0, 1000);
    };
    std::vector<DlgRow> rows = {Group("Alerts"),
                                Line("Delete After"),
                                days(1073, kKeepPendingDays).Spin(1041),
                                Label(kNoId, "Days (0 keeps them)"),
                                Group("Triggered Alerts"),
                                Line("Delete After"),
                                days(1074, kKeepTriggeredDays).Spin(1042),
                                Label(kNoId, "Days (0 keeps them)"),
                                Group("What should Ravolt do when you double-click on an Alert in the Alert List?", kDescription)};
    for (const auto& row : kOpenActions) rows.push_back(Check(row.id, row.text));
    return rows;
}

CMainPropertyPage_AlertManagement::CMainPropertyPage_AlertManagement()
    : PreferencePage(kAlertManagementPage, 103, "Alert Management", ManagementRows()) {}

void CMainPropertyPage_AlertManagement::DoDataExchange(CDataExchange& dx) {
    PreferencePage::DoDataExchange(dx);
    int32_t& actions = m_draft[&P::m_alertState][kAlertOpenActions];
    int32_t chosen = 0;
    for (const auto& row : kOpenActions) {
        int32_t checked = (actions & row.action) != 0;
        DDX_Check(dx, row.id, checked);
        if (checked) chosen |= row.action;
    }
    actions = chosen ? chosen : kOpenAlertDialog; // a double click always does something
}

// ---- Delivery

constexpr UINT kByDialog = 1682, kBySound = 1060, kSoundFile = 1153, kPreview = 1156, kBrowse = 1154, kByEmail = 1680;
constexpr UINT kFirstVisitTimer = 1, kFirstVisitMs = 200;

static std::vector<DlgRow> DeliveryRows() {
    return {Explanation("What should Ravolt do when an alert is triggered?  This page sets the default actions for new alerts. When adding "
                        "an action, you will be asked whether to make existing alerts perform it also."),
            Group("On the Screen"),
            Check(kByDialog, "Display a dialog", Drafted(&P::m_bDoDialogAlert)),
            Check(kBySound, "Play a sound", Drafted(&P::m_bDoSoundAlert)).If(kByDialog),
            Text(kSoundFile, ""),
            Push(kBrowse, "Browse..."),
            Push(kPreview, "Preview"),
            Group("By Email"),
            Check(kByEmail, "Send email. (Place any custom message text below)", Drafted(&P::m_bDoEmailAlert)),
            Memo(1335, "", Drafted(&P::m_strMailMemo)).Style(ES_WANTRETURN).If(kByEmail)};
}

static void OfferToExistingAlerts(AlarmEvent event, const char* kind, const char* caption) {
    if (!AlarmManager() || AlarmManager()->AllDeliverBy(event)) return;
    const std::string question = Format(
        "Delivery of alerts by %s is enabled globally,\r\nand this will be the default behavior for alerts\r\ncreated in the "
        "future.\r\n\r\n"
        "However, some existing alerts now have this option\r\nturned off.\r\n\r\nWould you like to change all the existing alerts,\r\nso "
        "that they use %s delivery also?",
        kind, kind);
    if (AfxMessageBox(question, MB_YESNO | MB_ICONASTERISK, caption) == IDYES && AlarmManager()) AlarmManager()->DeliverAllBy(event);
}

CMainPropertyPage_AlertDelivery::CMainPropertyPage_AlertDelivery()
    : PreferencePage(kAlertDeliveryPage, 1592, "Alert Delivery", DeliveryRows()) {
    OnCommand(kByDialog, &CMainPropertyPage_AlertDelivery::OnDialog);
    OnCommand(kBySound, &CMainPropertyPage_AlertDelivery::OnSound);
    OnCommand(kByEmail, &CMainPropertyPage_AlertDelivery::OnEmail);
    OnCommand(kPreview, &CMainPropertyPage_AlertDelivery::OnPreview);
    OnCommand(kBrowse, &CMainPropertyPage_AlertDelivery::OnBrowse);
}

BOOL CMainPropertyPage_AlertDelivery::OnInitDialog() {
    PreferencePage::OnInitDialog();
    SetDlgItemText(kSoundFile, GetDefaultAlertSound());
    ShowIcon(kPreview, "play-sound");
    EnableSound();
    return TRUE;
}

// The delivered sound is kept as an empty text, and stays so until the user names another.
void CMainPropertyPage_AlertDelivery::DoDataExchange(CDataExchange& dx) {
    PreferencePage::DoDataExchange(dx);
    if (!dx.m_bSaveAndValidate || dx.failed) return;
    std::string file;
    DDX_Text(dx, kSoundFile, file);
    file = Trim(file);
    const bool isOther = file != GetDefaultAlertSound();
    const std::string refusal = isOther && GetDlgItem(kSoundFile)->IsWindowEnabled() ? RefuseAlertSound(file) : "";
    if (!refusal.empty()) return dx.Fail(refusal);
    m_draft[&P::m_strDefaultAlertSound] = isOther ? file : Prefs().m_strDefaultAlertSound;
}

void CMainPropertyPage_AlertDelivery::EnableSound() {
    Enable({kSoundFile, kBrowse, kPreview}, IsDlgButtonChecked(kByDialog) && IsDlgButtonChecked(kBySound));
}

void CMainPropertyPage_AlertDelivery::OnSetActive() {
    if (!Prefs().m_bAlertDeliveryPageVisited) SetTimer(kFirstVisitTimer, kFirstVisitMs, [this] { OnFirstVisit(); });
}

// Who sees the page for the first time is asked as if he had just checked what is checked.
void CMainPropertyPage_AlertDelivery::OnFirstVisit() {
    if (!IsWindowVisible()) return;
    KillTimer(kFirstVisitTimer);
    Prefs().m_bAlertDeliveryPageVisited = 1;
    StorePreference(&P::m_bAlertDeliveryPageVisited);
    OnDialog();
    OnEmail();
}

void CMainPropertyPage_AlertDelivery::OnDialog() {
    if (IsDlgButtonChecked(kByDialog))
        OfferToExistingAlerts(ALARM_EVENT_DIALOG, "dialog", "Enable Dialog Delivery of All Existing Alerts?");
    OnSound();
}

void CMainPropertyPage_AlertDelivery::OnSound() {
    EnableSound();
    if (IsDlgButtonChecked(kByDialog) && IsDlgButtonChecked(kBySound))
        OfferToExistingAlerts(ALARM_EVENT_SOUND, "sound", "Enable Sound for All Existing Alerts?");
}

void CMainPropertyPage_AlertDelivery::OnEmail() {
    if (!IsDlgButtonChecked(kByEmail)) return;
    OfferToExistingAlerts(ALARM_EVENT_EMAIL, "email", "Enable Email Delivery for All Existing Alerts?");
    if (AfxMessageBox("Be sure to configure and test your email settings.\r\nWould you like to do that now?", MB_YESNO) == IDYES)
        static_cast<CMainPropertySheet*>(GetSheet())->SelectPageById(kEmailPage);
}

void CMainPropertyPage_AlertDelivery::OnPreview() { TryAlertSound(GetDlgItemText(kSoundFile)); }

void CMainPropertyPage_AlertDelivery::OnBrowse() {
    if (std::string file = GetDlgItemText(kSoundFile); BrowseForSoundFile(file)) SetDlgItemText(kSoundFile, file);
}
