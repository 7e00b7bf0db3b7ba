#include "ECommon/Globals.h"
#include "client/operators/MySymbolEventLog.h"
#include "client/session/KwoMain.h"
#include "client/session/PacketLog.h"
#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <gtest/gtest.h>

TEST(SessionDump, HasTheIdentificationAndWhatTheSettingsName) {
    CGlobals globals;
    KwoMain session;
    session.SetGlobals(&globals);
    const std::vector<std::string> plain = session.DescribeSession();
    EXPECT_EQ(plain.size(), 6u);
    EXPECT_EQ(plain[3], "Use Zentrik data by default: 1\n");
#define SETTING(key, start)                                                                                                                \
    if (std::string_view(#key).starts_with("bIR_")) globals.m_##key = 1;
#include "ECommon/GlobalSettings.inc"
#undef SETTING
    globals.m_bEnableMySymbolEventLog = 1;
    globals.m_sReportSymbol = "XYZ";
    globals.m_pSymbolEventLog->AddEvent("XYZ", "asked for bars");
    globals.m_pSymbolEventLog->AddEvent("IBM", "asked for ticks");
    session.CommonInitialisation();
    std::string all;
    for (const std::string& line : session.DescribeSession()) all += line;
    for (const char* part : {"DUMP OF UXSERVERKEYS", "DUMP OF QUOTE LISTENERS", "DUMP OF TIC SET LISTENERS", "CHAIN CACHE",
                             "SESSIONS OF SYMBOLS", "SUBSCRIBED SYMBOLS"})
        EXPECT_NE(all.find(part), std::string::npos) << part;
    EXPECT_NE(all.find("asked for bars"), std::string::npos);
    EXPECT_EQ(all.find("asked for ticks"), std::string::npos);
}

TEST(SessionDump, ReceivedPacketsAreKeptUpToTheLimitButNoLogons) {
    CGlobals globals;
    globals.m_szProgramFolder = SuiteFolder();
    globals.m_bSaveArrivingPackets = 1;
    globals.m_nArrivingPacketsToSave = 2;
    KwoMain session;
    session.SetGlobals(&globals);
    const uint8_t logon[] = {0, 1}, accepted[] = {KWOMSG_TOPNLIST, 1, 2, 3};
    session.OnProcessMsg(logon);
    for (int i = 0; i < 3; ++i) session.OnProcessMsg(accepted);
    std::string bytes;
    ASSERT_TRUE(ReadWholeFile(SuiteFolder() + "PacketsInZ/Pack_000.bin", bytes));
    EXPECT_EQ(bytes, std::string("\x09\x01\x02\x03"));
    EXPECT_TRUE(FileExists(SuiteFolder() + "PacketsInZ/Pack_001.bin"));
    EXPECT_FALSE(FileExists(SuiteFolder() + "PacketsInZ/Pack_002.bin"));
}

TEST(SessionDump, PacketsAreLoggedAsTheSettingsSay) {
    using Lines = std::vector<std::string>;
    CGlobals globals;
    const uint8_t list[] = {KWOMSG_TOPNLIST, 1, 0xAB}, trade[] = {KWOMSG_BASALE};
    globals.m_nHexDumpMaxBytes = 2;
    EXPECT_EQ(PacketLog::Received(globals, list), "Ak Rcvd KWOMSG_TOPNLIST (9), 3 bytes");
    EXPECT_EQ(PacketLog::Received(globals, trade), "");
    EXPECT_EQ(PacketLog::Damaged(globals, list), (Lines{"Dropped a damaged KWOMSG_TOPNLIST of 3 bytes", "0000: 09 01"}));
    globals.m_bLog_No_Messages = 1;
    EXPECT_EQ(PacketLog::Received(globals, list), "");
    EXPECT_EQ(PacketLog::Damaged(globals, list).size(), 1u);
}
