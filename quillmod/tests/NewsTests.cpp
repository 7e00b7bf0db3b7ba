#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/news/NewsMgr.h"
#include "quillmod/tests/QuoteFeedTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Texts = std::vector<std::string>;
enum Kind { kServices = 5, kStory = 10, kOlder = 31, kNewer = 72, kNewerOrEmpty = 74 };

struct Sent {
    uint32_t number = 1; // its key, and its age
    std::string text = "IBM rises", symbols = "ibm", categories = "EARN", services = "SN";
    int32_t transaction = 0;

    std::string In(const HeadlineForm& form) const {
        namespace at = tolbrin::headline_tail;
        std::string bytes(form.layout.size, '\0');
        char* const tail = &bytes[form.layout.Tail()];
        Put32le(&bytes[form.layout.kRequestKind], transaction ? tolbrin::kNewsOfSymbol : tolbrin::kNewsLive);
        text.copy(&bytes[form.layout.kText], text.size());
        symbols.copy(tail + at::kSymbols, symbols.size());
        categories.copy(tail + at::kCategories, categories.size());
        services.copy(tail + at::kServices, services.size());
        for (const size_t place : {at::kTime, at::kKeySecond}) Put32le(tail + place, number);
        Put32le(tail + at::kIsLast, 1);
        Put32le(tail + at::kTransaction, uint32_t(transaction));
        return bytes;
    }
};

class News : public QuoteFeedTest, public INewsListener, public INewsStoryListener {
protected:
    void SetUp() override {
        manager.SetIntSetting(kSettingFeedMask, kFeedNews);
        manager.Start("user", "secret", 1, 0);
        news = static_cast<CNewsMgr*>(manager.GetFeed(kFeedNews));
        Send(tolbrin::kConnected);
    }
    void Send(int kind, const std::string& data = "") {
        tolbrin.Send(tolbrin::kNews, kind, 0, "", data);
        news->ReadMessages(0);
    }
    INews* Request(const NewsQuery& query) {
        tolbrin.ForgetCalls();
        return news->RequestHeadlines(query, this);
    }
    int32_t Id() const { return tolbrin.Calls("RequestNews").back().id; }
    Texts Asked() const {
        Texts asked;
        for (const auto& call : tolbrin.Calls("RequestNews")) asked.push_back(Format("%d %s%d", call.mode, call.text, call.count));
        return asked;
    }
    void AnswerStory(const std::string& path) {
        std::string notice(tolbrin::story_notice::kSize, '\0');
        path.copy(&notice[tolbrin::story_notice::kPath], tolbrin::story_notice::kPathWidth - 1);
        Put32le(&notice[tolbrin::story_notice::kRequester], uint32_t(tolbrin.Calls("RequestStory").back().id));
        Send(kStory, notice);
    }
    static std::string FileWith(const std::string& prefix, const std::string& text) {
        const std::string path = TempFile(prefix);
        EXPECT_TRUE(WriteWholeFile(path, text));
        return path;
    }
    static std::vector<int> Numbers(const INews& kept) {
        std::vector<int> numbers;
        for (int i = 0; i < kept.GetCount(); ++i) numbers.push_back(kept.GetHeadline(i)->GetSortValue());
        return numbers;
    }

    void OnHeadline(INews* from, INewsHeadline* headline) override {
        heard.push_back(std::to_string(headline->GetSortValue()));
        if (!from->Keeps(headline)) taken.emplace_back(headline);
        if (releasesAtOnce) news->ReleaseHeadlines(from);
    }
    void OnHeadlinesComplete(INews*) override { heard.push_back("complete"); }
    void OnHeadlineStory(INews*, INewsHeadline* headline) override { heard.push_back(headline->GetStory()); }
    void OnStoryReady(INewsStory* story) override { heard.push_back(Format("[%s|%s]", story->GetReference(), story->GetBody())); }

    CNewsMgr* news = nullptr;
    Texts heard;
    std::vector<std::unique_ptr<INewsHeadline>> taken;
    bool releasesAtOnce = false;
};

TEST_F(News, AsksForEachCombination) {
    Send(kServices, "SN,Sample\n\nMW,Wire\n");
    Send(kServices, "SN,Sample\n");
    const std::pair<NewsQuery, Texts> cases[] = {
        {{.realTime = true, .maximum = -1}, {"7 ||||0", "2 ||SN||0", "2 ||MW||0"}},
        {{.keywords = "A,b", .services = "x", .maximum = 5}, {"3 ||X|a|5", "3 ||X|b|5"}},
        {{.symbols = "ibm", .keywords = "a", .categories = "C1"}, {"3 IBM|c1|SN|a|0", "3 IBM|c1|MW|a|0"}},
        {{.symbols = "IBM,MSFT", .categories = "c1", .services = "sn,mw"}, {"0 IBM|c1|SN,MW||0", "0 MSFT|c1|SN,MW||0"}},
        {{.categories = "c1,c2"}, {"1 |c1|||0", "1 |c2|||0"}},
        {{.items = "I,J", .maximum = 9}, {"15 |i|||4", "15 |j|||4"}},
    };
    for (const auto& [query, asked] : cases) {
        Request(query);
        EXPECT_EQ(Asked(), asked);
    }
}

