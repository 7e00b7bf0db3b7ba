#include "ravolt/quotes/SplitSince.h"

#include "ECommon/EPrice.h"
#include "client/include/SnapshotSet.h"
#include "client/include/SplitShares.h"
#include "quillmod/include/ParsedSymbol.h"
#include "ravolt/base/SymbolText.h"

#include <cmath>

bool SplitSince::IsOption(const std::string& symbol) {
    const auto parsed = ParseSymbol(GetSymbolWithoutPrefix(symbol));
    return parsed && parsed->GetOptionParts();
}

SplitSince::SplitSince(const std::string& symbol, ETime before, ETime day) {
    const std::string stock = IsOption(symbol) ? ParseSymbol(GetSymbolWithoutPrefix(symbol))->root : "";
    shares = SharesForOne(stock.empty() ? symbol : stock, before, day);
    if (shares != 1) optionOf = stock;
}

// On Sunday evening it is Monday already.
std::optional<ETime> ShownDay(const SnapshotSet& set) {
    uint32_t day;
    if (!set.GetDWord(Snap::CurrentDay, &day) || !day) return {};
    ETime date;
    date.SetYMDFromNumber(int(day));
    return date;
}

std::optional<double> PriceInSharesOf(ETime day, const std::string& symbol, const SnapshotSet& set, FieldId field) {
    uint32_t units;
    if (!set.GetDWord(field, &units)) return {};
    const uint8_t type = set.GetPriceType(field);
    const double price = ExactPrice(int32_t(units), type);
    const auto shown = ShownDay(set);
    const double shares = shown && *shown < day ? SplitSince(symbol, *shown, day).shares : 1;
    return shares == 1 ? price : ExactPrice(int32_t(std::lround(price / shares / PriceTypeFactor(type))), type);
}
