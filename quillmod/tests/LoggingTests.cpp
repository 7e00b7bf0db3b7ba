#include "platform/core/include/IniFile.h"
#include "platform/core/include/Registry.h"
#include "quillmod/base/LoggingManager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

struct Filter : ILoggingFilter {
    Filter(const char* name, const char* displayName) : name(name), displayName(displayName) {}
    int IsEnabled() const override { return enabled; }
    void SetEnabled(int on) override { enabled = on; }
    const char* GetName() const override { return name; }
    const char* GetDisplayName() const override { return displayName; }
    const char *name, *displayName;
    int enabled = 0;
};

struct Category : ILoggingCategory {
    int IsEnabled() const override { return enabled; }
    void SetEnabled(int on) override { enabled = on; }
    const char* GetLogName() const override { return "cat.log"; }
    const char* GetName() const override { return "Cat"; }
    const char* GetDisplayName() const override { return "A category"; }
    void SetLogName(const char*) override {}
    int enabled = 0;
};

struct Sink : IEventLogger {
    explicit Sink(std::vector<std::string>& lines) : lines(lines) {}
    void LogEvent(const char*, int, int, const std::string& message, const char* source) override {
        lines.push_back(std::string(source) + "::" + message);
    }
    std::vector<std::string>& lines;
};

class Logging : public testing::Test {
protected:
    static void Master(const char* text) { EXPECT_TRUE(WritePrivateProfileString("LogCon", "Enabled", text, "daskel.ini")); }
    ~Logging() override {
        Master("");
        CRegKey::DeleteTree(kRegUser, "Software\\Zentrik\\LogCon\\Cat");
    }
    CHKCUAppSettings settings{"Zentrik", "LogCon"};
    Category category;
    Filter md{"md", "Depth"}, md2{"md", "Depth live"}, other{"other", "Other"};
};

TEST_F(Logging, TheMasterSwitchIsTheFirstLetter) {
    const std::pair<const char*, bool> kTexts[] = {{"1", true}, {"T", true}, {"yes", true}, {"0", false}, {"No", false}, {"", false}};
    for (const auto& [text, on] : kTexts) {
        Master(text);
        EXPECT_EQ(CInternalLM().IsEnabled(), on) << text;
    }
}

TEST_F(Logging, TheRegistryDecidesEverySwitch) {
    Master("1");
    settings.SetInt("Cat\\Filtermd", "Enabled", 1);
    other.enabled = 1;
    CInternalLM manager;
    for (Filter* filter : {&md, &md2, &other, &md}) manager.RegisterFilter(&category, filter);
    ASSERT_EQ(manager.GetFilterCount(manager.GetCategory(0)), 3);
    manager.LoadAll();
    EXPECT_TRUE(md.enabled && md2.enabled && !other.enabled);
    EXPECT_EQ(settings.GetString("Cat\\Filtermd", "Name", ""), "Depth live");
    EXPECT_EQ(settings.GetString("Cat", "LogName", ""), "cat.log");

    other.enabled = 1;
    manager.SaveAll();
    CInternalLM fromRegistry; // as a tool sees it
    fromRegistry.LoadAll();
    ASSERT_EQ(fromRegistry.GetCategoryCount(), 1);
    EXPECT_STREQ(fromRegistry.GetCategory(0)->GetDisplayName(), "A category");
    EXPECT_EQ(fromRegistry.GetFilterCount(fromRegistry.GetCategory(0)), 2);
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(fromRegistry.GetFilter(fromRegistry.GetCategory(0), i)->IsEnabled());
    EXPECT_EQ(fromRegistry.GetFilter(fromRegistry.GetCategory(0), 2), nullptr);
}

TEST_F(Logging, WithoutTheMasterSwitchNothingIsReadOrWritten) {
    settings.SetInt("Cat\\Filtermd", "Enabled", 1);
    CInternalLM manager;
    manager.RegisterFilter(&category, &md);
    manager.LoadAll();
    EXPECT_FALSE(md.enabled);
    md.enabled = 0;
    manager.SaveAll();
    EXPECT_EQ(settings.GetInt("Cat\\Filtermd", "Enabled", 0), 1);
}

TEST_F(Logging, ALinePassesItsSwitchToTheSinkOfTheHighestPriority) {
    std::vector<std::string> low, high;
    CInternalLM manager;
    manager.SetSink(std::make_unique<Sink>(high), 2);
    manager.SetSink(std::make_unique<Sink>(low), 1);
    manager.Log(md, "file", 1, 3, "unseen");
    md.enabled = 1;
    manager.Log(md, "file", 1, 3, "seen");
    EXPECT_THAT(high, ElementsAre("Depth::seen"));
    EXPECT_TRUE(low.empty());
}

} // namespace
