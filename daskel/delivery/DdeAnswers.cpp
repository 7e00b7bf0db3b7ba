#include "daskel/delivery/DdeAnswers.h"

#include "daskel/base/Strings.h"
#include "daskel/base/Symbols.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DdeValues.h"
#include "daskel/records/Headline.h"
#include "daskel/records/QuoteRecord.h"

namespace {

constexpr uint16_t kInvalidSymbolNotice = 3;
constexpr uint32_t kHasSecondValue = 0x08000000;

std::string AnswerDdeMessage(const CND& db, std::string_view symbol, const MessageRecord& message, std::string_view topic, bool binary) {
    const std::string whole = MakeVeskItems(db, {.message = &message, .symbol = symbol}, topic, binary);
    return whole.empty() ? '#' + message.text + ',' : whole;
}

std::optional<std::string> AnswerStatus(const CND& db, const std::string& symbol, std::string_view topic, bool binary) {
    if (!IsWholeRecordTopic(topic)) return std::nullopt;
    MessageRecord status = db.FeedStatus();
    status.flags |= MessageRecord::kHasValue | kHasSecondValue;
    return MakeVeskItems(db, {.message = &status, .symbol = symbol}, topic, binary);
}

const CDBBase* FindSubject(CND& db, const std::string& symbol, SymbolKind kind) {
    if (const CQuoteRecord* quote = db.FindQuote(symbol)) return quote;
    if (kind != kStock) return kind == kHeadline ? db.FindRecord(symbol, kind) : nullptr;
    if (GetHeadlineCount(db, symbol) == 0 && !db.FindRecord(symbol, kNewsAlert)) return nullptr;
    CDBBase& onlyNews = db.Scratch(kStock, kFromProgram); // a stock without a quote still answers its news topics
    onlyNews.SetSymbol(symbol);
    return &onlyNews;
}

} // namespace

std::optional<std::string> AnswerDdeRequest(CND& db, const std::string& symbol, std::string_view topic, bool binary) {
    const SymbolKind kind = GetSymbolKind(symbol);
    if (kind == kMessageName) return AnswerStatus(db, symbol, topic, binary);
    if (kind == kCommandWord) return "\r\n";
    const std::string value = MakeVeskItems(db, {.record = FindSubject(db, symbol, kind)}, topic, binary);
    return value.empty() ? AnswerDdeMessage(db, symbol, {MessageRecord::NoData, LoadString(texts::NoData)}, topic, binary) : value;
}

std::string AnswerInvalidSymbol(const CND& db, std::string_view topic, bool binary) {
    return AnswerDdeMessage(db, "", {kInvalidSymbolNotice, LoadString(texts::InvalidSymbol)}, topic, binary);
}
