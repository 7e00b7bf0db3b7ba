#include "ravolt/quotes/SplitSince.h"

#include "client/include/SplitShares.h"
#include "quillmod/include/ParsedSymbol.h"
#include "ravolt/base/SymbolText.h"

bool SplitSince::IsOption(const std::string& symbol) {
    const auto parsed = ParseSymbol(GetSymbolWithoutPrefix(symbol));
    return parsed && parsed->GetOptionParts();
}

SplitSince::SplitSince(const std::string& symbol, ETime before, ETime day) {
    const std::string stock = IsOption(symbol) ? ParseSymbol(GetSymbolWithoutPrefix(symbol))->root : "";
    shares = SharesForOne(stock.empty() ? symbol : stock, before, day);
    if (shares != 1) optionOf = stock;
}
