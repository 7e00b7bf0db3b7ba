// The values of a record, and how a typed record fills them.
#include "daskel/records/QuoteRecord.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/records/KindTable.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kEighth = 0.125, kThousand = 1000;

// They tell of one request, trade or correction, not of the symbol.
bool BelongsToOneUpdate(uint16_t id) { return id == fields::RequestNumber || (id >= fields::NewLast && id <= fields::CorrectionKind); }

MaybeNumber NumberForCell(Cell cell, const TypedField& field) {
    const MaybeNumber number = TypedNumber(field);
    if (!number || !std::isfinite(*number)) return {};
    const bool whole = field.type != kFieldDouble && field.type != kFieldPrice;
    switch (cell) {
    case Cell::Whole: return whole ? field.Int() : *number;
    case Cell::Unsigned:
    case Cell::Volume: return whole ? uint32_t(field.Int()) : *number;
    case Cell::Eighths: return whole ? *number * kEighth : *number;
    case Cell::Thousandths: return whole ? *number / kThousand : *number;
    case Cell::Time:
    case Cell::PriceTime:
    case Cell::TradeStamp:
    case Cell::UpdateStamp: return std::abs(*number) <= INT32_MAX && IsValidTimeValue(int64_t(*number)) ? number : std::nullopt;
    default: return number;
    }
}

// Some servers send a text of one character as a byte.
std::optional<std::string_view> TextOf(const TypedField& field) {
    if (field.type != kFieldText && field.type != kFieldByte) return {};
    return field.Text();
}

} // namespace

CQuoteRecord::CQuoteRecord(const FieldTable& table, SymbolKind symbolKind)
    : m_table(&table), m_prices(table.prices), m_numbers(table.numbers), m_texts(table.texts) {
    kind = symbolKind;
}

void CQuoteRecord::Reset() {
    CDBBase::Reset();
    m_present = m_changed = {};
    m_first = false;
    std::ranges::fill(m_prices, PriceField());
    m_kept.clear();
    m_received = {};
    statusBytes = {};
    baseCode = subType = exchangeCode = 0;
    recordId = {};
}

void CQuoteRecord::ClearQuote() {
    CQuoteRecord::Reset();
    flags = kStoredFlags;
}

char CQuoteRecord::Letter() const { return FindKind(kind)->letter; }

MaybeNumber CQuoteRecord::Number(fields::Id id) const {
    if (const int row = m_table->Find(id); row >= 0) return NumberAt(row);
    const auto kept = FindTypedField(m_kept, id);
    return kept ? TypedNumber(*kept) : std::nullopt;
}

MaybeNumber CQuoteRecord::NumberAt(int index) const {
    const auto& row = (*m_table)[index];
    switch (row.cell) {
    case Cell::TradeStamp: return issue.tradeTimeSet ? MaybeNumber(issue.tradeTime) : std::nullopt;
    case Cell::UpdateStamp: return issue.updateTimeSet ? MaybeNumber(issue.updateTime) : std::nullopt;
    case Cell::TickCount: return issue.tickCount;
    case Cell::DelayedCode: return issue.delayedCode;
    case Cell::NetChange: {
        const PriceField *last = Price(m_table->last), *previous = Price(fields::Previous);
        return last && previous ? MaybeNumber(last->value - previous->value) : std::nullopt;
    }
    default: break;
    }
    if (!m_present.Has(index)) return {};
    if (IsPrice(row.cell)) return m_prices[row.place].value;
    if (row.cell == Cell::Size) return m_prices[row.place].size;
    if (row.cell == Cell::PriceTime) return m_prices[row.place].time;
    return IsNumber(row.cell) || row.cell == Cell::RealTwin ? MaybeNumber(m_numbers[row.place]) : std::nullopt;
}

std::string_view CQuoteRecord::Text(fields::Id id) const {
    if (const int row = m_table->Find(id); row >= 0) return TextAt(row);
    const auto kept = FindTypedField(m_kept, id);
    return kept ? TextOf(*kept).value_or("") : "";
}

std::string_view CQuoteRecord::TextAt(int index) const {
    const auto& row = (*m_table)[index];
    if (!m_present.Has(index)) return {};
    if (row.cell == Cell::Venue) return m_prices[row.place].exchange.View();
    return IsText(row.cell) ? std::string_view(m_texts[row.place]) : std::string_view();
}

const PriceField* CQuoteRecord::Price(fields::Id id) const {
    const int row = m_table->Find(id);
    return m_present.Has(row) && IsPrice((*m_table)[row].cell) ? &m_prices[(*m_table)[row].place] : nullptr;
}

