#include "daskel/records/Fut.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/records/KindTable.h"
#include "platform/core/include/Text.h"

using namespace fields;

namespace {

constexpr uint8_t Quiet = FieldRow::Quiet, Rare = FieldRow::Rare, Extras = FieldRow::Quiet | FieldRow::Extras,
                  Recent = FieldRow::Quiet | FieldRow::Derived;

// clang-format off
const std::vector<FieldRow> kRows = {
    {Letter, Cell::Letter}, {Key, Cell::Symbol},
    {Last, Cell::Price}, {LastTime, Cell::PriceTime, 0, Last}, {Bid, Cell::Price}, {BidTime, Cell::PriceTime, 0, Bid},
    {Ask, Cell::Price}, {AskTime, Cell::PriceTime, 0, Ask}, {High, Cell::Price}, {Low, Cell::Price},
    {Open, Cell::Price}, {OpenTime, Cell::PriceTime, 0, Open}, {OpenRange2, Cell::Price}, {OpenRangeTime, Cell::PriceTime, 0, OpenRange2},
    {Previous, Cell::Price}, {Change, Cell::NetChange}, {LastSize, Cell::Size, 0, Last},
    {Volume, Cell::Volume}, {LargeVolume, Cell::Real}, {SecondVolume, Cell::Real}, {Interest, Cell::Volume},
    {BidVenue, Cell::Venue, 0, Bid}, {AskVenue, Cell::Venue, 0, Ask}, {LastVenue, Cell::Venue, 0, Last}, {Home, Cell::Home},
    {Unit, Cell::BaseCode}, {TradeTime, Cell::TradeStamp}, {Ticks, Cell::TickCount}, {TickHistory, Cell::TickHistory},
    {Status, Cell::Status}, {UpdateTime, Cell::UpdateStamp}, {Delay, Cell::DelayedCode}, {Subcategory, Cell::SubType},
    {SourceId, Cell::Whole, Rare}, {Coupon, Cell::Eighths}, {Yield, Cell::Thousandths}, {ExchangeTime, Cell::Time},
    {Carried(155), Cell::Text}, {Carried(114), Cell::Whole}, {Carried(115), Cell::Whole}, {Carried(116), Cell::Whole},
    {BidSize, Cell::Size, 0, Bid}, {AskSize, Cell::Size, 0, Ask}, {NewsCount, Cell::Whole}, {Cusip, Cell::EntitledText},
    {ContractHigh, Cell::Real, Rare}, {ContractHighVolume, Cell::Real, Rare}, {ContractLow, Cell::Real, Rare},
    {ContractLowVolume, Cell::Real, Rare}, {ContractHighDate, Cell::Date, Rare}, {ContractLowDate, Cell::Date, Rare},
    {YearHigh, Cell::Price, Rare}, {YearHighDate, Cell::Date, Rare}, {YearLow, Cell::Price, Rare}, {YearLowDate, Cell::Date, Rare},
    {InterestDate, Cell::Time, Rare}, {VolumeDate, Cell::Time, Rare}, {ThirdExpiryDate, Cell::Whole, Rare},
    {SecondExpiryDate, Cell::Whole, Rare}, {Carried(280), Cell::Whole, Rare}, {ExpiryDate, Cell::Whole, Rare},
    {Settlement, Cell::Price, Rare}, {SettlementTime, Cell::PriceTime, 0, Settlement},
    {Carried(271), Cell::Price, Rare}, {Carried(281), Cell::PriceTime, 0, Carried(271)},
    {Carried(272), Cell::Price, Rare}, {Carried(282), Cell::PriceTime, 0, Carried(272)},
    {Close, Cell::Price, Rare}, {CloseTime, Cell::PriceTime, 0, Close}, {CloseRange1, Cell::Echo, 0, Close},
    {CloseRange2, Cell::Price, Rare}, {CloseRangeTime, Cell::PriceTime, 0, CloseRange2},
    {Underlying, Cell::Text, Rare}, {Alias, Cell::Text, Rare}, {Name, Cell::Text, Rare}, {Description, Cell::Text, Rare},
    {SecondDescription, Cell::Text, Rare}, {DaysToExpiry, Cell::Whole}, {TradingDaysToExpiry, Cell::Whole}, {Carried(394), Cell::Whole},
    {Strike, Cell::Real}, {Carried(361), Cell::Byte}, {Carried(125), Cell::Byte}, {Carried(350), Cell::Unsigned},
    {TradingDay, Cell::Whole}, {Carried(411), Cell::Whole, Rare}, {PointValue, Cell::Whole, Rare}, {Carried(417), Cell::Whole, Rare},
    {Carried(412), Cell::Text, Rare},

    {OpenRange1, Cell::Price, Quiet | Rare}, {CloseRange1, Cell::Price, Quiet | Rare}, {OuterPrice, Cell::Price, Quiet},
    {SpecialTrade, Cell::PriceBlock, Quiet}, {Conditions, Cell::Whole, Quiet}, {ForwardTime, Cell::Unsigned, Quiet},
    {Carried(380), Cell::Whole, Quiet}, {Carried(391), Cell::Whole, Quiet | Rare}, {Carried(886), Cell::Whole, Quiet},
    {Carried(887), Cell::Whole, Quiet}, {fields::RecordId, Cell::RecordId, Quiet},
    {RecentLast1, Cell::Price, Recent}, {RecentLast2, Cell::Price, Recent}, {RecentLast3, Cell::Price, Recent},
    {RecentBid1, Cell::Price, Recent}, {RecentBid2, Cell::Price, Recent}, {RecentBid3, Cell::Price, Recent},
    {RecentAsk1, Cell::Price, Recent}, {RecentAsk2, Cell::Price, Recent}, {RecentAsk3, Cell::Price, Recent},
    {Carried(1081), Cell::PriceBlock, Extras}, {Carried(1082), Cell::PriceBlock, Extras}, {Carried(1083), Cell::Real, Extras},
    {Carried(1084), Cell::PriceBlock, Extras}, {Carried(1085), Cell::PriceBlock, Extras}, {Carried(1086), Cell::Real, Extras},
    {Carried(1090), Cell::PriceBlock, Extras}, {Carried(1091), Cell::PriceBlock, Extras}, {Carried(1092), Cell::Real, Extras},
    {Carried(1093), Cell::PriceBlock, Extras}, {Carried(1094), Cell::PriceBlock, Extras}, {Carried(1095), Cell::Real, Extras},
};

constexpr auto Present = ShortField::Present, Always = ShortField::Always;
const ShortGroups kShortGroups = {
    .values = {{Carried(271)}, {Carried(272)}, {YearHigh, ShortField::New, YearHighDate}, {YearLow, ShortField::New, YearLowDate},
               {ContractHigh}, {ContractLow}, {Change, Present}},
    .prices = {{Settlement}, {RecentLast1}, {RecentLast2}, {RecentLast3}, {RecentBid1}, {RecentBid2}, {RecentBid3}, {RecentAsk1},
               {RecentAsk2}, {RecentAsk3}, {SpecialTrade}, {Carried(1081), Present}, {Carried(1082), Present}, {Carried(1084), Present},
               {Carried(1085), Present}, {Carried(1090), Present}, {Carried(1091), Present}, {Carried(1093), Present},
               {Carried(1094), Present}},
    .numbers = {{SecondVolume}, {ContractHighVolume}, {ContractHighDate}, {ContractLowVolume}, {ContractLowDate}, {NewsCount},
                {SecondExpiryDate}, {ThirdExpiryDate}, {ExpiryDate}, {Coupon}, {Yield}, {TradeTime, Present}, {UpdateTime, Present},
                {SourceId, Present}, {Conditions, Always}, {Ticks, Always}, {Delay, Always}, {LastTime, Present}, {BidTime, Present},
                {AskTime, Present}, {SettlementTime, Present}, {Carried(350)}, {DaysToExpiry}, {TradingDaysToExpiry}, {Strike},
                {Carried(125)}, {Carried(361)}, {Carried(380)}, {ForwardTime}, {Carried(394)}, {TradingDay, Present}, {Carried(411)},
                {PointValue}, {Carried(417), Present}, {Carried(1083), Present}, {Carried(1086), Present}, {Carried(1092), Present},
                {Carried(1095), Present}, {Carried(886)}, {Carried(887)}},
    .texts = {{Cusip}, {Underlying}, {Home, Present}, {Alias, Always}, {Name}, {Description}, {SecondDescription}}};

// The bits of the conditions that take a price away.
constexpr std::pair<uint32_t, Id> kWithdrawals[] = {{0x20000, Open}, {0x10, OpenRange2},  {0x08, OpenRange1},
                                                    {0x40000, Close}, {0x20, CloseRange1}, {0x40, CloseRange2}};
// clang-format on
constexpr uint32_t kWithdrawalBits = 0x60078;
constexpr std::string_view kTestSpread = "XX H1";
constexpr uint32_t kSymbolBits = interest::SymbolEntry | interest::SymbolDde | interest::SymbolSocket;

const FieldTable kFutureTable(kRows, FieldTable::LosesNothing), kSpreadTable(kRows, FieldTable::RowsOnly);

} // namespace

