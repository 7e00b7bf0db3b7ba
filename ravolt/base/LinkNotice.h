// Sets the symbol link of a chart or a depth window as its caption button would. It travels as WM_VIEW_NOTICE, with a SymbolLink in lParam.
#pragma once
#include "platform/core/include/Types.h"

constexpr WPARAM kSetSymbolLink = 8;
