// The bytes of layouts and of the files of defaults, which other versions of the program read and write too.
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/studies/StudyCommands.h"
#include "ravolt/tests/StudyChart.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace {

// A block in words: whole numbers, "c" and a colour, real numbers with a point, and "{" "}" around inner blocks.
void Put(StreamData& out, const std::string& words) {
    for (const std::string& word : Split("{ " + words + " }", ' ', false)) {
        if (word == "{")
            out.OpenBlock();
        else if (word == "}")
            out.CloseBlock();
        else if (word[0] == 'c')
            out.PutDWord(uint32_t(std::stoul(word.substr(1), nullptr, 16)));
        else if (word.find('.') != std::string::npos)
            out.PutDouble(std::stod(word));
        else
            out.PutLong(std::stoi(word));
    }
}

std::string Bytes(const std::function<void(StreamData&)>& write, const std::string& path = TempFolder() + "block") {
    std::string bytes;
    EXPECT_TRUE(SaveStream(path, "It", write) && ReadWholeFile(path, bytes));
    return bytes;
}
std::string BytesOf(const std::string& words) {
    return Bytes([&](StreamData& out) { Put(out, words); });
}
std::string DefaultsOf(int type) {
    const StudyKind& kind = *FindStudyKind(type);
    return Bytes([&](StreamData& out) { kind.settings.InDefaults().Write(out, UserDefaults(kind).Record()); });
}
std::string SharedFile() { return PathJoin(GetUserFolder(), "StudyDefaults.dat"); }

struct Block {
    int type;
    const char* words;
};
constexpr char kMacd[] = "12 26 9 3 1 1 cFF0000 1 c0000FF 1 1 c0 1 cFF00FF 0 0 0 0 0 cFF00FF cFF00FF cFF00FF 1";
constexpr Block kInSharedFile[] = {
    {kMovingAverageStudy, "1 10 0 3 0 cFF0000 1 { 0 0 }"},
    {kBollingerStudy, "1 1 20 0 2.0 3 0 cFF0000 1 c0000FF 1 { 0 0 0 0 }"},
    {kEnvelopeStudy, "1 1 20 0 10.0 3 0 cFF0000 1 c0000FF 1 { 0 10.0 0 0 0 }"},
    {kDonchianStudy, "1 0 20 0 c808000 1 c808080 1 { 0 0 0 0 }"},
    {kObvStudy, "cFF0000 1 0"},
    {kStochasticStudy, "14 3 80 20 cFF0000 1 c0000FF 1 c0 1 1 1 0 0"},
    {kRsiStudy, "14 70 30 cFF0000 1 c0 1 1 0"},
    {kVolumeStudy, "c0 { c0000FF 1 { 0 2.0 c00FF00 cFF0000 0 } }"},
    {kMacdStudy, kMacd},
    {kAdxStudy, "14 14 1 cFF00FF 2 c0000FF cFF0000 1 0 0 0"},
    {kChoppinessStudy, "14 cFF0000 1 61.8 38.2 c808080 1 1 0"},
    {kMomentumStudy, "12 3 cFF0000 1 1 c0 1 0 0"},
    {kRocStudy, "12 3 cFF0000 1 1 c0 1 0"},
    {kStochRsiStudy, "14 1 14 80 20 cFF0000 1 c0000FF 1 c0 1 1 1 0 0"},
    {kOverlayExpressionStudy, "1 1 0 3 0 cFFFFFFFF 1 0 1 1 -1"},
    {kWilliamsStudy, "14 -20 -80 cFF0000 1 c0 1 1 1 0"},
    {kCciStudy, "20 100 -100 cFF0000 1 c0 1 1 5 0 1 1 1 c007F00 c0000FF"},
    {kAtrStudy, "14 1 0 cFF0000 0"},
    {kOpenInterestStudy, "c0 0"},
    {kFloatTurnoverStudy, "0 0 0 0 1 1 100 50 0 cFF0000 c0000FF cFFFFFFFF c0000FF 3 1 1 0 0 0"},
    {kVolumeAtPriceStudy, "c800000 50 4 1 0"},
    {kPpoStudy, kMacd},
    {kAccumulationStudy, "cFF0000 1 0"},
    {kKeltnerStudy, "1 1 10 0 5 0 cFF0000 1 c0000FF 1 0 0 0 0 2.0"},
    {kMoneyFlowStudy, "14 70 30 cFF0000 1 c0 1 1 0"},
};
constexpr Block kElsewhere[] = {
    {kAdaptiveAverageStudy, "1 10 2 30 3 cFF0000 1 0"},
    {kVwapStudy, "1 cFF0000 1"},
    {kParabolicSarStudy,
     "3 0 1 1 1 1 1 1 c00C000 c0000C0 c007F00 c00007F c007F7F c7F7F00 c007F7F c7F7F00 c00C000 c0000C0 c7F0000 0 2 2 0 0 "
     "1 4 1 1 1 2 0 0 0 0 0 0.02 0.02 0.2 2 0 0 0.01"},
    {kWaveStudy, "{ { } { 1 20 0 0 0.0 0.0 1 2 1 1 1 0 1 8.0 1 5.0 c00FF00 1 0 6 500.0 2 } "
                 "{ 2 1 10 1 1 c0000FF 1 1 c008000 1 2 cC0C0C0 cA0E0E0 cE0E0A0 } "
                 "{ 3 0 23.0 1 38.2 1 50.0 1 61.8 1 78.6 1 100.0 1 127.2 1 161.8 0 205.8 0 223.6 0 261.8 0 333.0 "
                 "0 0.0 0 0.0 0 0.0 0 0.0 0 0.0 0 0.0 0 0.0 0 0.0 } { 4 1 0 c00007F 1 2 c007F7F c7F0000 2 0 1 0 3.0 1 } }"},
    {kOptionVolumeStudy, "cFF0000 1 0"},
    {kDataDrivenOverlayStudy, "1 1 0 3 0 cFFFFFFFF 2 0 1 1 -1"},
    {kDataDrivenPaneStudy, "1 1 0 3 0 cFFFFFFFF 2 0 1"},
    {kJmaStudy, "7 50 0 3 cFF0000 cFF0000 0 0 1 0 0"},
    {kVelStudy, "12 3 cFF0000 1 1 c0 1 0"},
    {kDmxStudy, "14 0 1 0 cFF00FF 2 0 1 cFF0000 1 0 1 c0000FF 1 0 0 0 0"},
    {kTsvStudy, "14 1 14 80 20 cFF0000 1 c0000FF 1 c0 1 1 1 0 0"},
    {kVolatilityStudy, "14 70 30 cFF0000 1 c0 1"},
    {kCyclesStudy, "5 200 1 1 0 100 -100 1 c0 1 1 0 1 cFF0000 c0000FF"},
    {kMultiStochStudy, "14 3 80 20 cFF0000 1 c0000FF 1 c0 1 1 1 0 0"},
};

