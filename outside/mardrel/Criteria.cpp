#include "outside/mardrel/Criteria.h"

#include "outside/mardrel/QueryText.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Words.h"

#include <map>

namespace mardrel {
namespace {

bool Lists(std::string_view partedByBlanks, std::string_view item) {
    for (size_t start = 0; start < partedByBlanks.size();) {
        const size_t end = std::min(partedByBlanks.find(' ', start), partedByBlanks.size());
        if (CompareNoCase(partedByBlanks.substr(start, end - start), item) == 0) return true;
        start = end + 1;
    }
    return false;
}

} // namespace

std::optional<Criteria> Criteria::Parse(std::string_view queryText) {
    const auto pairs = ReadQueryText(queryText);
    if (!pairs) return {};
    std::map<std::string, std::string> values = {{"days_back", "10"}, {"hours_back", "1"}, {"max", "200"}};
    for (const QueryPair& pair : *pairs) values[Lower(pair.name)] = pair.value;
    const auto flag = [&](const char* name) { return CVariant(values[name]).ToBool().value_or(false); };
    const auto number = [&](const char* name) { return CVariant(values[name]).ToInt(); };

    const bool all = flag("all");
    const auto back = number(all ? "hours_back" : "days_back"), most = number("max");
    if (!back || !most) return {};
    Criteria criteria{.all = all, .reach = int64_t(std::max(*back, 0)) * (all ? kSecondsPerHour : kSecondsPerDay), .most = *most};
    if (!values["service"].empty()) criteria.service = ServiceNamed(To16(values["service"]));
    if (!all) {
        criteria.caseSensitive = flag("kwd_cs");
        criteria.wholeWord = flag("kwd_ww");
        criteria.anyKeyword = flag("kwd_or");
        for (const std::string& symbol : ReadWordList(values["sym"], kAfterSymbol)) // headlines name a stock without its exchange
            criteria.symbols.push_back(symbol.substr(symbol.rfind(':') + 1));
        criteria.keywords = ReadWordList(criteria.caseSensitive ? values["kwd"] : Lower(values["kwd"]), kAfterKeyword);
        for (std::string& keyword : criteria.keywords) // each is a phrase, also without quotation marks
            if (keyword.size() > 2 && keyword.starts_with('"') && keyword.ends_with('"')) keyword = keyword.substr(1, keyword.size() - 2);
        criteria.source = values["src"];
        criteria.category = values["cat"];
    }
    if (criteria.service && !criteria.service->onlySource.empty()) {
        criteria.source = criteria.service->onlySource;
        criteria.category.clear();
    }
    return criteria;
}

bool Criteria::Passes(const Headline& headline) const {
    if (!service) return false;
    if (!source.empty() && !Lists(headline.source, source)) return false;
    if (!category.empty() && !Lists(headline.categories, category)) return false;
    const auto isListed = [&](const std::string& symbol) { return Lists(headline.symbols, symbol); };
    if (!symbols.empty() && std::ranges::none_of(symbols, isListed)) return false;

    const std::string& text = caseSensitive ? headline.text : headline.lowerText;
    const auto occurs = [&](const std::string& word) { return wholeWord ? ContainsWord(text, word) : text.find(word) != text.npos; };
    return anyKeyword && !keywords.empty() ? std::ranges::any_of(keywords, occurs) : std::ranges::all_of(keywords, occurs);
}

} // namespace mardrel
