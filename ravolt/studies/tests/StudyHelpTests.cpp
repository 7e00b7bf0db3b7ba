#include "client/indicators/Indicator.h"
#include "platform/core/include/Text.h"
#include "ravolt/studies/StudyCommands.h"
#include "ravolt/studies/StudyKind.h"
#include "ravolt/tests/StudyChart.h"
#include "tests/support/PageText.h"

#include <gtest/gtest.h>

#include <set>

namespace {

// These ask an indicator only for what they draw themselves.
constexpr int kWithOwnFormula[] = {kOverlayExpressionStudy, kDataDrivenOverlayStudy, kDataDrivenPaneStudy, kWaveStudy};

const Indicator* IndicatorOf(const std::string& request) {
    for (const OperatorTypeRow& row : kOperatorTypes)
        if (row.keyword && row.number != OP_OPTVOL && request.starts_with(row.keyword)) return &FindIndicator(row.number);
    return nullptr;
}

// "MA(XYZ,Close,10,0)" as "Close, length 10": what is 0 is switched off. So are most of a long list.
std::string FirstSettings(const std::string& request, const Indicator& indicator) {
    constexpr size_t kLongList = 9;
    static const std::set<std::string_view> kInner = {"kind", "fft", "me"};
    if (indicator.arguments.size() >= kLongList) return "";
    const std::vector<std::string> values = Split(request.substr(0, request.rfind(')')), ',');
    std::string text;
    for (size_t i = 0; i < std::min(indicator.arguments.size(), values.size() - 1); ++i) {
        const ArgumentRule& argument = indicator.arguments[i];
        const std::string& value = values[i + 1];
        if (value == "0" || kInner.contains(argument.name)) continue;
        text += (text.empty() ? "" : ", ") + (argument.kind == ArgumentRule::Text ? value : std::string(argument.name) + " " + value);
    }
    return text;
}

TEST(StudyHelp, TellsOfEachStudyItsFormulaAndFirstSettings) {
    const StudyChart chart;
    struct Entry {
        std::string title, prompt, request;
        const Indicator* indicator;
    };
    std::vector<Entry> entries;
    std::map<const Indicator*, int> uses;
    for (const StudyRow& row : StudyRows()) {
        if (!(row.offer & (StudyRow::kInMenu | StudyRow::kInPivotMenu))) continue;
        const StudyKind* kind = FindStudyKind(row.type);
        ASSERT_TRUE(kind) << row.command.caption;
        std::string title = row.command.caption;
        std::erase(title, '&');
        const std::vector<std::string> requests = kind->plan(kind->settings.Factory(), "XYZ").requests;
        const std::string request = requests.empty() ? "" : requests.front();
        const Indicator* indicator = std::ranges::count(kWithOwnFormula, row.type) ? nullptr : IndicatorOf(request);
        ++uses[indicator];
        entries.push_back({ToUtf8(title), std::string(row.command.prompt) + ".", request, indicator});
    }
    std::ranges::sort(entries, {}, [](const Entry& entry) { return Lower(entry.title); });
    std::string table;
    for (const Entry& entry : entries) {
        table += "<tr><th align=\"left\">" + entry.title + "</th><td>";
        if (uses[entry.indicator] > 1) table += entry.prompt; // the formula alone doesn't tell them apart
        if (entry.indicator) {
            if (!table.ends_with('>')) table += ' ';
            table += entry.indicator->meaning;
            if (const std::string first = FirstSettings(entry.request, *entry.indicator); !first.empty())
                table += " At first: " + first + ".";
        }
        table += "</td></tr>\n";
    }
    ExpectInPage("ravolt/help/studies.html", table);
}

} // namespace
