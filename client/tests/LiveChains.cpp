// Lists of symbols from a running market, and that quotes take them as they are.
#include "tests/support/LiveHost.h"
#include "tests/support/OwnProcess.h"

#include <gmock/gmock.h>

namespace {

using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::Not;
using testing::StartsWith;

struct ListSink : ISymbolSetSink {
    std::vector<int> codes;
    void OnChange(SymbolSet*, int code, int32_t, int32_t) override { codes.push_back(code); }
};

std::vector<std::string> Fetch(const char* request) {
    SymbolSet* set = pArkwellClient->CreateSymbolSet(request);
    if (!set) return {"refused"};
    ListSink sink;
    set->SetSink(&sink);
    set->Init();
    EXPECT_TRUE(PumpFor(20000, [&] { return !set->IsRequestPending(); })) << request;
    EXPECT_EQ(std::count(sink.codes.begin(), sink.codes.end(), 3), 1) << request;
    std::vector<std::string> symbols;
    for (uint32_t i = 0; i < set->GetNSymbols(); ++i) symbols.emplace_back(set->GetString(int32_t(i), 0));
    EXPECT_FALSE(set->GetString(int32_t(symbols.size()), 0));
    pArkwellClient->DeleteSymbolSet(set);
    return symbols;
}

} // namespace

TEST(LiveChains, ChainsComeOnceAndTheirSymbolsHaveQuotes) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());

    const std::vector<std::string> all = Fetch("StockOptions,XYZ,,,,,,,1,");
    EXPECT_EQ(all.size(), 104u); // four months, thirteen strikes, calls and puts
    const std::vector<std::string> calls = Fetch("StockOptions,NYSE:XYZ,,,Calls,00000000000000100000,1,43.6,2,,");
    ASSERT_EQ(calls.size(), 13u); // the one at the money, six of each month for the volatility
    EXPECT_THAT(all, Contains(calls.front()));
    EXPECT_THAT(calls, Contains(StartsWith(";C_" + calls.front() + "_45_9_43.6")));
    EXPECT_THAT(Fetch("Futures,ES,,,,,,,1,"), Contains("ES H2"));
    EXPECT_THAT(Fetch("FutureOptions,ES U2,,,,,,,1,"), Contains("ES U2C90"));
    for (const char* text : {"FutureOptions,ES 2!,,,,,,,1,", "StockOptions,ES 2!,,,,,,,1,", "StockOptions,ES M2,,,,,,,1,"})
        EXPECT_THAT(Fetch(text), AllOf(Contains("ES M2C90"), Each(StartsWith("ES M2")))) << text;
    for (const char* text : {"StockOptions,ES 1!,,,,,1,90", "StockOptions,ES #F,,,,,1,90",
                             "StockOptions,ES H2,,,,,1,90"}) // their last days are told by June's options
        EXPECT_THAT(Fetch(text), AllOf(Contains("ES H2C90"), Not(Contains("ES M2C90")), Contains(";C_ES M2C90_90_100_0_0"))) << text;
    EXPECT_EQ(Fetch("StockOptions,ZZNONE,,,,,,,1,"), std::vector<std::string>{});
    EXPECT_EQ(Fetch("Nothing,XYZ"), std::vector<std::string>{"refused"});

    SnapshotSet* quote = pArkwellClient->CreateSnapshotSet(calls.front().c_str());
    quote->Init();
    EXPECT_TRUE(PumpFor(10000, [&] { return quote->GetSymbolStatus() == SymbolStatus::Known; }));
    char title[64];
    quote->GetTitle(title, sizeof title);
    EXPECT_STREQ(title, "XYZ MAR12 45 Call");
    pArkwellClient->DeleteSnapshotSet(quote);
}
