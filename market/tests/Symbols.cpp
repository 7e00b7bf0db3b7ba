#include "market/rules/DepthBook.h"
#include "market/rules/HotLists.h"
#include "market/rules/Listings.h"
#include "market/rules/TradingDay.h"
#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <gtest/gtest.h>
#include <map>

constexpr int64_t kNow = 1331140000; // 7 March 2012, noon in New York

static const Listings s_listings(1);

TEST(Symbols, StandForOneInstrumentHoweverSpelled) {
    // clang-format off
    const struct { const char *asked, *symbol; char letter; int expiry; } cases[] = {
        {"XYZ", "XYZ", 'B', 0}, {"IBM-LSE", "IBM-LSE", 'B', 0}, {"IBM=Q", "IBM=Q", 'B', 0}, {"$SPX", "$SPX", 'A', 0}, {"$TIME", "$TIME", 'A', 0},
        {"ES U2", "ES U2", 'H', 20120921}, {"ES 2U", "ES U2", 'H', 20120921}, {"ES U2012", "ES U2", 'H', 20120921}, {"ES 12U", "ES U2", 'H', 20120921},
        {"ES F2", "ES F2", 'H', 20220121}, {"ES 1!", "ES H2", 'H', 20120316}, {"ES 2!", "ES M2", 'H', 20120615}, {"ES #F", "ES H2", 'H', 20120316},
        {"YM #F-CME", "YM H2-CME", 'H', 20120316}, {"ES #G", "", 0, 0}, {"%ES;20e", "ES M2", 'H', 20120615}, {"%", "", 0, 0},
        {"ES H2:M2", "ES H2:M2", 'Y', 20120316}, {"ES H2C120", "ES H2C120", 'I', 20120316},
        {"IBM JAN100C", "IBM AT", 'G', 20130118}, {"IBM AT", "IBM AT", 'G', 20130118}, {"O:IBM 13A100", "IBM AT", 'G', 20130118}, {"IBM JAN100P", "IBM MT", 'G', 20130118},
        {"$INDU JUN12300C", "$INDU FT", 'G', 20120615}, {"$INDU H2", "", 0, 0},
        {"IBM MAR92.5C", "IBM MAR92.5C", 'G', 20120316}, {"EUR A0-FX", "EUR A0-FX", 'H', 0}, {"SAP-FSE * EUR A0-FX", "", 0, 0}, {"ABC/PA", "ABC/PA", 'B', 0}, {"ABC.B", "ABC.B", 'B', 0},
        {"IBM/MSFT", "", 0, 0}, {"IBM/GE", "", 0, 0}, {"GE/T", "", 0, 0}, {"IBM/GE/A", "", 0, 0}, {"IBM.W", "", 0, 0}, {"F.15", "", 0, 0}, {"IBM\\", "", 0, 0}, {"IBM#", "", 0, 0}, {"IBM_", "", 0, 0}, {"@IBM", "", 0, 0},
        {"UP 5%", "", 0, 0}, {"IBM 5%", "", 0, 0},
        {"IBM-MSFT", "", 0, 0}, {"KO-T", "", 0, 0}, {"MSFT-AAA", "", 0, 0}, {"ES M2-IBM", "", 0, 0}, {"BRK-B", "BRK-B", 'B', 0},
        {"ZZTOP", "", 0, 0}, {"", "", 0, 0}, {" ", "", 0, 0}, {"IBM ", "", 0, 0}, {"IBM=Z", "", 0, 0}, {"IBM=", "", 0, 0}, {"IBM JANC", "", 0, 0}, {"IBM JAN-5C", "", 0, 0},
        {"ES U", "", 0, 0}, {"ES 0!", "", 0, 0}, {"ES 1!!", "", 0, 0}, {"A\tB", "", 0, 0}, {"O:IBM", "", 0, 0}, {"ES H2:", "", 0, 0}, {"ES 999999999999!", "", 0, 0},
    };
    // clang-format on
    for (const auto& row : cases) {
        const auto found = s_listings.Find(row.asked, kNow);
        EXPECT_EQ(found ? found->symbol : "", row.symbol) << row.asked;
        if (found) {
            EXPECT_EQ(found->Letter(), row.letter) << row.asked;
            EXPECT_EQ(found->IsContract() ? NumberOfDay(found->contract.expiry) : 0, row.expiry) << row.asked;
        }
    }
}

