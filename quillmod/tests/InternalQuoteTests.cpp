#include "platform/core/include/Clock.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/quotes/InternalQuote.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

using testing::ElementsAre;
using enum IQuote::EFIELD;

namespace {

struct Listener : IQuoteListener {
    explicit Listener(std::vector<std::string>& log, std::string name) : log(log), name(std::move(name)) {}
    void OnQuoteUpdate(IQuote*) override { Add("update"); }
    void OnQuoteError(IQuote*, int code) override { Add("error" + std::to_string(code)); }
    void OnQuoteCID(IQuote*, CID::IEvent* event) override { Add("cid" + std::to_string(event->GetType())); }
    void Add(const std::string& what) {
        log.push_back(name + " " + what);
        if (then) then();
    }
    std::vector<std::string>& log;
    std::string name;
    std::function<void()> then;
};

class Quote : public testing::Test {
protected:
    void Apply(UpdateKind kind, const std::function<void(FieldStore&)>& fill) {
        FieldStore record;
        fill(record);
        quote.ApplyUpdate(kind, record);
    }
    std::vector<int> Changed() const { return List(quote.GetChangedFields()); }
    std::vector<int> Cleared() const { return List(quote.GetClearedFields()); }
    static std::vector<int> List(const IQuote::EFIELD* fields) {
        std::vector<int> list;
        while (*fields != FIELD_NONE) list.push_back(*fields++);
        return list;
    }
    double Number(IQuote::EFIELD field) const {
        double value;
        return quote.GetDouble(field, value) ? value : -999;
    }
    std::string Text(IQuote::EFIELD field, double value) const {
        char buffer[32];
        quote.FormatValue(field, value, buffer, sizeof buffer);
        return buffer;
    }

