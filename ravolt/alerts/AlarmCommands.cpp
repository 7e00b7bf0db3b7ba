#include "ravolt/alerts/AlarmCommands.h"

#include "ECommon/Globals.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "platform/ui/include/Notice.h"
#include "ravolt/alerts/AlarmCheck.h"
#include "ravolt/alerts/AlarmDialog.h"
#include "ravolt/alerts/AlarmManager.h"
#include "ravolt/alerts/AlarmSound.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/quotes/LastDay.h"

#include <algorithm>

bool IsProgramClosing() { return IsQuitting() || Globals().m_bClientClosing; }

// ---- New alerts

static bool IsWaiting(const std::string& symbol, const CAlarm& alarm) {
    if (!AlarmManager()) return false;
    const auto isSame = [&](const auto& held) { return held.second.MayFire() && held.second.WaitsForTheSameAs(alarm); };
    return std::ranges::any_of(AlarmManager()->Symbols(), [&](const CAlarmSymbol* held) {
        return CompareNoCase(held->m_strExpr, symbol) == 0 && std::ranges::any_of(held->m_alarms, isSame);
    });
}

static bool Add(const std::string& symbol, CAlarm alarm) {
    OutputDebugString(Format("RawPrice After: %x %s\n", alarm.m_dwTarget, alarm.TargetText()));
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
        CDlgAlarmManual dialog(CDlgAlarmManual::kNew, preset.symbol, alarm, preset.target, preset.parent);
        if (dialog.DoModal() != IDOK) return false;
        // Over midnight the contract may end, and its name means the next one.
        if (IsSameSymbol(dialog.Symbol(), preset.symbol) && RefusesExpired(preset)) return false;
        return Add(dialog.Symbol(), dialog.Alarm());
    }
    const AlarmCheck check = CheckAlarm(preset.symbol, preset.target, alarm, IsProgramClosing);
    if (check.complaint) {
        if (!check.complaint->text.empty()) AfxMessageBox(check.complaint->text, MB_ICONEXCLAMATION);
        return false;
    }
    if (check.presentValue) alarm.m_nCondition = alarm.SideOf(*check.presentValue);
    return IsWaiting(check.symbol, alarm) || Add(check.symbol, std::move(alarm));
}

// ---- Those that exist

struct OpenAlarm {
    AlarmState state; // that the dialog shows
    std::shared_ptr<CDlgAlarmManual> dialog;
};

static std::map<AlarmId, OpenAlarm> s_inDialog;
static std::vector<std::shared_ptr<CDlgAlarmManual>> s_answered; // they may still be in the middle of something

static void DropAnswered() {
    std::erase_if(s_answered, [](const auto& dialog) { return dialog.use_count() == 1; });
}

bool IsAlarmDialogOpen(AlarmId id) { return s_inDialog.contains(id); }
bool IsShownAsFired(AlarmId id) { return IsAlarmDialogOpen(id) && s_inDialog[id].state == AlarmState::kFired; }

// But not one in which he has begun to change it.
void CloseDialogsOfDeleted() {
    for (const auto& [id, open] : s_inDialog)
        if (!AlarmManager()->Find(id) && !open.dialog->HasEdits()) open.dialog->PostMessage(WM_CLOSE);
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
        manager.Rearm(dialog.Alarm());
    } else if (now->WaitsForTheSameAs(dialog.Alarm())) {
        manager.SetDelivery(dialog.Alarm());
    } else {
        manager.AddAlarm(dialog.Symbol(), dialog.Alarm()); // the old one is still to be delivered as it fired
    }
}

// The dialog belongs to the frame, so the list stays usable.
static void ShowAlarmDialog(AlarmId id, bool isAsked, const std::function<void()>& goThere,
                            const std::optional<CDlgAlarmManual::Unfinished>& left = {}) {
    const CAlarm* found = AlarmManager() ? AlarmManager()->Find(id) : nullptr;
    if (!found && !left) return;
    if (const auto open = s_inDialog.find(id); open != s_inDialog.end()) {
        CDlgAlarmManual& dialog = *open->second.dialog;
        if (isAsked && dialog.IsUnasked())
            dialog.GoOn(CDlgAlarmManual::kEdit, CDlgAlarmManual::kTarget);
        else if (isAsked)
            dialog.SetForegroundWindow(); // others may hide it
        return;
    }
    CAlarm shown = found ? *found : left->alarm;
    if (found) shown.m_nPriceType = AlarmManager()->PriceTypeOf(id);
    const std::string symbol = found ? AlarmManager()->SymbolOf(id)->m_strExpr : left->symbol;
    const auto mode = shown.IsPending() ? CDlgAlarmManual::kPending : CDlgAlarmManual::kTriggered;
    const auto dialog = std::make_shared<CDlgAlarmManual>(mode, symbol, shown, shown.TargetText(), Frame().GetFrameWindow());
    if (!isAsked) dialog->OpenUnasked();
    if (left) dialog->TakeOver(*left);
    s_inDialog[id] = {shown.m_state, dialog};
    dialog->WhenAnswered([=, &dialog = *dialog](int answer) {
        s_answered.push_back(s_inDialog[id].dialog);
        s_inDialog.erase(id);
        PostFunction(DropAnswered);
        const bool goesOn = answer == CDlgAlarmManual::kEdit || answer == CDlgAlarmManual::kSetAside;
        if (goesOn)
            PostFunction([=, left = dialog.Left()] { ShowAlarmDialog(id, answer == CDlgAlarmManual::kEdit, goThere, left); });
        else if (CAlarmManager* manager = AlarmManager())
            ApplyAnswer(*manager, shown, answer, dialog);
        if (dialog.WantsWorkspace()) PostFunction(goThere);
    });
    if (isAsked && !left)
        dialog->DoModal();
    else
        dialog->Create(Frame().GetFrameWindow()); // loops inside one another would end only all together
}

static void Open(AlarmId id, int32_t actions, bool isAsked) {
    const CAlarm* alarm = AlarmManager() ? AlarmManager()->Find(id) : nullptr;
    if (!alarm) return;
    const auto go = [workspace = alarm->m_strWorkspace, symbol = AlarmManager()->SymbolOf(id)->m_strExpr](int32_t where) {
        if ((where & kOpenAlertWorkspace) && !workspace.empty()) Frame().OpenWorkspace(workspace);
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
