#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "tests/support/SourcePath.h"

#include <gtest/gtest.h>

TEST(Help, EveryContextAndEveryLinkHasItsPage) {
    const std::string folder = SourcePath("ravolt/help/");
    std::string text, contents;
    ASSERT_TRUE(ReadWholeFile(folder + "map.txt", text) && ReadWholeFile(folder + "index.html", contents));
    std::set<int> contexts;
    for (const std::string& line : Split(text, '\n', false)) {
        EXPECT_TRUE(FileExists(folder + Split(line, ' ').at(1))) << line;
        contexts.insert(ParseInt(line));
    }
    EXPECT_EQ(contexts, (std::set{5, 6, 7, 8, 9, 10, 11, 13, 14, 45, 1021, 2000, 2001}));

    constexpr std::string_view kLink = "href=\"";
    for (const FoundFile& page : FindFiles(folder + "*.html")) {
        ASSERT_TRUE(ReadWholeFile(page.path, text));
        EXPECT_TRUE(page.name == "index.html" || contents.find('"' + page.name) != contents.npos) << page.name;
        for (size_t at = 0; (at = text.find(kLink, at)) != text.npos;) {
            at += kLink.size();
            EXPECT_TRUE(FileExists(folder + text.substr(at, text.find('"', at) - at))) << page.name << text.substr(at, 30);
        }
    }
}
