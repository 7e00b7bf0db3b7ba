#include "quillmod/plugins/continuous/RollCalculator.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/plugins/continuous/ForwardsSets.h"
#include "quillmod/plugins/continuous/ServerCCQuote.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

namespace {

TEST(ContinuousSymbol, EachPluginServesItsForms) {
    const struct {
        const char* symbol;
        bool continuous, forwardBars, forwardTicks;
    } forms[] = {{"ABC 1!", 1, 1, 1},    {"ABC 12!", 1, 1, 0},     {"ABC 1!-XY", 1, 1, 1}, {"ABC 1!-", 1, 1, 1}, {"ABC  1!", 1, 1, 1},
                 {"ABC 0!", 0, 1, 1},    {"ABC 100!", 0, 1, 0},    {"ABC 1", 0, 0, 0},     {"ABC !", 0, 0, 0},   {"ABC1!", 0, 0, 0},
                 {"ABC 1!-X1", 0, 1, 1}, {"ABC 1!-WXYZ", 0, 1, 1}, {"%ABC;5e", 0, 1, 1},   {" ABC 1!", 0, 1, 1}, {"#ABC 1!", 0, 0, 0},
                 {"", 0, 0, 0},          {"ABC #F-XY", 0, 1, 1},   {"ABC #FO", 0, 0, 0}};
    for (const auto& form : forms) {
        EXPECT_EQ(IsContinuousSymbol(form.symbol), form.continuous) << form.symbol;
        EXPECT_EQ(ForwardsBarSet::Serves(form.symbol, IBar::kDaily), form.forwardBars) << form.symbol;
        EXPECT_EQ(ForwardsTicSet::Serves(form.symbol), form.forwardTicks) << form.symbol;
    }
    EXPECT_EQ(ContractFormatOf("ABC H9"), ContractFormat::MonthFirst);
    EXPECT_EQ(ContractFormatOf("ABC 9H"), ContractFormat::YearFirst);
}

TEST(ServerRollRule, TheFirstOptionWithALetterDecides) {
    const int32_t expiration = DateTimeToEpochSeconds(2026, 6, 19, 2, 0, 0); // still the 18th in New York
    const auto daysBefore = [&](const char* symbol) {
        return (expiration - ServerRollRule::Of(symbol).RollTime(expiration, -240)) / kSecondsPerDay;
    };
    EXPECT_EQ(daysBefore("%ES"), 0);
    EXPECT_EQ(daysBefore("%ES;3x;;5e;2m"), 5);
    EXPECT_EQ(daysBefore("%ES;2m;5e"), 17 + 2);
    EXPECT_EQ(daysBefore("%ES;4em"), 4);
}

class RollCalculator : public testing::Test {
protected:
    RollCalculator() { SetTestClock(DateToEpochSeconds(2026, 5, 15), 0); }
    ~RollCalculator() override { ClearTestClock(); }

