#include "platform/core/include/Clock.h"
#include "quillmod/tests/QuoteFeedTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct ChainListener : IChainListener {
    explicit ChainListener(std::vector<std::string>& log, std::string name = "") : log(log), name(std::move(name)) {}
    IQuoteListener* OnChainItemQuote(IChain*, IChainItem* item, IQuote* quote) override {
        Add(std::string("quote ") + item->GetSymbol() + " " + quote->GetSymbol());
        return follower;
    }
    void OnChainItem(IChain*, IChainItem* item) override { Add(std::string("item ") + item->GetSymbol()); }
    void OnChainComplete(IChain*) override { Add("complete"); }
    void OnChainError(IChain*, const char* text) override { Add(text); }
    void Add(const std::string& what) {
        log.push_back(name + what);
        if (then) then();
    }
    std::vector<std::string>& log;
    std::string name;
    IQuoteListener* follower = nullptr;
    std::function<void()> then;
};

class Chains : public QuoteFeedTest {
protected:
    void SetUp() override {
        Start();
        tolbrin.ForgetCalls();
    }
    IChain* Ask(const char* symbol, int kind, int live = 0) { return manager.RequestOptionChain(symbol, kind, &first, live); }
    static FakeRecords Items(const std::vector<std::string>& texts) {
        return FakeRecords().Char(1, 'Z').Text(13, "LIST_IBM *O").Texts(495, texts).End();
    }
    ChainListener first{log, "1 "}, second{log, "2 "};
};

TEST_F(Chains, AskWithATextForEachKind) {
    SetTestClock(1456833600, 0); // March 2016
    const struct {
        const char* symbol;
        int kind;
        const char* request;
        const char* followed;
    } kCases[] = {
        {"IBM", kChainOptionList, "LIST_IBM *O[B100|R1]", nullptr},
        {"IBM", kChainOptionRoots, "VESKCOMMAND_OPT(IBM)", nullptr},
        {"CL-X", kChainFutures, "LIST_CL *F-X [FA|R3]", "CL *F-X "},
        {"CL Z6-X", kChainFutureOptions, "LIST_CL *FO-X (UNDER:DEC2016) [FA|R4]", "CL *FO-X (UNDER:DEC2016) "},
        {"CL ZZZ", kChainFutureOptions, "LIST_CL *FO [FA|R5]", "CL *FO "},
        {"CL", kChainSpreads, "LIST_CL *S [FA|R6]", "CL *S "},
        {"CL", kChainRolledWeekly, "LIST_CL *F(SUFX:#RSW) [FA|R7]", "CL *F(SUFX:#RSW) "},
        {"XYZ", kChainRegional, nullptr, "XYZ=* [FP|R8|1|13|141|166]"},
    };
    for (const auto& c : kCases) {
        tolbrin.ForgetCalls();
        Ask(c.symbol, c.kind, 1);
        std::vector<std::string> expected;
        for (const char* text : {c.request, c.followed})
            if (text) expected.push_back(text);
        EXPECT_EQ(tolbrin.Texts("Request"), expected) << c.symbol << c.kind;
    }
    ClearTestClock();
    manager.SetIntSetting(kSettingLongChainFields, 1);
    tolbrin.ForgetCalls();
    Ask("ABC", kChainOptionList);
    EXPECT_THAT(tolbrin.Texts("Request"), ElementsAre("LIST_ABC *O[B100|R9|1|13|119|123|350|274|141]"));
    for (const char* symbol : {"A(B", "A)", "A,B", "VESKCOMMAND_CLOSE"}) EXPECT_EQ(Ask(symbol, kChainOptionList), nullptr);
    EXPECT_EQ(Ask("ABC", 9), nullptr);
}

