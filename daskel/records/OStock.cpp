#include "daskel/records/OStock.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/records/KindTable.h"
#include "daskel/records/QuoteBlocks.h"
#include "daskel/tables/DkTables.h"

using namespace fields;

namespace {

constexpr uint32_t kSessionBits = 0xC0000000, kExcludedSale = 0x80; // of the conditions

// Fundamentals and the descriptions of options have no rows: they are kept as they came.
const FieldTable& StockTable() {
    // clang-format off
    static const FieldTable table({
        {Letter, Cell::Letter}, {Key, Cell::Symbol}, {Unit, Cell::BaseCode},
        {Last, Cell::Price}, {LastTime, Cell::PriceTime, 0, Last}, {LastSize, Cell::Size, 0, Last}, {LastVenue, Cell::Venue, 0, Last},
        {Bid, Cell::Price},  {BidTime, Cell::PriceTime, 0, Bid},   {BidSize, Cell::Size, 0, Bid},   {BidVenue, Cell::Venue, 0, Bid},
        {Ask, Cell::Price},  {AskTime, Cell::PriceTime, 0, Ask},   {AskSize, Cell::Size, 0, Ask},   {AskVenue, Cell::Venue, 0, Ask},
        {High, Cell::Price}, {Low, Cell::Price}, {Open, Cell::Price}, {OpenTime, Cell::PriceTime, 0, Open},
        {Previous, Cell::Price}, {Change, Cell::NetChange}, {OuterPrice, Cell::Price}, {MidPrice, Cell::Price}, {Close, Cell::Price},
        {Volume, Cell::Volume}, {LargeVolume, Cell::RealTwin, 0, Volume}, {Interest, Cell::Volume},
        {Conditions, Cell::Whole}, {HeadlineCount, Cell::Whole}, {SourceId, Cell::Whole}, {ExchangeTime, Cell::Time},
        {Home, Cell::Home}, {Cusip, Cell::EntitledText},
        {TradeTime, Cell::TradeStamp}, {UpdateTime, Cell::UpdateStamp}, {Ticks, Cell::TickCount}, {TickHistory, Cell::TickHistory},
        {Status, Cell::Status}, {Delay, Cell::DelayedCode}, {Subcategory, Cell::SubType}, {fields::RecordId, Cell::RecordId},
    }, FieldTable::LosesNothing);
    // clang-format on
    return table;
}

bool IsComposite(char exchange) { return !exchange || exchange == '*'; }

} // namespace

COStock::COStock(SymbolKind symbolKind) : CIssueQuote(StockTable(), symbolKind) {}

COStock::COStock(const COStock& other) : CIssueQuote(other) {
    for (const auto& quote : other.m_regionals) m_regionals.push_back(quote->Copy());
}

std::unique_ptr<COStock> COStock::Copy() const { return std::unique_ptr<COStock>(static_cast<COStock*>(Clone().release())); }

std::unique_ptr<COStock> COStock::MakeEmpty(std::string_view symbol) const {
    std::unique_ptr<COStock> record(static_cast<COStock*>(FindKind(kind)->make().release()));
    record->SetSymbol(symbol);
    return record;
}

void COStock::Reset() {
    CIssueQuote::Reset();
    m_regionals.clear();
}

// Regional quotes are saved inside their composite, but may be wanted without it.
int COStock::Update(RecordStore& store, UpdateMode mode) {
    const int result = CIssueQuote::Update(store, mode);
    if (issue.source == kFromFile && mode == UpdateMode::Store)
        for (const auto& quote : m_regionals) quote->Update(store, mode);
    return result;
}

void COStock::NewDay() {
    CIssueQuote::NewDay();
    if (issue.source & kFromFile) Withdraw({HeadlineCount}); // nobody tells that there are none today
    for (const auto& quote : m_regionals) quote->NewDay();
}

