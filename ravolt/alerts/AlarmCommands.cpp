#include "ravolt/alerts/AlarmCommands.h"

#include "ECommon/Globals.h"
#include "platform/core/include/File.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "platform/ui/include/Notice.h"
#include "ravolt/alerts/AlarmCheck.h"
#include "ravolt/alerts/AlarmDialog.h"
#include "ravolt/alerts/AlarmManager.h"
#include "ravolt/alerts/AlarmPlace.h"
#include "ravolt/alerts/AlarmSound.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"

#include <algorithm>

bool IsProgramClosing() { return IsQuitting() || Globals().m_bClientClosing; }

// ---- Their dialogs, which block nothing: he may turn to another window, and enter an alert there

struct OpenAlarm {
    AlarmId id; // 0 for a new one
    CDlgAlarmManual::Mode mode;
    std::shared_ptr<CDlgAlarmManual> dialog;
};

static std::vector<OpenAlarm> s_open;
static std::vector<std::shared_ptr<CDlgAlarmManual>> s_answered; // they may still be in the middle of something

static void DropAnswered() {
    std::erase_if(s_answered, [](const auto& dialog) { return dialog.use_count() == 1; });
}

static CDlgAlarmManual* FindOpen(AlarmId id, CDlgAlarmManual::Mode mode) {
    const auto open = std::ranges::find_if(s_open, [=](const OpenAlarm& of) { return of.id == id && of.mode == mode; });
    return open == s_open.end() ? nullptr : open->dialog.get();
}

static void OpenDialog(const OpenAlarm& alarm, const std::function<void(int answer)>& onAnswer) {
    s_open.push_back(alarm);
    alarm.dialog->WhenAnswered([=, dialog = alarm.dialog.get()](int answer) {
        const auto open = std::ranges::find(s_open, dialog, [](const OpenAlarm& of) { return of.dialog.get(); });
        s_answered.push_back(std::move(open->dialog));
        s_open.erase(open);
        PostFunction(DropAnswered);
        onAnswer(answer);
    });
    alarm.dialog->Create(Frame().GetFrameWindow()); // so that none goes with another
}

bool IsShownAsFired(AlarmId id) { return FindOpen(id, CDlgAlarmManual::kTriggered); }
bool IsUnseen(const CAlarmManager& manager, AlarmId id) { return manager.Fired().contains(id) && !IsShownAsFired(id); }

bool IsEnteringAlarm() {
    const auto hasKeys = [](const OpenAlarm& open) {
        return open.mode != CDlgAlarmManual::kTriggered && open.dialog.get() == CWnd::GetActiveWindow();
    };
    return std::ranges::any_of(s_open, hasKeys);
}

bool MayLoseEntered() {
    std::string titles;
    std::shared_ptr<CDlgAlarmManual> last;
    for (const OpenAlarm& open : s_open)
        if (open.dialog->HasEdits() || (!open.id && !open.dialog->GetDlgItemText(CDlgAlarmManual::kTarget).empty()))
            titles += open.dialog->GetWindowText() + "\n", last = open.dialog;
    const std::string question = "What stands in\n\n" + titles + "\nisn't stored yet. Close Ravolt anyway, and lose it?";
    if (!last || AfxMessageBox(question, MB_YESNO | MB_DEFBUTTON2 | MB_ICONEXCLAMATION) == IDYES) return true;
    if (last->m_hWnd) last->BringForward();
    return false;
}

// But not one in which he has begun to change it.
void CloseDialogsOfDeleted() {
    for (const OpenAlarm& open : s_open)
        if (open.id && !AlarmManager()->Find(open.id) && !open.dialog->HasEdits()) open.dialog->PostMessage(WM_CLOSE);
}

// At once, or one that fires again this moment would count as shown.
void CloseFiredDialog(AlarmId id) {
    if (CDlgAlarmManual* open = FindOpen(id, CDlgAlarmManual::kTriggered); open && !open->HasEdits()) open->SendMessage(WM_CLOSE);
}

// ---- New alerts

static bool IsWaiting(const std::string& symbol, const CAlarm& alarm) {
    if (!AlarmManager()) return false;
    const auto isSame = [&](const auto& held) { return held.second.MayFire() && held.second.WaitsForTheSameAs(alarm); };
    return std::ranges::any_of(AlarmManager()->Symbols(), [&](const CAlarmSymbol* held) {
        return CompareNoCase(held->m_strExpr, symbol) == 0 && std::ranges::any_of(held->m_alarms, isSame);
    });
}

static bool Add(const std::string& symbol, CAlarm alarm) {
    OutputDebugString(Format("RawPrice After: %x %s\n", alarm.m_dwTarget, alarm.TargetText(symbol)));
    return AlarmManager() && AlarmManager()->AddAlarm(symbol, std::move(alarm));
}

static bool RefusesExpired(const AlarmPreset& preset) {
    if (!LastDay(preset.lastDay).IsOver()) return false;
    ShowNotice(GetSymbolWithoutPrefix(preset.symbol) + " has expired.");
    return true;
}