TEST_F(Chains, ListsAreSharedAndLateListenersHearAll) {
    IChain* const chain = Ask("IBM", kChainOptionList);
    Play(Items({"345|IBM AT|119|IBM|122|20160115|123|100.5|497|OCA000|", "|", "345|IBM X|497|OP|123|7|"}));
    ASSERT_EQ(chain->GetItemCount(), 3);
    const IChainItem& item = *chain->GetItem(0);
    EXPECT_STREQ(item.GetSymbol(), "IBM AT");
    EXPECT_STREQ(item.GetExpiration(), "20160115");
    EXPECT_STREQ(item.GetClassCode(), "A");
    EXPECT_TRUE(item.IsCall() && !item.IsPut());
    EXPECT_EQ(item.GetStrike(), 100.5);
    EXPECT_STREQ(chain->GetItem(1)->GetUnderlying(), "IBM");
    EXPECT_EQ(chain->GetItem(1)->GetStrike(), -1);
    EXPECT_STREQ(chain->GetItem(2)->GetClassCode(), "");
    EXPECT_EQ(chain->GetItem(3), nullptr);
    PlayStatus("LIST_IBM *O[B100|R1]", 4, 1 << 28, 1);
    EXPECT_THAT(log, ElementsAre("1 item IBM AT", "1 item ", "1 item IBM X", "1 complete"));

    log.clear();
    EXPECT_EQ(manager.RequestOptionChain("IBM", kChainOptionList, &second, 0), chain);
    EXPECT_THAT(log, IsEmpty());
    RunDeferredCalls();
    EXPECT_THAT(log, ElementsAre("2 item IBM AT", "2 item ", "2 item IBM X", "2 complete"));
    EXPECT_EQ(tolbrin.Texts("Request").size(), 1u);
}

TEST_F(Chains, WhoJoinsAsTheLastItemsComeHearsTheEndToo) {
    Ask("IBM", kChainOptionList);
    first.then = [&] { manager.RequestOptionChain("IBM", kChainOptionList, &second, 0); };
    PlayStatus("LIST_IBM *O[B100|R1]", 4, 1 << 28, 1);
    first.then = nullptr;
    RunDeferredCalls();
    EXPECT_THAT(log, ElementsAre("1 complete", "2 complete"));
}

TEST_F(Chains, AnEmptyOneEndsOnceAndLosesNoLaterItem) {
    Ask("IBM", kChainOptionList);
    for (int i = 0; i < 2; ++i) PlayStatus("", 4, 1 << 28, 1);
    EXPECT_THAT(log, ElementsAre("1 complete"));
    Play(Items({"345|IBM A|"}));
    EXPECT_THAT(log, ElementsAre("1 complete", "1 item IBM A"));
}

TEST_F(Chains, AreAskedForAgainWhenTheConnectionComesBack) {
    Ask("IBM", kChainOptionList);
    manager.RequestOptionChain("IBM", kChainOptionList, &second, 0);
    Ask("CL", kChainFutures, 1);
    Ask("ES", kChainFutures, 1);
    PlayStatus("LIST_ES *F [FA|R4]", 4, 1 << 28, 4);
    Play(Items({"345|IBM A|"}));
    log.clear();
    tolbrin.ForgetCalls();
    Connect();
    const auto requests = tolbrin.Texts("Request");
    EXPECT_THAT(std::vector(requests.end() - 4, requests.end()),
                ElementsAre("LIST_CL *F [FA|R3]", "CL *F ", "ES *F ", "LIST_IBM *O[B100|R1]"));
    Play(Items({"345|IBM A|", "345|IBM B|"}));
    PlayStatus("LIST_IBM *O[B100|R1]", 4, 1 << 28, 1);
    EXPECT_THAT(log, ElementsAre("2 item IBM B", "1 item IBM B", "2 complete", "1 complete"));
}