    static ZtRollCalculator With(const std::string& rule, const char* symbol = "CL 1!",
                                 ContractFormat format = ContractFormat::MonthFirst) {
        ZtRollPreferences preferences;
        preferences.Read(R"(<ROLLPREFERENCES version="1"><ROLL rollid="r">)" + rule + "</ROLL>", ZtRollPreferences::Faulty::Taken);
        return {nullptr, *ParseContinuousSymbol(symbol), {preferences.FindRoot("CL", ""), preferences.FindRoll("R")}, format};
    }
    const std::string m_thirdFriday = R"(<ANCHOR type="weekday" name="FRIDAY" index="3">)";
};

TEST_F(RollCalculator, RulesGiveTheirDates) {
    const std::pair<std::string, int> rules[] = {
        {m_thirdFriday + R"(<OFFSET type="calendar" index="-8">)", 20260611},
        {m_thirdFriday + R"(<OFFSET type="business" index="-5">)", 20260612},
        {m_thirdFriday + R"(<OFFSET type="business" index="+1">)", 20260622},
        {R"(<ANCHOR type="monthday" index="35" month-offset="-7"><OFFSET type="business" index="0">)", 20251205},
        {m_thirdFriday, 19700101},
        {R"(<ANCHOR type="moon" index="1"><OFFSET type="calendar" index="0">)", 19700101},
        {m_thirdFriday + R"(<OFFSET type="business" index="2000000000">)", 19700101},
    };
    for (const auto& [rule, date] : rules) EXPECT_EQ(EpochSecondsToYyyymmdd(With(rule).GetRollDate({6, 2026})), date) << rule;
    EXPECT_FALSE(With(m_thirdFriday).GetFrontContract(int32_t(Now())));
}

TEST_F(RollCalculator, AContractIsCurrentUpToTheFirstSecondOfItsRollDate) {
    const std::string rule = m_thirdFriday + R"(<OFFSET type="calendar" index="-8">)";
    const int32_t roll = DateToEpochSeconds(2026, 6, 11);
    const ZtRollCalculator front = With(rule), third = With(rule, "CL 3!-XY", ContractFormat::YearFirst);
    EXPECT_EQ(front.GetNthContract(*front.GetFrontContract(roll)), "CL M6");
    EXPECT_EQ(front.GetNthContract(*front.GetFrontContract(roll + 1)), "CL U6");
    EXPECT_EQ(third.GetNthContract(*third.GetFrontContract(roll + 1)), "CL 7H-XY");
    EXPECT_EQ(front.GetNthContract(front.GetPreviousContract({6, 2026})), "CL H2026");
    EXPECT_EQ(front.GetNthContract({12, 2035}), "CL Z5");
    EXPECT_EQ(front.GetNthContract({6, 2036}), "CL M2036") << "one digit would name this year's contract";
}

TEST(RollPreferences, TheUsersFileReplacesEntriesOrDefersToTheSystems) {
    const std::string folder = TestHome::Folder() + "rolls/"; // other tests leave such files in the home folder
    ASSERT_TRUE(CreateFolders(folder));
    CInternalManager().SetStringSetting(kTextRollPreferences, folder.c_str());
    RollPreferenceFiles files;
    EXPECT_EQ(files.Find("ES", "").rule.name, "default-hardcoded");

    ASSERT_TRUE(WriteWholeFile(folder + "rollprefs.tab", R"(<?xml version="1.0"?>
        <ROLLPREFERENCES version="1"><ROOT name="default" rollid="a" months="FG"/><ROOT name="ES" rollid="b" months="HMUZ"/>
        <ROOT name="CL" exchange="CME" rollid="b" months="Z"/><ROLL rollid="a"></ROLL><ROLL rollid="b"></ROLL></ROLLPREFERENCES>
        <ROOT name="late" rollid="b" months="Z"/>)"));
    ASSERT_TRUE(WriteWholeFile(folder + "user-rollprefs.tab", R"(<ROOT name="early" rollid="b" months="Z"/>
        <ROLLPREFERENCES version="1"><ROOT name="ES" rollid="*Zentrik Default" months="MZ" backadjusted="YES"/><ROOT name="cut" rollid=")"));
    const auto found = [&](const char* root, const char* exchange) {
        const RootRules rules = files.Find(root, exchange);
        return Format("%s %s %d", rules.root.months, rules.rule.name, rules.root.backadjusted);
    };
    EXPECT_EQ(found("es", ""), "MZ b 1");
    EXPECT_EQ(found("CL", "cme"), "Z b 0");
    for (const char* root : {"CL", "late", "early", "cut"}) EXPECT_EQ(found(root, ""), "FG a 0") << root;
}

TEST(RollPreferences, ASlipOfTheUserIsToldAndTheDeliveredRulesHold) {
    const std::string example = R"(<ROLLPREFERENCES version="1">
<ROOT name="ES" rollid="Mine" months="HMUZ" backadjusted="yes">   <!-- a comment -->
<ROLL rollid="Mine">
<ANCHOR type="weekday" name="friday" index="3" month-offset="-1">
<OFFSET type="calendar" index="-8">
</ROLL>
</ROLLPREFERENCES>
)";
    const auto faultsWith = [&](const std::string& word, const std::string& slip) {
        ZtRollPreferences preferences;
        preferences.AddRoot({.name = "ES", .rollid = "Delivered", .months = "HMUZ"});
        preferences.AddRoll({.name = "Delivered"});
        std::string file = example;
        file.replace(file.find(word), word.size(), slip);
        std::string faults;
        for (const std::string& fault : preferences.Read(file, ZtRollPreferences::Faulty::Refused)) faults += fault + "; ";
        EXPECT_EQ(preferences.FindRoll(preferences.FindRoot("ES", "").rollid).name, faults.empty() ? "Mine" : "Delivered") << slip;
        return faults;
    };
    const std::string noRule = R"(line 2: ES has no rule "Mine"; )";
    EXPECT_EQ(faultsWith("yes", "no"), "");
    EXPECT_EQ(faultsWith("rollid=\"Mine\"", "rollid=\"Mnie\""), R"(line 2: ES has no rule "Mnie"; )");
    EXPECT_EQ(faultsWith("</ROLL>", ""), R"(line 7: the rule "Mine" has no </ROLL>; )" + noRule);
    EXPECT_EQ(faultsWith("friday", "fryday"), R"(line 4: "fryday" is no weekday; )" + noRule);
    EXPECT_EQ(faultsWith("\"3\"", "third"), R"(line 4: index="third" is no number; )" + noRule);
    EXPECT_EQ(faultsWith("calendar", "calender"), R"(line 5: an OFFSET wants an index, and type="calendar" or type="business"; )" + noRule);
    EXPECT_EQ(faultsWith("<ANCHOR", "<ANCOR"), "line 6: a ROLL wants an ANCHOR and an OFFSET; " + noRule);
    EXPECT_EQ(faultsWith("HMUZ", "hmuz"), R"(line 2: a ROOT wants name, rollid and months, such as "HMUZ"; )");
    EXPECT_EQ(faultsWith("version=\"1\"", ""), R"(line 7: there is no <ROLLPREFERENCES version="1">; )");
}

} // namespace
