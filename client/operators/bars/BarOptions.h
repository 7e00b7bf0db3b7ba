// What the settings say about subscriptions of bars: hours of the day, live bars.
#pragma once

class IBarSubscriptionOptions;

void SetBarOptions(IBarSubscriptionOptions& options, bool intraday, bool regularOnly, bool live);