bool COStock::RefreshHasOptions(const CDkTables& tables) {
    if (kind != kStock || !tables.GetOptDb()) return false;
    const bool had = statusBytes[1] & kHasOptionsBit;
    if (had == tables.HasOptions(GetSymbol())) return false;
    statusBytes[1] ^= kHasOptionsBit;
    return true;
}

COStock* COStock::GetEStock(char exchange) {
    if (IsComposite(exchange)) return this;
    for (const auto& quote : m_regionals)
        if (GetRegionalSuffix(quote->GetSymbol()) == exchange) return quote.get();
    return nullptr;
}

COStock* COStock::AddRegional(std::unique_ptr<COStock> quote) {
    if (m_regionals.size() >= MostRegionals()) return nullptr;
    quote->flags |= kStoredFlags;
    return m_regionals.emplace_back(std::move(quote)).get();
}

void COStock::LoadOtherField(const TypedField& field) {
    if (field.id == Strikes || field.id == OtherStrikes) return;
    if (field.id != fields::Regionals) return CIssueQuote::LoadOtherField(field);
    for (const auto entry : QuoteBlockEntries(field.data, regional_entry::kSize)) {
        auto quote = MakeEmpty("");
        quote->issue.SetSource(issue.source);
        const char exchange = ReadRegionalEntry(entry, *quote);
        quote->SetSymbol(std::string("=") + exchange);
        if (!GetEStock(exchange)) AddRegional(std::move(quote));
    }
}

void COStock::Loaded() {
    if (Contains(GetSymbol(), '=') && (!Options().regionals || IsComposite(GetRegionalSuffix(GetSymbol())))) {
        SetSymbol(std::string(Before(GetSymbol(), '=')));
        ForgetReceived();
    }
    for (const auto& quote : m_regionals) quote->SetSymbol(GetSymbol() + '=' + GetRegionalSuffix(quote->GetSymbol()));
    if (!m_regionals.empty() && !HasPrices()) statusBytes = {}; // it only carries them, and is no quote itself
    if (issue.source == kFromNewsServer) flags |= kCountFromNewsServer;
}

COStock* COStock::FindComposite(const RecordStore& store) const {
    return static_cast<COStock*>(store.FindKey(Before(GetSymbol(), '='), kStock));
}

COStock* COStock::InsertComposite(RecordStore& store, std::unique_ptr<COStock> record) const {
    record->RefreshHasOptions(store.tables);
    return static_cast<COStock*>(store.Insert(std::move(record)));
}

CQuoteRecord* COStock::FindStored(const RecordStore& store) const {
    COStock* composite = FindComposite(store);
    return composite ? composite->GetEStock(GetRegionalSuffix(GetSymbol())) : nullptr;
}

CQuoteRecord* COStock::StoreNew(RecordStore& store) const {
    auto copy = Copy();
    // On this feed the first trade opens the day itself.
    if (Options().dataFeed == 1 && copy->IsCountedSale()) copy->WidenRange(true);
    if (IsComposite(GetRegionalSuffix(GetSymbol()))) return InsertComposite(store, std::move(copy));
    COStock* composite = FindComposite(store);
    if (!composite) composite = InsertComposite(store, MakeEmpty(Before(GetSymbol(), '=')));
    return composite ? composite->AddRegional(std::move(copy)) : nullptr;
}

// Lists have the composite quotes only.
uint32_t COStock::Interest(const RecordAudience& audience, const CQuoteRecord& known) const {
    using namespace interest;
    constexpr uint32_t kLists = ChainListDde | ChainListSocket | KindListDde | KindListSocket | TickDde | TickSocket;
    const uint32_t wanted = CIssueQuote::Interest(audience, known);
    return Contains(GetSymbol(), '=') ? wanted & ~kLists : wanted;
}

bool COStock::IsStorable(const RecordAudience&, const CQuoteRecord* stored, uint32_t) const {
    return stored || issue.source != kFromNewsServer || Number(HeadlineCount) > 0;
}