CFut::CFut(SymbolKind symbolKind) : CFut(kFutureTable, symbolKind) {}

// These four prices may come in a code of their own, which then becomes the record's.
void CFut::TakeCodeOfDatedPrices() {
    char seen = 0;
    for (const Id id : {YearHigh, YearLow, Carried(271), Carried(272)}) {
        const auto field = Has(id) ? FindTypedField(Received(), id) : std::nullopt;
        if (field && field->type == kFieldPrice && TypedNumber(*field)) seen = char(field->data.back());
    }
    if (!seen || seen == baseCode) return;
    WriteLog("LRT: bases not normalized");
    baseCode = seen;
}

void CFut::Loaded() {
    TakeCodeOfDatedPrices();
    if (Has(SecondVolume) && !Has(Volume)) SetNumber(Volume, *Number(SecondVolume));
    const std::string_view suffix = GetExchangeSuffix(GetSymbol());
    if (suffix.empty()) return;
    for (const auto& [price, venue] : {std::pair(Last, LastVenue), std::pair(Bid, BidVenue), std::pair(Ask, AskVenue)})
        if (Has(price) && !Has(venue)) SetText(venue, suffix);
}

int CFut::Update(RecordStore& store, UpdateMode mode) {
    const int result = CIssueQuote::Update(store, mode);
    if (mode == UpdateMode::Deliver || GetForwardSymbol().empty() || !FindStored(store)) return result;
    auto& forward = static_cast<CForward&>(store.Scratch(kForward, issue.source));
    forward.SetSymbol(GetForwardSymbol());
    forward.contract = GetSymbol();
    forward.time = int64_t(Number(ForwardTime).value_or(0));
    // Who asks for the contract that had the name before must not get it under that name, too.
    const auto* known = static_cast<const CForward*>(store.FindKey(GetForwardSymbol(), kForward));
    if (auto* before = known && known->contract != GetSymbol() ? static_cast<CFut*>(store.FindKey(known->contract, kind)) : nullptr)
        before->LeaveAlias(GetForwardSymbol());
    store.Upsert(forward);
    return result;
}

