// The symbol search, a module that is loaded when it is needed.
#pragma once
#include "platform/core/include/Types.h"
#include "platform/core/include/Variant.h"

constexpr int kSymbolsPicked = 1;

// Shows its dialog over the owner. With kSymbolsPicked, `picked` holds the symbols as texts.
extern "C" int SearchSymbols(HWND owner, CVariant* picked);
