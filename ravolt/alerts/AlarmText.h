// Alerts in words: the mail of one that has fired, and all of them for the editor.
#pragma once
#include "outside/mail/Mail.h"
#include "ravolt/alerts/Alarm.h"

MailMessage BuildAlarmMail(const CAlarmSymbol& symbol, const CAlarm& alarm); // without sender and recipients
std::string DumpToText(const std::vector<const CAlarmSymbol*>& symbols);
