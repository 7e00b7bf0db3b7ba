#include "daskel/records/KindTable.h"

#include "daskel/records/Cidr.h"
#include "daskel/records/ESOpt.h"
#include "daskel/records/Funds.h"
#include "daskel/records/Fut.h"
#include "daskel/records/Gainer.h"
#include "daskel/records/Headline.h"
#include "daskel/records/Indice.h"
#include "daskel/records/NAlert.h"
#include "daskel/records/Ping.h"

namespace {

template <class Record, auto... arguments> std::unique_ptr<CDBBase> Make() { return std::make_unique<Record>(arguments...); }

// clang-format off
constexpr KindRow kRows[] = {
    {kStock,          kStockList,          'B', "Stocks",           Make<COStock>},
    {kFuture,         kFutureList,         'H', "Futures",          Make<CFut, kFuture>},
    {kIndex,          kIndexList,          'A', "Indices",          Make<CIndice>},
    {kMoneyFund,      kMoneyFundList,      'L', "Money funds",      Make<CMon>},
    {kMutualFund,     kMutualFundList,     'K', "Mutual funds",     Make<CMut>},
    {kStockOption,    kStockOptionList,    'G', "Stock options",    Make<OptionSeries, kStockOption>},
    {kCurrencyOption, kCurrencyOptionList, 'J', "Currency options", Make<CFut, kCurrencyOption>},
    {kFutureOption,   kFutureOptionList,   'I', "Future options",   Make<CFut, kFutureOption>},
    {kGainer,         kGainerList,         'U', "Gainers",          Make<CGainer>},
    {kHeadline,       kHeadlineList,       'V', "Headlines",        Make<CHeadline>},
    {kHeadlineSymbol, kNamelessList,       0,   "Headline lists",   Make<CHeadlineSymbol>},
    {kNewsAlert,      kNewsAlertList,      'M', "News alerts",      Make<CNAlert>},
    {kForward,        kFutureList,         0,   "Forwards",         Make<CForward>},
    {kSpread,         kSpreadList,         'Y', "Spreads",          Make<CSpread>},
    {kOtherOption,    kOtherOptionList,    'G', "Other options",    Make<OptionSeries, kOtherOption>},
    {kIndexOption,    kIndexOptionList,    'G', "Index options",    Make<OptionSeries, kIndexOption>},
    {kCorrection,     kCorrectionList,     'X', "Corrections",      Make<CCidr>},
    {kPing,           kNamelessList,       'P', "Pings",            Make<CPing>},
};
// clang-format on

} // namespace

std::span<const KindRow> KindRows() { return kRows; }

const KindRow* FindKind(int symbolKind) {
    for (const KindRow& row : kRows)
        if (row.kind == symbolKind) return &row;
    return nullptr;
}

ListKind RecordKindOfSymbolKind(int symbolKind) {
    if (symbolKind == kPassThrough) return kPassList;
    const KindRow* row = FindKind(symbolKind);
    return row ? row->recordKind : kNamelessList;
}
