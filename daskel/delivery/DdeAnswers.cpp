#include "daskel/delivery/DdeAnswers.h"

#include "daskel/Daskel.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Symbols.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DdeValues.h"
#include "daskel/feed/Pelmor.h"
#include "daskel/records/Headline.h"
#include "daskel/records/QuoteRecord.h"

namespace {

constexpr uint16_t kInvalidSymbolNotice = 3;
constexpr uint32_t kHasSecondValue = 0x08000000;

std::string AnswerDdeMessage(std::string_view symbol, const MessageRecord& message, std::string_view topic, bool binary) {
    const std::string whole = MakeVeskItems({.message = &message, .symbol = symbol}, topic, binary);
    return whole.empty() ? '#' + message.text + ',' : whole;
}

std::optional<std::string> AnswerStatus(const std::string& symbol, std::string_view topic, bool binary) {
    if (!IsWholeRecordTopic(topic)) return std::nullopt;
    MessageRecord status{MessageRecord::FeedState, LoadString(texts::Status)};
    status.flags |= MessageRecord::kHasValue | kHasSecondValue;
    status.value = g_receiver ? int32_t(g_receiver->GetStatusWord()) : 0;
    status.secondValue = g_receiver ? int32_t(g_receiver->GetStatusCode()) : 0;
    return MakeVeskItems({.message = &status, .symbol = symbol}, topic, binary);
}

const CDBBase* FindSubject(const std::string& symbol, SymbolKind kind) {
    if (const CQuoteRecord* quote = g_db->FindQuote(symbol)) return quote;
    if (kind != kStock) return kind == kHeadline ? g_db->FindRecord(symbol, kind) : nullptr;
    if (GetHeadlineCount(symbol) == 0 && !g_db->FindRecord(symbol, kNewsAlert)) return nullptr;
    CDBBase& onlyNews = g_db->Scratch(kStock, kFromProgram); // a stock without a quote still answers its news topics
    onlyNews.SetSymbol(symbol);
    return &onlyNews;
}

} // namespace

std::optional<std::string> AnswerDdeRequest(const std::string& symbol, std::string_view topic, bool binary) {
    if (!g_db) return std::nullopt;
    const SymbolKind kind = GetSymbolKind(symbol);
    if (kind == kMessageName) return AnswerStatus(symbol, topic, binary);
    if (kind == kCommandWord) return "\r\n";
    const std::string value = MakeVeskItems({.record = FindSubject(symbol, kind)}, topic, binary);
    return value.empty() ? AnswerDdeMessage(symbol, {MessageRecord::NoData, LoadString(texts::NoData)}, topic, binary) : value;
}

std::string AnswerInvalidSymbol(std::string_view topic, bool binary) {
    return AnswerDdeMessage("", {kInvalidSymbolNotice, LoadString(texts::InvalidSymbol)}, topic, binary);
}
