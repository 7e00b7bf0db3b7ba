#include "ravolt/quotes/SplitSince.h"

#include "client/include/SplitShares.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/ParsedSymbol.h"
#include "ravolt/base/SymbolText.h"

bool SplitSince::IsOption(const std::string& symbol) {
    const auto parsed = ParseSymbol(GetSymbolWithoutPrefix(symbol));
    return parsed && parsed->GetOptionParts();
}

SplitSince::SplitSince(const std::string& symbol, ETime before, ETime day) {
    const std::string name = GetSymbolWithoutPrefix(symbol);
    const auto parsed = ParseSymbol(name);
    const bool isOption = IsOption(symbol);
    shares = SharesForOne(isOption ? parsed->root : symbol, before, day);
    if (isOption && shares != 1) otherOption = Format("%s has been split, and %s names another option now.", parsed->root, name);
}
