#include "daskel/records/Indice.h"

#include "daskel/base/CmdLine.h"
#include "daskel/records/BinaryRecords.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Clock.h"

#include <cmath>

using namespace fields;
using namespace issue_layout;

namespace {

constexpr uint8_t Quiet = FieldRow::Quiet, Extras = FieldRow::Quiet | FieldRow::Extras;
constexpr std::string_view kTestSymbol = "$TST", kSpecialExchange = "SPC";
constexpr char kAltBaseCode = 'n';

// clang-format off
const FieldTable kTable({
    {Letter, Cell::Letter}, {Key, Cell::Symbol}, {Last, Cell::Price}, {High, Cell::Price}, {Low, Cell::Price}, {Open, Cell::Price},
    {Previous, Cell::Price}, {Change, Cell::NetChange}, {Volume, Cell::Volume}, {Home, Cell::Home}, {Unit, Cell::BaseCode},
    {TradeTime, Cell::TradeStamp}, {Ticks, Cell::TickCount}, {TickHistory, Cell::TickHistory}, {Status, Cell::Status},
    {UpdateTime, Cell::UpdateStamp}, {Delay, Cell::DelayedCode}, {Subcategory, Cell::SubType}, {SourceId, Cell::Whole},
    {ExchangeTime, Cell::Time}, {YearHigh, Cell::Price}, {YearHighDate, Cell::Date}, {YearLow, Cell::Price}, {YearLowDate, Cell::Date},
    {Pei, Cell::Real}, {PeiHigh, Cell::Real}, {PeiLow, Cell::Real}, {Carried(455), Cell::Unsigned}, {Carried(456), Cell::Unsigned},
    {Name, Cell::Text},

    {LastTime, Cell::PriceTime, Quiet, Last}, {LastVenue, Cell::Venue, Quiet, Last}, {LargeVolume, Cell::RealTwin, Quiet, Volume},
    {RelativePriceEarnings, Cell::Real, Quiet}, {EarningsGrowth, Cell::Real, Quiet}, {Soes, Cell::Real, Quiet},
    {MarketTier, Cell::Text, Quiet}, {fields::RecordId, Cell::RecordId, Quiet},
    {Carried(1081), Cell::PriceBlock, Extras}, {Carried(1082), Cell::PriceBlock, Extras}, {Carried(1083), Cell::Real, Extras},
}, FieldTable::RowsOnly);

constexpr auto Present = ShortField::Present, Always = ShortField::Always;
const ShortGroups kShortGroups = {
    .values = {{YearHigh}, {YearLow}, {RelativePriceEarnings}, {EarningsGrowth}, {Soes}, {Pei}, {PeiHigh}, {PeiLow}, {Change, Present}},
    .prices = {{Carried(1081), Present}, {Carried(1082), Present}},
    .numbers = {{SourceId, Present}, {Ticks, Always}, {YearHighDate}, {YearLowDate}, {TradeTime, Present}, {UpdateTime, Present},
                {Delay, Always}, {Carried(455)}, {Carried(1083), Present}},
    .texts = {{Home, Present}, {Name}}};

using enum BinaryRow::Wire;
constexpr BinaryRow kHomeRow = At(Home, kExchange, FourCharacters), kSourceRow = At(SourceId, kSourceId, Word);
const BinaryFormat kWholeFormat{{
    At(Last, kLast, Units), At(High, kHigh, Units), At(Low, kLow, Units), At(Open, kOpen, Units), At(Previous, kPrevious, Units),
    At(Change, kChange, Units), At(Volume, kVolume, Count), kHomeRow, kSourceRow,
    {ExchangeTime, kExchangeTime, DateParts, kExchangeTimeFlags}, {RelativePriceEarnings, 152, Thousandths, SecondWord(0x80)},
    {EarningsGrowth, 182, Thousandths, SecondWord(2)}, {Soes, 186, Thousandths, SecondWord(1)},
}, kBaseCode.offset, kLetter.offset, kStatus.offset, kSubcategory.offset};

const BinaryFormat kRealFormat{{
    {Last, 8, Real, 0x80000000}, {High, 32, Real, 0x10000000}, {Low, 40, Real, 0x8000000}, {Open, 48, Real, 0x4000000},
    {Previous, 64, Real, 0x1000000}, {Change, 72, Real, 0x800000}, {Volume, 92, Count, 0x100000}, {Home, 120, FourCharacters, 0x2000},
    {ExchangeTime, 177, DateParts, SecondWord(0xFC00)}, {RelativePriceEarnings, 192, Thousandths, SecondWord(0x80)},
    {EarningsGrowth, 238, Thousandths, SecondWord(2)}, {Soes, 242, Thousandths, SecondWord(1)},
}, 124, 126, 140, 176};
// clang-format on

// In the order of the first rows of both formats.
constexpr std::pair<Id, Id> kAltValues[] = {{Last, Pei}, {High, PeiHigh}, {Low, PeiLow}};

MaybeNumber Cut(MaybeNumber number) { return number ? MaybeNumber(std::trunc(*number)) : std::nullopt; }

// Only the clients of a multicast feed are told the source. Those of the third server know some sources by their exchange text.
void WriteSource(std::span<uint8_t> record, double source) {
    constexpr int kThirdServer = 3;
    constexpr std::pair<int, std::string_view> kExchangeOfSource[] = {{56, kSpecialExchange}, {456, kSpecialExchange}, {19, ""}};
    if (source <= 0 || !Options().IsInternetMulticastInput()) return ClearBinaryValue(record, kSourceRow);
    for (const auto& [id, exchange] : kExchangeOfSource)
        if (Options().server == kThirdServer && source == id) WriteBinaryText(record, kHomeRow, exchange);
}

} // namespace

