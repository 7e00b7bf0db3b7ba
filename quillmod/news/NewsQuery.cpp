#include "quillmod/news/NewsQuery.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/TextSplit.h"

#include <algorithm>

namespace {

using Texts = std::vector<std::string>;

Texts Items(const std::string& list, std::string_view delimiters = ",") {
    Texts items;
    SplitTokens(list, items, delimiters);
    for (std::string& item : items) item = Trim(item);
    std::erase(items, "");
    return items;
}

// A list that is not given takes part in the combinations with one empty slot.
Texts ItemsOrBlank(const std::string& list) { return Items(list).empty() ? Texts{""} : Items(list); }

bool SharesItem(const std::string& wanted, const std::string& present) {
    const Texts ours = Items(wanted), theirs = Items(present, " ,");
    const auto same = [](const std::string& a, const std::string& b) { return CompareNoCase(a, b) == 0; };
    return ours.empty() || std::ranges::find_first_of(ours, theirs, same) != ours.end();
}

bool HasKeyword(const NewsQuery& query, const HeadlineRecord& record) {
    const bool exact = query.matchCase && !(query.wholeWords && record.form->isNewer);
    const std::string text = exact ? record.text : Upper(record.text);
    const Texts keywords = Items(exact ? query.keywords : Upper(query.keywords));
    if (keywords.empty()) return true;
    if (!query.wholeWords) return std::ranges::any_of(keywords, [&](const std::string& word) { return text.find(word) != text.npos; });
    Texts words = Items(text, " ");
    for (std::string& word : words) word.erase(0, word.find_first_not_of(record.form->wordOpeners));
    return std::ranges::find_first_of(keywords, words) != keywords.end();
}

} // namespace

bool NewsQuery::Passes(const HeadlineRecord& record) const {
    return record.isChosen
           || (HasKeyword(*this, record) && SharesItem(symbols, record.symbols) && SharesItem(services, record.services)
               && SharesItem(categories, record.categories));
}

bool NewsQuery::AsksEveryService() const {
    return Items(services).empty() && (!Items(keywords).empty() || Items(symbols + categories + items).empty());
}

std::vector<NewsQuestion> NewsQuery::Questions(const Texts& knownServices) const {
    using namespace tolbrin;
    const Texts eachService = Items(services).empty() ? knownServices : Items(services);
    const int32_t most = std::max(maximum, 0);
    std::vector<NewsQuestion> questions;
    if (!Items(keywords).empty()) {
        for (const std::string& category : ItemsOrBlank(categories))
            for (const std::string& symbol : ItemsOrBlank(symbols))
                for (const std::string& service : eachService)
                    for (const std::string& keyword : Items(keywords))
                        questions.push_back({kNewsWithKeyword, symbol, category, service, keyword, most});
    } else if (!Items(symbols).empty()) {
        for (const std::string& category : ItemsOrBlank(categories))
            for (const std::string& symbol : Items(symbols)) questions.push_back({kNewsOfSymbol, symbol, category, services, "", most});
    } else if (!Items(categories).empty()) {
        for (const std::string& category : Items(categories)) questions.push_back({kNewsOfCategory, "", category, services, "", most});
    } else if (const Texts eachItem = Items(items); !eachItem.empty()) {
        const auto share = int32_t(uint32_t(maximum) / eachItem.size());
        for (const std::string& item : eachItem) questions.push_back({kNewsOfItem, "", item, services, "", std::max(share, 0)});
    } else {
        for (const std::string& service : eachService) questions.push_back({kNewsOfService, "", "", service, "", most});
    }
    return questions;
}

int NewsQuery::Ask(tolbrin::Handle feed, const NewsQuestion& question, int32_t transaction, const HeadlineForm& form) const {
    const tolbrin::NewsRequestLayout& sizes = form.isNewer ? tolbrin::kLongNewsRequest : tolbrin::kShortNewsRequest;
    std::vector<uint8_t> request(sizes.requestSize), parameters(sizes.parametersSize);
    if (form.isNewer) {
        ByteWriter slots(request.data(), request.size());
        for (const std::string& slot : {Upper(question.symbol), Lower(question.category), Upper(question.service), Lower(question.keyword)})
            slots.Text(slot, sizes.kSlot);
    }
    ByteWriter out(parameters.data(), parameters.size());
    out.I32(matchCase);
    out.I32(wholeWords);
    out.I32(0);
    out.U16(uint16_t(std::clamp<int32_t>(lowerLimit, 1, UINT16_MAX)));
    out.U16(uint16_t(std::clamp<int32_t>(upperValue, 0, UINT16_MAX)));
    out.I32(question.most);
    return tolbrin::RequestNews(feed, question.kind, request.data(), int(request.size()), parameters.data(), int(parameters.size()),
                                transaction);
}
