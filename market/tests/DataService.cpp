// The data server's records, without a connection and on a clock that the test moves.
#include "market/server/DataService.h"
#include "formats/records/FieldIds.h"
#include "market/server/Recording.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/RecordClient.h"

#include <gtest/gtest.h>

namespace {

constexpr int64_t kOpen = 1331130600, kNoon = kOpen + 9000, kClose = kOpen + 23400; // 7 March 2012 in New York
constexpr int kSessionOpen = 4, kSettled = 8;
using Records = std::vector<ReceivedRecord>;

class Served {
public:
    explicit Served(int64_t now)
        : m_service(market, now, [this](std::vector<uint8_t> block) { m_records.push_back(RecordsOfBlock(block).at(0)); }) {}
    Records Ask(const std::string& text, RequestKind kind = kSubscribe) {
        m_service.Answer(kind, text);
        return std::exchange(m_records, {});
    }
    Records Until(int64_t time) {
        m_service.Advance(time);
        return std::exchange(m_records, {});
    }
    Market market{1};

private:
    Records m_records;
    DataService m_service;
};

int StatusOf(const ReceivedRecord& record) { return record.Text(fields::Status).at(0) & (kSessionOpen | kSettled); }

std::set<std::string> Names(const Records& records) {
    std::set<std::string> names;
    for (const ReceivedRecord& record : records) names.insert(record.name);
    return names;
}

TEST(DataService, ListsHoldTheirOwnKindAndEnd) {
    const struct {
        const char* text;
        char letter;
        size_t count;
    } cases[] = {
        {"LIST_STOCK", 'B', 12}, {"ALL_STOCK", 'B', 12},     {"LIST_GAINER", 'B', 12},
        {"ALL_GAINER", 'U', 9},  {"LIST_IBM *", 'G', 104},   {"LIST_IBM *(STRIKE>:100)", 'G', 104},
        {"LIST_ES *F", 'H', 8},  {"LIST_CL *F-CME", 'H', 8}, {"LIST_ES *FO", 'I', 52},
        {"LIST_ES *S", 'Y', 4},  {"LIST_IBM=*", 'B', 4},     {"101,59,LIST_FILE,62,1331139600,7,1,", 'F', 3},
        {"ALL_NEWSSTORY", 0, 0}, {"LIST_FUTURE", 0, 0},      {"LIST_*F-CME", 0, 0},
        {"LIST_ZZX *", 0, 0},
    };
    for (const auto& row : cases) {
        Records records = Served(kNoon).Ask(row.text);
        ASSERT_EQ(records.size(), row.count + 1) << row.text;
        EXPECT_EQ(records.back().Number(fields::ListState), 4) << row.text;
        records.pop_back();
        for (const ReceivedRecord& record : records) EXPECT_EQ(record.Number(fields::Letter), row.letter) << row.text;
    }
}

TEST(DataService, ARankOfTheGainersIsNoIndex) {
    Served served(kNoon);
    const auto isGainer = [](const Records& records) {
        return records.size() == 1 && records[0].name == "$NG1" && records[0].Number(fields::Letter) == 'U';
    };
    EXPECT_TRUE(isGainer(served.Ask("$NG1")));
    EXPECT_TRUE(served.Until(kNoon + 59).empty());
    EXPECT_TRUE(isGainer(served.Until(kNoon + 60)));
    served.Ask("$NG1", kUnsubscribe);
    EXPECT_TRUE(served.Until(kNoon + 120).empty());
    EXPECT_FALSE(served.market.listings.Find("$NL1", kNoon));
}

TEST(DataService, ASymbolInAListAndByItselfComesOnceAndStaysWhileEitherIsWanted) {
    Served alone(kNoon), both(kNoon);
    alone.Ask("XYZ");
    both.Ask("XYZ");
    both.Ask("ALL_STOCK");
    both.Ask("ALL_STOCK");
    const auto ofXyz = [](const Records& records) { return std::ranges::count(records, "XYZ", &ReceivedRecord::name); };
    EXPECT_EQ(ofXyz(both.Until(kNoon + 60)), ofXyz(alone.Until(kNoon + 60)));
    both.Ask("XYZ", kUnsubscribe);
    EXPECT_EQ(Names(both.Until(kNoon + 120)).size(), Listings::Known().size());
    both.Ask("IBM");
    both.Ask("ALL_STOCK", kUnsubscribe);
    EXPECT_EQ(Names(both.Until(kNoon + 180)), std::set<std::string>{"IBM"});
}

TEST(DataService, EachHeadlineHasItsOwnNameAndRaisesTheCountOfItsSymbols) {
    constexpr size_t kCountAt = 117;
    Served served(kOpen - 60);
    EXPECT_EQ(Names(served.Ask("ALL_HEADLINE")).size(), 50u + 1);
    EXPECT_EQ(served.Ask("ALL_NEWSALERT").size(), 1u); // none yet today
    std::map<std::string, int> expected, told;
    const auto headlines = served.market.news.Find({}, kOpen - 60, kOpen + 900, 100);
    for (const Headline& headline : headlines)
        for (const std::string& symbol : headline.symbols) ++expected[symbol];
    std::set<std::string> keys;
    for (int64_t time = kOpen; time <= kOpen + 900; time += 30)
        for (const ReceivedRecord& record : served.Until(time))
            if (record.type == kHeadlineRecord)
                keys.insert(record.name);
            else
                told[record.name] = record.bytes.at(kCountAt);
    EXPECT_EQ(keys.size(), headlines.size());
    EXPECT_EQ(told, expected);
}

TEST(DataService, TheCloseIsToldAndLaterTradesLeaveTheLastPriceAlone) {
    Served served(kClose - 30);
    for (const char* symbol : {"XYZ", "ES M2", "$INDU", "ES H2:M2"}) EXPECT_EQ(StatusOf(served.Ask(symbol).at(0)), kSessionOpen) << symbol;
    std::map<std::string, ReceivedRecord> atClose;
    for (const ReceivedRecord& record : served.Until(kClose)) atClose[record.name] = record;
    for (const char* symbol : {"XYZ", "$INDU", "ES H2:M2"}) EXPECT_EQ(StatusOf(atClose[symbol]), 0) << symbol;
    const ReceivedRecord& future = atClose["ES M2"];
    EXPECT_EQ(StatusOf(future), kSettled);
    EXPECT_EQ(future.Number(fields::Settlement), future.Number(fields::Last));
    EXPECT_EQ(future.Number(fields::SettlementTime), kClose);
    EXPECT_EQ(future.Number(fields::ForwardTime), 1339790400); // 15 June, 16:00

    const Records later = served.Until(kClose + 1000);
    EXPECT_EQ(Names(later), (std::set<std::string>{"XYZ", "ES M2"}));
    EXPECT_TRUE(std::ranges::any_of(later, [](const ReceivedRecord& record) { return record.Has(fields::OuterPrice); }));
    for (const ReceivedRecord& record : later) EXPECT_FALSE(record.Has(fields::Last) || record.Has(fields::NewLast));
}

TEST(DataService, TheFrontMonthRollsAfterItsLastDay) {
    constexpr int64_t kLastDay = kNoon + 9 * kSecondsPerDay;
    Served served(kLastDay);
    EXPECT_EQ(Names(served.Ask("ES #F")), std::set<std::string>{"ES H2"});
    EXPECT_EQ(Names(served.Until(kLastDay + 60)), std::set<std::string>{"ES H2"});
    const Records next = served.Until(kLastDay + 3 * kSecondsPerDay);
    EXPECT_EQ(Names(next), std::set<std::string>{"ES M2"});
    EXPECT_EQ(next.at(0).Text(fields::Alias), "ES #F");
}

TEST(DataService, AContractHasNoPricesAfterItsLastDay) {
    constexpr int64_t kLastDay = kNoon + 9 * kSecondsPerDay;
    Served served(kLastDay);
    for (const char* symbol : {"ES H2", "O:IBM 12C100", "IBM CT", "ES 2!"})
        EXPECT_TRUE(served.Ask(symbol).at(0).Has(fields::Bid)) << symbol;
    served.Until(kLastDay + kSecondsPerDay / 4);
    std::map<std::string, ReceivedRecord> images;
    for (const ReceivedRecord& record : served.Until(kLastDay + kSecondsPerDay)) images[record.name] = record;
    EXPECT_EQ(images.size(), 4u);
    for (const char* symbol : {"ES H2", "O:IBM 12C100", "IBM CT"}) {
        ASSERT_TRUE(images.contains(symbol)) << symbol;
        EXPECT_FALSE(images[symbol].Has(fields::Last) || images[symbol].Has(fields::Bid)) << symbol;
    }
    EXPECT_EQ(images["IBM CT"].Text(fields::ExpiryText), "20130315"); // the name means the next one
    EXPECT_TRUE(images["ES U2"].Has(fields::Last));                   // the second contract from now on
}

TEST(DataService, ANightContractKeepsItsPricesUntilItsNameGoesOn) {
    constexpr int64_t kLastDay = kNoon + 9 * kSecondsPerDay, kHour = 3600;
    Served served(kLastDay);
    served.Ask("NGT 1!");
    const auto newest = [&](int hours) { return served.Until(kLastDay + hours * kHour).back(); };
    const ReceivedRecord evening = newest(7); // the next session would have begun by now
    EXPECT_EQ(evening.name, "NGT H2");
    EXPECT_TRUE(evening.Has(fields::Last));
    EXPECT_TRUE(Served(kLastDay + 7 * kHour).Ask("NGT 1!").at(0).Has(fields::Last));
    EXPECT_EQ(newest(13).name, "NGT M2");
}

TEST(DataService, ASplitIsNoCrash) {
    constexpr int64_t kOpenOfSplitDay = 1338816600;
    Served through(kOpenOfSplitDay - 5);
    const int32_t oldClose = through.Ask("SPL").at(0).Number(fields::Last);
    const Records live = through.Until(kOpenOfSplitDay);
    for (const ReceivedRecord& record : {live.back(), Served(kOpenOfSplitDay + 600).Ask("SPL").at(0)})
        EXPECT_NEAR(record.Number(fields::Previous), oldClose / 2.0, 0.5);
}

TEST(DataService, AfterASplitAnOptionsNameMeansTheSameForAll) {
    constexpr int64_t kOpenOfSplitDay = 1338816600, kMonday = kOpenOfSplitDay + 600;
    Served through(kMonday - 3 * kSecondsPerDay);
    EXPECT_EQ(through.Ask("SPL FI").at(0).Text(fields::Name), "SPL JUN 145 Call");
    through.Until(kMonday);
    const ReceivedRecord held = through.Ask("SPL FI").at(0), fresh = Served(kMonday).Ask("SPL FI").at(0);
    for (const ReceivedRecord* record : {&held, &fresh}) EXPECT_EQ(record->Text(fields::Name), "SPL JUN 45 Call");
    for (const int field : {fields::Last, fields::Previous}) EXPECT_EQ(held.Number(field), fresh.Number(field)) << field;
    EXPECT_NEAR(held.Number(fields::Last), held.Number(fields::Previous), 300) << "the split is no crash of the option";

    Served early(kOpenOfSplitDay - 60); // a window that stays open over the split
    int32_t settlement = early.Ask("SPL FI").at(0).Number(fields::Settlement);
    for (const ReceivedRecord& record : early.Until(kMonday))
        if (record.Has(fields::Settlement)) settlement = record.Number(fields::Settlement);
    EXPECT_EQ(settlement, fresh.Number(fields::Settlement));
}

TEST(DataService, UntilAnOptionIsQuotedAfterASplitItsOldBidCountsNewShares) {
    constexpr int64_t kOpenOfSplitDay = 1338816600;
    for (const char* option : {"SPL JUN80C", "SPL JUN85C", "SPL JUN90C", "SPL JUL80C", "SPL JUN110P"}) {
        Served served(kOpenOfSplitDay - 60);
        const ReceivedRecord before = served.Ask(option).at(0);
        int32_t bid = before.Number(fields::Bid), last = before.Number(fields::Last);
        for (const ReceivedRecord& record : served.Until(kOpenOfSplitDay)) {
            if (record.Has(fields::Bid)) bid = record.Number(fields::Bid);
            if (record.Has(fields::Last)) last = record.Number(fields::Last);
        }
        EXPECT_NEAR(last, before.Number(fields::Last) / 2.0, 150) << option;
        EXPECT_NEAR(bid, before.Number(fields::Bid) / 2.0, 150) << option;
    }
}

TEST(DataService, ALastTradeThatIsCorrectedAfterTheCloseIsToldAnew) {
    constexpr int64_t kCloseOfDay = 1338840000, kCorrected = kCloseOfDay + 59; // 4 June 2012, a minute after the trade
    Served served(kCloseOfDay - 60);
    served.Ask("CXA");
    served.Until(kCorrected - 1);
    const int32_t closing = served.Ask("CXA").at(0).Number(fields::Last);
    const ReceivedRecord told = served.Until(kCorrected).back();
    EXPECT_EQ(told.Number(fields::Last), closing - 1);
    EXPECT_EQ(told.Number(fields::Last), Served(kCorrected).Ask("CXA").at(0).Number(fields::Last));
}

TEST(DataService, ThePreviousCloseIsThereBeforeTheFirstTrade) {
    const ReceivedRecord before = Served(kOpen - 60).Ask("IBM JAN100C").at(0), image = Served(kOpen).Ask("IBM JAN100C").at(0);
    EXPECT_EQ(image.Number(fields::Previous), before.Number(fields::Last));
    for (const int field : {fields::Last, fields::Open, fields::High, fields::Low, fields::LastSize, fields::LastTime})
        EXPECT_EQ(image.Number(field), before.Number(field)) << field << ", as in windows that stayed open";
}

TEST(DataService, AnOptionWithoutATradeBeginsItsDayWithoutVolume) {
    Served served(kOpen - 60);
    const ReceivedRecord before = served.Ask("IBM JAN100C").at(0);
    EXPECT_GT(before.Number(fields::Volume), 0);
    int32_t volume = -1, previous = 0;
    for (const ReceivedRecord& record : served.Until(kOpen))
        if (record.Has(fields::Volume)) volume = record.Number(fields::Volume), previous = record.Number(fields::Previous);
    EXPECT_EQ(volume, 0);
    EXPECT_EQ(previous, before.Number(fields::Last));
}

TEST(DataService, AnImageHasTheNewestPriceOutsideTheSession) {
    constexpr int64_t kSaturday = kNoon + 3 * kSecondsPerDay;
    for (const int64_t time : {kOpen - 600, kClose + 1800, kSaturday}) {
        Served served(time);
        const ReceivedRecord image = served.Ask("XYZ").at(0);
        EXPECT_TRUE(image.Has(fields::Last) && image.Has(fields::OuterPrice)) << time;
        EXPECT_LT(image.Number(fields::Conditions), 0) << time;
        EXPECT_GT(image.Number(fields::TradeTime), image.Number(fields::LastTime)) << time;
    }
    Served served(kClose + 1800);
    served.Ask("XYZ");
    int newest = 0;
    for (const ReceivedRecord& record : served.Until(kClose + 2400))
        if (record.Has(fields::OuterPrice)) newest = record.Number(fields::OuterPrice);
    EXPECT_EQ(served.Ask("XYZ").at(0).Number(fields::OuterPrice), newest);
    EXPECT_FALSE(Served(kNoon).Ask("XYZ").at(0).Has(fields::OuterPrice));
}

TEST(DataService, AnImageBeforeTheOpenHasTheMorningsQuote) {
    for (const char* symbol : {"XYZ", "XYZ=N", "ES M2"}) {
        const ReceivedRecord image = Served(kOpen - 600).Ask(symbol).at(0);
        EXPECT_NEAR(image.Number(fields::BidTime), kOpen - 600, 60) << symbol;
        EXPECT_LT(image.Number(fields::LastTime), kOpen - kSecondsPerDay / 2) << symbol;
    }
}

TEST(DataService, FundsAndCurrenciesAreNoShares) {
    const struct {
        const char* symbol;
        char letter;
        int price;
    } cases[] = {{"SAMPX", 'K', fields::NetAssetValue}, {"CASXX", 'L', fields::SevenDayYield}, {"EUR A0-FX", 'H', fields::Last}};
    for (const auto& row : cases) {
        const ReceivedRecord image = Served(kNoon).Ask(row.symbol).at(0);
        EXPECT_EQ(image.Number(fields::Letter), row.letter);
        EXPECT_GT(image.Number(row.price), 0) << row.symbol;
    }
}

TEST(DataService, ARecordingHoldsWhatWouldHaveBeenSent) {
    SetTestClock(kNoon, 0);
    Served served(kNoon);
    const std::string folder = SuiteFolder() + "recording/";
    EXPECT_EQ(WriteRecording(served.market, folder, 120, {"IBM", "ZZX"}), "There is no symbol ZZX");
    ASSERT_EQ(WriteRecording(served.market, folder, 120, {"IBM"}), "");
    ClearTestClock();
    Records sent = served.Ask("IBM");
    for (const ReceivedRecord& record : served.Until(kNoon + 120)) sent.push_back(record);

    std::string file;
    ASSERT_TRUE(ReadWholeFile(folder + "feed.dat", file));
    RecordStream stream;
    stream.Append(std::vector<uint8_t>(file.begin(), file.end()));
    for (const ReceivedRecord& record : sent) ASSERT_EQ(RecordsOfBlock(stream.Next()).at(0).bytes, record.bytes);
    EXPECT_TRUE(stream.Next().empty());
    ASSERT_TRUE(ReadWholeFile(folder + "optdb.odb", file));
    EXPECT_EQ(Split(file, '\n', false).size(), 2u + 104);
}

} // namespace