CQuoteRecord* CFut::StoreNew(RecordStore& store) const {
    auto* stored = static_cast<CFut*>(CIssueQuote::StoreNew(store));
    if (stored) stored->m_hasOwnUpdates = GetForwardSymbol().empty() && issue.source != kFromFile;
    return stored;
}

uint32_t CFut::AliasInterest(const RecordAudience& audience, std::string_view alias) const {
    if (alias.empty()) return 0;
    if (m_aliasNames.symbol != alias) m_aliasNames = DerivedNames(alias, kNoExchange, kNoRecordKind);
    return audience.Interest(m_aliasNames, InterestMode::All) & kSymbolBits;
}

uint32_t CFut::Interest(const RecordAudience& audience, const CQuoteRecord& known) const {
    return CIssueQuote::Interest(audience, known) | static_cast<const CFut&>(known).AliasInterest(audience, GetForwardSymbol());
}

// What only a filtered chain wants is stored only when the filter takes it.
bool CFut::IsStorable(const RecordAudience& audience, const CQuoteRecord* stored, uint32_t wanted) const {
    if (stored || (wanted & interest::kEntries) != interest::WildcardEntry || Options().noFilter) return true;
    ChainValues chain = GetChainValues();
    chain.partial = true;
    return audience.TakesChainMember(GetSymbol(), Names().wildcard, chain);
}

