#include "brimlet/query/QueryFields.h"

#include "brimlet/query/ItemName.h"
#include "brimlet/query/QueryLink.h"
#include "brimlet/tests/RunningBrimlet.h"

#include <gtest/gtest.h>

namespace {

TEST(QueryFields, ReadsWellFormedTextsAndNothingOfOthers) {
    const std::pair<const char*, const char*> good[] = {
        {"", ""},
        {" \t SYM = 'x'\r\n kwd= \" a b \" ", "kwd='a b' sym='x'"},
        {"sym=ABC ", "sym='ABC'"},
        {"all='True' kwd_cs='7' kwd_ww='false' max='-1' other='?'", "kwd_cs='-1' kwd_ww='0' max='-1' all='-1'"},
    };
    for (const auto& [text, written] : good) {
        QueryFields fields;
        EXPECT_TRUE(fields.FromText(text)) << text;
        EXPECT_EQ(fields.ToText(), written);
    }
    for (const char* text : {"sym=ABC", "sym='a' kwd", "sym='a' ='b'", "sym 'a'", "sym=", "sym='a\"", "all='-1' max='ALL'",
                             "sym='a' all=''", "sym='a' max='4000000000'"}) {
        QueryFields fields;
        EXPECT_FALSE(fields.FromText(text)) << text;
        EXPECT_EQ(fields.ToText(), "") << text;
    }
}

TEST(QueryFields, AbsentFieldsFollowTheSettings) {
    const RunningBrimlet brimlet;
    EXPECT_EQ(BuildQueryText({.service = "X"}), "src='' kwd='' sym='' days_back='10' cat='' service='X' kwd_cs='0' kwd_ww='0' max='200' "
                                                "all='-1' timeout='60' kwd_or='0' hours_back='1' rep=''");
    SetSettingText(SettingId::Keyword, "merger");
    SetSettingInt(SettingId::Limit, -1);
    SetSettingInt(SettingId::AnyKeyword, 1);
    EXPECT_EQ(NormalizeQueryText("sym='IBM'"), "src='' kwd='merger' sym='IBM' days_back='10' cat='' service='Sample' kwd_cs='0' kwd_ww='0' "
                                               "max='-1' all='0' timeout='60' kwd_or='-1' hours_back='1' rep=''");
    EXPECT_EQ(NormalizeQueryText("all='-1' sym='IBM'"), "src='' kwd='' sym='' days_back='10' cat='' service='Sample' kwd_cs='0' kwd_ww='0' "
                                                        "max='-1' all='-1' timeout='60' kwd_or='-1' hours_back='1' rep=''");
}

TEST(ItemName, CarriesAnyKeyword) {
    const std::pair<const char*, const char*> cases[] = {
        {"it's", "it's"}, {"say \"no\"", "say \"no\""}, {"it's \"so\"", "it's so"},     {"up! 5%s\tdown", "up! 5%s\tdown"},
        {"!1:2", "!1:2"}, {"a='!'", "a='!'"},           {"x' sym='IBM", "x' sym='IBM"},
    };
    for (const auto& [keyword, kept] : cases) {
        const std::string text = BuildQueryText({.keyword = keyword});
        const auto list = ItemName::Parse(ListItemName(text)), story = ItemName::Parse(ItemName{text, ItemName::Story{17, 501}}.ToText());
        ASSERT_TRUE(list && story) << keyword;
        EXPECT_FALSE(list->story);
        EXPECT_EQ(story->story, (ItemName::Story{17, 501}));
        EXPECT_EQ(story->queryText, text);
        EXPECT_EQ(QueryFields(list->queryText).Text(QueryField::Keyword), kept);
        EXPECT_EQ(QueryFields(list->queryText).Text(QueryField::Symbol), "");
    }
}

TEST(ItemName, IsNeitherAPathNorHalfAName) {
    EXPECT_TRUE(ItemName::Parse("sym='a'"));
    EXPECT_TRUE(ItemName::Parse("!!sym='a'!!1:-1"));
    for (const char* text : {"", "!", "/home/me/news.hqt", "/tmp/a=b.hqf", "!sym='a'!x", "!sym='a'!1", "!sym='a'!1:", "!sym='a'!1:2!3"})
        EXPECT_FALSE(ItemName::Parse(text)) << text;
}

struct Heard final : NewsQuerySink {
    void OnPropertyChanged(QueryProperty property, const CVariant&, const CVariant& now) override {
        if (property == QueryProperty::Count) counts.push_back(*now.ToInt());
    }
    void OnHeadlines(uint32_t, const std::shared_ptr<NewsCursor>&) override {
        ++reports;
        reported.Set();
    }
    void OnHeadlineChanged(const std::shared_ptr<NewsCursor>&) override {}

    std::vector<int32_t> counts;
    int reports = 0;
    CEvent reported;
};

TEST(QueryLink, MergesPropertiesButNotHeadlinesAndIsSilentAfterItsEnd) {
    RunningBrimlet brimlet;
    CHeaderDoc* document = brimlet.OpenList();
    Heard kept, ended, direct;
    QueryLink link(kept);
    auto shortLived = std::make_unique<QueryLink>(ended);
    ASSERT_TRUE(link.Open(document->Link().Number()) && shortLived->Open(link.Number()));
    const auto query = brimlet.app->Server()->OpenQuery(link.Number());
    query->Advise(direct); // the last sink: when it has heard, so have the links
    for (int i = 0; i < 3; ++i) {
        brimlet.news.SendOne({"news"});
        EXPECT_TRUE(direct.reported.Wait(30000));
    }
    query->Unadvise(direct);
    shortLived.reset();

    ASSERT_TRUE(brimlet.Settle(*document));
    EXPECT_EQ(kept.counts, std::vector<int32_t>{3});
    EXPECT_EQ(kept.reports, 3);
    EXPECT_EQ(ended.reports, 0);
}

} // namespace
