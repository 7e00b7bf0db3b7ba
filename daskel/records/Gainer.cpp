#include "daskel/records/Gainer.h"

#include "daskel/base/Texts.h"
#include "daskel/records/BinaryRecords.h"
#include "formats/records/FlatBlock.h"

using namespace fields;

namespace {

constexpr size_t kIssueAt = 40, kIssueSize = 20;
constexpr int kCommaNumber = 5;

// clang-format off
const FieldTable kTable({
    {Letter, Cell::Letter}, {Key, Cell::Symbol}, {Unit, Cell::BaseCode}, {Last, Cell::Price}, {Previous, Cell::Price},
    {Change, Cell::NetChange}, {Volume, Cell::Volume}, {Symbol, Cell::Text}, {LastVenue, Cell::Text}, {Cusip, Cell::EntitledText},
    {TradeTime, Cell::TradeStamp}, {UpdateTime, Cell::UpdateStamp}, {Ticks, Cell::TickCount}, {Status, Cell::Status},
    {Delay, Cell::DelayedCode},
}, FieldTable::LosesNothing);

using enum BinaryRow::Wire;
const BinaryFormat kFormat{{
    {Last, 12, Units, 0x80000000}, {Previous, 16, Units, 0x1000000}, {Change, 20, Units, 0x800000}, {Volume, 24, Count, 0x100000},
    {LastVenue, 28, FourCharacters, 0x4000},
}, 32, 33, 34, 0, 4};
// clang-format on

} // namespace

CGainer::CGainer() : CQuoteRecord(kTable, kGainer) {}

bool CGainer::LoadBinary(std::span<const uint8_t> record, BinaryLayout layout) {
    if (record.size() < kRecordSize) return false;
    ReadBinaryRecord(*this, record, kFormat, layout);
    const auto place = record.size() > kRecordSize ? record.subspan(kRecordSize) : record.subspan(kIssueAt, kIssueSize);
    if (const std::string stock = ByteReader(place).Text(place.size()); !stock.empty()) SetText(Symbol, stock);
    FinishLoading();
    return true;
}

char CGainer::ExchangeLetter() const { return GetSymbol().size() > 1 && Contains("ANOP", GetSymbol()[1]) ? GetSymbol()[1] : '\0'; }

int CGainer::MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    const BinaryOutput output{kGainerRecord, BinaryLayout::Gainer, outputFlags, LetterFor(options), options.offsetMinutes, 0, kRecordSize};
    const auto record = WriteBinaryRecord(*this, buffer, kFormat, output);
    if (record.empty()) return 0;
    Put16le(&record[2], 1);
    ByteWriter(&record[kIssueAt], kIssueSize).Text(Text(Symbol), kIssueSize);
    return BlockLength(buffer);
}

void CGainer::WriteCommaForm(VeskText& out, const OutputOptions& options) const {
    out.CommaHead(kCommaNumber, GetSymbol()).String(Text(Symbol));
    for (const Id id : {Last, Previous, Change}) out.Double(Number(id));
    out.Unsigned(Number(Volume)).String(Text(LastVenue)).CodeChar(uint8_t(baseCode)).TickByte(uint8_t(LetterFor(options)));
    out.FlagByte(statusBytes[0]).TickByte(statusBytes[1]);
    WriteUpdateStamp(out, options);
}

void CGainer::WriteTextForm(VeskText& out, const OutputOptions& options) const {
    out.TextHead(LetterFor(options), GetSymbol()).String(Text(Symbol)).Price(Number(Last), baseCode).Price(Number(Previous), baseCode);
    out.Unsigned(Number(Volume)).String(Text(LastVenue)).FlagByte(statusBytes[0]).TickByte(statusBytes[1]).CodeChar(uint8_t(baseCode));
}
