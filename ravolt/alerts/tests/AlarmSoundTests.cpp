#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "ravolt/alerts/AlarmSound.h"
#include "ravolt/alerts/tests/TestAlarms.h"
#include "ravolt/base/OwnSounds.h"
#include "ravolt/base/Profile.h"
#include "tests/support/Shell.h"

using namespace testing;

namespace {

// A player or recorder that notes its one argument once the file "go" exists, and fails on an empty file.
class AlarmSounds : public Test {
protected:
    AlarmSounds() {
        CreateFolders(folder);
        CreateUserFolders();
        CreateOwnSounds();
        EXPECT_TRUE(WriteWholeFile(folder + "program",
                                   "#!/bin/sh\ncd \"$(dirname \"$0\")\"; until [ -e go ] || [ ! -e program ]; do sleep 0.02; done\n"
                                   "basename \"$1\" >>heard; [ -s \"$1\" ]\n"));
        Shell("chmod +x " + Quoted(folder + "program"));
        for (const char* role : {"player", "recorder"})
            EXPECT_TRUE(WritePrivateProfileString("open", role, folder + "program", "shell.ini"));
    }
    std::vector<std::string> Heard(size_t count) const {
        EXPECT_TRUE(WriteWholeFile(folder + "go", ""));
        PumpFor(kPatience, [&] { return size_t(std::ranges::count(FileText(folder + "heard"), '\n')) >= count; });
        return Split(FileText(folder + "heard"), '\n', false);
    }
    const std::string folder = TempFile("sound") + ".d/";
};

} // namespace

TEST_F(AlarmSounds, WaitTheirTurnAndGiveWayToTheDefault) {
    const std::string odd = "a \"b\" -c.wav";
    ASSERT_TRUE(WriteWholeFile(folder + odd, "sound") && WriteWholeFile(folder + "broken.wav", ""));
    for (const std::string& name : {odd, std::string("missing.wav"), odd, std::string("broken.wav")})
        PlayAlertSound({.m_strSound = folder + name});
    EXPECT_THAT(Heard(4), ElementsAre(odd, "Horn.wav", "broken.wav", "Horn.wav"));
    ASSERT_TRUE(WriteWaveFile(folder + "given up.wav", {}));
    PlayAlertSound({.m_strSound = folder + "given up.wav"});
    EXPECT_EQ(Heard(5).back(), "Horn.wav") << "A recording without a sample";
    EXPECT_THAT(
        Shell("python3 -c 'import sys, wave; w = wave.open(sys.argv[1]); print(w.getnframes() > 10000)' " + Quoted(HornSoundPath())),
        "True\n");
}

TEST_F(AlarmSounds, ARecordingIsNamedAfterItsSymbol) {
    const std::array<const char*, 3> cases[] = {{"", "", "CUSTOM-000-X.WAV"},
                                                {"IBM,D", "-X.WAV", "IBM-000-X.WAV"},
                                                {"NYSE:IBM", "a-X.WAV.bak", "IBM-001-X.WAV"},
                                                {"IBM", " /tmp/ibm-007-x.wav ", "ibm-007-x.wav"}};
    size_t count = 0;
    for (const auto& [symbol, before, name] : cases) {
        std::string path = before;
        RecordAlertSound(symbol, path);
        EXPECT_EQ(PathTail(path), name);
        EXPECT_EQ(Heard(++count).back(), name);
    }
    EXPECT_EQ(FileText(PathJoin(GetSoundsFolder(), "IBM-000-X.WAV")).size(), 58u);
}
