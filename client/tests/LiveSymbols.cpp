// What the sets tell of every kind of symbol and at odd hours, over the whole road from the market.
#include "ECommon/EPrice.h"
#include "client/bridge/MyQuoteListener.h"
#include "client/include/SnapshotIds.h"
#include "client/session/KwoMain.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Errors.h"
#include "quillmod/include/IChain.h"
#include "tests/support/LiveHost.h"
#include "tests/support/OwnProcess.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

namespace {

struct HostAt : SampleRoad, ClientHost {
    HostAt(int64_t time, int speed) : SampleRoad(time, speed), ClientHost(kQuoteServer) {}
};

std::string Text(const SnapshotSet& set, int16_t field) {
    char text[256] = {};
    return set.FillBuff(field, text, sizeof text) ? text : "";
}

template <class Set> std::string Expression(const Set& set) {
    char text[256] = {};
    set.GetExpr(text, sizeof text, false, nullptr);
    return text;
}

SnapshotSet& OpenQuote(const char* symbol) {
    static auto& sets = *new std::vector<SnapshotSet*>; // as long as the test's own process
    SnapshotSet* set = sets.emplace_back(pArkwellClient->CreateSnapshotSet(symbol));
    set->Init();
    EXPECT_TRUE(PumpFor(20000, [&] { return !Text(*set, Snap::Last).empty() && set->RetDouble(Snap::Currency) > 0; })) << symbol;
    return *set;
}

struct LiveTrades : ITRecSetSink {
    LiveTrades(ClientHost& host, const std::string& request) : set(host.CreateRecordSet(request.c_str())) {
        if (!set) return;
        set->SetSink(this);
        set->Init(10, 0);
    }
    ~LiveTrades() { pArkwellClient->DeleteTRecordSet(set); }
    void OnChange(TRecordSet*, int code, int32_t, int32_t) override { arrived += code == 0; }
    std::optional<ETrade> Next() {
        if (!set || !PumpFor(20000, [&] { return !set->IsRequestPending(); })) return {};
        arrived = 0;
        ETrade trade;
        int32_t first = 0, last = 0;
        if (!PumpFor(40000, [&] { return arrived > 0; }) || !set->GetRecRange(&first, &last) || !set->GetRecTrade(last, &trade)) return {};
        return trade;
    }
    TRecordSet* set;
    int arrived = 0;
};

} // namespace

TEST(LiveSymbols, HaveTheirOwnExchangeNameAndDecimals) {
    if (RunsInOwnProcess()) return;
    LiveHost host(20);
    ASSERT_TRUE(host.Connect());
    constexpr struct {
        const char *asked, *named, *currency;
        uint8_t priceType;
    } kCases[] = {
        {"XYZ", "NYSE:XYZ", "$US", kPriceDecimal2},           {"RVBD", "NYSE:RVBD", "$US", kPriceDecimal2},
        {"$INDU", "INDEX:$INDU", "$US", kPriceDecimal2},      {"ES M2", "CME:ES M2", "$US", kPriceDecimal2},
        {"ES 1!", "CME:ES 1!", "$US", kPriceDecimal2},        {"ES H2:M2", "CME:ES H2:M2", "$US", kPriceDecimal2},
        {"EUR A0-FX", "FX:EUR A0-FX", "$US", kPriceDecimal4}, {"JPY A0-FX", "FX:JPY A0-FX", "JPY", kPriceDecimal4},
        {"CHF A0-FX", "FX:CHF A0-FX", "CHF", kPriceDecimal4}, {"EURGBP-FX", "FX:EURGBP-FX", "GBP", kPriceDecimal4},
    };
    host.globals.m_bMaintainArkwellConnection = 1; // only "RV:" is for the other service
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.asked);
        const SnapshotSet& quote = OpenQuote(test.asked);
        EXPECT_EQ(Expression(quote), test.named);
        EXPECT_EQ(Text(quote, Snap::Currency), test.currency);
        EXPECT_EQ(quote.GetPriceType(Snap::Last), test.priceType);
        EXPECT_EQ(Text(quote, Snap::IsOpen), "1");

        LiveTrades trades(host, std::string(test.named) + ",T,&FilterTrade=1"); // as a saved chart asks
        const std::optional<ETrade> trade = trades.Next();
        ASSERT_TRUE(trade);
        EXPECT_EQ(Expression(*trades.set), test.named);
        EXPECT_EQ(trade->yPriceType, test.priceType);
        EXPECT_NEAR(PriceToDouble(trade->lPrice, trade->yPriceType), quote.RetDouble(Snap::Last),
                    std::abs(quote.RetDouble(Snap::Last)) / 10);
        EXPECT_NE(trade->dwCoExg, 0u);
    }
    EXPECT_EQ(Expression(OpenQuote("XYZ{D}")), "NYSE:XYZ");
    EXPECT_EQ(KwoMain::Instance().MapOfficialSymbol("xyz{d}"), "NYSE:XYZ{D}"); // which gives it an operator of its own
}

