#include "quillmod/quotes/SymbolValidator.h"
#include "quillmod/tests/QuoteFeedTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Answers : ISymbolValidatorListener {
    void OnSymbolValidated(int valid, int code) override { got.push_back(valid ? 1 : code); }
    std::vector<int> got;
};

class Validator : public QuoteFeedTest {};

TEST_F(Validator, AnswersOnce) {
    Start();
    Answers answers;
    {
        SymbolValidator good("XYZ", &manager, &answers), bad("NONE", &manager, &answers), idle("IDLE", &manager, &answers);
        good.Start();
        bad.Start();
        Play(Trade("XYZ", 5));
        PlayStatus("XYZ", 2);
        PlayStatus("NONE", 2);
        EXPECT_THAT(answers.got, ElementsAre(1, 0x1001));
    }
    EXPECT_EQ(feed->FindQuote("XYZ"), nullptr);
    EXPECT_THAT(tolbrin.Texts("Cancel"), IsEmpty());
}

TEST_F(Validator, LooksAtTheTextFirst) {
    tolbrin.SetServed("NONE", false);
    EXPECT_TRUE(IsSymbolValid("12345678901234567890123"));
    EXPECT_FALSE(IsSymbolValid("123456789012345678901234"));
    EXPECT_FALSE(IsSymbolValid("NONE"));
}

} // namespace
