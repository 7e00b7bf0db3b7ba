#include "formats/records/FieldIds.h"
#include "platform/core/include/Clock.h"
#include "quillmod/tests/QuoteFeedTest.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

class QuoteMgr : public QuoteFeedTest {};

TEST_F(QuoteMgr, LogsOnAndAsksAgainForEverything) {
    manager.SetStringSetting(kTextLogonExtra1, "extra");
    manager.SetIntSetting(kSettingPingSymbol, 1);
    Start();
    manager.SubscribeQuote("XYZ", &a, 0);
    manager.SnapQuote("IBM", &a, 0);
    manager.SnapQuote("ABC", &a, 0);
    manager.SubscribeQuote("ABC", &b, 0);
    tolbrin.ForgetCalls();
    Connect();
    EXPECT_THAT(tolbrin.Texts("Request"),
                ElementsAre("101,59,VESKCOMMAND_SET(user|secret|extra||0)", "101,59,VESKCOMMAND_DEFAULT,60,111126", "$DKCIDR_",
                            "VESKCOMMAND_OP", "VESKCOMMAND_TP", "VESKCOMMAND_NP", "VESKCOMMAND_HP",
                            "101,59,VESKCOMMAND_INFO,448,PING_SYMBOL", "ABC", "IBM", "XYZ"));
    const auto calls = tolbrin.Calls("Request");
    EXPECT_EQ(calls[8].mode, tolbrin::kLasting);
    EXPECT_EQ(calls[9].mode, tolbrin::kOnceNoImage);
}

TEST_F(QuoteMgr, AnotherAccountHasRightsOfItsOwn) {
    const auto grant = [&](const char* service) { Play(FakeRecords().Char(1, 'Z').Texts(fields::OtherProfile, {service}).End()); };
    const auto image = [] {
        return FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "C@@@@@").Text(fields::Home, "NYSE").Int(fields::SourceId, 3).End();
    };
    Start();
    grant("EODP,1"); // prices after the close only
    IQuote* const quote = manager.SubscribeQuote("XYZ", &a, 0);
    Play(image());
    int32_t entitled;
    EXPECT_TRUE(quote->GetLong(IQuote::FIELD_ENTITLED, entitled) && !entitled);

    const IEntitlement* const old = feed->FindEntitlement(0, "EODP");
    manager.Start("other", "secret", 1, 0);
    EXPECT_EQ(feed->GetEntitlementCount(0), 0);
    EXPECT_STREQ(old->GetName(), "EODP"); // hosts may still read it
    Connect();
    grant("NYSE,1");
    Play(image());
    EXPECT_TRUE(quote->GetLong(IQuote::FIELD_ENTITLED, entitled) && entitled);
}

TEST_F(QuoteMgr, KeepsMarksInATextFromShiftingTheCommand) {
    Start("user", "sec|ret", 0x80);
    EXPECT_THAT(tolbrin.Texts("Request"), Not(Contains(HasSubstr("VESKCOMMAND_SET"))));
    manager.Stop();
    tolbrin.ForgetCalls();
    Start("user", "secret", 0x80);
    EXPECT_EQ(tolbrin.Texts("Request")[0], "101,59,VESKCOMMAND_SET(user|secret|||1)");
}

TEST_F(QuoteMgr, SharesOneQuoteAndOneRequest) {
    Start();
    tolbrin.ForgetCalls();
    IQuote* const quote = manager.SubscribeQuote("XYZ [FA]", &a, 0);
    EXPECT_EQ(manager.SubscribeQuote(" XYZ", &b, 0), quote);
    EXPECT_STREQ(quote->GetSymbol(), "XYZ");
    manager.SubscribeQuote("CAF\xE9 X", &a, 0);
    EXPECT_THAT(tolbrin.Texts("Request"), ElementsAre("XYZ [FA]", "CAF  X"));
    manager.UnsubscribeQuote("XYZ [FA]", &a);
    EXPECT_THAT(tolbrin.Texts("Cancel"), IsEmpty());
    manager.UnsubscribeQuote(quote, &b);
    manager.UnsubscribeQuote("CAF\xE9 X", &a);
    EXPECT_THAT(tolbrin.Texts("Cancel"), ElementsAre("XYZ", "CAF  X"));
    EXPECT_EQ(feed->FindQuote("XYZ"), nullptr);
}