CIndice::CIndice() : CQuoteRecord(kTable, kIndex) {}

bool CIndice::LoadBinary(std::span<const uint8_t> record, BinaryLayout layout) {
    ReadBinaryRecord(*this, record, kWholeFormat, layout);
    if (exchangeCode == ' ' && Text(Home) == kSpecialExchange && Options().IsInternetInput())
        exchangeCode = Options().multicast ? 'Y' : 'M';
    for (const auto& [usual, alt] : kAltValues) {
        if (!IsAltType() || !Has(usual)) continue;
        SetNumber(alt, *Number(usual));
        Withdraw({usual});
    }
    FinishLoading();
    return true;
}

int CIndice::Update(RecordStore& store, UpdateMode mode) {
    // The second in which the test symbol passed here shows how long its way took.
    if (GetSymbol() == kTestSymbol && Options().IsLogging() && Options().IsInternetInput())
        SetNumber(Options().multicast ? Low : Open, double(NowMs() % 60000) / 1000);
    return CQuoteRecord::Update(store, mode);
}

uint32_t CIndice::Interest(const RecordAudience& audience, const CQuoteRecord& known) const {
    const bool alwaysStored = (GetSymbol() == "$DKSYMCNT" || GetSymbol() == "$DKCONCNT") && Options().IsInternetTcpInput();
    return CQuoteRecord::Interest(audience, known) | (alwaysStored ? interest::SymbolEntry : 0u);
}

// These count since the last update, and their volume is the running total.
void CIndice::SumUp(double value) {
    const std::string& symbol = GetSymbol();
    if (symbol == "$DKBYTESRECV" || symbol == "$DKFEED" || symbol == "$DKSNAPSHOTS")
        ChangeNumber(Volume, Number(Volume).value_or(0) + value);
}

CQuoteRecord* CIndice::StoreNew(RecordStore& store) const {
    auto* stored = static_cast<CIndice*>(CQuoteRecord::StoreNew(store));
    if (stored && Has(Last) && !Has(Volume)) stored->SumUp(*Number(Last));
    return stored;
}

void CIndice::BeforeMerge(const CQuoteRecord& incoming) {
    const CCmdLine& options = Options();
    if (options.dataFeed == 1 && BeginsDay(incoming)) Withdraw({High, Low, Volume});
    if (options.dataFeed != 1 && !options.IsInternetInput() && !options.multicast && !incoming.Has(Open)) Withdraw({Open});
}

void CIndice::AfterMerge(const CQuoteRecord& incoming) {
    if (!incoming.Has(Last)) return;
    if (!incoming.Has(Volume)) SumUp(*incoming.Number(Last));
    if (Options().dataFeed == 1) WidenRange(true);
    if (IsTrade(statusBytes[0]) && GetSymbol() != kTestSymbol) WidenRange(false);
}

std::array<MaybeNumber, 3> CIndice::LastHighLow() const {
    if (IsAltType()) return {Number(Pei), Number(PeiHigh), Number(PeiLow)};
    return {Number(Last), Number(High), Number(Low)};
}