TEST(LiveSymbols, TradesAfterHoursLeaveTheLastPriceAlone) {
    if (RunsInOwnProcess()) return;
    HostAt host(SampleRoad::kWednesdayAtEleven + 5 * 3600 + 300, 40);
    ASSERT_TRUE(host.Connect());
    for (const char* symbol : {"XYZ", "CXA"}) { // the second has corrections
        SCOPED_TRACE(symbol);
        const SnapshotSet& quote = OpenQuote(symbol);
        const auto day = [&] {
            return Text(quote, Snap::Last) + " " + Text(quote, Snap::High) + " " + Text(quote, Snap::Low) + " " + Text(quote, Snap::Volume);
        };
        const std::string atClose = day();
        LiveTrades trades(host, std::string(symbol) + ",T:255,&FilterTrade=1");
        const std::optional<ETrade> trade = trades.Next();
        ASSERT_TRUE(trade);
        EXPECT_TRUE(trade->wFlags & kTradeExtended);
        EXPECT_GT(trade->dwSize, 0u);
        EXPECT_NE(trade->dwCoExg, 0u);
        EXPECT_TRUE(PumpFor(30000, [&] { return Text(quote, Snap::ExtendedLast) != Text(quote, Snap::Last); }));
        EXPECT_EQ(day(), atClose);
        EXPECT_EQ(Text(quote, Snap::IsOpen), "0");
    }
}

TEST(LiveSymbols, TheDayOfASplitIsNoCrash) {
    if (RunsInOwnProcess()) return;
    HostAt host(1338822000, 1); // 4 June 2012, 11:00 in New York
    ASSERT_TRUE(host.Connect());
    const SnapshotSet& quote = OpenQuote("SPL");
    EXPECT_NEAR(quote.RetDouble(Snap::PreviousClose) / quote.RetDouble(Snap::Last), 1, 0.2);
}

TEST(LiveSymbols, AnOptionTypedByItsStrikeHasThatStrikeAlsoAfterASplit) {
    if (RunsInOwnProcess()) return;
    constexpr int64_t kMidnight = 1338782400; // the stock is split on this Monday
    HostAt host(kMidnight - 450, 30);
    ASSERT_TRUE(host.Connect());
    const auto titleOf = [](const SnapshotSet& quote) { return Text(quote, Snap::Title); };
    const SnapshotSet& open = OpenQuote("SPL JUN175C");
    EXPECT_EQ(titleOf(open), "SPL JUN12 175 Call");
    pArkwellClient->DeleteSnapshotSet(&OpenQuote("SPL JUN145C"));
    ASSERT_TRUE(PumpFor(60000, [&] { return Now() > kMidnight + 60; }));
    for (const char* strike : {"145", "175", "180"})
        EXPECT_EQ(titleOf(OpenQuote(("SPL JUN" + std::string(strike) + "C").c_str())), Format("SPL JUN12 %s Call", strike));
    EXPECT_EQ(titleOf(open), "SPL JUN12 75 Call");
    EXPECT_EQ(Expression(open), "NYSE:SPL FO");
}

