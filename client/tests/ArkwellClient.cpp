// What the door to the library does before, without and after a session.
#include "client/include/ArkwellClient.h"
#include "client/include/OperatorStats.h"
#include "tests/support/OwnProcess.h"

TEST(ArkwellClient, NeedsNoSessionToAnswer) {
    if (RunsInOwnProcess()) return;
    for (int round = 0; round < 3; ++round) {
        SCOPED_TRACE(round);
        EXPECT_FALSE(pArkwellClient->CreateTRecordSet("XYZ,5"));
        EXPECT_FALSE(pArkwellClient->CreateSnapshotSet("XYZ"));
        EXPECT_FALSE(pArkwellClient->CreateSymbolSet("X"));
        EXPECT_FALSE(pArkwellClient->CreateTopListSet(""));
        EXPECT_FALSE(pArkwellClient->CreateLevelIISet("XYZ"));
        EXPECT_FALSE(pArkwellClient->CreateRegionalsSet("XYZ"));
        pArkwellClient->DeleteTRecordSet(nullptr);
        pArkwellClient->DeleteSnapshotSet(nullptr);
        pArkwellClient->DeleteLevelIISet(nullptr);
        for (int step = 0; step < 12; ++step) pArkwellClient->Invoke(step);
        for (const Param id :
             {Param::KeepIdleOperators, Param::Continue, Param::NewDailyBar, Param::AddServer, Param::TranslateSymbol, Param::BeginClosing,
              Param::SendQuotesAnew, Param::RefreshAdapters, Param::RefreshSnapshots, Param::SendWaitingBars, Param(0x7FFFFFFF)})
            if (id != Param::BeginClosing || round) pArkwellClient->SetParam(id, uintptr_t(0));
        EXPECT_EQ(pArkwellClient->GetParam(Param(0x7FFFFFFF)), 0u);
        OPERATOR_STATISTICS stats;
        GetOperatorStats(&stats);
        EXPECT_EQ(stats.nTotal, 0);
        EXPECT_STREQ(pArkwellClient->GetUserName_Zentrik(), "");
        for (const char* password : {"secret", static_cast<const char*>(nullptr)})
            EXPECT_FALSE(pArkwellClient->SendLogon_Arkwell("trader", password));
        if (round) pArkwellClient->Shutdown(); // also twice
    }
    pArkwellClient->SetParam(Param::BarCacheSeconds, uintptr_t(0));
    EXPECT_EQ(pArkwellClient->GetParam(Param::BarCacheSeconds), 300u);
}

TEST(ArkwellClient, TimesAreTakenApartAndPutTogetherInTheDisplayZone) {
    for (const int zone : {-300, 0, 60, 330}) {
        SCOPED_TRACE(zone);
        pArkwellClient->SetParam(Param::DisplayTimeZone, uintptr_t(intptr_t(zone)));
        for (const uint32_t value : {3234316500u, 3234230100u, 3334316499u}) {
            int year, month, day, hours, minutes, seconds;
            pArkwellClient->GetYMD(value, &year, &month, &day);
            pArkwellClient->GetHMS(value, &hours, &minutes, &seconds);
            EXPECT_EQ(pArkwellClient->MakeTime(year, month, day, hours, minutes, seconds).GetValue(), value);
            EXPECT_EQ(pArkwellClient->GetTimeZoneShift(value), zone + 300);
        }
    }
    pArkwellClient->SetParam(Param::DisplayTimeZone, uintptr_t(intptr_t(-300)));
    pArkwellClient->GetYMD(3234316500u, nullptr, nullptr, nullptr);
    pArkwellClient->GetHMS(3234316500u, nullptr, nullptr, nullptr);
    EXPECT_EQ(pArkwellClient->MakeTime(2012, 2, 31, 0, 0, 0).GetValue(), pArkwellClient->MakeTime(2012, 3, 2, 0, 0, 0).GetValue());
}

TEST(ArkwellClient, PricesFitTheirBuffer) {
    char text[32] = "";
    pArkwellClient->PriceToBuff(uint32_t(-1234), 12, text, sizeof text);
    EXPECT_STREQ(text, "-12.34");
    pArkwellClient->PriceToBuff(123456, 12, text, 5);
    EXPECT_STREQ(text, "1234");
    pArkwellClient->PriceDoubleToBuff(43.5, 12, text, 0);
    EXPECT_STREQ(text, "43.50");
}
