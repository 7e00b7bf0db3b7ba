#include "ravolt/alerts/AlarmText.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/PageAddress.h"

MailMessage BuildAlarmMail(const CAlarmSymbol& symbol, const CAlarm& alarm) {
    const std::string time = alarm.TriggerTimeText();
    const std::string description = Format("%s %s %s %s at %s  %s", symbol.m_strExpr, alarm.GetFieldName(), alarm.GetConditionText(),
                                           alarm.TargetText(symbol.m_strExpr), time.empty() ? "<time>" : time, alarm.m_strComment);
    std::string body = Format("Desc: %s\n", description);
    if (!alarm.m_strEmailMemo.empty()) body += Format("Tag: %s\n", alarm.m_strEmailMemo);
    body += Format("Link: %s\n", AimAtMarket(FillTemplate(NamedUrl("EMAIL_LINK_TO_SYMBOL_S"), {UrlEncode(symbol.m_strExpr)})));
    return {.subject = Format("Ravolt(tm) Alarm! %s", description), .body = body, .id = alarm.m_strOwedMail, .time = Now()};
}

static std::string DateTimeText(ETime time) {
    if (time == ETime()) return "";
    int year, month, day, hours, minutes, seconds;
    time.GetYMD(year, month, day);
    time.GetHMS(hours, minutes, seconds);
    return Format("%04d/%02d/%02d %02d:%02d:%02d", year, month, day, hours, minutes, seconds);
}

static std::string DeliveryText(const CAlarm& alarm) {
    constexpr std::pair<AlarmEvent, const char*> kWords[] = {
        {ALARM_EVENT_DIALOG, "POPUPDIALOG"}, {ALARM_EVENT_EMAIL, "EMAIL"}, {ALARM_EVENT_SOUND, "SOUND"}};
    std::string text;
    for (const auto& [event, word] : kWords)
        if (alarm.Delivers(event)) text += (text.empty() ? "" : " + ") + std::string(word);
    return text;
}

static std::string DumpAlarm(const CAlarmSymbol& symbol, const CAlarm& alarm) {
    const auto yesNo = [](bool yes) { return yes ? "YES" : "NO"; };
    const std::pair<const char*, std::string> lines[] = {
        {"ALERTFIELD", alarm.GetFieldName()},
        {"ALERTWHEN", alarm.m_nCondition == kAtOrAbove   ? "ATORABOVE"
                      : alarm.m_nCondition == kAtOrBelow ? "ATORBELOW"
                                                         : "?"},
        {"TARGET", alarm.TargetText(symbol.m_strExpr)},
        {"ONTRIGGERDO", DeliveryText(alarm)},
        {"WORKSPACE", alarm.m_strWorkspace},
        {"DATETIME", DateTimeText(alarm.m_tCreated)},
        {"TRIGGER", alarm.TriggerValueText(symbol.m_strExpr)},
        {"DATETIMETRIGGERED", DateTimeText(alarm.m_tTriggered)},
        {"SOUND", alarm.m_strSound},
        {"EMAILRECIPS", alarm.m_strEmailRecipients},
        {"EMAILMEMO", alarm.m_strEmailMemo},
        {"COMMENT", alarm.m_strComment},
        {"SOUNDALERT", yesNo(alarm.Delivers(ALARM_EVENT_SOUND))},
        {"DIALOGALERT", yesNo(alarm.Delivers(ALARM_EVENT_DIALOG))},
        {"EMAILALERT", yesNo(alarm.Delivers(ALARM_EVENT_EMAIL))},
        {"TRIGGERED", yesNo(!alarm.IsPending())},
    };
    std::string text = Format("\r\n\r\nEXPR=%s\r\nTITLE=%s\r\n", symbol.m_strExpr, symbol.m_strTitle);
    for (const auto& [name, value] : lines) text += Format("%s = %s\r\n", name, value);
    return text;
}

std::string DumpToText(const std::vector<const CAlarmSymbol*>& symbols) {
    std::string triggered = "SECTION = TRIGGEREDALERTS\r\n\r\n", untriggered = "\r\n\r\nSECTION = UNTRIGGEREDALERTS\r\n\r\n";
    for (const CAlarmSymbol* symbol : symbols)
        for (const auto& [id, alarm] : symbol->m_alarms)
            (alarm.m_state == AlarmState::kSeen ? triggered : untriggered) += DumpAlarm(*symbol, alarm);
    return triggered + untriggered;
}
