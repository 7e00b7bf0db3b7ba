// The words for the condition codes of ticks; "" beyond the last code.
#pragma once

const char* QuoteConditionName(unsigned code);
const char* TradeConditionName(unsigned code);
