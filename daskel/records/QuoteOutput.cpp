// The forms of a record, as far as all kinds share them.
#include "daskel/records/QuoteRecord.h"

#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "formats/records/BaseCode.h"
#include "formats/records/FlatBlock.h"

#include <algorithm>
#include <cmath>

int CQuoteRecord::MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    VeskText text(outputFlags);
    if (outputFlags & kOutComma) {
        WriteCommaForm(text, options);
        return text.EndLine(buffer);
    }
    if ((outputFlags & kOutShort) && HasShortForm()) {
        ShortWriter out(buffer, GetSymbol(), baseCode, recordId, kind == kSpread && (statusBytes[2] & kShortHeadBit));
        WriteShortForm(out, outputFlags);
        return out.Finish();
    }
    if ((outputFlags & kOutTyped) || (options.extended && m_table->losesNothing)) {
        CLastRecType record = MakeTyped(outputFlags, options);
        return WriteTypedForm(record, outputFlags, buffer);
    }
    if (outputFlags & kOutBinary) return MakeBinaryBlock(outputFlags, buffer, options);
    WriteTextForm(text, options);
    return text.EndLine(buffer);
}

StatusBytes CQuoteRecord::StatusText(uint32_t outputFlags) const {
    StatusBytes status = statusBytes;
    for (uint8_t& byte : status) byte |= kStatusMark;
    if (outputFlags & kOutImage) {
        status[0] &= uint8_t(~kRealTimeBit);
        status[5] &= uint8_t(~kBringsAny);
    }
    return status;
}

CLastRecType CQuoteRecord::MakeTyped(uint32_t outputFlags, const OutputOptions& options) const {
    // Readers of an image take a price outside the session for that of the newest trade.
    const bool outdated = (outputFlags & kOutImage) && !IsOutsideSession();
    const RowSet rows = outdated ? m_present.Without(m_table->Rows({fields::OuterPrice})) : m_present;
    CLastRecType record;
    AppendRows(record, rows, outputFlags, LetterFor(options));
    AppendKept(record, m_kept);
    AppendParts(record, outputFlags, options);
    return record;
}

// Without what the user may not see.
static CLastRecType CopyReceived(std::span<const uint8_t> fieldArea) {
    const std::string_view refusal = EntitledText("");
    CLastRecType record;
    FieldCursor cursor(fieldArea);
    for (TypedField field; cursor.Next(field);)
        field.id == fields::Cusip && !refusal.empty() ? record.AddStringField(field.id, refusal)
                                                      : record.AddRawField(field.id, field.type, field.data);
    return record;
}

int CQuoteRecord::MakeTypedUpdate(const CQuoteRecord& update, uint32_t outputFlags, std::span<uint8_t> buffer) const {
    if (update.PassesThrough()) {
        const RowSet derived = (m_present & m_changed & m_table->derivedRows).Without(update.m_present);
        if (!derived.Any()) return WriteReceivedFields(update.m_received, buffer);
        CLastRecType record = CopyReceived(update.m_received);
        derived.ForEach([&](int index) { AppendValue(record, index); });
        return WriteTypedForm(record, kOutBinary, buffer);
    }
    if (m_first) return MakeVesk(outputFlags | kOutTyped, buffer);
    CLastRecType record;
    AppendRows(record, m_present & (m_changed | update.m_present), outputFlags, Letter());
    AppendKept(record, update.m_kept);
    return WriteTypedForm(record, outputFlags, buffer);
}

void CQuoteRecord::AppendRows(CLastRecType& record, RowSet rows, uint32_t outputFlags, char letter) const {
    const bool all = m_table->losesNothing;
    for (int index = 0; index < m_table->Count(); ++index) {
        const auto& row = (*m_table)[index];
        if (!all && (row.traits & FieldRow::Quiet)) continue;
        if (row.cell == Cell::NetChange && !rows.Has(m_table->Find(m_table->last))) continue;
        if (row.cell >= Cell::Letter)
            AppendCommonField(record, index, outputFlags, letter);
        else if (row.cell == Cell::Echo && !all && Has(row.of))
            AppendPrice(record, row.id, *Number(row.of));
        else if (rows.Has(index) && (!row.of || Has(row.of)))
            AppendValue(record, index);
    }
}

