// The trading hours of a symbol as the data manager knows them, in the text form of the market-hours files: U.S. Eastern time, regular
// sessions between extended ones.
#pragma once
#include <string>

class IMarketInfo;

std::string MakeSessionText(IMarketInfo& market, const char* symbol);
