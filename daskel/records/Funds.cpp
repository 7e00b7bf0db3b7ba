#include "daskel/records/Funds.h"

#include "daskel/base/CmdLine.h"
#include "daskel/records/BinaryRecords.h"
#include "formats/records/FlatBlock.h"

using namespace fields;

namespace {

constexpr uint8_t Quiet = FieldRow::Quiet, Rare = FieldRow::Rare;
constexpr int kCommaNumber = 4;

// clang-format off
std::vector<FieldRow> FundRows(std::vector<FieldRow> rows) {
    rows.insert(rows.begin(), {{Letter, Cell::Letter}, {Key, Cell::Symbol}});
    rows.insert(rows.end(), {
        {FundDay, Cell::Whole}, {Carried(351), Cell::Unsigned}, {Carried(352), Cell::Whole, Rare},
        {TradeTime, Cell::TradeStamp}, {UpdateTime, Cell::UpdateStamp}, {Ticks, Cell::TickCount}, {TickHistory, Cell::TickHistory},
        {Status, Cell::Status}, {Delay, Cell::DelayedCode}, {Unit, Cell::BaseCode},
        {Cusip, Cell::EntitledText, Rare}, {Name, Cell::Text, Rare}, {Description, Cell::Text, Rare}, {Currency, Cell::Text, Rare},
        {YearHigh, Cell::Price, Rare}, {YearHighDate, Cell::Date, Rare}, {YearLow, Cell::Price, Rare}, {YearLowDate, Cell::Date, Rare},
        {Dividend, Cell::Real, Rare}, {ExDividendDate, Cell::Date, Rare}, {DividendInterval, Cell::Whole, Rare},
        {Yield, Cell::Real, Rare}, {AnnualDividend, Cell::Real, Rare}, {ExchangeTime, Cell::Time},
        {SourceId, Cell::Whole, Quiet}, {Home, Cell::Text, Quiet}, {fields::RecordId, Cell::RecordId, Quiet}});
    return rows;
}

const FieldTable kMutualTable(FundRows({{NetAssetValue, Cell::Price}, {Previous, Cell::Price}, {Change, Cell::NetChange},
                                        {FundOffer, Cell::Price}, {Assets, Cell::Price, Rare}}), FieldTable::RowsOnly, NetAssetValue);
const FieldTable kMoneyTable(FundRows({{SevenDayYield, Cell::Price}, {EffectiveYield, Cell::Price}, {Maturity, Cell::Price},
                                       {Assets, Cell::Whole}}), FieldTable::RowsOnly, SevenDayYield);

constexpr auto Present = ShortField::Present, Always = ShortField::Always;
const ShortGroups kShortGroups = {
    .values = {{YearHigh}, {YearLow}, {Dividend}, {Yield}, {Assets, Present}, {Maturity, Present}, {Change, Present}, {AnnualDividend}},
    .numbers = {{SourceId, Present}, {Ticks, Always}, {FundDay, Present}, {ExDividendDate}, {YearHighDate}, {YearLowDate},
                {DividendInterval}, {TradeTime, Present}, {UpdateTime, Present}, {Carried(351)}, {Carried(352)}, {Delay, Always}},
    .texts = {{Home, Present}, {Cusip}, {Name}, {Description}, {Currency}}};

using enum BinaryRow::Wire;
const BinaryFormat kWholeFormat{{
    {NetAssetValue, 8, Units, 0x80000000}, {Previous, 12, Units, 0x40000000}, {FundOffer, 16, Units, 0x20000000},
    {SevenDayYield, 20, Units, 0x10000000}, {EffectiveYield, 24, Units, 0x8000000}, {Maturity, 28, Units, 0x4000000},
    {Change, 32, Units, 0x2000000}, {Assets, 52, Whole, 0x100000}, {FundDay, 60, Byte, 0x800},
}, 69, kFundLetterAt, 84};

const BinaryFormat kRealFormat{{
    {NetAssetValue, 8, Real, 0x80000000}, {Previous, 16, Real, 0x40000000}, {FundOffer, 24, Real, 0x20000000},
    {SevenDayYield, 32, Real, 0x10000000}, {EffectiveYield, 40, Real, 0x8000000}, {Maturity, 48, Real, 0x4000000},
    {Change, 56, Real, 0x2000000}, {Assets, 92, Whole, 0x100000}, {FundDay, 100, Byte, 0x800},
}, 109, 110, 124};
// clang-format on

} // namespace

