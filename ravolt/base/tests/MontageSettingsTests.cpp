#include "ravolt/base/MontageSettings.h"

#include "ECommon/Globals.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/Profile.h"

#include <gtest/gtest.h>

TEST(MontageSettings, LastFromOneRunToTheNextForEachService) {
    CWinApp app{"test"};
    app.SetRegistryKey("Test");
    CGlobals globals;
    ReadMontagePreferences();
    EXPECT_EQ(MontageSettings::LastChosen(), MontageSettings());

    MontageSettings chosen{MontageSettings::kPuts, MontageSettings::kAtTheMoney, MontageSettings::kSingle, MontageSettings::kAdvanced};
    chosen.months.SetFromCode("1");
    chosen.KeepAsLastChosen();
    WriteMontagePreferences();
    MontageSettings().KeepAsLastChosen();
    ReadMontagePreferences();
    EXPECT_EQ(MontageSettings::LastChosen(), chosen);

    WriteProfileIntById("Option Montage", "Detail", 3);
    globals.m_LogonSettings.UseZentrik = 0;
    ReadMontagePreferences();
    EXPECT_EQ(globals.m_nOptionView2, MontageSettings::kAllStrikes);
    EXPECT_EQ(globals.m_nOptionView4, MontageSettings::kBasic);
}