// A chart first asks whether the symbol exists, and follows it while that question still holds the quote.
TEST_F(QuoteMgr, ASnapshotDoesNotStandForASubscription) {
    Start();
    tolbrin.ForgetCalls();
    manager.SnapQuote("XYZ", &a, 0);
    manager.SubscribeQuote("XYZ", &b, 0);
    manager.SnapQuote("XYZ", &a, 0);
    std::vector<int> modes;
    for (const auto& call : tolbrin.Calls("Request")) modes.push_back(call.mode);
    EXPECT_THAT(modes, ElementsAre(tolbrin::kOnceNoImage, tolbrin::kLasting, tolbrin::kOnceNoImage));
    manager.UnsubscribeQuote("XYZ", &b);
    EXPECT_THAT(tolbrin.Texts("Cancel"), ElementsAre("XYZ"));
}

TEST_F(QuoteMgr, DeliversHeldValuesFromADeferredCallOnly) {
    Start();
    IQuote* const quote = manager.SubscribeQuote("XYZ", &a, 1);
    Play(FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "C@@@@@").Double(19, 5).End());
    EXPECT_THAT(log, ElementsAre("a XYZ update"));
    manager.SubscribeQuote("XYZ", &b, 1);
    EXPECT_EQ(log.size(), 1u);
    RunDeferredCalls();
    EXPECT_THAT(log, ElementsAre("a XYZ update", "b XYZ update"));
    manager.SnapQuote("XYZ", &a, 1);
    manager.UnsubscribeQuote(quote, &a);
    RunDeferredCalls();
    EXPECT_EQ(log.size(), 2u);
}

TEST_F(QuoteMgr, SendsNoCommandsOfItsHosts) {
    const struct {
        const char* text;
        bool harmless;
    } kCases[] = {
        {"XYZ", true},         {"VESKCOMMAND_OPT(XYZ)", true},         {"VESKCOMMAND_OPT(VESKCOMMAND_CLOSE(CLOSENOW))", false},
        {"101,59,XYZ", false}, {"VESKCOMMAND_CLOSE(CLOSENOW)", false}, {"XYZ VESKCOMMAND_OPT(A)", false},
    };
    for (const auto& c : kCases) EXPECT_EQ(CQuoteMgr::IsHarmlessRequest(c.text), c.harmless) << c.text;
    Start();
    tolbrin.ForgetCalls();
    manager.SubscribeQuote("VESKCOMMAND_CLOSE(CLOSENOW)", &a, 0);
    manager.SnapQuote("101,59,VESKCOMMAND_CLOSE(CLOSENOW)", &b, 0);
    EXPECT_THAT(log, IsEmpty());
    RunDeferredCalls();
    EXPECT_THAT(log, ElementsAre("a VESKCOMMAND_CLOSE(CLOSENOW) error 4097", "b 101,59,VESKCOMMAND_CLOSE(CLOSENOW) error 4097"));
    Connect();
    for (const std::string& text : tolbrin.Texts("Request")) EXPECT_THAT(text, Not(HasSubstr("CLOSENOW")));
}

TEST_F(QuoteMgr, TellsWhatCanHaveNoQuote) {
    Start();
    tolbrin.ForgetCalls();
    manager.SubscribeQuote("XYZ=*", &a, 0);
    EXPECT_THAT(tolbrin.Texts("Request"), ElementsAre("XYZ=*")); // those of its exchanges will come
    manager.SubscribeQuote("XYZ\tXyz Corp.", &b, 0);
    RunDeferredCalls();
    EXPECT_THAT(log, ElementsAre("a XYZ=* error 4097", "b XYZ\tXyz Corp. error 4097"));
    log.clear();
    manager.SubscribeQuote("", &a, 0); // what an exchange without a symbol leaves
    RunDeferredCalls();
    EXPECT_THAT(log, ElementsAre("a  error 4097"));
    log.clear();
    for (const char* typed : {"XYZ[", "{XYZ", "XYZ [FA]"}) manager.SubscribeQuote(typed, &b, 0);
    RunDeferredCalls();
    EXPECT_THAT(log, ElementsAre("b XYZ[ error 4097", "b {XYZ error 4097"));
}