void CQuoteRecord::AppendValue(CLastRecType& record, int index) const {
    const auto& row = (*m_table)[index];
    const double number = NumberAt(index).value_or(0);
    switch (row.cell) {
    case Cell::Price: AppendPrice(record, row.id, number); break;
    case Cell::PriceBlock: record.AddRawField(row.id, kFieldCorrection, PriceFieldToBlock68(m_prices[row.place])); break;
    case Cell::Size:
    case Cell::Whole:
    case Cell::Volume: AppendWhole(record, row.id, kFieldLong, number); break;
    case Cell::Unsigned: AppendWhole(record, row.id, kFieldInt, number); break;
    case Cell::PriceTime:
    case Cell::Time:
    case Cell::Date: AppendWhole(record, row.id, kFieldTime, number); break;
    case Cell::Byte: record.AddByteField(row.id, uint8_t(int64_t(std::fmod(number, UINT8_MAX + 1)))); break;
    case Cell::Eighths:
    case Cell::Thousandths: {
        const double scaled = number * (row.cell == Cell::Eighths ? 8 : 1000);
        constexpr double kGuard = 1e-6;
        if (std::abs(scaled - std::round(scaled)) < kGuard && std::abs(scaled) <= INT32_MAX)
            record.AddLongField(row.id, int32_t(std::lround(scaled)));
        else
            record.AddDoubleField(row.id, number);
        break;
    }
    case Cell::Real:
    case Cell::RealTwin: record.AddDoubleField(row.id, number); break;
    case Cell::EntitledText: record.AddStringField(row.id, EntitledText(TextAt(index))); break;
    default: record.AddStringField(row.id, TextAt(index)); break;
    }
}

void CQuoteRecord::AppendCommonField(CLastRecType& record, int index, uint32_t outputFlags, char letter) const {
    const auto& row = (*m_table)[index];
    const MaybeNumber number = NumberAt(index);
    switch (row.cell) {
    case Cell::Letter: record.AddByteField(row.id, uint8_t(letter)); break;
    case Cell::Symbol: record.AddStringField(row.id, GetSymbol().empty() ? " " : GetSymbol()); break;
    case Cell::BaseCode: record.AddByteField(row.id, uint8_t(baseCode)); break;
    case Cell::SubType:
        if (subType) record.AddByteField(row.id, uint8_t(subType | kStatusMark));
        break;
    case Cell::Status: {
        const StatusBytes status = StatusText(outputFlags);
        record.AddStringField(row.id, std::string(status.begin(), status.end()));
        break;
    }
    case Cell::TradeStamp:
    case Cell::UpdateStamp:
        if (number && IsValidTimeValue(int64_t(*number))) AppendWhole(record, row.id, kFieldTime, *number);
        break;
    case Cell::TickCount: record.AddLongField(row.id, issue.tickCount); break;
    case Cell::TickHistory: record.AddStringField(row.id, issue.GetTickHistory()); break;
    case Cell::DelayedCode:
        if (issue.delayedCode) record.AddLongField(row.id, issue.delayedCode);
        break;
    case Cell::RecordId:
        if (recordId.IsValid()) record.AddRawField(row.id, kFieldRecordId, recordId.Write());
        break;
    case Cell::NetChange:
        if (number) AppendPrice(record, row.id, *number);
        break;
    default: break;
    }
}

// What 32 bits can't hold goes as a double, which every reader of numbers takes too.
void CQuoteRecord::AppendWhole(CLastRecType& record, int id, FieldType type, double value) const {
    const bool fits = value >= INT32_MIN && value <= (type == kFieldLong ? INT32_MAX : UINT32_MAX);
    if (fits && (!m_table->losesNothing || value == std::trunc(value)))
        record.AddIntField(id, type, int32_t(int64_t(value)));
    else
        record.AddDoubleField(id, value);
}

void CQuoteRecord::AppendPrice(CLastRecType& record, int id, double price) const {
    const EncodedPrice encoded = EncodePrice(price, baseCode);
    const bool fits = m_table->losesNothing ? encoded.IsExact() : encoded.rounding != EncodedPrice::TooLarge;
    if (fits && IsKnownBaseCode(baseCode))
        record.AddPriceField(id, encoded.units, uint8_t(baseCode));
    else
        record.AddDoubleField(id, price);
}