void CFut::LeaveAlias(std::string_view alias) {
    Withdraw({Alias});
    if (m_servingAlias.symbol == alias) m_servingAlias = {};
}

// "ES 1!" and "ES #F" each bring every trade. One of them serves the contract's own name, for as long as somebody wants it.
bool CFut::ServesOwnName(const RecordAudience& audience, std::string_view alias) const {
    const bool isServed = !m_servingAlias.symbol.empty() && (audience.Interest(m_servingAlias, InterestMode::All) & kSymbolBits);
    if (!isServed && m_servingAlias.symbol != alias) m_servingAlias = DerivedNames(alias, kNoExchange, kNoRecordKind);
    return m_servingAlias.symbol == alias;
}

// A server may send each trade once for the contract and once for its alias. Then each name gets its own, or it would count both.
auto CFut::DeliveryNames(const RecordAudience& audience, const CQuoteRecord& update, uint32_t wanted) const
    -> std::array<NamedInterest, 2> {
    const std::string_view alias = update.Text(Alias);
    const uint32_t ownName = audience.Interest(Names(), InterestMode::All) | ~kSymbolBits;
    const bool isServing = alias.empty() || (!m_hasOwnUpdates && ServesOwnName(audience, alias));
    const bool underOwnName = isServing || &update == this;
    const uint32_t aliasWanted = AliasInterest(audience, alias);
    return {{{underOwnName ? &Names() : nullptr, wanted & ownName}, {aliasWanted ? &m_aliasNames : nullptr, aliasWanted}}};
}

RecordRights CFut::Rights() const {
    RecordRights rights = CIssueQuote::Rights();
    rights.open = statusBytes[4] & kOpenToAll;
    rights.optionServices = statusBytes[4] & kOptionServices;
    return rights;
}

ChainValues CFut::GetChainValues() const {
    constexpr int32_t kYearDigits = 10000;
    ChainValues chain = CIssueQuote::GetChainValues();
    const int recordKind = RecordKindOfSymbolKind(kind);
    if (const char month = GetCodeLetterOfText(GetSymbol())) chain.monthCode = MapOptionCodeLetter(month, recordKind);
    if (const int32_t date = ToCoord(Number(ExpiryDate).value_or(0)); date > 0)
        chain.expiry = date % kYearDigits * kYearDigits + date / kYearDigits % kYearDigits;
    else if (const int32_t expiry = StringToLong(Text(ExpiryText))) // options on futures tell it as stock options do
        chain.expiry = expiry;
    if (Has(Underlying)) {
        // Some servers name only its root, but the option's own symbol begins with the contract.
        const std::string_view named = Text(Underlying), contract = GetCodeLetterOfText(named) ? named : GetSymbol();
        chain.underlyingMonthCode = MapOptionCodeLetter(GetCodeLetterOfText(contract), recordKind);
        chain.underlyingYear = GetNumberOfText(contract);
    }
    return chain;
}

void CFut::PushRecent(Id price, Id newest) {
    const PriceField* old = Price(price);
    if (!old) return;
    for (const int age : {2, 1})
        if (const PriceField* younger = Price(Id(newest + age - 1))) ChangePrice(Id(newest + age), *younger);
    ChangePrice(newest, {.value = old->value, .time = old->time});
}

void CFut::BeforeMerge(const CQuoteRecord& update) {
    const auto& incoming = static_cast<const CFut&>(update);
    const StatusBytes& status = incoming.statusBytes;
    if (incoming.GetForwardSymbol().empty()) m_hasOwnUpdates = true;
    const bool trade = IsTrade(status[0]) && incoming.Has(Last);
    if (trade) NoteDirection(statusBytes[0], Last, incoming);

    ApplyWithdrawals(incoming);
    if (status[4] & kWithdrawsAll)
        Withdraw({Last, Bid, Ask, High, Low, Previous, Open, OpenRange2, Volume, fields::Interest, Coupon, Yield, ExchangeTime, Home,
                  Carried(114), Carried(115), Carried(116), Carried(155)});
    for (const auto& [bit, id] : kWithdrawals)
        if (incoming.Conditions() & bit) Withdraw({id});
    const uint32_t outdated = kWithdrawalBits | (trade ? kOutsideSessionBit : 0);
    if (Conditions() & outdated) ChangeNumber(fields::Conditions, int32_t(Conditions() & ~outdated));
    if (incoming.Has(Open) && !incoming.Has(OpenRange2)) Withdraw({OpenRange2});

    if ((status[5] & kBringsLast) && incoming.Has(Last)) PushRecent(Last, RecentLast1);
    if ((status[5] & kBringsBid) && incoming.Has(Bid)) PushRecent(Bid, RecentBid1);
    if ((status[5] & kBringsAsk) && incoming.Has(Ask)) PushRecent(Ask, RecentAsk1);
}

