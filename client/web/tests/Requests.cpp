// Requests against the market's web port, and against servers that misbehave.
#include "ECommon/Globals.h"
#include "client/web/HotListsDataRequester.h"
#include "client/web/WebData.h"
#include "outside/marketline/Dialer.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Tls.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/OneRequestServer.h"

#include <gmock/gmock.h>

#include <dlfcn.h>
#include <netdb.h>
#include <unistd.h>

using namespace NetworkLib;
using testing::HasSubstr;

namespace {

constexpr DWORD kPatience = 30000;
constexpr int64_t kWednesday = 1331136090;

struct Web : testing::Test {
    Web() {
        EXPECT_TRUE(NetworkLibHolder::init());
        TheWebIntervals() = {20, 20, 20, 20, 20};
        globals.m_szUserName = "a trader";
        globals.m_szPassword = "p+w&d=%41";
        Allow(globals.m_szPassword);
    }
    ~Web() override { NetworkLibHolder::shutdown(); }
    void Allow(const std::string& password) { EXPECT_TRUE(WritePrivateProfileString("users", "a trader", password, "market.ini")); }

    // The body, or the reason of the failure.
    static std::string Get(const std::string& url) {
        std::optional<std::string> result;
        HTTPRequester requester;
        requester.get({url}, {[&](const std::string& body) { result = body; }, [&](const HttpError& error) { result = error.Reason(); }});
        EXPECT_TRUE(PumpFor(kPatience, [&] { return result.has_value(); }));
        return result.value_or("");
    }
    std::string Datasets(const std::string& server) const {
        return Get(WithQuery(server + "/hotlist", {{"username", "a trader"}, {"pwd", globals.m_szPassword}, {"query", "datasets"}}));
    }

    CGlobals globals;
};

struct ListReceiver : IHotListContentReciever {
    size_t rows = 0;
    int errors = 0;
    void onHotlistContent(leaders::SymbolsVec content) override { rows = content.items.size(); }
    void onError() override { rows = 0, ++errors; }
    int32_t datasetId() const override { return 1; }
    int32_t hotlistId() const override { return 5; }
    int32_t count() const override { return 7; }
};

constexpr std::string_view kSilentName = "silent.test";

} // namespace

// Takes the place of the system's in this program.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
    static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    // Silent for good: libcurl leaves the asking thread behind, and once woken it would run on while the process ends.
    while (name && name == kSilentName) pause();
    return system(name, service, hints, found);
}

TEST_F(Web, TheMarketsCertificateCountsForItsOwnPortAlone) {
    const MarketProcess market(kWednesday);
    EXPECT_THAT(Datasets(HotListServer()), HasSubstr("US Stocks:"));
    const int port = marketline::PortOfRunning("market", "web");
    EXPECT_THAT(Datasets(Format("https://127.0.0.1:%d", port)), HasSubstr("certificate"));
    EXPECT_THAT(Datasets(Format("http://127.0.0.1:%d", port)), testing::Not(HasSubstr("US Stocks:")));

    CTlsIdentity foreign;
    ASSERT_TRUE(foreign.LoadOrCreate(SuiteFolder() + "other.key", SuiteFolder() + "market.crt", "Sample market"));
    EXPECT_THAT(Datasets(HotListServer()), HasSubstr("certificate"));
}

TEST_F(Web, AListComesBackByItselfAfterEveryKindOfFailure) {
    globals.m_nZentrikHotlistRefreshInterval = 1;
    ListReceiver list;
    HotListContentRequester requester;
    const auto fails = [&] { return PumpFor(kPatience, [&, before = list.errors] { return list.errors > before + 1; }); };
    const auto fills = [&] { return PumpFor(kPatience, [&] { return list.rows == 7; }); };
    requester.request(list);
    ASSERT_TRUE(fails());
    MarketProcess market(kWednesday);
    ASSERT_TRUE(fills());

    Allow("another");
    EXPECT_EQ(Datasets(HotListServer()), "HTTP status 401: the account is refused");
    ASSERT_TRUE(fails());
    Allow(globals.m_szPassword);
    ASSERT_TRUE(fills());

    market.Kill();
    ASSERT_TRUE(fails());
    market.Start();
    EXPECT_TRUE(fills());
}

TEST_F(Web, NothingIsHeardAfterACancelAndABodyGoesOut) {
    OneRequestServer server({"HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok"});
    HTTPRequester requester;
    std::string heard;
    const HttpSubscriber subscriber{[&](const std::string& body) { heard += body; }, [&](const HttpError& error) { heard += error.text; }};
    requester.get({HotListServer() + "/none"}, subscriber); // fails at once, so its answer is on its way
    HTTPRequester().get({HotListServer() + "/gone"}, subscriber);
    requester.put({"http://" + server.Address() + "/up", {{"X-One", "1"}}, "payload"}, subscriber);
    requester.cancel(HotListServer() + "/none");
    ASSERT_TRUE(PumpFor(kPatience, [&] { return !requester.isBusy(); }));
    EXPECT_EQ(heard, "ok");
    EXPECT_THAT(server.head, testing::AllOf(testing::StartsWith("PUT /up "), HasSubstr("X-One: 1\r\n")));
    EXPECT_EQ(server.body, "payload");
}

