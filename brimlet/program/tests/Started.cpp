// The program as a client or a command line starts it.
#include "brimlet/tests/ObjectScript.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/Dispatch.h"
#include "platform/core/include/Registry.h"
#include "tests/support/ScriptedNews.h"

#include <csignal>
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

int RunWith(const std::string& arguments) {
    CProcess program;
    return program.Start({.commandLine = "brimlet " + arguments}) && program.Wait(60000) ? program.ExitCode() : -1;
}

class Started : public testing::Test {
protected:
    Started() {
        setenv("RAVOLT_DRIVE", "1", 1);
        EXPECT_EQ(RunWith("-REGSERVER"), 0);
    }
    ~Started() override {
        for (const uint32_t process : Running()) kill(pid_t(process), SIGKILL);
    }

    static std::set<uint32_t> Running() {
        std::set<uint32_t> processes;
        for (const HWND window : EnumWindows()) processes.insert(GetWindowProcessId(window));
        return processes;
    }
    static bool Ends(uint32_t process) {
        return PumpFor(30000, [&] { return std::ranges::count(ListProcesses(), process, &ProcessInfo::id) == 0; });
    }

    ScriptedNews m_news;
};

TEST_F(Started, OnceForAllClientsAndEndsWithTheLastObject) {
    m_news.SendOne({"news"});
    DispatchResult own = CreateObject("Hollet.GlimberFilter");
    ASSERT_TRUE(own) << own.error;
    ASSERT_EQ(Running().size(), 1u);
    const uint32_t program = *Running().begin();

    ObjectScript script("create Hollet.GlimberPreview\nembed\nshow\nget Title\n");
    EXPECT_EQ(script.Finish(), "ok\nok\nok\nok Hollet Preview\n");
    EXPECT_EQ(script.ExitCode(), 0);

    auto list = *std::exchange(own, {}).value.As<CVariant::Object>();
    EXPECT_TRUE(list->Put("Query", "all='-1'"));
    EXPECT_TRUE(PumpFor(30000, [&] { return list->Get("Title").value == CVariant("Sample: All Headlines - 1"); }));
    EXPECT_EQ(Running(), std::set{program});
    list.reset();
    EXPECT_TRUE(Ends(program));
}

TEST_F(Started, EndsWhenItsClientIsKilledUnderADialog) {
    ObjectScript script("create Hollet.GlimberFilter\nembed\nshow\ncall EditQuery\n");
    ASSERT_TRUE(script.Await("ok\nok\nok\n"));
    const uint32_t program = *Running().begin();
    std::string windows;
    ASSERT_TRUE(
        PumpFor(30000, [&] { return AskProgram(program, "drive", "windows", windows) && windows.find("Edit Query") != windows.npos; }));
    script.Kill();
    EXPECT_TRUE(Ends(program));
}

TEST_F(Started, AClientLearnsThatTheProgramIsGone) {
    const auto list = *CreateObject("Hollet.GlimberFilter").value.As<CVariant::Object>();
    const uint32_t program = *Running().begin();
    ObjectScript script("create Hollet.GlimberFilter\nembed\nadvise\nwait OnAlert\n");
    ASSERT_TRUE(script.Await("ok\nok\nok\n"));
    kill(pid_t(program), SIGKILL);
    ASSERT_TRUE(Ends(program));
    EXPECT_EQ(list->Do(ObjectVerb::Show).error, "the program does not answer");
    EXPECT_THAT(script.Finish(), HasSubstr("error the program does not answer"));
}

TEST_F(Started, UnregisterLeavesNothing) {
    EXPECT_EQ(RunWith("/Unregister"), 0);
    CRegKey key;
    for (const char* name : {".hqf", "Hollet.GlimberPreview", "CLSID\\{99D0EA3F-87B2-4C35-B5F4-9482B0F923AB}",
                             "TypeLib\\{33727860-308C-4390-8C5D-0533B3496C52}"})
        EXPECT_FALSE(key.Open(kRegUser, std::string("Software\\Classes\\") + name)) << name;
    ObjectScript script("create Hollet.GlimberFilter\n");
    EXPECT_THAT(script.Finish(), HasSubstr("error no class"));
    EXPECT_EQ(script.ExitCode(), 1);
}

} // namespace
