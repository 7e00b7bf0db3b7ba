// An alert that is set on a high, or rearmed, while that high has reached its target waits for the next one. So with lows. The quote tells
// the old one again with each start, outage and close, so the alert keeps its value.
#pragma once
#include "ravolt/alerts/Alarm.h"

class AlarmQuote;

// An edited or rearmed alert first takes over what the one in its place was waiting for.
void TakeOverExtreme(CAlarm& alarm, const CAlarm& before, const AlarmQuote* quote);

// Each alert that is set then notes the high or low that stands there. True when there is one.
bool NoteExtreme(CAlarm& alarm, const std::string& symbol, const AlarmQuote* quote);

// With each quote, before its values are judged. True when the alert has to be saved.
bool FollowExtreme(CAlarm& alarm, const std::string& symbol, const AlarmQuote& quote);

// A value that reaches the target, and doesn't fire the alert.
bool IsOldExtreme(const CAlarm& alarm, double value, const AlarmQuote& quote);
