// The time under which windows and files show a record.
#pragma once
#include "client/include/TRecordSet.h"

// Ticks and minutes open at the user's clock. Days and longer bars have the exchange's date, wherever the user lives.
ETime ShownTimeOf(const TRecordSet& set, int32_t record);