TEST_F(News, PicksItsLiveHeadlines) {
    const struct {
        NewsQuery query;
        Sent sent;
        bool older, newer;
    } cases[] = {
        {{.keywords = "ibm", .wholeWords = true}, {.text = "Now IBM rises"}, true, true},
        {{.keywords = "ibm", .wholeWords = true}, {.text = "IBMX and IBM, too"}, false, false},
        {{.keywords = "ibm", .wholeWords = true}, {.text = "Now ,IBM"}, true, false},
        {{.keywords = "ibm", .wholeWords = true, .matchCase = true}, {}, false, true},
        {{.keywords = "x,BM r"}, {}, true, true},
        {{.keywords = "ibm", .matchCase = true}, {}, false, false},
        {{.symbols = "IBM,MSFT"}, {.symbols = "msft aapl"}, true, true},
        {{.symbols = "IB"}, {}, false, false},
        {{.categories = "merg,earn", .services = "MW,SN"}, {.services = "XX,SN"}, true, true},
        {{.services = "MW"}, {}, false, false},
    };
    for (const auto& each : cases) {
        for (const HeadlineForm* form : {&kOlderHeadlines, &kNewerHeadlines}) {
            const std::string bytes = each.sent.In(*form);
            const HeadlineRecord record(*form, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
            EXPECT_EQ(each.query.Passes(record), form->isNewer ? each.newer : each.older) << &each - cases;
        }
    }
}

TEST_F(News, KeepsTheNewestOfAllAnswersOnce) {
    INews* const kept = Request({.symbols = "A,B,C", .maximum = 3});
    const auto answer = [&](uint32_t number) { return Sent{.number = number, .transaction = Id()}.In(kNewerHeadlines); };
    Send(kNewer, answer(7) + answer(2));
    Send(kNewer, answer(9) + answer(7) + answer(4));
    EXPECT_THAT(heard, IsEmpty());
    Send(kNewerOrEmpty, answer(99));
    EXPECT_THAT(heard, ElementsAre("complete"));
    EXPECT_THAT(Numbers(*kept), ElementsAre(9, 7, 4));
    Send(kOlder, Sent{.number = 8}.In(kOlderHeadlines) + "cut"); // a live one is not for it
    EXPECT_EQ(kept->GetCount(), 3);
}

TEST_F(News, CompletesWhateverComesBetween) {
    Request({});
    EXPECT_THAT(Asked(), IsEmpty());
    Send(kServices, "SN\n");
    EXPECT_THAT(Asked(), ElementsAre("2 ||SN||0"));

    for (int i = 0; i < 2; ++i) Request({.symbols = "A", .realTime = true});
    Send(kNewerOrEmpty, Sent{.transaction = Id()}.In(kNewerHeadlines));
    Send(tolbrin::kLost);
    EXPECT_EQ(Request({}), nullptr);
    Send(tolbrin::kConnected);
    EXPECT_THAT(Asked(), ElementsAre("7 0", "2 ||SN||0", "0 A||||0"));

    heard.clear();
    tolbrin.SetResult("RequestNews", tolbrin::kRefused);
    Request({.symbols = "A\tB"});
    RunDeferredCalls();
    EXPECT_THAT(heard, ElementsAre("complete"));
}

TEST_F(News, MayBeReleasedByItsListener) {
    releasesAtOnce = true;
    Request({.symbols = "IBM", .realTime = true});
    const auto answer = [&](uint32_t number) { return Sent{.number = number, .transaction = Id()}.In(kNewerHeadlines); };
    Send(kNewer, answer(2) + answer(1));
    EXPECT_THAT(heard, ElementsAre("2"));

    ASSERT_EQ(taken.size(), 1u);
    EXPECT_EQ(taken[0]->GetStory(), nullptr);
    AnswerStory(FileWith("story", "text"));
    EXPECT_STREQ(taken[0]->GetStory(), "text");
    EXPECT_THAT(heard, ElementsAre("2"));
}

TEST_F(News, ReadsOnlyTheFeedsOwnStoryFiles) {
    INews* const kept = Request({.symbols = "IBM", .realTime = true});
    Send(kOlder, Sent().In(kOlderHeadlines) + Sent{.number = UINT32_MAX}.In(kOlderHeadlines));
    EXPECT_STREQ(kept->GetHeadline(1)->GetStory(), "No Story");
    INewsHeadline& headline = *kept->GetHeadline(0);
    heard.clear();
    for (int i = 0; i < 2; ++i) EXPECT_EQ(headline.GetStory(), nullptr);
    EXPECT_EQ(tolbrin.Calls("RequestStory").size(), 1u);

    const std::string foreign = FileWith("secret", "mine"), own = FileWith("story", "the story");
    AnswerStory(foreign);
    EXPECT_TRUE(FileExists(foreign));
    EXPECT_EQ(headline.GetStory(), nullptr);
    AnswerStory(own);
    EXPECT_FALSE(FileExists(own));

    news->RequestNewsStory({1, 2}, this);
    AnswerStory(FileWith("story", "no address"));
    news->ReleaseNewsStory(news->RequestNewsStory({1, 3}, this));
    AnswerStory(FileWith("story", "for nobody"));
    EXPECT_THAT(heard, ElementsAre("the story", "[no address|]"));
}

TEST(NewsCategories, ComeFromTheirFileOnceItIsSound) {
    const std::string path = ProgramFolder() + "NewsCategories.tab";
    ASSERT_TRUE(WriteWholeFile(path, "<categories><category title='Cut"));
    CNewsCategories categories;
    EXPECT_EQ(categories.GetCount(), 1);
    ASSERT_TRUE(WriteWholeFile(path, "<category title=Outside><categories>\n<subcategory title=Alone code=A>\n<CATEGORY title='Markets'>\n"
                                     "<category title=\"Stocks\"><subcategory title='Earnings' code='EARN'/><subcategory title='No code'>\n"
                                     "</category><subcategory title=Bonds code=B></category></categories>\n"));
    Texts texts;
    for (int i = 0; i <= categories.GetCount(); ++i) texts.push_back(categories.GetCategory(i));
    EXPECT_THAT(texts, ElementsAre("ALL CATEGORIES", "Markets|Stocks|Earnings[EARN]", "Markets|Bonds[B]", ""));
    DeleteFile(path);
}

} // namespace