void CFut::MergeStatusBytes(const CQuoteRecord& incoming) {
    const StatusBytes old = statusBytes;
    statusBytes[0] &= uint8_t(~kRealTimeBit);
    if (!incoming.HasPrices()) return;
    statusBytes = incoming.statusBytes;
    if (incoming.issue.source != kFromShortRecord) return;
    // Short records have no room for these bits.
    constexpr StatusBytes kLasting = {kTickDirectionBits, 0x38, 0, 0x01, 0x06, 0};
    for (size_t at = 0; at < old.size(); ++at) statusBytes[at] |= old[at] & kLasting[at];
}

void CFut::AfterMerge(const CQuoteRecord& incoming) {
    if (!IsTrade(incoming.statusBytes[0]) || !incoming.Has(Last)) return;
    if (!incoming.Has(ExchangeTime)) ChangeNumber(ExchangeTime, double(issue.tradeTime));
    if ((statusBytes[0] & kOpenBit) && (kind != kSpread || GetSymbol() != kTestSpread)) WidenRange(false);
}

void CFut::WriteTextForm(VeskText& out, const OutputOptions& options) const {
    const bool isLong = Options().veskRecord9;
    out.TextHead(isLong ? '9' : LetterFor(options), MakeRootSymbol(GetSymbol()));
    for (const Id id : {Last, Bid, Ask, High, Low, Previous, Open, OpenRange2}) out.Price(Number(id), baseCode);
    if (isLong) {
        out.Separator().FlagByte(statusBytes[0]);
        for (size_t at = 1; at + 1 < statusBytes.size(); ++at) out.Char(char(statusBytes[at] | kStatusMark));
        out.TickByte(statusBytes.back()).CodeChar(uint8_t(subType));
    } else {
        out.FlagByte(statusBytes[0]).TickByte(statusBytes[1]);
    }
    out.CodeChar(uint8_t(baseCode)).Unsigned(Number(Volume)).Unsigned(Number(fields::Interest));
    if (isLong) out.Unsigned(Scaled(Yield, 1000)).Unsigned(Scaled(Coupon, 8));
    out.String(Text(Home)).Separator();
}

CSpread::CSpread() : CFut(kSpreadTable, kSpread) {}

void CSpread::WriteShortForm(ShortWriter& out, uint32_t outputFlags) const {
    const auto date = [&](Id id) { return uint32_t(Number(id).value_or(0)); };
    out.Last(Price(Last), Number(LargeVolume));
    out.Quote(Price(Bid), Price(Ask));
    out.DayPrices({Price(Open), Price(High), Price(Low), Price(Previous)});
    out.RangePrices({Price(OpenRange1), Price(OpenRange2), Price(Close), Price(CloseRange1), Price(CloseRange2)});
    out.Settlement(Price(Settlement));
    out.FirstCount(fields::Interest, Number(fields::Interest), date(InterestDate));
    out.SecondCount(Volume, Number(Volume), date(VolumeDate));
    out.Status(ShortStatus(outputFlags) + issue.GetTickHistory() + Letter() + Letter());
    WriteShortGroups(out, kShortGroups, outputFlags);
}

int CForward::Merge(const CDBBase& update) {
    const auto& incoming = static_cast<const CForward&>(update);
    if (incoming.issue.source & kFromFile) return kUpdateDone;
    issue.MergeStatus(incoming.issue);
    contract = incoming.contract;
    if (incoming.time) time = incoming.time;
    return kUpdateDone;
}
