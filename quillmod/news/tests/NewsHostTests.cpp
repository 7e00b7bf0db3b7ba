// A host that knows only the exported headers reads the news of the sample market.
#include "platform/core/include/MsgWnd.h"
#include "quillmod/include/INews.h"
#include "quillmod/include/Quillmod.h"
#include "tests/support/MarketRows.h"
#include "tests/support/SampleSuite.h"

#include <gmock/gmock.h>

#include <set>

namespace {

constexpr DWORD kPatience = 30000;
constexpr int64_t kMorning = 1456844400, kEvening = kMorning + 9 * 3600; // 1 March 2016, 10:00 and 19:00 in New York
using Texts = std::vector<std::string>;

std::string Describe(const INewsHeadline& headline) { return Format("%d %s", headline.GetSortValue(), headline.GetText()); }

struct Reader : INewsListener, INewsStoryListener {
    Texts told, stories;
    bool complete = false;
    void OnHeadline(INews* news, INewsHeadline* headline) override {
        told.push_back(Describe(*headline));
        if (!news->Keeps(headline)) delete headline;
    }
    void OnHeadlinesComplete(INews*) override { complete = true; }
    void OnHeadlineStory(INews*, INewsHeadline* headline) override { stories.push_back(headline->GetStory()); }
    void OnStoryReady(INewsStory* story) override { stories.push_back(story->GetBody()); }
};

class NewsHost : public testing::Test {
protected:
    void Start(int64_t time, int speed) {
        InstallSampleSuite();
        market.emplace(time, speed);
        ASSERT_TRUE(Quillmod::Init("news", 666, "", 20050315, kStartNoDataManager | kStartNoSessions));
        manager = Quillmod::CreateInstance("");
        manager->SetIntSetting(kSettingFeedMask, kFeedNews);
        manager->SetIntSetting(kSettingNewsConnectTimeout, kPatience);
        manager->SetIntSetting(kSettingNewsReceiveTimeout, kPatience);
        manager->Start("", "", 1, 0);
        ASSERT_TRUE(PumpFor(kPatience, [&] { return manager->GetNewsServices()->GetCount() > 0; }));
    }
    void TearDown() override {
        if (!manager) return;
        manager->Stop();
        Quillmod::DestroyInstance(manager);
        Quillmod::Shutdown();
    }
    Texts OfMarket(const std::string& lists, int most) {
        Texts texts;
        for (const Texts& row : MarketRows(*market, Format("NEWS\tlist\t%s\t%d", lists, most))) texts.push_back(row[1] + ' ' + row[5]);
        return texts;
    }
    Texts Kept(INews* news) {
        EXPECT_TRUE(news && PumpFor(kPatience, [&] { return std::exchange(reader.complete, false); }));
        Texts texts;
        for (int i = 0; news && i < news->GetCount(); ++i) texts.push_back(Describe(*news->GetHeadline(i)));
        EXPECT_FALSE(texts.empty());
        return texts;
    }

    std::optional<MarketProcess> market;
    Quillmod* manager = nullptr;
    Reader reader;
};

TEST_F(NewsHost, ListsAsksAndReads) {
    ASSERT_NO_FATAL_FAILURE(Start(kEvening, 1));
    EXPECT_STREQ(manager->GetNewsServices()->GetServiceCodes(), "SN,MW");
    EXPECT_STREQ(manager->GetNewsServices()->GetService(1), "MW,Market Wire");
    EXPECT_STREQ(manager->GetNewsCategories()->GetCategory(1), "Companies|Earnings[EARN]");

    EXPECT_EQ(Kept(manager->RequestNewsHeadlines("XYZ,IBM", nullptr, 25, 0, 0, 0, &reader)), OfMarket("XYZ,IBM\t\t\t", 25));
    EXPECT_EQ(Kept(manager->RequestNewsHeadlinesByCategory("EARN,MERG", "MW", 30, 0, 0, 0, &reader)), OfMarket("\tEARN,MERG\tMW\t", 30));
    EXPECT_EQ(Kept(manager->RequestNewsHeadlines(nullptr, nullptr, "merger,rumours", 0, 0, 40, 0, 0, 0, &reader)),
              OfMarket("\t\t\tmerger,rumours", 40));
    // As a whole word, "plan" is neither in "plans" nor in "plant".
    EXPECT_EQ(Kept(manager->RequestNewsHeadlines(nullptr, nullptr, "plan,rumours", 1, 0, 40, 0, 0, 0, &reader)),
              OfMarket("\t\t\trumours", 40));
    INews* const all = manager->RequestNewsHeadlines(nullptr, 10, 0, 0, 0, &reader);
    ASSERT_EQ(Kept(all), OfMarket("\t\t\t", 10));

    INewsHeadline& newest = *all->GetHeadline(0);
    EXPECT_EQ(newest.GetStory(), nullptr);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return reader.stories.size() == 1; }));
    manager->ReleaseNewsStory(manager->CreateNewsStory(newest.GetStory(), &reader), &reader);
    uint16_t first = 0;
    uint32_t second = 0;
    newest.GetStoryId(&first, &second);
    manager->RequestNewsStory(first, second, &reader);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return reader.stories.size() == 3; }));
    EXPECT_THAT(reader.stories[1], testing::HasSubstr("nothing in it is real"));
    EXPECT_EQ(reader.stories[2], reader.stories[1]);
}

TEST_F(NewsHost, FollowsLiveHeadlinesAcrossALostConnection) {
    ASSERT_NO_FATAL_FAILURE(Start(kMorning, 200));
    INews* const news = manager->RequestNewsHeadlines(nullptr, 1, 0, 0, 1, &reader);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return reader.complete && reader.told.size() >= 4; }));
    market->Kill();
    market->Start();
    ASSERT_TRUE(PumpFor(kPatience, [&] { return news->GetCount() >= 2; })); // in the older form, which is kept

    // A second request brings the newer form back, so that each headline arrives in both.
    Reader second;
    INews* const other = manager->RequestNewsHeadlines(nullptr, 1, 0, 0, 1, &second);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return second.told.size() >= 5; }));
    manager->ReleaseNewsHeadlines(other, &second);
    EXPECT_EQ(std::set(reader.told.begin(), reader.told.end()).size(), reader.told.size());
    EXPECT_THAT(reader.told, testing::IsSubsetOf(OfMarket("\t\t\t", 1000)));
}

} // namespace