bool CFund::LoadBinary(std::span<const uint8_t> record, BinaryLayout layout) {
    ReadBinaryRecord(*this, record, kWholeFormat, layout);
    FinishLoading();
    return true;
}

int CFund::MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    constexpr uint16_t kRealFundRecord = 4;
    const bool real = outputFlags & kOutDecimal;
    const BinaryOutput output{real ? kRealFundRecord : uint16_t(kFundRecord), real ? BinaryLayout::FundReal : BinaryLayout::Fund,
                              outputFlags & kOutImage, LetterFor(options), options.offsetMinutes};
    return WriteBinaryRecord(*this, buffer, real ? kRealFormat : kWholeFormat, output).empty() ? 0 : BlockLength(buffer);
}

void CFund::EndCommaForm(VeskText& out, const OutputOptions& options) const {
    out.Int(Number(FundDay)).CodeChar(uint8_t(baseCode)).TickByte(uint8_t(LetterFor(options)));
    WriteStampAndTicks(out, options);
    out.FlagByte(statusBytes[0]).TickByte(statusBytes[1]);
    WriteUpdateStamp(out, options);
    out.Unsigned(DelayedCode());
}

void CFund::EndTextForm(VeskText& out) const {
    out.Int(Number(FundDay)).FlagByte(statusBytes[0]).TickByte(statusBytes[1]).CodeChar(uint8_t(baseCode)).Unsigned(Number(ExchangeTime));
}

void CFund::EndShortForm(ShortWriter& out, uint32_t outputFlags) const {
    out.Status(issue.GetTickHistory() + Letter() + '@' + ShortStatus(outputFlags));
    WriteShortGroups(out, kShortGroups, outputFlags);
}

CMut::CMut() : CFund(kMutualTable, kMutualFund) {}

void CMut::BeforeMerge(const CQuoteRecord& incoming) {
    if (Options().dataFeed != 1 && !incoming.Has(ExchangeTime)) Withdraw({ExchangeTime});
}

void CMut::WriteCommaForm(VeskText& out, const OutputOptions& options) const {
    out.CommaHead(kCommaNumber, GetSymbol()).Double(Number(NetAssetValue)).Double(Number(Previous)).Double(Number(FundOffer));
    out.Separator(3).Double(Number(Change)).Separator(8);
    EndCommaForm(out, options);
}

void CMut::WriteTextForm(VeskText& out, const OutputOptions& options) const {
    out.TextHead(LetterFor(options), GetSymbol());
    for (const Id id : {NetAssetValue, Previous, FundOffer}) out.Price(Number(id), baseCode);
    EndTextForm(out);
}

void CMut::WriteShortForm(ShortWriter& out, uint32_t outputFlags) const {
    out.Last(Price(NetAssetValue));
    out.DayPrices({nullptr, nullptr, nullptr, Price(Previous)});
    out.RangePrices({Price(FundOffer)});
    EndShortForm(out, outputFlags);
}

CMon::CMon() : CFund(kMoneyTable, kMoneyFund) {}

void CMon::WriteCommaForm(VeskText& out, const OutputOptions& options) const {
    out.CommaHead(kCommaNumber, GetSymbol()).Separator(3);
    for (const Id id : {SevenDayYield, EffectiveYield, Maturity}) out.Double(Number(id));
    out.Separator(5).Unsigned(Number(Assets)).Separator(3);
    EndCommaForm(out, options);
}

void CMon::WriteTextForm(VeskText& out, const OutputOptions& options) const {
    out.TextHead(LetterFor(options), GetSymbol());
    for (const Id id : {SevenDayYield, EffectiveYield, Maturity}) out.Price(Number(id), baseCode);
    out.Unsigned(Number(Assets));
    EndTextForm(out);
}

void CMon::WriteShortForm(ShortWriter& out, uint32_t outputFlags) const {
    out.Last(Price(SevenDayYield));
    out.RangePrices({Price(EffectiveYield)});
    EndShortForm(out, outputFlags);
}
