// The trading hours of a symbol as the data manager knows them, in the text form of the market-hours files: U.S. Eastern time, each
// session under the exchange's own trading day, and a new definition whenever summer time moves the two clocks apart.
#pragma once
#include <string_view>

class IMarketInfo;

std::string_view MakeSessionText(IMarketInfo& market, const char* symbol); // the text lasts as long as the process