struct StoredForm : testing::Test {
    StoredForm() { UseFactoryDefaults(); }
};

} // namespace

TEST_F(StoredForm, FactoryValuesLieInTheirOrder) {
    for (const auto& [type, words] : kElsewhere) EXPECT_EQ(DefaultsOf(type), BytesOf(words)) << type;
    std::string all, saved;
    for (const auto& [type, words] : kInSharedFile) {
        EXPECT_EQ(DefaultsOf(type), BytesOf(words)) << type;
        all += Format("{ %s } ", words);
    }
    SaveStudyDefaults();
    ASSERT_TRUE(ReadWholeFile(SharedFile(), saved));
    EXPECT_EQ(saved, BytesOf(all));
}

TEST_F(StoredForm, PivotsKeepSixValuesForEachLine) {
    const struct {
        const char *shown, *rest;
    } groups[] = {{"10000", "c7F0000 1 0 0"},
                  {"00111", "c0000FF 1 2 0"},
                  {"01010000", "c00007F 1 0 0"},
                  {"01010000", "c007F00 1 0 0"},
                  {"000000", "c0 1 0 1"}};
    std::string words = "0 ";
    for (const auto& [shown, rest] : groups)
        for (const char flag : std::string_view(shown)) words += Format("%c %s 0.0 ", flag, rest);
    for (const int type : {kDailyPivotStudy, kWeeklyPivotStudy})
        EXPECT_EQ(DefaultsOf(type), BytesOf(words + "0 13 0 0 8 0 0 0 1 1 1 1000 0"));
}

TEST_F(StoredForm, DefaultsHoldAfterARestartWhereAFileKeepsThem) {
    constexpr UINT kLength = 1108;
    for (const int type : {kRsiStudy, kJmaStudy, kVolatilityStudy}) SetDefault(type, kLength, int64_t(33));
    const auto length = [](int type) {
        return std::get<int64_t>(FieldOfControl(type, kLength).Get(UserDefaults(*FindStudyKind(type)).Record()));
    };
    SaveStudyDefaults();
    LoadStudyDefaults();
    EXPECT_THAT((std::array{length(kRsiStudy), length(kJmaStudy), length(kVolatilityStudy)}), testing::ElementsAre(33, 33, 14));

    ASSERT_TRUE(WriteWholeFile(SharedFile(), "no stream at all"));
    LoadStudyDefaults();
    EXPECT_THAT((std::array{length(kRsiStudy), length(kJmaStudy)}), testing::ElementsAre(14, 33)); // each file stands for itself
}

