#include "tests/support/PageText.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/SourcePath.h"

#include <gtest/gtest.h>

std::string HelpRow(const std::string& title, const std::string& text) {
    return "<tr><th align=\"left\">" + title + "</th><td>" + text + "</td></tr>\n";
}

void ExpectInPage(const std::string& fromTop, const std::string& text) {
    std::string page;
    ASSERT_TRUE(ReadWholeFile(SourcePath(fromTop), page)) << fromTop;
    if (page.find(text) != page.npos) return;
    const std::string copy = PathJoin(InstallFolder(), PathTail(fromTop) + ".new");
    EXPECT_TRUE(WriteWholeFile(copy, text));
    ADD_FAILURE() << fromTop << " is not up to date. This belongs into it: " << copy;
}
