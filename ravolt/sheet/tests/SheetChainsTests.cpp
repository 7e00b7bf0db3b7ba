#include "ravolt/sheet/SheetChains.h"
#include "ravolt/tests/ScriptedQuotes.h"

#include <gtest/gtest.h>

TEST(SheetChains, AskAnewForTheirOwnExpiredOptionsOnly) {
    const char *listed = "O:AAA 12C10", *typed = "O:BBB 12C10";
    for (const char* expired : {listed, typed}) {
        ScriptedQuotes quotes;
        SheetRows rows([] {});
        std::vector<SheetRows::Row> chain;
        chain.push_back(rows.Make(listed));
        SheetChains chains([] {});
        chains.Add("refused, so that the answer is there at once", chain);
        rows.Assign(std::move(chain));
        rows.Put(1, rows.Make(typed));
        rows.OpenWaitingRows(0, std::chrono::minutes(1));
        for (const char* symbol : {listed, typed})
            quotes.Send(symbol, {{IQuote::FIELD_LAST, 2}, {IQuote::FIELD_EXPIRATION_DATE, symbol == expired ? 19690117 : 20990115}});
        rows.Live().Pump(0, [](LiveRow&, const FieldChangeSet&) {});
        ASSERT_TRUE(rows.At(expired == typed)->HasExpired());
        chains.FollowDay(rows);
        EXPECT_EQ(chains.IsReady(), expired == listed) << expired;
    }
}