TEST(Symbols, ChainsHoldWhatCanBeTraded) {
    for (const char* kind : {"O", "F", "FO", "S", "R"}) {
        const auto rows = s_listings.Chain(kind, kind[0] == 'O' || kind[0] == 'R' ? "IBM" : "ES", kNow);
        ASSERT_GE(rows.size(), 4u) << kind;
        for (const ChainRow& row : rows) {
            const auto listing = s_listings.Find(row.symbol, kNow);
            ASSERT_TRUE(listing) << row.symbol;
            EXPECT_EQ(listing->symbol, row.symbol);
            EXPECT_EQ(listing->strike, row.strike);
            EXPECT_EQ(listing->IsContract() ? NumberOfDay(listing->contract.expiry) : 0, row.expiry) << row.symbol;
        }
    }
    // clang-format off
    const struct { const char *text, *answer; } names[] = {
        {"ES 1!", "ES H2"}, {"ES #F", "ES H2"}, {"%ES;5e", "ES H2"}, {"%ES;20e", "ES M2"}, {"%ES;2m", "ES M2"}, {"%ES", "ES H2"}, {"L2S_IBM JAN100C", "IBM AT"},
        {"IBM AT", "IBM JAN100C"}, {"IBM", ""}, {"%ZZ", ""}, {"%", ""}};
    // clang-format on
    for (const auto& name : names) EXPECT_EQ(s_listings.Convert(name.text, kNow), name.answer) << name.text;
}

TEST(Symbols, WideAndTheIndexHaveChainsOfTheirOwn) {
    const auto wide = s_listings.Chain("O", "WIDE", kNow), index = s_listings.Chain("O", "$INDU", kNow);
    ASSERT_EQ(wide.size(), 1000u);
    ASSERT_EQ(index.size(), 104u);
    EXPECT_TRUE(s_listings.Chain("O", "$SPX", kNow).empty());
    EXPECT_EQ(wide[2].strike - wide[0].strike, 2.5);
    EXPECT_EQ(index[2].strike - index[0].strike, 100);
    EXPECT_EQ(std::tuple(wide[799].expiry, wide[800].expiry, wide[999].expiry), std::tuple(20121019, 20140117, 20150116));
    for (const auto* chain : {&wide, &index}) {
        for (const ChainRow& row : *chain) {
            const Listing listing = s_listings.Find(row.symbol, kNow).value();
            ASSERT_TRUE(row.symbol.starts_with("O:"));
            ASSERT_EQ(std::tuple(listing.strike, listing.side, NumberOfDay(listing.contract.expiry)),
                      std::tuple(row.strike, row.side, row.expiry));
            const int today = listing.exchange->DayAt(kNow);
            TradingDay day(listing, today - 30);
            ASSERT_GE(day.ClosingPrice(), 1) << row.symbol;
            ASSERT_LE(listing.FirstDay(), today - 30) << row.symbol;
        }
    }
}

// History is asked for under the converted name, and for days under its root with the month and the whole strike.
TEST(Symbols, ConvertedOptionNamesLeadBack) {
    // clang-format off
    const struct { const char *dated, *converted, *daily; } options[] = {
        {"O:IBM 13A100", "IBM AT", "IBM JAN100C"},
        {"O:IBM 13M107.5", "IBM MU", "IBM JAN107P"},
        {"O:IBM 13A91", "IBM JAN91C", "IBM JAN91C"},
        {"O:IBM 13A202.5", "IBM JAN202.5C", "IBM JAN202C"},
        {"O:IBM 13A300", "IBM_13 JAN300C", "IBM_13 JAN300C"},
        {"O:IBM 14A100", "IBM_14 JAN100C", "IBM_14 JAN100C"},
        {"O:IBM 13A87", "IBM_13_00 JAN87C", "IBM_13_00 JAN87C"},
        {"O:IBM 14A91.3", "IBM_14_30 JAN91.3C", "IBM_14_30 JAN91C"},
        {"O:$INDU 12F12300", "$INDU_12 JUN12300C", "$INDU_12 JUN12300C"}};
    // clang-format on
    for (const auto& option : options) {
        EXPECT_EQ(s_listings.Convert(option.dated, kNow), option.converted);
        const Listing meant = s_listings.Find(option.dated, kNow).value();
        for (const char* name : {option.converted, option.daily}) {
            const Listing found = s_listings.Find(name, kNow).value();
            EXPECT_EQ(std::tie(found.symbol, found.strike, found.contract.expiry),
                      std::tie(meant.symbol, meant.strike, meant.contract.expiry))
                << name;
        }
    }
}

