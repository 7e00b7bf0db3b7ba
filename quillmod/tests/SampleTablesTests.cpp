// The tables that are delivered with the sample market, read as a first start reads them, against the market's own rules.
#include "market/rules/Listings.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/SuiteFolder.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/tables/SymbolDefaults.h"
#include "quillmod/tests/TableFolder.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

constexpr int64_t kMarch = 1331154000, kJuly = 1341868800; // 7 March and 9 July 2012

constexpr const char* kSymbols[] = {"XYZ",     "IBM",     "SPL",     "$INDU",   "ES M2",   "IBM JAN100C", "ABC-TC",    "ABC-VC",
                                    "ABC-LSE", "ABC-EUN", "ABC-FSE", "ABC-TSE", "ABC-CME", "$ABC-LSE",    "EUR A0-FX", "XAU A0-PM"};

class SampleTables : public testing::Test {
protected:
    SampleTables() {
        // In a suite folder of its own: what a first start needs would have the market ask later tests for a password.
        const std::string folder = "'" + TableFolder::Path() + "'";
        const std::string command = "RAVOLT_HOME=" + folder + " '" + InstallFolder() + "suite' setup " + folder;
        m_ready = std::system(command.c_str()) == 0 && m_defaults.Load(false, 0, false);
    }
    ~SampleTables() override { ClearTestClock(); }
    const TableFolder m_folder;
    const Listings m_market{1};
    CSOLSymbolDefaultCollection m_defaults;
    bool m_ready;
};

TEST_F(SampleTables, GiveEverySymbolTheMarketsHoursAndTicks) {
    ASSERT_TRUE(m_ready);
    for (const char* symbol : kSymbols) {
        const auto listing = m_market.Find(symbol, kMarch);
        ASSERT_TRUE(listing) << symbol;
        const Exchange& exchange = *listing->exchange;
        EXPECT_STREQ(m_defaults.GetTimeZoneName(symbol), *exchange.ending ? exchange.name : "NYSE") << symbol;
        EXPECT_DOUBLE_EQ(m_defaults.GetMinimumTick(symbol), listing->Unit()) << symbol;
        EXPECT_EQ(m_defaults.GetSessionCount(symbol), 1) << symbol;
        int32_t hour, minute, endHour, endMinute, length;
        DaySet days;
        m_defaults.GetSpecSessionDetails(symbol, hour, minute, endHour, endMinute, length, days, 0, 0);
        EXPECT_EQ((hour * 60 + minute) * 60, exchange.open) << symbol;
        EXPECT_EQ((endHour * 60 + endMinute) * 60, exchange.close) << symbol;
        EXPECT_EQ(length * 60, exchange.close - exchange.open) << symbol;
        EXPECT_EQ(days, kDefaultDays) << symbol;
    }
}

TEST_F(SampleTables, ShiftTheHoursToUtcInWinterAndSummer) {
    ASSERT_TRUE(m_ready);
    for (const int64_t now : {kMarch, kJuly}) {
        SetTestClock(now);
        CSOLSymbolDefaultCollection defaults;
        ASSERT_TRUE(defaults.Load(false, 0, true));
        for (const char* symbol : kSymbols) {
            const Exchange& exchange = *m_market.Find(symbol, now)->exchange;
            int32_t hour, minute, endHour, endMinute;
            defaults.GetSpecSessionTimes(symbol, hour, minute, endHour, endMinute, 0, 1);
            EXPECT_EQ((hour * 60 + minute) * 60, exchange.TimeAt(exchange.DayAt(now), exchange.open) % 86400) << symbol;
        }
    }
}

TEST_F(SampleTables, KnowTheOffsetsAndHolidaysOfEveryDay) {
    ASSERT_TRUE(m_ready);
    std::vector<const Exchange*> exchanges{&ForexExchange()};
    for (const Exchange& exchange : Exchanges()) exchanges.push_back(&exchange);
    for (const Exchange* exchange : exchanges) {
        const ICalendar* const calendar = m_defaults.GetExchangeCalendarByName(exchange->name);
        ASSERT_TRUE(calendar) << exchange->name;
        std::set<int> holidays;
        for (int i = 0; i < calendar->GetDateCount(); ++i) {
            int32_t year, month, day;
            calendar->GetDate(i, year, month, day);
            holidays.insert(DayOfDate(year, month, day));
        }
        for (int day = DayOfDate(1990, 1, 1); day < DayOfDate(2038, 1, 1); ++day) {
            ASSERT_EQ(m_defaults.GetExchangeOffsetAt(int32_t(day) * 86400 + 43200, exchange->name) * 60, exchange->OffsetOn(day))
                << exchange->name << " " << NumberOfDay(day);
            ASSERT_EQ(IsTradingDay(day), WeekdayOf(day) < 5 && !holidays.contains(day)) << NumberOfDay(day);
        }
    }
}

TEST_F(SampleTables, NameIndicesExchangesAndBrokers) {
    ASSERT_TRUE(m_ready);
    for (const char* symbol : {"$INDU", "$IRX", "$TIME"})
        EXPECT_EQ(m_defaults.GetIndexDescription(symbol), m_market.Find(symbol, kMarch)->name);
    ASSERT_EQ(m_defaults.GetExchangeCount(), 12); // the two news services count too
    int exchanges = 0;
    for (int i = 0; i < m_defaults.GetExchangeCount(); ++i) {
        const std::string name = m_defaults.GetExchangeName(i, true);
        if (name.empty()) continue;
        ++exchanges;
        EXPECT_NE(m_defaults.GetExchangeDescription(i), name);
        EXPECT_EQ(m_defaults.GetExchangeDelay(i), name == "FX"                                                        ? 0
                                                  : name == "NYSE" || name == "LSE" || name == "TSE" || name == "CME" ? 20
                                                                                                                      : 15);
        EXPECT_NE(m_defaults.GetRtDelCodeFirst(name), 0) << name;
        EXPECT_EQ(m_defaults.GetRtDelCodeSecond(name), m_defaults.GetRtDelCodeFirst(name) + 100);
    }
    EXPECT_EQ(exchanges, 10);
    std::string broker;
    EXPECT_TRUE(m_defaults.GetTsxBrokerName(10, broker));
    EXPECT_EQ(broker, "Wexcombe");
    EXPECT_EQ(m_defaults.GetMontageActualExchanges("NAS"), "NASD");
}

TEST_F(SampleTables, RescaleThePricesBeforeTheMarketsSplit) {
    ASSERT_TRUE(m_ready);
    const PriceRule rule = m_market.Find("SPL", kMarch)->price;
    const auto splits = m_defaults.CreateSplitContainer("SPL");
    ASSERT_EQ(splits->GetSplitCount(), 1);
    EXPECT_DOUBLE_EQ(splits->AdjustValue(100, int32_t(rule.exchange->TimeAt(rule.splitDay - 1, rule.exchange->close))), 50);
    EXPECT_DOUBLE_EQ(splits->AdjustValue(100, int32_t(rule.exchange->TimeAt(rule.splitDay, rule.exchange->open))), 100);
    EXPECT_EQ(m_defaults.CreateSplitContainer("SPL=N")->GetSplitCount(), 1);
    EXPECT_EQ(m_defaults.CreateSplitContainer("XYZ")->GetSplitCount(), 0);
}

} // namespace