TEST_F(StoredForm, ShortFileOfDefaultsLoadsAsFarAsItGoes) {
    Bytes([](StreamData& out) { Put(out, "{ 1 25 0 3 1 c123456 2 }"); }, SharedFile());
    LoadStudyDefaults();
    EXPECT_EQ(DefaultsOf(kMovingAverageStudy), BytesOf("1 25 0 3 1 c123456 2 { 0 0 }"));
    EXPECT_EQ(DefaultsOf(kRsiStudy), BytesOf("0 0 0 c0 0 c0 0 1 0"));
    EXPECT_EQ(DefaultsOf(kAtrStudy), BytesOf("14 1 0 cFF0000 0"));
}

TEST_F(StoredForm, FailedSaveIsToldOnce) {
    std::filesystem::create_directories(SharedFile()); // nobody can replace a folder by a file
    std::vector<std::string> boxes;
    SetMessageBoxHook([&](const std::string& text, UINT, int&) { return boxes.push_back(text), true; });
    SaveStudyDefaults();
    SetMessageBoxHook({});
    EXPECT_THAT(boxes, testing::ElementsAre(testing::HasSubstr("StudyDefaults.dat")));
}

// What a damaged file holds stays there, but no chart asks for a million bars because of it.
TEST_F(StoredForm, StudiesAreDrawnWithinTheLimitsOfTheirDialogs) {
    constexpr UINT kOffset = 1035;
    const auto bytes = [](const StudyKind& kind, const StudySettings& settings) {
        return Bytes([&](StreamData& out) { kind.settings.InLayout().Write(out, settings.Record()); });
    };
    for (const StudyRow& row : StudyRows()) {
        const StudyKind& kind = *FindStudyKind(row.type);
        StudySettings factory = kind.settings.Factory();
        kind.settings.HoldToLimits(factory);
        EXPECT_EQ(bytes(kind, factory), bytes(kind, kind.settings.Factory())) << row.type;
    }
    const StudyKind& average = *FindStudyKind(kMovingAverageStudy);
    const DlgField offset = FieldOfControl(kMovingAverageStudy, kOffset);
    for (const auto& [stored, drawn] : {std::pair(int64_t(2'000'000'000), 25'000), {-30'000, -25'000}, {-7, -7}}) {
        StudySettings settings = average.settings.Factory();
        offset.Set(settings.Record(), stored);
        average.settings.HoldToLimits(settings);
        EXPECT_EQ(std::get<int64_t>(offset.Get(settings.Record())), drawn);
    }
}

TEST_F(StoredForm, OlderAndDamagedBlocksOfLayouts) {
    const struct {
        int type;
        const char *stored, *loaded;
    } cases[] = {
        {kEnvelopeStudy, "1 { 1 1 20 0 4.0 3 0 c1 1 c2 1 }", "1 { 1 1 20 0 4.0 3 0 c1 1 c2 1 { 0 4.0 0 0 0 } }"},
        {kMovingAverageStudy, "2000000000 { 1 5 }", "1 { 1 5 0 0 0 c0 0 { 0 0 } }"},
        {kVolumeStudy, "c123456", "c123456 { c123456 1 { 0 2.0 c00FF00 cFF0000 0 } }"},
        {kMacdStudy, "1 2 3 3 1 1 c1 1 c2 1 1 c3 1 c4 0 0 0 0 0", "1 2 3 3 1 1 c1 1 c2 1 1 c3 1 c4 0 0 0 0 0 c4 c4 c4 1"},
        {kWilliamsStudy, "5 -20 -80 c1 1 c2 1", "5 -20 -80 c1 1 c2 1 1 1 0"},
        {kDmxStudy, "", "14 0 1 0 cFF00FF 2 0 1 cFF0000 1 0 1 c0000FF 1 0 0 0 0"},
        {kVolumeAtPriceStudy, "1 { c1 -7 0 2000000000 0 }", "1 { c1 -7 0 2000000000 0 }"},
        {kJmaStudy, "1 { 7 0 2147483647 99 c1 c2 0 77 -5 }", "1 { 7 0 2147483647 99 c1 c2 0 77 -5 0 0 }"},
    };
    for (const auto& [type, stored, loaded] : cases) {
        StudyChart chart;
        CStudy& study = chart.Add(type);
        BytesOf(stored);
        StreamData in;
        ASSERT_TRUE(in.Open(TempFolder() + "block", false));
        study.Load(in);
        study.GetPane().Studies().RequestStudyData(study);
        chart.PaintAll();
        const auto save = [&](StreamData& out) {
            const StreamBlock all(out);
            study.Save(out);
        };
        EXPECT_EQ(Bytes(save), BytesOf(Format("%d { %s }", type, loaded))) << type;
    }
}
