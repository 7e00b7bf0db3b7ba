#include "client/indicators/Indicator.h"
#include "platform/core/include/Text.h"
#include "tests/support/PageText.h"

#include <gtest/gtest.h>

#include <numeric>
#include <set>

// "MA(XYZ,field,length[,offset])"
static std::string CallOf(const OperatorTypeRow& row) {
    std::string call = std::string(row.keyword) + "XYZ";
    for (const ArgumentRule& argument : FindIndicator(row.number).arguments)
        call += Format(argument.presence == ArgumentRule::Required ? ",%s" : "[,%s]", argument.name);
    return call + ')';
}

TEST(Keywords, ThePageForScriptsHasThemAll) {
    std::set<std::string> rows;
    for (const OperatorTypeRow& row : kOperatorTypes)
        if (row.keyword && row.number != OP_OPTVOL && row.number != OP_DTFILTER)
            rows.insert(Format("| `%s` | %s |\n", CallOf(row), FindIndicator(row.number).meaning));
    const std::string table = std::accumulate(rows.begin(), rows.end(), std::string());
    ExpectInPage("docs/scripts.md", table);
}