int CIndice::MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    constexpr uint16_t kRealRecord = 2, kLongRealRecord = 11;
    const bool real = outputFlags & kOutDecimal, processed = outputFlags & kOutProcessed;
    BinaryOutput output{processed ? kIssueUpdate : kIssueRecord, BinaryLayout::Issue, outputFlags, LetterFor(options),
                        options.offsetMinutes};
    if (IsExtended()) output.recordType = processed ? kLongIssueUpdate : kLongIssueRecord;
    if (real) {
        output.recordType = IsExtended() ? kLongRealRecord : kRealRecord;
        output.layout = BinaryLayout::IssueReal;
    }
    if (IsAltType()) output.baseCode = kAltBaseCode;
    const BinaryFormat& format = real ? kRealFormat : kWholeFormat;
    const auto record = WriteBinaryRecord(*this, buffer, format, output);
    if (record.empty()) return 0;
    if (!real) WriteSource(record, Number(SourceId).value_or(0));
    for (size_t row = 0; IsAltType() && row < std::size(kAltValues); ++row)
        if (const MaybeNumber value = Number(kAltValues[row].second)) WriteBinaryValue(record, format.rows[row], *value, kAltBaseCode);
    return BlockLength(buffer);
}

void CIndice::WriteCommaForm(VeskText& out, const OutputOptions& options) const {
    const auto [last, high, low] = LastHighLow();
    out.CommaHead(IsExtended() ? 10 : 2, GetSymbol()).Double(last).Separator(2).Double(high).Double(low);
    out.Double(Cut(Number(Open))).Separator().Unsigned(Number(Previous)).Double(Number(Change)).Separator(2);
    out.WholeNumber(Number(Volume)).Separator(6).String(Text(Home)).CodeChar(uint8_t(baseCode)).TickByte(uint8_t(LetterFor(options)));
    WriteStampAndTicks(out, options);
    out.FlagByte(statusBytes[0]).Char(char(statusBytes[1] | kStatusMark)).Raw("@A").TickByte(0);
    WriteUpdateStamp(out, options);
    out.Separator(4).Unsigned(DelayedCode());
    if (IsExtended()) out.CodeChar(uint8_t(subType)).Separator(3).DateAndTime(int64_t(Number(ExchangeTime).value_or(0)), 0).Separator(13);
}

void CIndice::WriteTextForm(VeskText& out, const OutputOptions&) const {
    constexpr int kFirstYear = 1995;
    if (!IsExtended()) {
        out.TextHead('A', GetSymbol());
        for (const Id id : {Last, Previous, High, Low}) out.Price(Number(id), baseCode);
        out.WholeNumber(Number(Volume)).FlagByte(statusBytes[0]).TickByte(statusBytes[1]).CodeChar(uint8_t(baseCode)).Separator();
        return;
    }
    const auto [last, high, low] = LastHighLow();
    out.TextHead(IsAltType() ? '^' : '8', GetSymbol()).Price(last, baseCode).Separator().Price(high, baseCode).Price(low, baseCode);
    out.Price(Number(Open), baseCode).Price(Number(Previous), baseCode);
    out.FlagByte(statusBytes[0]).Char(char(statusBytes[1] | kStatusMark)).Raw("@A").TickByte(0).CodeChar(uint8_t(baseCode));
    out.Separator(2).WholeNumber(Number(Volume)).Separator(5);
    if (std::tm at; Has(ExchangeTime) && LocalTime(int64_t(*Number(ExchangeTime)), at)) {
        for (const int part : {at.tm_year + 1900 - kFirstYear, at.tm_mon + 1, at.tm_mday, at.tm_hour, at.tm_min, at.tm_sec})
            out.Unsigned(part);
    } else {
        out.Separator(6);
    }
    out.Separator(4);
}

void CIndice::WriteShortForm(ShortWriter& out, uint32_t outputFlags) const {
    out.Last(Price(Last), Number(Volume));
    out.DayPrices({Price(Open), Price(High), Price(Low), Price(Previous)});
    out.FirstCount(Volume, Number(Volume));
    out.Status(issue.GetTickHistory() + Letter() + char(subType | kStatusMark) + ShortStatus(outputFlags));
    WriteShortGroups(out, kShortGroups, outputFlags);
}
