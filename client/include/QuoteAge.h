// Until a day's first trade a quote goes on showing the prices of the day before, and sends them again. They are no news.
#pragma once
#include <cstdint>

class SnapshotSet;

bool IsFromEarlierDay(const SnapshotSet& quote, int16_t field);
