#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/WndTypes.h"
#include "platform/ui/menus/MenuTables.h"
#include "ravolt/base/WindowKinds.h"
#include "tests/support/SourcePath.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <regex>

static std::string Page(const std::string& fromTop) {
    std::string text;
    EXPECT_TRUE(ReadWholeFile(SourcePath(fromTop), text)) << fromTop;
    return text;
}

static std::vector<std::string> Matches(const std::string& text, const char* pattern) { // the group's
    const std::regex wanted(pattern);
    std::vector<std::string> found;
    for (std::sregex_iterator match(text.begin(), text.end(), wanted), end; match != end; ++match) found.push_back((*match)[1].str());
    return found;
}

// All that stands between the marks in the help and in the tour, each with its page.
static std::vector<std::pair<std::string, std::string>> Named(const char* inHelp, const char* inTour) {
    std::vector<std::pair<std::string, std::string>> found;
    const auto search = [&](const std::string& page, const char* pattern) {
        const std::string text = std::regex_replace(Page(page), std::regex("\\s+"), " ");
        for (const std::string& match : Matches(text, pattern))
            found.emplace_back(page, std::regex_replace(std::regex_replace(match, std::regex("&amp;"), "&"), std::regex("&gt;"), ">"));
    };
    for (const FoundFile& file : FindFiles(SourcePath("ravolt/help/*.html"))) search("ravolt/help/" + file.name, inHelp);
    for (const char* page : {"README.md", "docs/windows.md"}) search(page, inTour);
    return found;
}

TEST(Help, EveryContextAndEveryLinkHasItsPage) {
    const std::string folder = SourcePath("ravolt/help/"), contents = Page("ravolt/help/index.html");
    std::set<int> contexts;
    for (const std::string& line : Split(Page("ravolt/help/map.txt"), '\n', false)) {
        EXPECT_TRUE(FileExists(folder + Split(line, ' ').at(1))) << line;
        contexts.insert(ParseInt(line));
    }
    EXPECT_EQ(contexts, (std::set{5, 6, 7, 8, 9, 10, 11, 13, 14, 45, 1021, 2000, 2001}));

    for (const FoundFile& page : FindFiles(folder + "*.html"))
        EXPECT_TRUE(page.name == "index.html" || contents.find('"' + page.name) != contents.npos) << page.name;
    for (const auto& [page, link] : Named("href=\"([^\"]+)\"", "\\]\\(\\.\\./ravolt/help/([^)]+)\\)"))
        EXPECT_TRUE(FileExists(folder + link)) << page << link;
}

static std::string WithoutMnemonic(const std::string& caption) {
    const std::string text = std::regex_replace(caption.substr(0, caption.find("\\t")), std::regex("&(.)"), "$1");
    return text.ends_with("...") ? text.substr(0, text.size() - 3) : text;
}

static bool LeadsOn(const CMenu& menu, std::span<const std::string> steps) {
    return std::ranges::any_of(menu.Items(), [&](const CMenu::Item& item) {
        return WithoutMnemonic(item.text) == steps.front() && (steps.size() == 1 || (item.popup && LeadsOn(*item.popup, steps.subspan(1))));
    });
}

// A path may begin at the bar or in a menu that is open already.
static bool IsInMenu(const CMenu& menu, std::span<const std::string> steps) {
    return LeadsOn(menu, steps)
           || std::ranges::any_of(menu.Items(), [&](const CMenu::Item& item) { return item.popup && IsInMenu(*item.popup, steps); });
}

// What the sources of a program quote, file by file: buttons, boxes and pages of settings are in no table that a test could ask.
static std::vector<std::set<std::string>> CaptionsInSources(const std::string& program) {
    std::vector<std::set<std::string>> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(SourcePath(program))) {
        if (entry.path().extension() != ".cpp" || entry.path().parent_path().filename() == "tests") continue;
        std::string text;
        EXPECT_TRUE(ReadWholeFile(entry.path().string(), text)) << entry.path();
        std::set<std::string>& captions = files.emplace_back();
        for (const std::string& part : Split(text, '"'))
            if (part.size() < 40 && part.find('\n') == part.npos) captions.insert(WithoutMnemonic(part));
    }
    return files;
}