bool COStock::IsCountedSale() const {
    return IsTrade(statusBytes[0]) && Has(Last) && !IsOutsideSession() && !(Conditions() & kExcludedSale);
}

void COStock::BeforeMerge(const CQuoteRecord& update) {
    const auto& incoming = static_cast<const COStock&>(update);
    if (incoming.IsCountedSale()) NoteDirection(statusBytes[0], Last, incoming);
    if (incoming.statusBytes[0] & kRealTimeBit) NoteDirection(statusBytes[3], Bid, incoming);
    ApplyWithdrawals(incoming);
    if (BeginsDay(incoming)) {
        Withdraw({Volume, LastSize, BidSize, AskSize, High, Low, Open});
        if (incoming.IsCountedSale()) ChangeNumber(Open, *incoming.Number(Last));
    }
    if (!incoming.IsCountedSale()) return;
    if (incoming.Has(LastSize) && !incoming.Has(Volume)) ChangeNumber(Volume, Number(Volume).value_or(0) + *incoming.Number(LastSize));
    if (Conditions() & kSessionBits) ChangeNumber(fields::Conditions, Conditions() & ~kSessionBits);
}

void COStock::MergeStatusBytes(const CQuoteRecord& incoming) {
    const StatusBytes old = statusBytes;
    statusBytes = incoming.statusBytes;
    statusBytes[1] |= old[1] & kHasOptionsBit;
    // The moves of the last price and of the bid are those that were seen here, unless the server tells them.
    for (const size_t at : {0, 3})
        if (!(statusBytes[at] & kTickDirectionBits)) statusBytes[at] |= old[at] & kTickDirectionBits;
}

void COStock::AfterMerge(const CQuoteRecord& update) {
    const auto& incoming = static_cast<const COStock&>(update);
    flags |= incoming.flags & kCountFromNewsServer;
    if (incoming.IsCountedSale()) {
        if (!Has(High)) ChangeNumber(High, *Number(Last));
        if (!Has(Low)) ChangeNumber(Low, *Number(Last));
        if (incoming.statusBytes[0] & kOpenBit) WidenRange(true);
    }
    for (const auto& quote : incoming.m_regionals) {
        if (COStock* stored = GetEStock(GetRegionalSuffix(quote->GetSymbol())))
            stored->Merge(*quote);
        else
            AddRegional(quote->Copy());
    }
}

int COStock::MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    const COStock* quote = Contains(GetSymbol(), '=') ? this : GetEStock(options.regional);
    const bool withParts = options.regional == '*' && (outputFlags & (kOutParts | kOutOtherParts)) && !m_regionals.empty();
    if (!quote || (!quote->HasPrices() && !quote->HasStatus() && !withParts)) return 0; // a headline count alone is no quote
    return quote->CIssueQuote::MakeVesk(outputFlags, buffer, options);
}

void COStock::AppendParts(CLastRecType& record, uint32_t outputFlags, const OutputOptions& options) const {
    if (options.regional != '*' || !(outputFlags & (kOutParts | kOutOtherParts)) || m_regionals.empty()) return;
    ByteWriter out;
    BeginQuoteBlock(out, m_regionals.size());
    for (const auto& quote : m_regionals) WriteRegionalEntry(out, *quote, outputFlags);
    record.AddRawField(fields::Regionals, kFieldBytes, out.Bytes());
}

void COStock::WriteTextForm(VeskText& out, const OutputOptions& options) const {
    out.TextHead(LetterFor(options), GetSymbol());
    for (const Id id : {Last, Bid, Ask, High, Low, Previous, Open}) out.Price(Number(id), baseCode);
    out.FlagByte(statusBytes[0]).TickByte(statusBytes[1]).CodeChar(uint8_t(baseCode));
    out.Unsigned(Number(Volume)).String(Text(Home)).Separator();
}
