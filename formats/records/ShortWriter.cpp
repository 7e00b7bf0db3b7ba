#include "formats/records/ShortCodes.h"
#include "formats/records/ShortRecord.h"

#include <algorithm>

using namespace shortform;

namespace {

uint8_t CodeIndex(char baseCode) {
    if (baseCode >= 'A' && baseCode <= 'Z') return uint8_t(baseCode - 'A');
    return baseCode >= 'a' && baseCode <= '|' ? uint8_t((baseCode - 'a') | kLowerCode) : uint8_t(kNoCode);
}

// The tail is a text of up to four characters; the answer is a place in kTailWidths.
uint8_t TailWidthStep(uint32_t tail) {
    uint8_t step = 0;
    while (step < 3 && (tail >> 8 * step & 0xFF)) ++step;
    return step;
}

uint8_t CodeOf(uint8_t group, fields::Id id) {
    const auto codes = CodesOf(group);
    const auto row = std::ranges::find(codes, id, &Code::id);
    return row == codes.end() ? 0 : row->code;
}

bool AnyOf(std::span<const PriceField* const> prices) {
    return std::ranges::any_of(prices, [](const PriceField* price) { return price != nullptr; });
}

} // namespace

ShortWriter::ShortWriter(std::span<uint8_t> buffer, std::string_view symbol, char baseCode, const RecordId& id, bool marked)
    : m_buffer(buffer), m_out(buffer.data(), buffer.size()), m_badSymbol(symbol.empty() || symbol.size() > kLongestSymbol) {
    const uint8_t tailStep = TailWidthStep(id.tail);
    m_out.U8('u');
    m_out.U8(kWithLetter | kFullHead | CodeIndex(baseCode));
    m_out.U8(uint8_t(symbol.size() | (marked ? kMarked : 0)));
    m_out.U8(uint8_t((id.IsValid() ? kWithId : 0) | tailStep << kTailShift));
    m_out.U16(id.IsValid() ? id.day : 0);
    m_out.U32(id.IsValid() ? id.number : 0);
    m_out.U16(0); // the length
    m_out.U32(id.time);
    m_out.Write(symbol.data(), symbol.size());
    if (id.IsValid()) m_out.U8(id.part);
    m_out.U32(id.stamp);
    m_out.Write(&id.tail, kTailWidths[tailStep]);
}

void ShortWriter::Mark(size_t at, uint8_t bits) {
    if (!m_out.full && at < m_buffer.size()) m_buffer[at] |= bits;
}

void ShortWriter::Last(const PriceField* last, std::optional<double> volume) {
    if (!last) return;
    Mark(kFlagsAt, kWithLast);
    PutPriceField(m_out, last, 0, volume ? kVolumeFollows : 0);
    if (volume) PutNumberField(m_out, *volume);
}

void ShortWriter::Quote(const PriceField* bid, const PriceField* ask) {
    Mark(kFlagsAt, (bid ? kWithBid : 0) | (ask ? kWithAsk : 0));
    if (bid) PutPriceField(m_out, bid);
    if (ask) PutPriceField(m_out, ask);
}

void ShortWriter::InFirstSection(uint8_t bit) {
    if (!m_sectionAt) {
        m_sectionAt = m_out.Size();
        m_out.U8(kFirstSection);
    }
    Mark(m_sectionAt, bit);
}

void ShortWriter::DayPrices(const std::array<const PriceField*, 4>& prices) {
    if (!AnyOf(prices)) return;
    InFirstSection(kDayPrices);
    for (const PriceField* price : prices) PutPriceField(m_out, price);
}

void ShortWriter::RangePrices(const std::array<const PriceField*, 5>& prices) {
    if (!AnyOf(prices)) return;
    InFirstSection(kRangePrices);
    for (const PriceField* price : prices) PutPriceField(m_out, price);
}

void ShortWriter::Settlement(const PriceField* price) {
    if (!price) return;
    InFirstSection(kSettlement);
    PutPriceField(m_out, price);
}

void ShortWriter::FirstCount(fields::Id id, std::optional<double> count, uint32_t date) {
    if (!count) return;
    InFirstSection(kFirstCount);
    PutNumberField(m_out, *count, CodeOf(kFirstSection, id), date);
}

void ShortWriter::SecondCount(fields::Id id, std::optional<double> count, uint32_t date) {
    if (!count) return;
    InFirstSection(kSecondCount);
    PutNumberField(m_out, *count, CodeOf(kFirstSection, id), date);
}

void ShortWriter::Status(std::string_view twelveCharacters) {
    InFirstSection(kStatus);
    PutVarField(m_out, twelveCharacters, 1);
}

void ShortWriter::EmptyGroup() {
    InFirstSection(0);
    m_out.U8(kValues);
    m_group = 0;
}

uint8_t ShortWriter::InGroup(uint8_t group, fields::Id id) {
    InFirstSection(0);
    if (group != m_group || !m_nextItemBit) {
        m_group = group;
        m_nextItemBit = kFirstItem;
        m_sectionAt = m_out.Size();
        m_out.U8(group);
    }
    Mark(m_sectionAt, m_nextItemBit);
    m_nextItemBit >>= 1;
    return CodeOf(group, id);
}

void ShortWriter::Value(fields::Id id, double value, uint32_t date) { PutValueExchangeField(m_out, value, InGroup(kValues, id), date); }

void ShortWriter::Price(fields::Id id, const PriceField& price) { PutPriceField(m_out, &price, InGroup(kPrices, id)); }

void ShortWriter::Number(fields::Id id, double number) { PutNumberField(m_out, number, InGroup(kNumbers, id)); }

void ShortWriter::Text(fields::Id id, std::string_view text) { PutVarField(m_out, text, InGroup(kTexts, id)); }

int ShortWriter::Finish() {
    if (m_badSymbol) return -1;
    InFirstSection(0);
    m_out.U8(0);
    if (m_out.full || m_buffer.empty() || m_out.Size() > UINT16_MAX) return 0;
    m_out.Patch16(kLengthAt, uint16_t(m_out.Size()));
    return int(m_out.Size());
}
