// The kinds of symbols and records.
#pragma once

// What a symbol or request text names. The numbers are known to clients and logs.
enum SymbolKind : int {
    kNoSymbol = -1,
    kStock = 0,
    kFuture = 2,
    kFutureOption = 3,
    kCurrencyOption = 4,
    kIndex = 5,
    kMutualFund = 6,
    kMoneyFund = 7,
    kStockOption = 8,
    kSport = 9,
    kHeadline = 10,
    kGainer = 11,
    kFileNotice = 12,
    kWildcardChain = 13, // IBM *
    kMessageName = 14,
    kNewsAlert = 15,
    kPassThrough = 16,
    kHeadlineSymbol = 25, // the headline keys of one symbol
    kCommandWord = 26,
    kFilteredChain = 28, // IBM *(STRIKE>:100)
    kPing = 71,
    kCorrection = 72,
    kForward = 73,
    kSpread = 74,
    kIndexOption = 85,
    kOtherOption = 87,
    kAllList = 100,
    kDailyRequest = 200,
    kTickRequest = 300,
    kListRequest = 400,

    // Finer forms that only the Classify functions tell.
    kRegionalStock = 30,
    kAllRegionalStocks = 32,
    kRegionalOption = 35,
    kAllRegionalOptions = 37,
    kOptionCommand = 38,
    kCashFuture = 40,
    kForexFuture = 41,
    kFileName = 48,
    kSymbolCommand = 49,
    kForeignStock = 78,
    kForeignFutureOption = 83,
    kRegionalOtherOption = 88,
    kAllRegionalOtherOptions = 90
};

// The record kind chooses a record's ALL_ list and its wildcards.
enum ListKind : int {
    kNoList = -1,
    kStockList = 0,
    kFutureList = 1,
    kFutureOptionList = 2,
    kCurrencyOptionList = 3,
    kIndexList = 4,
    kMutualFundList = 5,
    kMoneyFundList = 6,
    kStockOptionList = 7,
    kSportList = 8,
    kHeadlineList = 9,
    kFileList = 10,
    kGainerList = 11,
    kNewsAlertList = 12,
    kPassList = 13,
    kNewsStoryList = 52,
    kOtherList = 57,
    kCorrectionList = 60,
    kSpreadList = 63,
    kNamelessList = 64,
    kIndexOptionList = 65,
    kOtherOptionList = 66
};

constexpr bool IsOptionKind(int kind) { return kind == kStockOption || kind == kIndexOption || kind == kOtherOption; }