void CQuoteRecord::SetNumber(fields::Id id, double value) {
    if (const int row = m_table->Find(id); row >= 0 && std::isfinite(value)) SetNumberAt(row, value);
}

void CQuoteRecord::SetNumberAt(int index, double value) {
    const auto& row = (*m_table)[index];
    if (IsPrice(row.cell)) {
        m_prices[row.place].value = value;
        m_prices[row.place].flags |= PriceField::HasValue;
    } else if (row.cell == Cell::Size) {
        m_prices[row.place].size = value;
        m_prices[row.place].flags |= PriceField::HasSize;
    } else if (row.cell == Cell::PriceTime) {
        m_prices[row.place].time = uint32_t(value);
        m_prices[row.place].flags |= PriceField::HasTime;
    } else if (IsNumber(row.cell)) {
        m_numbers[row.place] = value;
    } else if (row.cell == Cell::RealTwin) {
        SetNumber(row.of, value);
    } else {
        return;
    }
    m_present.Add(index);
}

void CQuoteRecord::SetText(fields::Id id, std::string_view text) {
    if (const int row = m_table->Find(id); row >= 0) SetTextAt(row, text);
}

void CQuoteRecord::SetTextAt(int index, std::string_view text) {
    const auto& row = (*m_table)[index];
    if (row.cell == Cell::Venue && !text.empty()) {
        m_prices[row.place].exchange = FourChars(text);
        m_prices[row.place].flags |= PriceField::HasExchange;
    } else if (IsText(row.cell)) {
        m_texts[row.place] = text;
    } else {
        return;
    }
    if (row.cell == Cell::Home) exchangeCode = ExchangeNameToCode(text, ExchangeTable::Listing);
    m_present.Add(index);
}

void CQuoteRecord::SetPriceAt(int index, const PriceField& price) {
    const auto& row = (*m_table)[index];
    m_prices[row.place] = price;
    m_prices[row.place].flags |= PriceField::HasValue;
    m_present = m_present.Without(row.parts);
    m_present.Add(index);
    row.parts.ForEach([&](int part) {
        const Cell cell = (*m_table)[part].cell;
        const bool given = (cell == Cell::Size && (price.flags & PriceField::HasSize)) || (cell == Cell::PriceTime && price.time)
                           || (cell == Cell::Venue && !price.exchange.View().empty());
        if (given) m_present.Add(part);
    });
}

void CQuoteRecord::Withdraw(RowSet rows) {
    rows = rows & m_present;
    rows.ForEach([&](int index) {
        const auto& row = (*m_table)[index];
        if (row.cell == Cell::Home) exchangeCode = 0;
        if (!IsPrice(row.cell) && !IsPricePart(row.cell)) return;
        PriceField& price = m_prices[row.place];
        if (row.cell == Cell::Size) {
            price.size = 0;
            price.flags &= uint8_t(~PriceField::HasSize);
        } else if (row.cell == Cell::PriceTime) {
            price.time = 0;
            price.flags &= uint8_t(~PriceField::HasTime);
        } else if (row.cell == Cell::Venue) {
            price.exchange = {};
            price.flags &= uint8_t(~PriceField::HasExchange);
        } else {
            price = {};
        }
    });
    m_present = m_present.Without(rows);
    m_changed = m_changed | rows;
}

void CQuoteRecord::LoadTyped(std::span<const uint8_t> fieldArea) {
    MaybeNumber change;
    FieldCursor cursor(fieldArea);
    for (TypedField field; cursor.Next(field);) {
        const int row = m_table->Find(field.id);
        if (row < 0)
            LoadOtherField(field);
        else if (field.id == fields::Change)
            change = NumberForCell(Cell::NetChange, field);
        else
            LoadField(row, field);
    }
    if (change && !Has(fields::Previous))
        if (const PriceField* last = Price(m_table->last)) SetNumber(fields::Previous, last->value - *change);
    m_received = fieldArea;
    FinishLoading();
}

void CQuoteRecord::FinishLoading() {
    if (Has(fields::OuterPrice) && !Has(fields::Last)) MoveTradeOutsideSession();
    if (issue.source & kFromFile) {
        statusBytes[0] &= uint8_t(~kRealTimeBit);
        statusBytes[5] &= uint8_t(~kBringsAny);
        if (HasStatus() && m_table->Find(fields::Bid) >= 0) statusBytes[3] |= kTickDirectionBits; // the bid's last move is not known
        issue.ClearTicks();
    }
    Loaded();
}