TEST(Help, EveryNamedCommandIsInItsMenu) {
    static constexpr char kAddedWhenOpened[] = "Help, View Program Directory";
    std::vector<std::unique_ptr<CMenu>> menus;
    for (const UINT resource : MenuResources()) menus.emplace_back(std::make_unique<CMenu>())->LoadMenu(resource);
    const auto ravolt = CaptionsInSources("ravolt");
    auto others = CaptionsInSources("daskel"); // whose menus aren't linked here; each is written in one file
    std::ranges::move(CaptionsInSources("brimlet"), std::back_inserter(others));

    for (const auto& [page, path] : Named("<i>([^<]+)</i>", "[^*]\\*([A-Z][^*]+)\\*[^*]")) {
        std::vector<std::string> steps;
        for (const std::string& step : Split(path, ',')) steps.push_back(Trim(step));
        const auto hasAll = [&](const std::set<std::string>& captions) {
            return std::ranges::all_of(steps, [&](const std::string& step) { return captions.contains(step); });
        };
        EXPECT_TRUE(std::ranges::any_of(menus, [&](const auto& menu) { return IsInMenu(*menu, steps); })
                    || std::ranges::any_of(others, hasAll) || (steps.size() == 1 && std::ranges::any_of(ravolt, hasAll))
                    || path == kAddedWhenOpened)
            << page << ": " << path;
    }
}

TEST(Help, EveryNamedKeyHasACommand) {
    static const std::set<std::string> kOfWindows = {"Ctrl+Tab", "Ctrl+F6", "Ctrl+F4", "Ctrl+V", "Alt+Left", "Alt+Right"};
    const std::span<const AccelRow> rows = LoadAccelerators(kMainFrameResource);
    for (const auto& [page, key] : Named("((?:Ctrl|Alt)\\+(?:Shift\\+)?\\w+)", "((?:Ctrl|Alt)\\+(?:Shift\\+)?\\w+)")) {
        if (kOfWindows.contains(key)) continue;
        const std::string name = key.substr(key.rfind('+') + 1);
        const int modifiers = (key.starts_with("Ctrl") ? kCtrl : kAlt) | (key.find("Shift") != key.npos ? kShift : 0);
        const auto code = name == "Enter" ? WORD(VK_RETURN) : WORD(name.front());
        EXPECT_TRUE(std::ranges::any_of(rows, [&](const AccelRow& row) { return row.key == code && row.modifiers == modifiers; }))
            << page << ": " << key;
    }
}

// A key's row begins with what the status bar says of the command, so that two commands can't swap their keys unnoticed.
TEST(Help, EveryKeyDoesWhatItsRowTells) {
    const std::string page = std::regex_replace(Page("ravolt/help/keys.html"), std::regex("</?a[^>]*>"), "");
    int found = 0;
    for (const AccelRow& row : LoadAccelerators(kMainFrameResource)) {
        const std::string key = AcceleratorText(row.id) + "</th><td>", prompt = LoadString(row.id);
        if (prompt.empty() || page.find(key) == page.npos) continue;
        ++found;
        EXPECT_NE(page.find(key + prompt.substr(0, prompt.find('\n'))), page.npos) << key << prompt;
    }
    EXPECT_GT(found, 0);
}

static std::string CaseOf(const std::string& key) { // as the sources write it
    if (key.starts_with('F')) return "case k" + key + ':';
    return "case VK_" + (key == "Enter" ? "RETURN" : Upper(key)) + ':';
}

// The keys of a single kind of window are in no table, so its source is asked.
TEST(Help, EveryKeyOfAWindowIsReadThere) {
    static constexpr std::pair<const char*, const char*> kInputs[] = {{"ravolt/help/chart.html", "ravolt/chart/ChartInput.cpp"},
                                                                      {"ravolt/help/quote-sheet.html", "ravolt/sheet/SheetInput.cpp"},
                                                                      {"ravolt/help/hot-list.html", "ravolt/sheet/HotListView.cpp"},
                                                                      {"ravolt/help/options.html", "ravolt/options/OptionInput.cpp"}};
    for (const auto& [page, source] : kInputs) {
        const std::string input = Page(source);
        int found = 0;
        for (const std::string& cell : Matches(Page(page), "<th align=\"left\">([^<]+)</th>"))
            for (const std::string& key : Matches(cell, "(Left|Right|Up|Down|Home|Enter|Space|Tab|Insert|Delete|F\\d+)")) {
                ++found;
                EXPECT_NE(input.find(CaseOf(key)), input.npos) << page << ": " << key;
            }
        EXPECT_GT(found, 0) << page;
    }
}