TEST_F(QuoteMgr, TellsWhatBecameOfRequests) {
    constexpr int kHasDetail = 1 << 28;
    const struct {
        int code, flags, detail;
        const char* error;
    } kCases[] = {
        {2, 0, 0, "4097"}, {3, 0, 0, "4096"}, {3, kHasDetail, 1, "4097"}, {3, kHasDetail, 2, "4098"}, {3, kHasDetail, 3, ""}, {9, 0, 0, ""},
    };
    Start();
    manager.SubscribeQuote("XYZ", &a, 0);
    for (const auto& c : kCases) {
        log.clear();
        PlayStatus("XYZ", c.code, c.flags, c.detail);
        EXPECT_EQ(log.empty() ? "" : log[0], *c.error ? std::string("a XYZ error ") + c.error : "") << c.code << c.detail;
    }
    const std::string sentence = "Somebody has pasted a whole sentence into the box for the symbol";
    manager.SubscribeQuote(sentence.c_str(), &b, 0);
    PlayStatus(sentence, 3);
    EXPECT_EQ(log.back(), "b " + sentence + " error 4096");
    manager.SetIntSetting(kSettingIgnoreStatusErrors, 1);
    log.clear();
    PlayStatus("XYZ", 3);
    EXPECT_THAT(log, IsEmpty());
    PlayStatus("", 1, 0, 0, "LOST");
    EXPECT_FALSE(feed->IsConnected());
    PlayStatus("", 0, 0, 0, "OK");
    EXPECT_TRUE(feed->IsConnected());
    tolbrin.Send(tolbrin::kQuotes, 78, 0, "XYZ", "short");
    Pump();
}

// The listener's dialog runs everything that waits, the quote's own end included.
TEST_F(QuoteMgr, AQuoteOutlivesTheCallInWhichItsLastListenerLeaves) {
    Start();
    manager.SubscribeQuote("XYZ", &a, 0);
    a.then = [&] {
        manager.UnsubscribeQuote("XYZ", &a);
        EXPECT_THAT(tolbrin.Texts("Cancel"), ElementsAre("XYZ"));
        RunDeferredCalls();
        manager.SubscribeQuote("XYZ", &b, 0);
    };
    Play(Trade("XYZ", 5));
    RunDeferredCalls();
    Play(Trade("XYZ", 6));
    EXPECT_THAT(log, ElementsAre("a XYZ update", "b XYZ update"));
}

TEST_F(QuoteMgr, QuotesStayReadableAfterTheManagerStops) {
    Start();
    IQuote* const quote = manager.SubscribeQuote("XYZ", &a, 0);
    a.then = [&] { manager.Stop(); };
    tolbrin.Send(tolbrin::kQuotes, 28, Trade("XYZ", 5));
    PumpFor(5000, [&] { return !log.empty(); });
    a.then = nullptr;
    EXPECT_EQ(Number(quote, IQuote::FIELD_LAST), 5);

    // Its old holder may still give it back; the new quote of that symbol is another one.
    Start();
    IQuote* const other = manager.SubscribeQuote("XYZ", &b, 0);
    EXPECT_NE(other, quote);
    manager.UnsubscribeQuote(quote, &a);
    EXPECT_THAT(tolbrin.Texts("Cancel"), IsEmpty());
    Play(Trade("XYZ", 6));
    EXPECT_EQ(log.back(), "b XYZ update");
}

struct UnrequestedHandler : IUnrequestedQuoteHandler {
    explicit UnrequestedHandler(IQuoteListener* listener) : listener(listener) {}
    IQuoteListener* OnUnrequestedQuote(IQuote* quote) override {
        double last;
        quote->GetDouble(IQuote::FIELD_LAST, last);
        offered.push_back(quote->GetSymbol() + std::to_string(int(last)));
        return listener;
    }
    IQuoteListener* listener;
    std::vector<std::string> offered;
};

TEST_F(QuoteMgr, OffersWhatNobodyAskedFor) {
    Start();
    UnrequestedHandler handler(&a);
    manager.SetUnrequestedQuoteHandler(&handler);
    tolbrin.ForgetCalls();
    for (const char* symbol : {"XYZ", "XYZ", "CL#"}) Play(Trade(symbol, 5));
    EXPECT_THAT(handler.offered, ElementsAre("XYZ5"));
    EXPECT_THAT(log, ElementsAre("a XYZ update"));
    EXPECT_THAT(tolbrin.Calls(), IsEmpty());
    manager.ClearUnrequestedQuoteHandler();
}