TEST(Depth, ChangesLeadFromOneBookToTheNextAndItsBestRowsAreTheQuote) {
    const struct {
        const char *symbol, *book;
        std::string (*key)(const DepthRow&); // by which its readers know a row
    } cases[] = {{"XYZ", "totalview", [](const DepthRow& row) { return Format("%c%s%d", row.side, row.name, row.price); }},
                 {"XYZ-TC", "tsx", [](const DepthRow& row) { return Format("%c%d", row.side, row.price); }},
                 {"ES 1!", "cme", [](const DepthRow& row) { return Format("%c%d", row.side, row.level); }},
                 {"BUSY", "nasdaq", [](const DepthRow& row) { return row.side + row.name; }}};
    constexpr int kSeconds = 300;
    for (const auto& [symbol, name, key] : cases) {
        SCOPED_TRACE(symbol);
        const Listing listing = *s_listings.Find(symbol, kNow);
        TradingDay day(listing, listing.exchange->DayAt(kNow));
        DepthBook book(listing, name);
        std::map<std::string, DepthRow> held;
        int changed = 0, lagging = 0;
        for (int64_t now = day.Open(); now < day.Open() + kSeconds; ++now) {
            for (const auto& [action, row] : book.Advance(now)) {
                ASSERT_EQ(held.contains(key(row)), action != 'A');
                changed += action != 'D';
                if (action == 'D')
                    held.erase(key(row));
                else
                    held[key(row)] = row;
            }
            std::map<std::string, DepthRow> whole;
            for (const auto& [action, row] : DepthBook(listing, name).Advance(now)) whole[key(row)] = row;
            ASSERT_EQ(held, whole);

            const Quote quote = *day.QuoteAt(now);
            int best = 0;
            for (const auto& [_, row] : held) {
                const bool bid = row.side == 'B';
                lagging += bid ? row.price > quote.bid : row.price < quote.ask;
                best |= (row.price == (bid ? quote.bid : quote.ask) && row.size == (bid ? quote.bidSize : quote.askSize)) << bid;
            }
            ASSERT_EQ(best, 3);
        }
        EXPECT_EQ(lagging > 0, listing.IsBusy());
        if (!listing.IsBusy()) continue;
        EXPECT_LT(lagging, 3 * kSeconds);
        EXPECT_EQ(held.size(), 200u);
        EXPECT_NEAR(changed / kSeconds, 50, 10);
    }
    EXPECT_TRUE(DepthBook(*s_listings.Find("$INDU", kNow), "totalview").Advance(kNow).empty());
}

TEST(Depth, GoesOnToTheNextContractAndEndsWithTheLast) {
    const int64_t before = kNow + 400 * kSecondsPerDay, after = before + 120 * kSecondsPerDay;
    const Listing old = *s_listings.Find("ES 1!", before);
    const auto next = s_listings.Successor("ES 1!", old, after);
    ASSERT_TRUE(next);
    EXPECT_FALSE(s_listings.Successor("ES 1!", *next, after));
    DepthBook book(old, "cme");
    const size_t rows = book.Advance(before).size();
    const std::vector<DepthChange> changes = book.Follow(*next, after);
    EXPECT_EQ(std::ranges::count(changes, 'D', &DepthChange::action), std::ssize(changes) / 2);
    EXPECT_EQ(changes.size(), 2 * rows);
    EXPECT_EQ(DepthBook(old, "cme").Advance(after).size(), 0u);
}

