// What the user does with one alert through its dialog, and the commands of the alert list.
#pragma once
#include "ravolt/alerts/Alarm.h"

class CAlarmManager;
struct AlarmPreset;

// clang-format off
enum AlarmCommand : UINT {
    ID_ALERT_DELETE = 32891, ID_ALERT_DISPLAY = 32892, ID_ALERT_COLORS = 32994, ID_ALERT_FONT = 32995, ID_ALERT_TRIGGER = 33237,
    ID_ALERT_REARM = 33246
};
enum AlarmMenu : UINT { kPendingAlertMenu = 561, kTriggeredAlertMenu = 563, kAlertSymbolMenu = 576, kAlertListMenu = 594 };
// clang-format on
constexpr UINT kAlertHelpTopic = 14;

bool AskNewAlarm(const AlarmPreset& preset); // windows call it through Frame()

// `actions` are bits of AlertOpenAction. What the user does in the dialog is applied, and an alert that had fired counts as seen.
void ShowAlarm(AlarmId id, int32_t actions);
void TellFired(AlarmId id);    // in its dialog, which he hasn't asked for
bool IsRoomToTell(AlarmId id); // beside the dialogs of others
void CloseDialogsOfDeleted();
void CloseFiredDialog(AlarmId id); // as it waits again
bool IsShownAsFired(AlarmId id);
bool IsUnseen(const CAlarmManager& manager, AlarmId id); // fired, and no dialog has told of it
bool IsEnteringAlarm();                                  // a new one, or changes of one that waits
bool MayLoseEntered();                                   // asks when one has been written and not stored
bool IsProgramClosing();                                 // dialogs then end by themselves, unseen