// Size, place and time of such a trade come in the fields of the last price, but must not reach it.
void CQuoteRecord::MoveTradeOutsideSession() {
    PriceField trade{.value = *Number(fields::OuterPrice)};
    if (const MaybeNumber size = Number(fields::LastSize)) {
        trade.size = *size;
        trade.flags |= PriceField::HasSize;
    }
    trade.exchange = Text(fields::LastVenue);
    trade.time = uint32_t(Number(fields::LastTime).value_or(double(issue.tradeTimeSet ? issue.tradeTime : issue.updateTime)));
    SetPriceAt(m_table->Find(fields::OuterPrice), trade);
    Withdraw({fields::Last});
}

void CQuoteRecord::LoadField(int row, const TypedField& field) {
    const Cell cell = (*m_table)[row].cell;
    if (cell >= Cell::Letter) {
        if (LoadCommonField(cell, field)) m_present.Add(row);
    } else if (IsText(cell) || cell == Cell::Venue) {
        if (const auto text = TextOf(field)) SetTextAt(row, *text);
    } else if (const MaybeNumber number = NumberForCell(cell, field); !number) {
        return;
    } else if (IsPrice(cell) && field.type == kFieldCorrection) {
        SetPriceAt(row, Block68ToPriceField(field.data));
    } else if (IsPrice(cell) && field.type == kFieldShortCorrection) {
        SetPriceAt(row, Block69ToPriceField(field.data));
    } else {
        SetNumberAt(row, *number);
    }
}

bool CQuoteRecord::LoadCommonField(Cell cell, const TypedField& field) {
    constexpr size_t kShortestStatus = 5;
    switch (cell) {
    case Cell::Symbol: SetSymbol(TextOf(field).value_or("")); break;
    case Cell::BaseCode: baseCode = char(field.Int()); break;
    case Cell::SubType: subType = char(field.Int()); break;
    case Cell::TickCount: issue.tickCount = field.Int(); break;
    case Cell::TickHistory: issue.SetTickHistory(field.Text()); break;
    case Cell::DelayedCode: issue.delayedCode = uint8_t(field.Int()); break;
    case Cell::Status: {
        const std::string_view text = TextOf(field).value_or("").substr(0, statusBytes.size());
        if (text.size() < kShortestStatus) return false;
        std::ranges::copy(text, statusBytes.begin());
        break;
    }
    case Cell::TradeStamp:
    case Cell::UpdateStamp: {
        const MaybeNumber time = NumberForCell(cell, field);
        if (!time) return false;
        cell == Cell::TradeStamp ? issue.SetTradeTime(int64_t(*time)) : issue.SetUpdateTime(int64_t(*time));
        break;
    }
    case Cell::RecordId:
        if (field.type != kFieldRecordId) return false;
        recordId = RecordId::Read(field.data);
        if (recordId.time) issue.SetUpdateTime(recordId.time);
        break;
    default: break;
    }
    return true;
}

void CQuoteRecord::LoadOtherField(const TypedField& field) {
    if (m_table->losesNothing && !BelongsToOneUpdate(field.id)) Keep(field);
}

void CQuoteRecord::Keep(const TypedField& field) {
    constexpr int kMostKept = 64;
    constexpr size_t kMostKeptBytes = 24000; // an image must fit a block
    int count = 0;
    FieldCursor cursor(m_kept);
    for (TypedField old; cursor.Next(old); ++count) {
        if (old.id != field.id) continue;
        const auto end = m_kept.begin() + ptrdiff_t(cursor.Position()), data = end - std::ssize(old.data);
        if (old.type == field.type && old.data.size() == field.data.size()) {
            std::ranges::copy(field.data, data);
            return;
        }
        m_kept.erase(data - kFieldHeadSize, end);
        count = 0;
        break;
    }
    const size_t at = m_kept.size(), length = kFieldHeadSize + field.data.size();
    if (count >= kMostKept || at + length > kMostKeptBytes) return;
    m_kept.resize(at + length);
    ByteWriter out(&m_kept[at], length);
    out.U16(field.id);
    out.U16(field.type);
    out.U32(uint32_t(length));
    out.Write(field.data.data(), field.data.size());
}

void CQuoteRecord::NewDay() {
    if (Options().dataFeed != 1) return; // volume and ticks end together, when the server's records begin the day
    issue.ClearTicks();
    Withdraw({fields::High, fields::Low, fields::Open, fields::Volume, fields::LastSize});
}