struct ChainEnd : IChainListener {
    IQuoteListener* OnChainItemQuote(IChain*, IChainItem*, IQuote*) override { return nullptr; }
    void OnChainItem(IChain*, IChainItem* item) override { symbols.insert(item->GetSymbol()); }
    void OnChainComplete(IChain*) override { ended = true; }
    void OnChainError(IChain*, const char* text) override { ADD_FAILURE() << text; }
    bool ended = false;
    std::set<std::string> symbols;
};

TEST(LiveSymbols, ARegionalChainEndsAlsoWhenItIsEmpty) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());
    OpenQuote("XYZ"); // the feed stands
    for (const auto& [symbol, count] : {std::pair("XYZ", 4), {"$INDU", 0}, {"ZZNONE", 0}, {"ES M2", 0}, {"ABC-LSE", 0}})
        for (const int live : {0, 1}) {
            ChainEnd listener;
            IChain* const chain = host.globals.m_pQuillmod->RequestOptionChain(symbol, kChainRegional, &listener, live);
            EXPECT_TRUE(PumpFor(10000, [&] { return listener.ended; })) << symbol << live;
            EXPECT_EQ(chain->GetItemCount(), count) << symbol;
            host.globals.m_pQuillmod->ReleaseOptionChain(chain, &listener);
        }
}

TEST(LiveSymbols, OptionsByRootsAreTheSameAsInTheList) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());
    OpenQuote("XYZ"); // the feed stands
    enum { kByList, kByRoots };
    for (const auto& [symbol, count] : {std::pair("IBM", 104), {"GOOGL", 104}, {"WIDE", 1000}}) {
        std::set<std::string> symbols[2];
        for (const int kind : {kByList, kByRoots}) {
            ChainEnd listener;
            IChain* const chain = host.globals.m_pQuillmod->RequestOptionChain(symbol, kind, &listener, 0);
            EXPECT_TRUE(PumpFor(30000, [&] { return listener.ended; })) << symbol << kind;
            host.globals.m_pQuillmod->ReleaseOptionChain(chain, &listener);
            symbols[kind] = listener.symbols;
        }
        EXPECT_EQ(symbols[kByList].size(), size_t(count)) << symbol;
        EXPECT_EQ(symbols[kByRoots], symbols[kByList]) << symbol;
    }
}

TEST(LiveSymbols, ARefusedSymbolIsAskedForAgainInTime) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());
    host.globals.m_nNonexistentSymbolsTimeoutCheckMsec = 200;
    QuoteListeners()
        .FindOrMake("IBM", [] { return std::make_unique<MyQuoteListener>("IBM", 0, ""); })
        .OnQuoteError(nullptr, kErrorNotEntitled);
    TRecordSet* const set = host.CreateRecordSet("IBM,5", 20000);
    ASSERT_TRUE(set);
    pArkwellClient->DeleteTRecordSet(set);
}

TEST(LiveSymbols, WithoutASpecificationKeepTheirWholeDay) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    const std::string tables = SuiteFolder() + "tables/";
    ASSERT_TRUE(CreateFolders(tables) && WriteWholeFile(tables + "Specs.tab", "# torn") && WriteWholeFile(tables + "calendars.tab", "")
                && WritePrivateProfileString("DASKEL", "FilePath", tables, "daskel.ini"));
    ASSERT_TRUE(host.Connect());
    TRecordSet* const set = host.CreateRecordSet("XYZ,60", 20000);
    ASSERT_TRUE(set);
    set->Init(50, 0);
    ASSERT_TRUE(PumpFor(20000, [&] { return !set->IsRequestPending(); }));
    std::set<int> hours;
    int32_t first = 0, last = 0;
    ASSERT_TRUE(set->GetRecRange(&first, &last));
    for (uint32_t time; first <= last; ++first)
        if (set->GetETime(first, TRecordSet::OpenTime, &time)) hours.insert(int(ETime(time).GetTimeOfDay() / ETime::kHour));
    EXPECT_THAT(hours, testing::IsSupersetOf({10, 11, 12, 13, 14, 15}));
    pArkwellClient->DeleteTRecordSet(set);
}
