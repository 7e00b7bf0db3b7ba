#include "client/refdata/UxServerKeys.h"

#include "ECommon/Globals.h"

#include <gtest/gtest.h>

TEST(UxServerKeys, KeepsTheKeysOfBothServicesApart) {
    UxServerKeys keys;
    keys.Set("\x01IBM", 0x1234, true);
    keys.Set("\x01XYZ", 5 | kLocalServiceFlag, false);
    EXPECT_EQ(keys.Get("\x01IBM"), 0x1234u);
    EXPECT_EQ(keys.Get("\x01XYZ"), 5 | kLocalServiceFlag);
    EXPECT_EQ(keys.Get("\x01OTHER"), 0u);
    EXPECT_STREQ(keys.GetSymbol(0x1234), "\x01IBM");
    EXPECT_STREQ(keys.GetSymbol(5 | kLocalServiceFlag), "\x01XYZ");
    EXPECT_EQ(keys.GetSymbol(5), nullptr);
    EXPECT_TRUE(keys.HasRemoteKey(0x1234));
    EXPECT_FALSE(keys.HasLocalKey(0x1234));
    EXPECT_TRUE(keys.HasLocalKey(5 | kLocalServiceFlag));

    keys.Set("", 77, true); // must not become the key of every unknown symbol
    EXPECT_EQ(keys.Get("\x01OTHER"), 0u);
    keys.Set("\x01IBM", 0x4321, true);
    EXPECT_FALSE(keys.HasRemoteKey(0x1234));
    const char* symbol = keys.GetSymbol(0x4321);
    keys.RemoveAllRemote();
    EXPECT_STREQ(symbol, "\x01IBM") << "whoever asked before may still read it";
    EXPECT_EQ(keys.Get("\x01IBM"), 0u);
    EXPECT_EQ(keys.Get("\x01XYZ"), 5 | kLocalServiceFlag);
}

TEST(UxServerKeys, TheKeyOfTheRequestedTextNamesTheSymbolThatItStandsFor) {
    UxServerKeys keys;
    const ServerKey first = keys.GetZentrikKey("MSFT"), second = keys.GetZentrikKey("IBM");
    EXPECT_NE(first, second);
    // Their information comes in another order.
    EXPECT_EQ(keys.AddZentrikAtom("\x01IBM", second), second);
    EXPECT_EQ(keys.AddZentrikAtom("\x02MSFT", first), first);
    EXPECT_STREQ(keys.GetSymbol(first), "\x02MSFT");
    EXPECT_STREQ(keys.GetSymbol(second), "\x01IBM");
    EXPECT_EQ(keys.AddZentrikAtom("\x02MSFT", keys.GetZentrikKey("NASDAQ:MSFT")), first) << "a symbol has one key";
    const ServerKey own = keys.AddZentrikAtom("\x01XYZ", 0);
    EXPECT_TRUE(own & kLocalServiceFlag);
    EXPECT_STREQ(keys.GetSymbol(own), "\x01XYZ");
    EXPECT_EQ(keys.AddZentrikAtom("", 0), 0u);
}

TEST(EMap_ulong, AnswersItsDefaultForTextsThatItLacks) {
    EMap_ulong map(7);
    map.Set("A", 1);
    EXPECT_EQ(map.Get("A"), 1u);
    EXPECT_EQ(map.Get("B"), 7u);
    EXPECT_EQ(map.Get(nullptr), 7u);
    map.RemoveAll();
    EXPECT_EQ(map.Get("A"), 7u);
    EXPECT_EQ(map.GetCount(), 1u);
}