TEST_F(Chains, RootsLeadToStrikes) {
    IChain* const chain = Ask("IBM", kChainOptionRoots);
    tolbrin.ForgetCalls();
    Play(FakeRecords().Char(1, 'Z').Text(13, "VESKCOMMAND_OPT(IBM)").Texts(128, {"IBMA 1 2", "IBMB", "VESKCOMMAND_CLOSE(CLOSENOW)"}).End());
    EXPECT_THAT(tolbrin.Texts("Request"), ElementsAre("IBMA *", "LIST_IBMA *", "IBMB *", "LIST_IBMB *"));

    ByteWriter strikes;
    strikes.Zeros(16);
    strikes.Patch32(4, 9); // more than there are
    for (const char* symbol : {"IBMA AT", "", "IBMB P"}) {
        ByteWriter entry;
        entry.Zeros(48);
        entry.Text(symbol, 8);
        entry.Text("IBM", 8);
        entry.Write("P\0CL", 4);
        entry.Zeros(28);
        entry.Double(95);
        entry.Zeros(232 - entry.Size());
        entry.Patch32(216, 1);
        strikes.Write(entry.Data(), entry.Size());
        strikes.Zeros(100);
    }
    Play(FakeRecords().Char(1, 'B').Text(13, "IBMA").Bytes(167, {reinterpret_cast<const char*>(strikes.Data()), strikes.Size()}).End());
    EXPECT_THAT(log, ElementsAre("1 item IBMA AT", "1 item IBMB P"));
    EXPECT_TRUE(chain->GetItem(0)->IsPut());
    EXPECT_EQ(chain->GetItem(0)->GetStrike(), 95);
    EXPECT_STREQ(chain->GetItem(0)->GetClassCode(), "CL");
    log.clear();
    PlayStatus("LIST_IBMA *", 4);
    EXPECT_THAT(log, IsEmpty());
    PlayStatus("LIST_IBMB *", 4);
    EXPECT_THAT(log, ElementsAre("1 complete"));
    Play(FakeRecords().Char(1, 'Z').Text(13, "VESKCOMMAND_OPT(IBM)").Int(287, 0).End());
    EXPECT_EQ(log.back(), "1 No option roots for symbol.");
}

TEST_F(Chains, AllHearThatThereAreNoRoots) {
    Ask("$SPX", kChainOptionRoots);
    Play(FakeRecords().Char(1, 'Z').Text(13, "VESKCOMMAND_OPT($SPX)").Int(287, 0).End());
    manager.RequestOptionChain("$SPX", kChainOptionRoots, &second, 0);
    RunDeferredCalls();
    EXPECT_THAT(log, ElementsAre("1 No option roots for symbol.", "2 No option roots for symbol."));
}

TEST_F(Chains, ContractsComeWithTheirQuotes) {
    IChain* const chain = Ask("CL", kChainFutures, 1);
    first.follower = &a;
    const auto contract = [](const char* symbol, double price, int request) {
        FakeRecords record = FakeRecords().Char(1, 'H').Text(13, symbol).Double(19, price).Int(274, 12202016).Double(123, 3);
        if (request) record.Int(141, request);
        return record.End();
    };
    Play(contract("CL #F", 50, 1));
    EXPECT_THAT(log, ElementsAre("1 quote CL #F CL #F"));
    EXPECT_STREQ(chain->GetItem(0)->GetExpiration(), "20161220");
    EXPECT_EQ(chain->GetItem(0)->GetItemPrice(), 3);
    EXPECT_STREQ(chain->GetItem(0)->GetUnderlyingText(), "CL");
    Play(contract("CL #F", 51, 0)); // an ordinary update of that contract
    EXPECT_EQ(log.back(), "a CL #F update");
    PlayStatus("LIST_CL *F [FA|R1]", 4, 1 << 28, 1);
    EXPECT_EQ(log.back(), "1 complete");

    manager.RequestOptionChain("CL", kChainFutures, &second, 1);
    manager.ReleaseOptionChain(chain, &first);
    manager.ReleaseOptionChain(chain, &first);
    EXPECT_THAT(tolbrin.Texts("Cancel"), IsEmpty());
    manager.ReleaseOptionChain(chain, &second);
    EXPECT_THAT(tolbrin.Texts("Cancel"), ElementsAre("CL *F "));
    EXPECT_EQ(feed->GetChains().FindChain("CL", kChainFutures), nullptr);
}