TEST(Regionals, TheBestOfThemIsTheStocksOwnQuote) {
    const Listing stock = *s_listings.Find("XYZ", kNow);
    TradingDay day(stock, stock.exchange->DayAt(kNow));
    int withOlderQuote = 0;
    day.Quotes(day.Open(), day.Open() + 600, [&](const Quote& best) {
        for (const Venue& venue : stock.exchange->venues) {
            const Listing regional = *s_listings.Find(std::string("XYZ=") + venue.letter, kNow);
            Quote own;
            TradingDay(regional, day.Day()).Quotes(best.time - 600, best.time + 1, [&](const Quote& quote) { own = quote; });
            withOlderQuote += own.time < best.time;
            EXPECT_TRUE(regional.venue == best.bidVenue ? own.bid == best.bid && own.bidSize == best.bidSize : own.bid < best.bid);
            EXPECT_TRUE(regional.venue == best.askVenue ? own.ask == best.ask && own.askSize == best.askSize : own.ask > best.ask);
        }
    });
    EXPECT_GT(withOlderQuote, 0);
}

TEST(Busy, TradesAndQuotesInEverySecond) {
    const Listing busy = *s_listings.Find("BUSY", kNow);
    TradingDay day(busy, busy.exchange->DayAt(kNow));
    int64_t trades = 0, quotes = 0;
    day.Trades(day.Open(), day.Close(), false, [&](const Trade&) { ++trades; });
    day.Quotes(day.Open(), day.Close(), [&](const Quote&) { ++quotes; });
    EXPECT_EQ(trades, day.Close() - day.Open());
    EXPECT_EQ(quotes, trades);
    EXPECT_STREQ(busy.exchange->name, "NASD");

    HotLists lists(s_listings);
    for (const HotList& list : HotLists::Lists().subspan(4, 2)) // by volume and by trades
        EXPECT_EQ(lists.Rank(HotLists::Datasets()[0], list, 1, kNow).front().symbol, "BUSY") << list.name;
}

// What the data-manager library reads in the tables must be what the market does.
TEST(Tables, AgreeWithTheMarket) {
    std::string zones, specs;
    ASSERT_TRUE(ReadWholeFile(ProgramFolder() + "sample/PelText/KvrExgMap.tab", zones));
    ASSERT_TRUE(ReadWholeFile(ProgramFolder() + "sample/PelText/Specs.tab", specs));
    const auto check = [&](const Exchange& exchange) {
        const char* const rules[] = {"None", "America", "Europe"};
        const std::string zone =
            Format("<Exg>%s</Exg><ExgTimeZone>%s</ExgTimeZone><ExgRules>%s</ExgRules><ExgStandardOffset>%d</ExgStandardOffset>",
                   exchange.name, exchange.zone, rules[int(exchange.summer)], exchange.standard);
        EXPECT_NE(zones.find(zone), std::string::npos) << zone;
        const auto hours = [](int seconds) { return Format("%02d%02d", seconds / 3600, seconds / 60 % 60); };
        const std::string session = exchange.IsRoundTheClock() ? "0 2400" : hours(exchange.open) + ' ' + hours(exchange.close);
        const std::string pattern = *exchange.ending ? Format(".*-%s", exchange.ending) : ".+";
        const std::string spec = Format("|%s|%s|%s|||%s||%s|\n", pattern, exchange.IsRoundTheClock() ? "FL4" : "FL2", exchange.name,
                                        exchange.IsRoundTheClock() ? "0.0001" : "0.01", session);
        EXPECT_NE(specs.find(spec), std::string::npos) << spec;
        EXPECT_NE(specs.find(Format("|SpecTimezone|%s|", exchange.zone)), std::string::npos) << exchange.zone;
        EXPECT_NE(specs.find(Format("|SpecExchange|%s|", exchange.name)), std::string::npos) << exchange.name;
    };
    for (const Exchange& exchange : Exchanges()) check(exchange);
    check(ForexExchange());
}