TEST(HttpsLib, ASilentServerIsGivenUpAndTheNextInLineTakesItsPlace) {
    CStreamListener silent;
    ASSERT_TRUE(silent.Listen(0));
    std::vector<int> ends;
    CEvent timedOut;
    HttpsLib::Library library(1);
    const auto start = [&](uint32_t silenceMs) {
        return library.start({.url = Format("https://127.0.0.1:%d/", silent.Port()), .silenceMs = silenceMs},
                             {[&](HttpsLib::Response response) {
                                 ends.push_back(response.result.number);
                                 if (ends.size() == 2) timedOut.Set();
                             }});
    };
    const auto endless = start(INFINITE), waiting = start(50);
    endless->abort();
    ASSERT_TRUE(timedOut.Wait(kPatience));
    EXPECT_THAT(ends, testing::ElementsAre(HttpsLib::kAborted, HttpsLib::kTimedOut));
}

TEST(HttpsLib, ANameServerThatIsSilentHoldsUpNobodyElse) {
    CEvent refused;
    HttpsLib::Library library(1);
    const auto start = [&](std::string_view host, uint32_t silenceMs) {
        return library.start({.url = Format("https://%s:1/", host), .silenceMs = silenceMs}, {[&](HttpsLib::Response response) {
                                 if (response.result.number == HttpsLib::kCannotConnect) refused.Set();
                             }});
    };
    const auto unresolved = start(kSilentName, 50), next = start("127.0.0.1", INFINITE), last = start(kSilentName, INFINITE);
    EXPECT_TRUE(refused.Wait(kPatience / 3));
}

TEST(HttpsLib, AnAbortWaitsForTheListenerThatIsBeingCalled) {
    CEvent called;
    std::atomic<bool> left = false;
    HttpsLib::Library library(1);
    auto request = library.start({.url = "https://127.0.0.1:1/"}, {[&](HttpsLib::Response) {
                                     called.Set();
                                     Sleep(50); // its work
                                     left = true;
                                 }});
    ASSERT_TRUE(called.Wait(kPatience));
    request.reset();
    EXPECT_TRUE(left);
}

TEST_F(Web, ThousandsOfSymbolsAreSplitAndEachGetsItsOwnValues) {
    struct Listener : ServerDefinedFields::IDataListener {
        int updates = 0;
        void onDataUpdate(const std::string&, const ServerDefinedFields::Values& values) override { updates += values.contains("SECTOR"); }
    };
    std::vector<Listener> listeners(3000);
    ServerDefinedFields::Provider provider;
    for (size_t i = 0; i < listeners.size(); ++i) provider.subscribe("Profile", Format("SYM%d", i), listeners[i]);
    EXPECT_GT(provider.buildRequestUrls().size(), 1u);
    for (const std::string& url : provider.buildRequestUrls()) EXPECT_LE(url.size(), 8000u);
    EXPECT_FALSE(provider.processReply("<html>Sorry</html>"));

    const MarketProcess market(kWednesday);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return provider.buildRequestUrls().empty(); }));
    EXPECT_EQ(std::ranges::count(listeners, 1, &Listener::updates), std::ssize(listeners));
    SetTestClock(Now() + 601);
    EXPECT_THAT(provider.buildRequestUrls().at(0), HasSubstr("&delta=2012-03-07%2016%3A0"));
}

TEST_F(Web, TheShareServersListsComeAndTheirCatalogueOutlastsTheMarket) {
    std::atomic<size_t> rows = 0;
    MyHotlistMgr lists;
    lists.Start(SuiteFolder(), 30, [&](int list, const std::vector<MyHotlistMgr::Row>& got) { rows = list == 4 ? got.size() : 0; });
    MarketProcess market(kWednesday);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return lists.GetListNames().size() == 16; }));
    EXPECT_EQ(lists.GetListNames()[4], "Xml US Stocks: Volume");
    lists.Subscribe(4);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return rows == 100; }));

    market.Kill();
    ASSERT_TRUE(
        WriteWholeFile(SuiteFolder() + "Hotlists/datasets.xml", "<d><d id=../1><name>Bad</name></d><d id=2><name>B</name></d></d>"));
    MyHotlistMgr later;
    later.Start(SuiteFolder(), 30, {});
    ASSERT_TRUE(PumpFor(kPatience, [&] { return !later.GetListNames().empty(); }));
    EXPECT_EQ(later.GetListNames().size(), 8u);

    std::atomic<int> fetched = -1;
    MyHotlistMgr again;
    again.Start(SuiteFolder(), 30, [&](int list, const std::vector<MyHotlistMgr::Row>&) { fetched = list; });
    market.Start();
    EXPECT_TRUE(PumpFor(kPatience, [&] {
        again.Subscribe(12); // only the market's own catalogue has so many
        return fetched == 12;
    }));
}