TEST_F(Chains, ReadTextItemsFromTheirSymbols) {
    const struct {
        const char* symbol;
        int put;
        double strike;
    } kCases[] = {
        {"CL Z8P9500", 1, 9500}, {"CL Z8C9", 0, 9}, {"CL Z8", 0, 0}, {"CA Z821P7000-LME", 1, 7000}, {"CL", 0, 0},
    };
    for (const auto& c : kCases) {
        const CInternalChainItem item(1, "CL", c.symbol);
        EXPECT_EQ(item.IsPut(), c.put) << c.symbol;
        EXPECT_EQ(item.GetStrike(), c.strike) << c.symbol;
        EXPECT_EQ(item.GetOptionCode(), nullptr);
    }
}

// A listener may give its chain back, or stop everything, inside the chain's own call.
TEST_F(Chains, OutliveTheCallsInWhichTheyAreReleased) {
    IChain* chain = Ask("IBM", kChainOptionList);
    first.then = [&] { manager.ReleaseOptionChain(chain, &first); };
    Play(Items({"345|IBM A|", "345|IBM B|"}));
    EXPECT_THAT(log, ElementsAre("1 item IBM A"));
    EXPECT_EQ(feed->GetChains().FindChain("IBM", kChainOptionList), nullptr);

    chain = Ask("IBM", kChainOptionList);
    first.then = [&] { manager.Stop(); };
    tolbrin.Send(tolbrin::kQuotes, 28, Items({"345|IBM A|", "345|IBM B|"}));
    PumpFor(5000, [&] { return log.size() > 1; });
    EXPECT_EQ(chain->GetItemCount(), 2);
    manager.ReleaseOptionChain(chain, &first);
}

TEST_F(Chains, AListenerReleasesItsChainWhileAnotherThreadDoes) {
    manager.Stop();
    manager.SetIntSetting(kSettingLockInWindowMode, 1);
    Start();
    IChain* const chain = manager.RequestOptionChain("IBM", kChainOptionList, &second, 0);
    Ask("IBM", kChainOptionList);
    CThread other;
    first.then = [&] {
        other.Start([&] {
            manager.ReleaseOptionChain(chain, &second);
            return 0;
        });
        EXPECT_FALSE(other.Join(100)); // it waits for the chain
        manager.ReleaseOptionChain(chain, &first);
    };
    Play(Items({"345|IBM AT|119|IBM|"}));
    EXPECT_TRUE(other.Join(10000));
    EXPECT_EQ(feed->GetChains().FindChain("IBM", kChainOptionList), nullptr);
}

struct TranslationListener : ISyntheticSymbolTranslationListener {
    void OnSymbolTranslated(const char* symbol, const char* translation) override {
        got.push_back(std::string(symbol) + "=" + translation);
    }
    std::vector<std::string> got;
};

TEST_F(Chains, TranslationsAndOptionNamesArriveAsInformation) {
    TranslationListener listener;
    manager.SendOptionCommand("%CL#", &listener);
    EXPECT_THAT(tolbrin.Texts("Request"), ElementsAre("VESKCOMMAND_OPT(%CL#)"));
    const FakeRecords answer = FakeRecords().Char(1, 'Z').Text(415, "%CL#").Text(416, "CL Z6").End();
    Play(answer);
    manager.CancelOptionCommand(&listener);
    Play(answer);
    EXPECT_THAT(listener.got, ElementsAre("%CL#=CL Z6"));

    const std::string known = "VESKCOMMAND_OPT(L2S_A)", unknown = "VESKCOMMAND_OPT(L2S_B)";
    IQuote* const quote = manager.SubscribeQuote(known.c_str(), &a, 0);
    manager.SubscribeQuote(unknown.c_str(), &b, 0);
    Play(FakeRecords().Char(1, 'Z').Text(13, known).Text(131, "IBM AT").End().Char(1, 'Z').Text(13, unknown).End());
    EXPECT_EQ(Text(quote, IQuote::FIELD_INFO_TEXT), "IBM AT");
    EXPECT_THAT(log, ElementsAre("a " + known + " update", "b " + unknown + " error 65536"));
}

} // namespace
