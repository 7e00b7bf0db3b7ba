// Between two sessions the user may want to see yesterday's values no more.
#pragma once
#include "ECommon/ETime.h"

class ESummary;
class IQuote;

bool IsClearedDown(const IQuote& quote, const ESummary& summary, ETime now);