bool AskNewAlarm(const AlarmPreset& preset) {
    if (!AlarmManager() || RefusesExpired(preset)) return false;
    CAlarm alarm = CAlarm::WithDefaults();
    alarm.m_nField = preset.field;
    alarm.m_nCondition = preset.atOrBelow ? kAtOrBelow : kAtOrAbove;
    alarm.m_strSound = GetDefaultAlertSound();
    alarm.m_strWorkspace = Frame().GetWorkspacePath();
    if (preset.ask) {
        const auto dialog = std::make_shared<CDlgAlarmManual>(CDlgAlarmManual::kNew, preset.symbol, alarm, preset.target);
        if (preset.isPresentValue) dialog->LetTargetFollowField();
        OpenDialog({0, CDlgAlarmManual::kNew, dialog}, [preset, &dialog = *dialog](int answer) {
            // Over midnight the contract may end, and its name means the next one.
            if (answer == IDOK && !(IsSameSymbol(dialog.Symbol(), preset.symbol) && RefusesExpired(preset)))
                Add(dialog.Symbol(), dialog.Alarm());
        });
        return false;
    }
    const AlarmCheck check = CheckAlarm(preset.symbol, preset.target, alarm);
    if (check.complaint) {
        if (!check.complaint->text.empty()) AfxMessageBox(check.complaint->text, MB_ICONEXCLAMATION);
        return false;
    }
    if (check.presentValue) {
        alarm.m_nCondition = alarm.SideOf(preset.target, *check.presentValue);
        (void)alarm.SetTarget(preset.target); // which is rounded to its side
    }
    return IsWaiting(check.symbol, alarm) || Add(check.symbol, std::move(alarm));
}

// ---- Those that exist

// What he has left alone in the dialog is as it is now: the preferences change all alerts at once.
static CAlarm WithPresentDelivery(CAlarm answered, const CAlarm& shown, const CAlarm& now) {
    for (const AlarmEvent event : {ALARM_EVENT_DIALOG, ALARM_EVENT_SOUND, ALARM_EVENT_EMAIL})
        if (answered.Delivers(event) == shown.Delivers(event)) answered.SetDelivery(event, now.Delivers(event));
    return answered;
}

// While the dialog was open, the alert may have fired, been rearmed or gone.
static void ApplyAnswer(CAlarmManager& manager, const CAlarm& shown, int answer, const CDlgAlarmManual& dialog) {
    const CAlarm* now = manager.Find(shown.m_id);
    if (!now) {
        if (answer != IDCANCEL) manager.AddAlarm(dialog.Symbol(), dialog.Alarm());
        return;
    }
    const bool hasFiredMeanwhile = !now->IsPending() && (shown.IsPending() || now->m_tTriggered != shown.m_tTriggered);
    if (answer == IDCANCEL) {
        if (!hasFiredMeanwhile && !IsProgramClosing()) manager.MarkSeen(shown.m_id);
    } else if (!hasFiredMeanwhile) {
        manager.Rearm(WithPresentDelivery(dialog.Alarm(), shown, *now));
    } else if (now->WaitsForTheSameAs(dialog.Alarm())) {
        manager.SetDelivery(dialog.Alarm());
    } else {
        manager.AddAlarm(dialog.Symbol(), dialog.Alarm()); // the old one is still to be delivered as it fired
    }
}

static CAlarm AsShown(AlarmId id) {
    CAlarm shown = *AlarmManager()->Find(id);
    shown.m_nPriceType = AlarmManager()->PriceTypeOf(id);
    return shown;
}

static std::shared_ptr<CDlgAlarmManual> MakeDialog(CDlgAlarmManual::Mode mode, const CAlarm& shown) {
    const CAlarmSymbol& symbol = *AlarmManager()->SymbolOf(shown.m_id);
    return std::make_shared<CDlgAlarmManual>(mode, symbol.m_strExpr, shown, shown.TargetText(symbol.m_strExpr), symbol.m_strTitle);
}

static void ShowAlarmDialog(AlarmId id, bool isAsked, const std::function<void()>& goThere) {
    const CAlarm shown = AsShown(id);
    const auto mode = shown.IsPending() ? CDlgAlarmManual::kPending : CDlgAlarmManual::kTriggered;
    if (CDlgAlarmManual* open = FindOpen(id, mode)) {
        if (isAsked) open->BringForward();
        return;
    }
    const auto dialog = MakeDialog(mode, shown);
    dialog->m_takesKeys = isAsked;
    OpenDialog({id, mode, dialog}, [=, &dialog = *dialog](int answer) {
        if (CAlarmManager* manager = AlarmManager()) ApplyAnswer(*manager, shown, answer, dialog);
        if (dialog.WantsWorkspace()) PostFunction(goThere);
    });
}

static void Open(AlarmId id, int32_t actions, bool isAsked) {
    const CAlarm* alarm = AlarmManager() ? AlarmManager()->Find(id) : nullptr;
    if (!alarm) return;
    const auto go = [workspace = alarm->m_strWorkspace, symbol = AlarmManager()->SymbolOf(id)->m_strExpr](int32_t where) {
        if ((where & kOpenAlertWorkspace) && !workspace.empty()) {
            Frame().OpenWorkspace(workspace);
            if (FileExists(workspace) && CompareNoCase(Frame().GetWorkspacePath(), workspace) != 0) return; // he stays in his own
        }
        if (where & kOpenAlertSymbol) Frame().ShowExpressionInToolbar(symbol, {.apply = true});
    };
    go(actions);
    const auto goThere = [go] {
        if (!IsProgramClosing()) go(kOpenAlertWorkspace | kOpenAlertSymbol);
    };
    if (actions & kOpenAlertDialog) ShowAlarmDialog(id, isAsked, goThere);
}

void ShowAlarm(AlarmId id, int32_t actions) { Open(id, actions, true); }
void TellFired(AlarmId id) { Open(id, kOpenAlertDialog, false); }
bool IsRoomToTell(AlarmId id) { return IsRoomForFired(MakeDialog(CDlgAlarmManual::kTriggered, AsShown(id))->HeadlineWidth()); }