void CQuoteRecord::AppendKept(CLastRecType& record, std::span<const uint8_t> kept) const {
    FieldCursor cursor(kept);
    for (TypedField field; cursor.Next(field);) record.AddRawField(field.id, field.type, field.data);
}

int WriteTypedForm(CLastRecType& record, uint32_t outputFlags, std::span<uint8_t> buffer) {
    if (outputFlags & kOutProcessed) record.MarkProcessed();
    if (outputFlags & kOutBinary) return record.CopyTo(buffer.data(), int(buffer.size()));
    return VeskText(outputFlags).Raw(LrtToText(record)).EndLine(buffer);
}

int WriteReceivedFields(std::span<const uint8_t> fieldArea, std::span<uint8_t> buffer) {
    if (EntitledText("").empty() || !FindTypedField(fieldArea, fields::Cusip)) return BuildRecordBlock(kTypedRecord, "", fieldArea, buffer);
    CLastRecType record = CopyReceived(fieldArea);
    return WriteTypedForm(record, kOutBinary, buffer);
}

// Readers tell trades, bids and asks by the sixth character, which not every server sets.
std::string CQuoteRecord::ShortStatus(uint32_t outputFlags) const {
    StatusBytes status = statusBytes;
    for (uint8_t& byte : status) byte |= kStatusMark;
    if (outputFlags & kOutImage) {
        status = CQuoteRecord::StatusText(outputFlags);
    } else if ((status[0] & kRealTimeBit) && !(status[5] & kBringsAny)) {
        if (IsTrade(status[0]) && Has(m_table->last)) status[5] |= kBringsLast;
        if (!IsTrade(status[0]) && Has(fields::Bid)) status[5] |= kBringsBid;
        if (!IsTrade(status[0]) && Has(fields::Ask)) status[5] |= kBringsAsk;
    }
    return {status.begin(), status.end()};
}

void CQuoteRecord::WriteShortGroups(ShortWriter& out, const ShortGroups& groups, uint32_t outputFlags) const {
    constexpr size_t kLongestText = 32;
    const bool all = outputFlags & (kOutTyped | kOutImage);
    const auto goesOut = [&](const ShortField& field) { return field.when != ShortField::New || all || Changed(field.id); };

    for (const ShortField& field : groups.values)
        if (const MaybeNumber value = Number(field.id); value && goesOut(field))
            out.Value(field.id, *value, field.date ? uint32_t(int64_t(Number(field.date).value_or(0))) : 0);
    for (const ShortField& field : groups.prices)
        if (const PriceField* price = Price(field.id); price && goesOut(field)) out.Price(field.id, *price);
    for (const ShortField& field : groups.numbers) {
        const MaybeNumber number = Number(field.id);
        if (!(number || field.when == ShortField::Always) || !goesOut(field)) continue;
        const bool bits = number && *number < 0 && *number >= INT32_MIN && (*m_table)[m_table->Find(field.id)].cell == Cell::Whole;
        out.Number(field.id, bits ? uint32_t(int32_t(*number)) : number.value_or(0));
    }
    for (const ShortField& field : groups.texts) {
        const std::string_view text = Text(field.id).substr(0, kLongestText);
        if (field.when == ShortField::Always || (!text.empty() && goesOut(field)))
            out.Text(field.id, field.id == fields::Cusip ? EntitledText(text) : text);
    }
}

void CQuoteRecord::WriteStampAndTicks(VeskText& out, const OutputOptions& options) const {
    out.DateAndTime(issue.tradeTimeSet ? issue.tradeTime : 0, options.offsetMinutes).Unsigned(issue.tickCount);
    for (size_t tick = 0; tick < issue.ticks.size(); ++tick) out.Char(issue.GetTickChar(tick));
    out.Separator();
}

void CQuoteRecord::WriteUpdateStamp(VeskText& out, const OutputOptions& options) const {
    out.Separator(2).DateAndTime(issue.updateTimeSet ? issue.updateTime : 0, options.offsetMinutes);
}
