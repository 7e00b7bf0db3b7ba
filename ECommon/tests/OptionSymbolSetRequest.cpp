#include "ECommon/OptionSymbolSetRequest.h"

#include "ECommon/Globals.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/SuiteFolder.h"

#include <gtest/gtest.h>

TEST(OptionSymbolSetRequest, TextsGoBothWays) {
    CGlobals globals;
    globals.m_nOptionRequestCounter = 5;
    EXPECT_EQ(COptionSymbolSetRequest().ToText(), "StockOptions,,,,,,,,5,,");
    const struct {
        const char *text, *again;
        int serial;
    } cases[] = {
        {"IBM", "IBM,IBM,,,,,,,5,,", 0},
        {",NYSE:IBM,,,,,,,7,", "StockOptions,IBM,,,,,,,5,,", 7},
        {"StockOptions,O:IBM,,,,,,,3", "StockOptions,O:IBM,,,,,,,5,,", 3},
        {"FutureOptions,ES,10,20,Puts,011,4,9.5,2,x,more", "FutureOptions,ES,10,20,Puts,011,4,9.5,5,x,", 2},
    };
    for (const auto& [text, again, serial] : cases) {
        COptionSymbolSetRequest request;
        request.FromText(text);
        EXPECT_EQ(request.ToText(), again);
        EXPECT_EQ(request.m_serial, serial) << text;
    }
}

TEST(OptionSymbolSetRequest, LayoutsKeepTheEightTexts) {
    CGlobals globals;
    COptionSymbolSetRequest saved, loaded;
    saved.FromText("Futures,ES,10,20,Puts,011,4,9.5,2,x,");
    StreamData out, in;
    ASSERT_TRUE(out.Open(TempFolder() + "request", true));
    const int block = out.OpenBlock();
    saved.Save(out);
    out.CloseBlock(block);
    ASSERT_TRUE(out.Commit() && in.Open(TempFolder() + "request", false) && in.OpenBlock());
    loaded.Load(in);
    EXPECT_EQ(loaded.ToText(), "Futures,ES,10,20,Puts,011,4,9.5,0,,");
    loaded.ClearFilters();
    EXPECT_EQ(loaded.ToText(), "Futures,ES,,,,011,4,9.5,0,,");
}
