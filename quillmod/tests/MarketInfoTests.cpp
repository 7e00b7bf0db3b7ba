#include "quillmod/quotes/MarketInfo.h"

#include "platform/core/include/Services.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/include/IFeed.h"
#include "quillmod/manager/Environment.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/tables/SessionTimes.h"
#include "quillmod/tables/SymbolDefaults.h"
#include "quillmod/tests/TableFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

struct Entitlement : IEntitlement {
    explicit Entitlement(const char* name) : name(name) {}
    const char* GetName() const override { return name; }
    const char* GetValue() const override { return ""; }
    const char* name;
};

struct EntitledFeed : IFeed {
    int GetFeedKind() const override { return 0; }
    const char* GetUser() const override { return ""; }
    const char* GetPassword() const override { return ""; }
    const char* GetServer() const override { return ""; }
    int IsConnected() const override { return 1; }
    const IEntitlement* GetEntitlement(int list, int index) const override { return list == 1 ? &names[size_t(index)] : nullptr; }
    const IEntitlement* FindEntitlement(int, const char*) const override { return nullptr; }
    int GetEntitlementCount(int list) const override { return list == 1 ? int(names.size()) : 0; }
    tolbrin::Handle GetHandle() const override { return 0; }
    std::vector<Entitlement> names;
};

// With the tables of a running library.
class MarketInfo : public testing::Test {
protected:
    MarketInfo() {
        m_folder.Write("Specs.tab",
                       "|SpecExchange|NYSE|New York||Eastern|Holidays|\n|SpecExchange|AMEX|Other||Eastern||\n"
                       "|SpecClass|Night|Night|N.*|FL2|NYSE|||0.01||2200 0600|\n|SpecClass|Day|Day|D.*|FL2|NYSE|||0.01||0930 1600|\n");
        m_folder.Write("calendars.tab", "|STRING|SpecCalendar|Holidays|\n|DATE|Closed|3/8/2005|\n|DATE|Closed|3/4/2005|\n");
        m_folder.Write("DelayPeriod.tab", "<ListExchg>TSX</ListExchg><DelayPeriod>5</DelayPeriod>");
        ::Environment::Set(std::make_unique<::Environment>("test", uint16_t(1), "", 20050315, 0u));
        ::Environment::Get()->LoadSymbolDefaults();
    }
    ~MarketInfo() override { ::Environment::Set(nullptr); }
    const TableFolder m_folder;
    CInternalMarketInfo m_info;
};

TEST_F(MarketInfo, ListsTheEntitledExchangesThatTheTablesDeclare) {
    EntitledFeed feed;
    for (const char* name : {"D-NYSE", "NYSE", "TSX", "AMEX", "D-", "OTHER"}) feed.names.emplace_back(name);
    m_info.TakeEntitlements(feed);
    ASSERT_EQ(m_info.GetEntitledExchangeCount(), 2);
    EXPECT_STREQ(m_info.GetEntitledExchange(0), "AMEX");
    EXPECT_STREQ(m_info.GetEntitledExchange(1), "NYSE");
    EXPECT_EQ(m_info.GetEntitledExchange(2), nullptr);
    m_info.ForgetEntitlements();
    EXPECT_EQ(m_info.GetEntitledExchangeCount(), 0);
}

TEST_F(MarketInfo, AnswersEveryQuestionWithoutASpecification) {
    char text[8] = "~";
    m_info.GetPriceFormatText("?", text, sizeof text);
    EXPECT_STREQ(text, "FL2");
    EXPECT_STREQ(m_info.GetTimeZoneName("D1"), "NYSE");
    EXPECT_STREQ(m_info.GetTimeZoneName("X JAN100C"), "OPTS");
    EXPECT_STREQ(m_info.GetTimeZoneName("X JAN1.0.0C"), "");
    EXPECT_STREQ(m_info.GetTimeZoneName(nullptr), "");
    EXPECT_EQ(m_info.GetExchangeOffsetAt(0, "?"), 0);
    EXPECT_FALSE(m_info.GetTsxBrokerName(1, text, sizeof text));
    EXPECT_STREQ(text, "FL2");
    ISymbolSplitContainer* const splits = m_info.CreateSplitContainer("?");
    EXPECT_EQ(splits->GetSplitCount(), 0);
    m_info.DeleteSplitContainer(splits);
    m_info.DeleteSplitContainer(nullptr);
}

TEST_F(MarketInfo, ATradingDaySkipsWeekendsAndHolidays) {
    CInternalManager manager;
    const auto at = [](int day, int hour, int minute) { return DateTimeToEpochSeconds(2005, 3, day, hour, minute, 0); };
    const SymbolSessionTimes day("D1"), night("N1");
    EXPECT_TRUE(night.IsOvernight() && !day.IsOvernight());
    const struct {
        const SymbolSessionTimes& session;
        int32_t time;
        int back;
        int32_t start;
    } kCases[] = {
        {day, at(9, 15, 0), 0, at(9, 9, 30)},
        {day, at(9, 8, 0), 0, at(9, 9, 30)},
        {day, at(9, 15, 0), 1, at(7, 9, 30)}, // the 8th was closed
        {day, at(6, 12, 0), 0, at(3, 9, 30)},
        {night, at(10, 3, 0), 0, at(9, 22, 0)},
        {night, at(10, 23, 0), 0, at(10, 22, 0)},
        {day, 0, 0, 0},
        {day, 86400, 5, 0},
    };
    for (const auto& c : kCases)
        EXPECT_EQ(FormatGmtTime(TradingDayStart(&manager, c.session, c.time, c.back)), FormatGmtTime(c.start)) << c.time;
    EXPECT_TRUE(IsSymbolHoliday(&manager, "D1", at(8, 23, 59)));
    EXPECT_FALSE(IsSymbolHoliday(&manager, "D1", at(9, 0, 0)) || IsSymbolHoliday(&manager, "?", at(8, 12, 0)));
    EXPECT_TRUE(day.IsInSession(at(8, 9, 30)) && night.IsInSession(at(8, 5, 59)));
    EXPECT_FALSE(day.IsInSession(at(8, 16, 0)) || night.IsInSession(at(8, 6, 0)));
}

} // namespace
