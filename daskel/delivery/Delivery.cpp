#include "daskel/delivery/Delivery.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DDE.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/records/Headline.h"
#include "daskel/records/NAlert.h"
#include "daskel/records/QuoteRecord.h"
#include "daskel/subscriptions/Vesk.h"
#include "platform/core/include/Paths.h"

using namespace interest;

Delivery::Delivery(CND& database, CVesk& subscriptionManager, CDkAuths& userTable, ClientHost& clientHost)
    : db(database), subscriptions(subscriptionManager), users(userTable), host(clientHost) {
    db.SetAudience(this);
}

Delivery::~Delivery() { db.SetAudience(nullptr); }

uint32_t Delivery::Interest(const DerivedNames& names, InterestMode mode) const { return subscriptions.Interest(names, mode); }
uint32_t Delivery::CloseInterest() const { return subscriptions.GetAllCloseInterest(); }

bool Delivery::TakesChainMember(std::string_view symbol, std::string_view wildcard, const ChainValues& values) const {
    return subscriptions.MatchChainFilter(symbol, wildcard, values);
}

// Records

void Delivery::Updated(const CDBBase& record, const CDBBase& update, uint32_t wanted, UpdateMode mode) {
    switch (record.kind) {
    case kHeadline: return DeliverHeadline(static_cast<const CHeadline&>(record), wanted, mode);
    case kNewsAlert: return DeliverNewsAlert(static_cast<const CNAlert&>(record), wanted, mode);
    default: return DeliverQuote(static_cast<const CQuoteRecord&>(record), static_cast<const CQuoteRecord&>(update), wanted, mode);
    }
}

void Delivery::PassOn(std::initializer_list<std::string_view> names, Bytes block, const RecordRights& rights) {
    if (!sockets) return;
    for (const std::string_view name : names) sockets->OutputBlock(name, block, rights);
    sockets->CountRecordSent();
}

void Delivery::PostToLinks(std::string_view name, const CDBBase& record) const {
    if (links) links->PostDdeTopicUpdate(name, {.record = &record});
}

void Delivery::DeliverQuote(const CQuoteRecord& record, const CQuoteRecord& update, uint32_t wanted, UpdateMode mode) const {
    OutputForms forms = record.FormsOf(update);
    for (const auto& [names, wantedThere] : record.DeliveryNames(*this, update, wanted))
        if (names) DeliverUnder(*names, record, wantedThere, mode, forms);
    if (sockets) sockets->CountRecordSent();
}

void Delivery::DeliverUnder(const DerivedNames& names, const CQuoteRecord& record, uint32_t wanted, UpdateMode mode,
                            OutputForms& forms) const {
    const struct {
        std::string_view name;
        uint32_t dde, socket;
    } rows[] = {{names.symbol, SymbolDde, SymbolSocket},
                {names.chainList, ChainListDde, ChainListSocket},
                {names.kindList, KindListDde, KindListSocket},
                {names.wildcard, WildcardDde, WildcardSocket},
                {names.secondWildcard, SecondWildcardDde, SecondWildcardSocket},
                {kAllTick, TickDde, TickSocket},
                {kAllClose, CloseDde, CloseSocket}};
    for (const auto& row : rows) {
        if ((wanted & row.dde) && mode != UpdateMode::StoreForSockets) PostToLinks(row.name, record);
        if (sockets && (wanted & row.socket)) sockets->Output(row.name, forms);
    }
    if (!sockets || !(wanted & FilteredChainSocket)) return;
    const ChainValues chain = record.GetChainValues();
    forms.chain = &chain;
    sockets->Output(names.filteredChain, forms);
    forms.chain = nullptr;
}

void Delivery::DeliverHeadline(const CHeadline& headline, uint32_t wanted, UpdateMode mode) const {
    const std::string_view list = GetAllListName(kHeadlineList);
    const bool toAll = headline.IsForAll(db.feed);
    if (toAll && mode != UpdateMode::StoreForSockets) {
        if (wanted & SymbolDde) PostToLinks(headline.GetSymbol(), headline);
        if (wanted & KindListDde) PostToLinks(list, headline);
        for (const std::string& symbol : headline.Symbols()) PostToLinks("HL_" + symbol, headline);
    }
    if (!sockets || !(wanted & (SymbolSocket | KindListSocket))) return;

    std::vector<uint8_t> block(kLongestRecord);
    block.resize(size_t(headline.MakeVesk(kOutBinary, block, {.offsetMinutes = -Options().timeZoneOffset})));
    OutputForms forms{Bytes(block)};
    std::vector<uint32_t> codes;
    forms.rights = GetRecordServiceCodes(db.tables, headline, codes);
    forms.deliveryFlags |= OutputForms::NeverQueue | (toAll ? 0u : OutputForms::NewsServersOnly);
    sockets->Output(headline.GetSymbol(), forms);
    sockets->Output(list, forms);
    sockets->CountRecordSent();
}

void Delivery::DeliverNewsAlert(const CNAlert& alert, uint32_t wanted, UpdateMode mode) const {
    const std::string_view list = GetAllListName(kNewsAlertList);
    if ((wanted & KindListDde) && mode != UpdateMode::StoreForSockets) PostToLinks(list, alert);
    if (!sockets || !(wanted & KindListSocket)) return;
    std::array<uint8_t, 512> block;
    const int length = alert.MakeVesk(kOutBinary, block, {.offsetMinutes = -Options().timeZoneOffset});
    sockets->OutputBlock(list, std::span(block).first(size_t(length)), {.symbolKind = kNewsAlert});
    sockets->CountRecordSent();
}

// Notices and texts

void Delivery::SendMessageBlock(std::string_view group, const MessageRecord& message, std::initializer_list<std::string_view> names) const {
    FlatBlockWriter block;
    if (!sockets || !block.AddMessage(group, message)) return;
    for (std::string_view name : names) sockets->OutputBlock(name, block.Block());
    sockets->CountRecordSent();
}

void Delivery::DeliverMessageRecord(std::string_view symbol, const MessageRecord& message) const {
    if (links) links->PostDdeTopicUpdate(symbol, {.message = &message, .symbol = symbol});
    SendMessageBlock(symbol, message, {symbol, Contains(symbol, '*') ? ChainWildcard(symbol) + '(' : ""});
}

void Delivery::DeliverTextRecord(std::string_view text, std::string_view symbol, int recordKind) const {
    const std::string_view list = GetAllListName(recordKind);
    const std::string line(text);
    if (links) {
        links->PostDdeTopicUpdate(symbol, {.text = &line});
        if (list != symbol) links->PostDdeTopicUpdate(list, {.text = &line});
    }
    if (recordKind == kFileList)
        SendMessageBlock(list, {MessageRecord::FileNotice, Options().url + PathTail(text)}, {list});
    else
        SendMessageBlock(list, {MessageRecord::Text, line}, {list});
}

void Delivery::ForwardTypedRecord(std::string_view symbol, Bytes fieldArea) const {
    FlatBlockWriter block;
    if (!sockets || !sockets->IsSymbolWanted(symbol) || fieldArea.size() > kLongestRecord || !block.AddGroup(kTypedRecord, "", fieldArea))
        return;
    sockets->OutputBlock(symbol, block.Block());
    sockets->CountRecordSent();
}
