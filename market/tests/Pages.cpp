#include "market/rules/Company.h"
#include "market/rules/DepthBook.h"
#include "market/rules/History.h"
#include "market/server/Market.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Http.h"
#include "platform/core/include/Text.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/SourcePath.h"

#include <gmock/gmock.h>

using testing::AllOf, testing::HasSubstr, testing::Not, testing::StartsWith;

namespace {

constexpr int64_t kAfterTheClose = 1331172000; // 7 March 2012, 21:00 in New York: nothing changes while a test runs

class Pages : public testing::Test {
protected:
    std::string Get(const std::string& object) { // the status, and the page behind it
        const std::string server = m_process.LineServer();
        CInternetSession session("test");
        const auto file = session.GetHttpConnection("127.0.0.1", ParseInt(server.substr(server.find(':') + 1))).OpenRequest("GET", object);
        file->SendRequest();
        return Format("%d %s", file->QueryStatus(), file->ReadAll());
    }
    Listing Find(const char* symbol) { return m_market.listings.Find(symbol, kAfterTheClose).value(); }

    MarketProcess m_process{kAfterTheClose};
    Market m_market{1};
};

} // namespace

TEST_F(Pages, EveryDeliveredAddressLeadsToAPage) {
    constexpr std::string_view kMarket = "http://*.localhost";
    std::set<std::string> titles;
    for (const char* list : {"NamedUrls", "Urls", "MessageBoardUrls", "Help"}) {
        std::string text;
        ASSERT_TRUE(ReadWholeFile(SourcePath(Format("market/tables/Ravolt%s.inf", list)), text));
        for (const std::string& line : Split(text, '\n')) {
            if (line.find("http") == line.npos) continue;
            ASSERT_THAT(line, HasSubstr(kMarket));
            const std::string object = Split(line.substr(line.find(kMarket) + kMarket.size()), '\t')[0];
            const std::string page = Get(FillTemplate(object, {object.starts_with("/maker") ? "HRPL" : "XYZ"}));
            EXPECT_THAT(page, AllOf(StartsWith("200"), HasSubstr("Computed by the sample market"))) << line;
            titles.insert(page.substr(page.find("<title>"), page.find("</title>") - page.find("<title>")));
        }
    }
    EXPECT_EQ(titles.size(), 14u);
}

TEST_F(Pages, TellWhatTheFeedsTell) {
    const Listing stock = Find("IBM");
    const History history(stock, kAfterTheClose);
    const Company company(stock, history.ShownDay());
    const auto fact = [](const char* name, double value) {
        return HasSubstr(Format("%s</td><td class=\"r\" align=\"right\">%.2f<", name, value));
    };
    EXPECT_THAT(Get("/quote?symbols=ibm"), AllOf(fact("Last", double(history.DayBar(history.ShownDay()).last) * stock.Unit()),
                                                 HasSubstr("As of Mar 7 21:00 in New York.")));
    EXPECT_THAT(Get("/premium?symbols=IBM"), AllOf(fact("Earnings", company.earnings),
                                                   fact("52-week high", double(YearRange(stock, history.ShownDay()).high) * stock.Unit())));

    const Headline own = m_market.news.Find({.symbols = {"IBM"}}, 0, kAfterTheClose, 1).at(0);
    const Headline other = m_market.news.Find({.keywords = {"XYZ "}}, 0, kAfterTheClose, 1).at(0);
    const Headline newest = m_market.news.Find({}, 0, kAfterTheClose, 1).at(0);
    EXPECT_THAT(Get("/news?symbols=IBM&username=a&password=b"), AllOf(HasSubstr(own.Key() + '"'), Not(HasSubstr(other.Key() + '"'))));
    EXPECT_THAT(Get("/news?symbols=XYZ%2CIBM"), AllOf(HasSubstr("XYZ, IBM"), HasSubstr(own.Key() + '"'), HasSubstr(other.Key() + '"')));
    EXPECT_THAT(Get("/news?symbols=DJ%3A100"), HasSubstr(newest.Key()));
    for (const auto& [action, row] : DepthBook(Find("BUSY"), "nasdaq").Advance(kAfterTheClose))
        if (row.level % 10 == 0) { EXPECT_THAT(Get("/maker?id=" + row.name), StartsWith("200")); }
}

TEST_F(Pages, BearEveryKindOfSymbolAndTellWhatIsUnknown) {
    for (const std::string path : {"quote", "news", "board", "premium", "estimates", "filings", "insiders", "press"}) {
        for (const char* symbol : {"$INDU", "ES 1!", "EUR A0-FX", "XYZ-LSE", "IBM JAN100C", "IBM AT", "SPL"})
            EXPECT_THAT(Get(Format("/%s?symbols=%s", path, UrlEncode(symbol))), StartsWith("200")) << path << symbol;
        EXPECT_THAT(Get("/" + path + "?symbols=ZZ%3Cb%3E"), AllOf(StartsWith("404"), HasSubstr("There is no symbol ZZ&lt;B&gt;.")));
    }
    EXPECT_THAT(Get("/maker?id="), StartsWith("404"));
}
