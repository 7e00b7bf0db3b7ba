// The answer to a client's request for a symbol: its record, or a message that tells why there is none.
#include "daskel/base/Strings.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/db/ND.h"
#include "daskel/records/QuoteRecord.h"

namespace {

constexpr std::string_view kStatus = "MESSAGE_STATUS", kNoData = "MESSAGE_NODATA", kNotAuthorized = "MESSAGE_NOTAUTHUSER";

// clang-format off
constexpr struct { std::string_view name; UINT text; uint16_t kind; } kMessages[] = {
    {kNoData,                   texts::NoData,               MessageRecord::NoData},
    {"MESSAGE_ENDOFDATA",       texts::EndOfData,            MessageRecord::ListEnd},
    {"MESSAGE_ENDOFSERVERLIST", texts::EndOfServerList,      MessageRecord::OtherListEnd},
    {"MESSAGE_BADSYM",          texts::InvalidSymbol,        3},
    {"MESSAGE_NOTAUTH",         texts::NotAuthorizedKind,    10},
    {"MESSAGE_NOTSOL",          texts::NotAuthorizedSymbol,  11},
    {kNotAuthorized,            texts::NotAuthorizedService, 14}};
// clang-format on

// A "No Data." that is not final only says that the record hasn't come yet.
int WriteMessage(std::string_view name, std::string_view target, std::span<uint8_t> buffer, bool final = true) {
    const auto row = std::ranges::find_if(kMessages, [&](const auto& each) { return each.name == name; });
    if (row == std::end(kMessages)) return 0;
    MessageRecord message{row->kind, LoadString(row->text)};
    if (name == kNoData && final) {
        message.flags |= MessageRecord::kHasValue;
        message.value = 1;
    }
    FlatBlockWriter block;
    return block.AddMessage(target, message) ? CopyBlock(block.Block(), buffer) : 0;
}

} // namespace

MessageRecord CND::FeedStatus() const {
    constexpr uint32_t kNoDisplayBit = 1u << 27;
    const bool linked = Interest(kStatus, 0) & interest::SymbolDde;
    MessageRecord status{MessageRecord::FeedState, LoadString(texts::Status)};
    status.value = int32_t(uint32_t(uint8_t(feed.status)) << 8 | uint8_t(feed.source) | (linked ? kNoDisplayBit : 0));
    status.secondValue = int32_t(feed.code);
    return status;
}

int CND::AnswerSymbolRequest(std::string_view request, std::span<uint8_t> buffer, uint32_t requestFlags,
                             const std::function<bool(const CDBBase&)>& mayGet) const {
    const SymbolKind kind = GetSymbolKind(request);
    if (kind == kCommandWord) return 0;
    std::string symbol(request), target;
    if (IsLrtText(request)) { // its other fields are nobody else's business
        const CLastRecType transaction = TextToLrt(request);
        symbol = FindTypedField(transaction.FieldArea(), fields::Command).value_or(TypedField()).Text();
    } else if (!After(request, ',').empty()) {
        symbol = Before(request, ',');
        target = After(request, ',');
    }
    if (symbol == kStatus) {
        FlatBlockWriter block;
        return block.AddMessage(kStatus, FeedStatus()) ? CopyBlock(block.Block(), buffer) : 0;
    }
    if (kind == kMessageName) return WriteMessage(symbol, target, buffer);

    OutputOptions options{.regional = GetRegionalSuffix(symbol), .extended = (requestFlags & kAskExtended) != 0};
    const CDBBase* record = FindQuote(symbol);
    if (!record) {
        record = FindRecord(symbol, kind);
        if (kind == kStockOption) options.strike = GetStrikeCode(symbol);
    }
    if (record && mayGet && !mayGet(*record)) return WriteMessage(kNotAuthorized, symbol, buffer);
    if (const int length = record ? MakeBinaryRecord(*record, buffer, requestFlags, options) : 0; length > 0) return length;
    return WriteMessage(kNoData, symbol, buffer, false);
}
