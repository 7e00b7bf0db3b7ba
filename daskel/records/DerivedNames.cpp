#include "daskel/records/DerivedNames.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Symbols.h"

static constexpr int kFirstWildcard = 1, kSecondWildcard = 2;

DerivedNames::DerivedNames(std::string_view name, char exchangeCode, int kind)
    : symbol(name), chainList(MakeChainListSymbol(exchangeCode, name, kind)), kindList(GetAllListName(kind)), exchange(exchangeCode),
      recordKind(kind) {
    if (!AcceptsDerivedForms(name, kind)) return;
    const std::string suffixed = MakeSuffixedChainWildcard(name, kind);
    wildcard = kind == kStockList && Options().regionals ? MakeChainWildcard(name, kind, kFirstWildcard) : suffixed;
    if (!suffixed.empty()) filteredChain = suffixed + '(';
    if (kind == kStockOptionList || kind == kIndexOptionList || kind == kOtherOptionList)
        secondWildcard = MakeChainWildcard(name, kind, kSecondWildcard);
}
