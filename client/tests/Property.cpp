#include "client/refdata/Property.h"

#include <gtest/gtest.h>

TEST(Property, ReadsOneItemOfAText) {
    const struct {
        const char *text, *name, *value;
    } cases[] = {
        {"&A=1&Chunk=3", "&Chunk", "3"}, {"&Chunk=&A=1", "&Chunk", ""}, {"&Chunk3", "&Chunk", "-"}, {"&ChunkMask=3", "&Chunk", "-"},
        {" / &Chunk=3", "&Chunk", "-"},  {"&chunk=3", "&Chunk", "-"},   {"", "&Chunk", "-"},
    };
    for (const auto& [text, name, value] : cases) EXPECT_EQ(GetPropertyText(text, name, "-"), value) << text;
    EXPECT_EQ(GetPropertyInt("&A=12&B=x", "&A", 5), 12);
    EXPECT_EQ(GetPropertyInt("&A=12&B=x", "&C", 5), 5);
    EXPECT_STREQ(GetProperty2("  settimer=30", "SetTimer"), "30");
    EXPECT_EQ(GetProperty2("x SetTimer=30", "SetTimer"), nullptr);
}