    CInternalManager manager;
    CInternalQuote quote{manager, "XYZ", "XYZ"};
    std::vector<std::string> log;
    Listener a{log, "a"}, b{log, "b"}, c{log, "c"};
};

TEST_F(Quote, KeepsNothingOfAContractThatIsOver) {
    const auto image = [&](const char* symbol, int32_t expiry, int32_t days, std::initializer_list<IQuote::EFIELD> prices) {
        Apply(UpdateKind::Full, [&](FieldStore& record) {
            record.SetText(FIELD_SYMBOL, symbol);
            record.SetInt(FIELD_EXPIRATION_DATE, expiry);
            record.SetInt(FIELD_EXPIRATION_STATE, days);
            for (const IQuote::EFIELD price : prices) record.SetDouble(price, 10);
        });
    };
    image("ES Z2", 20121221, 3, {FIELD_LAST, FIELD_HIGH});
    Apply(UpdateKind::Ordinary, [](FieldStore& record) {
        record.SetText(FIELD_SYMBOL, "ES Z2");
        record.SetDouble(FIELD_BID, 10);
    });
    EXPECT_EQ(Number(FIELD_LAST), 10);

    image("ES H3", 20130315, 90, {FIELD_LAST}); // "ES 1!" has rolled
    EXPECT_EQ(Number(FIELD_LAST), 10);
    EXPECT_EQ(Number(FIELD_HIGH), -999);
    EXPECT_EQ(Number(FIELD_BID), -999);
    EXPECT_THAT(Cleared(), testing::IsSupersetOf({int(FIELD_HIGH), int(FIELD_BID)}));
    EXPECT_TRUE(quote.GetBool(FIELD_FULL_SET) && quote.GetBool(FIELD_ENTITLED));

    image("ES H3", 20130315, -1, {});
    EXPECT_EQ(Number(FIELD_LAST), -999);
    EXPECT_TRUE(quote.IsExpired());
}

TEST_F(Quote, ANewStrikeIsAnotherContract) {
    for (const double strike : {145, 45})
        Apply(UpdateKind::Full, [&](FieldStore& record) {
            record.SetInt(FIELD_EXPIRATION_DATE, 20120615);
            record.SetDouble(FIELD_STRIKE, strike);
            record.SetDouble(strike == 145 ? FIELD_HIGH : FIELD_LAST, 43);
        });
    EXPECT_EQ(Number(FIELD_LAST), 43);
    EXPECT_EQ(Number(FIELD_HIGH), -999);
}

TEST_F(Quote, PricesFollowTheBaseCode) {
    Apply(UpdateKind::Full, [](FieldStore& record) {
        record.SetInt(FIELD_BASE_CODE, 'K');
        record.SetInt(FIELD_LAST, 10116);
        record.SetDouble(FIELD_PREVIOUS_CLOSE, 100);
        record.SetDouble(FIELD_TOTAL_VOLUME, 5e9);
        record.SetInt(FIELD_LAST_TIME, 1000);
        record.SetText(FIELD_EXCHANGE, "NYSE");
    });
    EXPECT_EQ(Number(FIELD_LAST), 101.5);
    EXPECT_EQ(Number(FIELD_CURRENT_PRICE), 101.5);
    EXPECT_DOUBLE_EQ(Number(FIELD_PERCENT_CHANGE), 1.5);
    EXPECT_TRUE(quote.GetBool(FIELD_FULL_SET));
    int32_t value;
    EXPECT_TRUE(quote.GetLong(FIELD_PREVIOUS_CLOSE, value));
    EXPECT_EQ(value, 10000);
    EXPECT_TRUE(quote.GetLong(FIELD_TOTAL_VOLUME, value));
    EXPECT_EQ(value, INT32_MAX);
    EXPECT_FALSE(quote.GetLong(FIELD_EXCHANGE, value));
    EXPECT_EQ(value, 0);
    char text[4];
    EXPECT_TRUE(quote.GetString(FIELD_EXCHANGE, text, sizeof text));
    EXPECT_STREQ(text, "NYS");
    EXPECT_FALSE(quote.GetString(FIELD_BID_EXCHANGE, text, sizeof text));
    EXPECT_STREQ(text, "");
}

TEST_F(Quote, AnImageEndsTheTimeOfAnOlderTrade) {
    Apply(UpdateKind::Trade, [](FieldStore& record) {
        record.SetDouble(FIELD_LAST, 20);
        record.SetInt(FIELD_LAST_TIME, 1000);
    });
    Apply(UpdateKind::Full, [](FieldStore& record) {
        record.SetDouble(FIELD_LAST, 21);
        record.SetInt(FIELD_TRADE_TIME, 2000);
    });
    EXPECT_EQ(Number(FIELD_TRADE_TIME), 2000);
    EXPECT_EQ(Number(FIELD_LAST_TIME), -999);
}

TEST_F(Quote, ATradeBeforeTheFirstFullRecordHasItsPrice) {
    Apply(UpdateKind::Trade, [](FieldStore& record) {
        record.SetInt(FIELD_BASE_CODE, 'm');
        record.SetInt(FIELD_LAST, 2320);
    });
    EXPECT_EQ(Number(FIELD_TRADE), 23.2);
}

TEST_F(Quote, ATradeMayBringAFinerBaseCode) {
    Apply(UpdateKind::Full, [](FieldStore& record) {
        record.SetInt(FIELD_BASE_CODE, 'm');
        record.SetInt(FIELD_LAST, 4312);
        record.SetInt(FIELD_HIGH, 4320);
    });
    Apply(UpdateKind::Trade, [](FieldStore& record) {
        record.SetInt(FIELD_BASE_CODE, 'o');
        record.SetInt(FIELD_LAST, 431234);
    });
    EXPECT_EQ(Number(FIELD_LAST), 43.1234);
    EXPECT_EQ(Number(FIELD_HIGH), 43.20);
    int32_t units;
    EXPECT_TRUE(quote.GetLong(FIELD_HIGH, units));
    EXPECT_EQ(units, 432000);
}

TEST_F(Quote, WritesValuesAsTheirClassWants) {
    SetTestClock(1456833600, 0); // 1 March 2016, 12:00 UTC
    manager.SetIntSetting(kSettingTimeZone, 1);
    const struct {
        IQuote::EFIELD field;
        double value;
        const char* text;
    } kCases[] = {
        {FIELD_TOTAL_VOLUME, 999, " 999"},         {FIELD_TOTAL_VOLUME, 12345, "12.3K"},
        {FIELD_TOTAL_VOLUME, 999499, "999K"},      {FIELD_TOTAL_VOLUME, 1000000, "1.00M"},
        {FIELD_TOTAL_VOLUME, 5e12, "5000B"},       {FIELD_PERCENT_CHANGE, 1.5, "+1.50%"},
        {FIELD_PERCENT_CHANGE, -1.5, " -1.50%"},   {FIELD_STATUS, 'A', "A"},
        {FIELD_LAST_TIME, 1456790400, "00:00:00"}, {FIELD_LAST_TIME, 1456790399, "2016/02/29"},
        {FIELD_SECOND_DATE, 1456833600, "Mar01"},  {FIELD_POINT_VALUE, 2, "2.000000"},
    };
    for (const auto& c : kCases) EXPECT_EQ(Text(c.field, c.value), c.text) << c.field << " " << c.value;
    ClearTestClock();
}

TEST_F(Quote, ATradeBecomesTheCurrentOne) {
    Apply(UpdateKind::Trade, [](FieldStore& record) {
        record.SetDouble(FIELD_LAST, 11);
        record.SetDouble(FIELD_OPEN, 10);
        record.SetText(FIELD_LAST_CODE, "abcd");
    });
    EXPECT_THAT(Changed(), ElementsAre(FIELD_LAST, FIELD_OPEN, FIELD_LAST_CODE, FIELD_TRADE, FIELD_EXTENDED_LAST, FIELD_TRADE_CODE,
                                       FIELD_CHANGE_SINCE_OPEN, FIELD_PERCENT_SINCE_OPEN));
    Apply(UpdateKind::Trade, [](FieldStore& record) {
        record.SetInt(FIELD_FORMT, 1);
        record.SetDouble(FIELD_FORMT_TRADE, 12);
    });
    EXPECT_EQ(Number(FIELD_TRADE), 12);
    EXPECT_EQ(Number(FIELD_LAST), 11);
    char code[8];
    EXPECT_FALSE(quote.GetString(FIELD_TRADE_CODE, code, sizeof code));
    EXPECT_TRUE(quote.IsFormT());
}

TEST_F(Quote, ASpreadBelowZeroThatRisesHasAPositivePercentage) {
    Apply(UpdateKind::Trade, [](FieldStore& record) {
        record.SetDouble(FIELD_LAST, -0.5);
        record.SetDouble(FIELD_PREVIOUS_CLOSE, -1);
        record.SetDouble(FIELD_OPEN, -2);
    });
    EXPECT_EQ(Number(FIELD_PERCENT_CHANGE), 50);
    EXPECT_EQ(Number(FIELD_PERCENT_SINCE_OPEN), 75);
}

TEST_F(Quote, CurrentPriceIsTheLatestOfThree) {
    const struct {
        int trade, bid, ask;
        double expected;
    } kCases[] = {{3, 2, 1, 10}, {1, 3, 2, 9}, {1, 2, 3, 11}, {2, 2, 2, 10}, {0, 1, 1, 9}};
    for (const auto& c : kCases) {
        Apply(UpdateKind::Ordinary, [&](FieldStore& record) {
            record.SetDouble(FIELD_LAST, 10);
            record.SetDouble(FIELD_BID, 9);
            record.SetDouble(FIELD_ASK, 11);
            record.SetInt(FIELD_LAST_TIME, c.trade);
            record.SetInt(FIELD_BID_TIME, c.bid);
            record.SetInt(FIELD_ASK_TIME, c.ask);
        });
        EXPECT_EQ(Number(FIELD_CURRENT_PRICE), c.expected) << c.trade << c.bid << c.ask;
    }
}

TEST_F(Quote, ANewDayMovesTheLastPriceAndClearsTheRest) {
    manager.SetIntSetting(kSettingNewDayRules, 1);
    Apply(UpdateKind::Full, [](FieldStore& record) {
        record.SetDouble(FIELD_LAST, 10);
        record.SetDouble(FIELD_HIGH, 12);
        record.SetDouble(FIELD_FORMT_TRADE, 13);
        record.SetDouble(FIELD_BID, 9);
    });
    Apply(UpdateKind::Ordinary, [](FieldStore& record) {
        record.SetInt(FIELD_CATEGORY, 'B');
        record.SetInt(FIELD_MARKET_STATUS, 1 << 15);
        record.SetDouble(FIELD_LAST, 11);
        record.SetInt(FIELD_LAST_TIME, 77);
    });
    EXPECT_EQ(Number(FIELD_PREVIOUS_CLOSE), 11);
    EXPECT_EQ(Number(FIELD_PREVIOUS_CLOSE_TIME), 77);
    EXPECT_THAT(Cleared(), ElementsAre(FIELD_LAST, FIELD_HIGH, FIELD_FORMT_TRADE));
    EXPECT_EQ(Changed().back(), FIELD_FIELDS_CLEARED);
    EXPECT_EQ(Number(FIELD_BID), 9);

    // Clearing the trade while the same record brings a new one is no clearing.
    Apply(UpdateKind::Trade, [](FieldStore& record) { record.SetDouble(FIELD_LAST, 14); });
    Apply(UpdateKind::Trade, [](FieldStore& record) {
        record.SetDouble(FIELD_LAST, 15);
        record.SetInt(FIELD_CLEAR_REQUEST, 1 | 2);
    });
    EXPECT_EQ(Number(FIELD_TRADE), 15);
    EXPECT_THAT(Cleared(), ElementsAre(FIELD_BID));
}

TEST_F(Quote, SettlementBecomesThePreviousCloseAndBidAndAskMayStay) {
    for (const int setting : {kSettingNewDayRules, kSettingKeepAsk, kSettingKeepFormT}) manager.SetIntSetting(setting, 1);
    Apply(UpdateKind::Full, [](FieldStore& record) {
        record.SetDouble(FIELD_BID, 9);
        record.SetDouble(FIELD_ASK, 10);
        record.SetDouble(FIELD_FORMT_TRADE, 13);
    });
    Apply(UpdateKind::Ordinary, [](FieldStore& record) {
        record.SetInt(FIELD_CATEGORY, 'B');
        record.SetInt(FIELD_MARKET_STATUS, 1 << 15 | 1 << 16 | 4 | 2 | 1);
        record.SetInt(FIELD_STATUS, IQuote::kSettlementPresent);
        record.SetDouble(FIELD_SETTLEMENT, 20);
        record.SetDouble(FIELD_LAST, 11);
        record.SetInt(FIELD_HAS_SETTLEMENT, 1);
    });
    EXPECT_EQ(Number(FIELD_PREVIOUS_CLOSE), 20);
    EXPECT_EQ(Number(FIELD_PREVIOUS_CLOSE_TIME), 0);
    EXPECT_FALSE(quote.GetBool(FIELD_HAS_SETTLEMENT));
    EXPECT_THAT(Cleared(), ElementsAre(FIELD_BID));
}

TEST_F(Quote, ACorrectionPassesThroughAndLeavesTheValuesAlone) {
    quote.AddListener(&a, true, false);
    quote.AddListener(&b, false, false);
    a.then = [&] { quote.RemoveListener(&b); };
    Apply(UpdateKind::Correction, [](FieldStore& record) {
        record.SetInt(FIELD_CID_TYPE, CID::kDelete);
        record.SetDouble(FIELD_LAST, 5);
    });
    EXPECT_THAT(log, ElementsAre("a cid4"));
    EXPECT_EQ(Number(FIELD_LAST), -999);
}

TEST_F(Quote, ListenersComeAndGoInsideTheirCalls) {
    for (Listener* listener : {&a, &b}) quote.AddListener(listener, false, false);
    a.then = [&] {
        a.then = nullptr;
        quote.RemoveListener(&a);
        quote.AddListener(&a, false, false); // at the end now, and told from the next update on
        quote.RemoveListener(&b);
        quote.AddListener(&c, false, true);
        EXPECT_EQ(quote.GetSubscriptionCount(), 1);
    };
    quote.NotifyListeners();
    EXPECT_THAT(log, ElementsAre("a update"));
    quote.NotifyListeners();
    EXPECT_THAT(log, ElementsAre("a update", "a update", "c update"));
    quote.NotifyError(7, &c);
    EXPECT_EQ(log.back(), "c error7");
    a.then = [&] { quote.RemoveListener(&a); };
    c.then = [&] { quote.RemoveListener(&c); };
    quote.NotifyListeners();
    EXPECT_FALSE(quote.HasListeners());
    EXPECT_EQ(quote.GetSubscriptionCount(), 0);
}

TEST_F(Quote, ASnapshotIsToldOnceForEachRequest) {
    quote.AddListener(&a, true, false);
    quote.AddListener(&a, true, false);
    quote.NotifyListeners();
    quote.NotifyListeners();
    EXPECT_THAT(log, ElementsAre("a update"));
    quote.AddListener(&a, true, false);
    EXPECT_EQ(quote.GetSubscriptionCount(), 0);
    EXPECT_TRUE(quote.HasSnapshots());
    quote.NotifyListeners();
    EXPECT_THAT(log, ElementsAre("a update", "a update"));
}

TEST_F(Quote, ASnapshotMayBecomeASubscription) {
    quote.AddListener(&a, true, false);
    quote.NotifyListeners();
    quote.AddListener(&a, false, false);
    EXPECT_EQ(quote.GetSubscriptionCount(), 1);
    for (int i = 0; i < 2; ++i) quote.NotifyListeners();
    EXPECT_EQ(log.size(), 3u);
    quote.RemoveListener(&a);
    EXPECT_FALSE(quote.HasListeners());
}

TEST_F(Quote, TellsWhoWaitsForItsEnd) {
    struct Watcher : QuoteDeleteListenerBase {
        using QuoteDeleteListenerBase::QuoteDeleteListenerBase;
        void OnQuoteDeleted(CInternalQuote* quote) override { gone = quote; }
        CInternalQuote* gone = nullptr;
    };
    auto other = std::make_unique<CInternalQuote>(manager, "IBM", "IBM");
    Watcher stays(other.get());
    { Watcher leaves(other.get()); }
    CInternalQuote* const address = other.get();
    other.reset();
    EXPECT_EQ(stays.gone, address);
}

TEST_F(Quote, TellsItsState) {
    const struct {
        int status, word, category;
        bool quoteOnly, settlement, closed, premarket;
    } kCases[] = {
        {8, 0, 'B', false, true, true, false},          {12, 0, 'B', false, false, false, false},
        {0, 1 << 15, 'B', false, false, true, true},    {0, 1 << 16, 'G', true, false, true, false},
        {0, 1 << 16 | 4, 'G', true, false, true, true}, {0, 1 << 16, 'H', true, false, true, true},
        {0, 1 << 16, 'A', true, false, true, false},
    };
    EXPECT_FALSE(quote.IsTradingSessionClosed());
    for (const auto& c : kCases) {
        Apply(UpdateKind::Full, [&](FieldStore& record) {
            record.SetInt(FIELD_STATUS, c.status);
            record.SetInt(FIELD_MARKET_STATUS, c.word);
            record.SetInt(FIELD_CATEGORY, c.category);
            record.SetInt(FIELD_QUOTE_ONLY, c.quoteOnly);
            record.SetInt(FIELD_LAST, 3);
            record.SetDouble(FIELD_SETTLEMENT, 4);
            record.SetInt(FIELD_BASE_CODE, 'E');
        });
        EXPECT_EQ(quote.IsSettlement(), c.settlement) << c.status;
        EXPECT_EQ(quote.IsTradingSessionClosed(), c.closed) << c.status;
        EXPECT_EQ(quote.IsPremarket(), c.premarket) << c.word << char(c.category);
        EXPECT_EQ(GetClosePrice(quote), c.settlement ? 4 : 3);
    }
}

} // namespace