struct Provider : IConnectionProvider {
    tolbrin::Handle GetFeedHandle(int) override { return 77; }
    int Send(tolbrin::Handle handle, const char* text, int mode) override {
        sent.push_back(std::to_string(handle) + " " + text + " " + std::to_string(mode));
        return 5;
    }
    void ReleaseSymbol(tolbrin::Handle, const char* symbol) override { sent.push_back(std::string("release ") + symbol); }
    void RequestBook(tolbrin::Handle, const char*) override {}
    int ReleaseBook(tolbrin::Handle, const char*) override { return 0; }
    std::vector<std::string> sent;
};

TEST_F(QuoteMgr, GoesThroughLentConnections) {
    struct Opened : QuoteListener {
        using QuoteListener::QuoteListener;
        int OpensSymbol() override { return 0; }
    } opened(log);
    Provider provider;
    manager.SetIntSetting(kSettingFeedMask, kFeedQuotes);
    manager.StartWithConnectionProvider(&provider);
    manager.SubscribeQuote("XYZ", &a, 0);
    manager.SubscribeQuote("IBM", &opened, 0);
    manager.SnapQuote("ABC", &a, 0);
    manager.UnsubscribeQuote("XYZ", &a);
    manager.DispatchFeedMessage(kFeedQuotes, tolbrin::kConnected, 0, "", 0, nullptr, 0);
    EXPECT_THAT(provider.sent, ElementsAre("77 XYZ 1", "77 ABC 3", "release XYZ", "77 ABC 3", "77 IBM 1"));
    manager.StopConnectionProvider();
}

// Without a window the feed and the timers have threads of their own, and listeners leave from both.
TEST_F(QuoteMgr, ServesSeveralThreads) {
    struct Leaver : IQuoteListener {
        explicit Leaver(Quillmod& manager) : manager(manager) {}
        void OnQuoteUpdate(IQuote* quote) override {
            if (++updates % 3 == 0) manager.UnsubscribeQuote(quote, this);
        }
        Quillmod& manager;
        std::atomic<int> updates = 0;
    } leaver(manager);
    manager.SetIntSetting(kSettingFeedMask, kFeedQuotes);
    manager.Start("user", "secret", 0, 0);
    tolbrin.Connect(tolbrin::kQuotes);
    const std::string image = FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "C@@@@@").Double(19, 5).End().Data();
    const uint64_t begun = TickCount64();
    for (int i = 0; leaver.updates < 200 && TickCount64() - begun < 20000; ++i) {
        manager.SubscribeQuote("XYZ", &leaver, 1);
        tolbrin.Send(tolbrin::kQuotes, 28, 0, "", image);
        if (i % 7 == 0) manager.UnsubscribeQuote("XYZ", &leaver);
    }
    EXPECT_GE(leaver.updates, 200);
    manager.Stop();
}

struct PingHandler : IPingHandler {
    void OnPing(const char* text) override { got = text; }
    std::string got;
};

TEST_F(QuoteMgr, PassesPingsOnAndFollowsTheirSymbol) {
    Start();
    PingHandler handler;
    manager.SetPingHandler(&handler);
    tolbrin.ForgetCalls();
    const auto ping = [](const char* symbol) { return FakeRecords().Char(1, 'P').Time(433, 1000).Int(434, 3).Text(448, symbol).End(); };
    Play(ping("$PING"));
    EXPECT_THAT(handler.got, testing::StartsWith("LRT_TYPE_PING_QMGR_SEND,1000,LRT_TYPE_PING_SYMBOL,$PING,LRT_TYPE_PING_QMGR_SEND,"));
    Play(ping("$PING"));
    Play(ping("$PONG"));
    EXPECT_THAT(tolbrin.Texts("Request"), ElementsAre("$PING", "$PONG"));
    EXPECT_THAT(tolbrin.Texts("Cancel"), ElementsAre("$PING"));
    EXPECT_EQ(CQuoteMgr::FindPingType("LRT_TYPE_PING_SYMBOL"), 448);
    EXPECT_EQ(CQuoteMgr::FindPingType("LRT_TYPE_PING_CLIENT_IP_ENCRYPT"), 451);
    EXPECT_EQ(CQuoteMgr::FindPingType("lrt_type_ping_symbol"), 0);
}

} // namespace
