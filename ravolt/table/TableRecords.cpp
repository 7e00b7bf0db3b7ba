#include "ravolt/table/TableRecords.h"

#include "ECommon/EPrice.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/BarTime.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/panes/RecSetCurve.h"

#include <algorithm>

void TableRecords::SetDeleter::operator()(TRecordSet* set) const { ArkwellClient::DeleteTRecordSet(set); }

TableRecords::TableRecords(TableMode mode, std::function<void()> onChange) : m_mode(mode), m_onChange(std::move(onChange)) { Read(); }

void TableRecords::Adopt(TRecordSet* set, const std::string& symbol, bool endsInPast) {
    Release();
    m_set.reset(set);
    m_symbol = symbol;
    if (endsInPast) m_heldTop = 0;
    m_fields.clear();
    for (const TableColumnKind& kind : ColumnKinds(m_mode)) m_fields.push_back(kind.field ? set->GetFieldIx(kind.field) : int16_t(-1));
    if (endsInPast) set->SetAutoUpdate(TRecordSet::Fixed);
    set->SetSink(this);
    set->Init(m_wholeRows, 0);
}

void TableRecords::Release() {
    m_set.reset();
    m_heldTop.reset();
    m_shownTop = 0;
    m_rows[0].exists = false;
}

// Moving the window is answered with a notice, which tells nothing that the reading behind it would miss.
void TableRecords::OnChange(TRecordSet*, int, int32_t, int32_t) {
    if (!m_placing) m_onChange();
}

// ---- The window

void TableRecords::SetWholeRows(int count) {
    m_wholeRows = std::max(count, 1);
    if (m_set) m_set->SetNRecs(m_wholeRows, true);
}

void TableRecords::ScrollBy(int records) {
    const auto loaded = Loaded();
    if (!loaded || (records >= 0 && !m_heldTop)) return;
    const int32_t from = m_heldTop.value_or(m_shownTop);
    ScrollTo(std::max(from + records, std::min(from, loaded->first)));
}

void TableRecords::ScrollTo(int32_t top) {
    const auto loaded = Loaded();
    m_heldTop = loaded && top < loaded->last ? std::optional(top) : std::nullopt;
}

void TableRecords::ScrollToOldest() {
    if (const auto loaded = Loaded()) ScrollTo(loaded->first + m_wholeRows - 1);
}

void TableRecords::Center(RecordSpan records) {
    const int spare = m_wholeRows - (records.last - records.first + 1);
    ScrollTo(records.last + std::max(spare, 0) / 2);
}

// A tick that comes late, or a correction, gives all older ones other numbers.
void TableRecords::FindHeldTick() {
    if (m_mode != TableMode::TimeAndSales || m_heldTop != m_shownTop || !m_rows[0].exists) return;
    const auto key = [](const ETrade& tick) {
        return std::tuple(tick.dwTime, tick.ySeconds, tick.wFlags & kTradeKind, tick.lPrice, tick.dwSize);
    };
    const ETrade& held = m_rows[0].tick;
    ETrade tick;
    if (m_set->GetRecTrade(m_shownTop, &tick) && key(tick) == key(held)) return;
    const ETime time = held.GetETime();
    for (int32_t record = m_set->GetIndex(time.GetValue(), nullptr); m_set->GetRecTrade(record, &tick) && tick.GetETime() == time;
         --record) {
        if (key(tick) != key(held)) continue;
        m_heldTop = record;
        return;
    }
}

// The set slides with every new record, so a table that stands still takes it back.
void TableRecords::PlaceWindow() {
    const auto loaded = Loaded();
    int32_t first = 0, last = 0;
    if (!loaded || !m_set->GetRecRange(&first, &last)) return;
    const int32_t top = std::min(m_heldTop.value_or(loaded->last), loaded->last);
    m_placing = true;
    if (top != last) m_set->Scroll(top - last, top != m_shownTop);
    m_placing = false;
    m_shownTop = top;

    if (top >= Loaded().value_or(*loaded).first || m_set->IsRequestPending()) return;
    ScrollToOldest(); // the history does not reach back so far
    PlaceWindow();
}

// ---- Rows

void TableRecords::Read() {
    FindHeldTick();
    PlaceWindow();
    const CTRecordSetLocker lock(m_set.get());
    const auto loaded = Loaded();
    m_rows.resize(size_t(m_wholeRows) + 1);
    for (int line = 0; TableRow & row : m_rows) {
        row.record = RecordAt(line++);
        row.exists = loaded && loaded->Contains(row.record);
        ReadRow(row);
    }
}

const TableRow& TableRecords::Row(int line) const { return m_rows[std::min(size_t(line), m_rows.size() - 1)]; }

void TableRecords::ReadRow(TableRow& row) const {
    const auto kinds = ColumnKinds(m_mode);
    ETrade& tick = row.tick;
    if (row.exists && m_mode == TableMode::TimeAndSales) row.exists = m_set->GetRecTrade(row.record, &tick);
    row.texts.resize(kinds.size());
    for (size_t i = 0; i < kinds.size(); ++i) {
        if (kinds[i].rule == TableColumnKind::kIndex)
            row.texts[i] = std::to_string(row.record);
        else
            row.texts[i] = row.exists ? TextOf(kinds[i], m_fields[i], row.record, tick) : "";
        if (row.exists && kinds[i].rule == TableColumnKind::kPrice)
            row.fractional = IsFractionalPriceType(m_mode == TableMode::Bars ? m_set->GetPriceType(m_fields[i]) : tick.yPriceType);
    }
}

std::string TableRecords::TextOf(const TableColumnKind& kind, int16_t field, int32_t record, const ETrade& tick) const {
    static constexpr const char* kWeekdays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    switch (kind.rule) {
    case TableColumnKind::kDate: {
        int year, month, day;
        ShownTimeOf(*m_set, record).GetYMD(year, month, day);
        return Format("%02d/%02d/%02d", month, day, year % 100);
    }
    case TableColumnKind::kTime: {
        uint32_t open = 0;
        int hours, minutes, seconds;
        if (!m_set->GetETime(record, TRecordSet::OpenTime, &open)) return "";
        ToDisplayTime(open).GetHMS(hours, minutes, seconds);
        return m_mode == TableMode::Bars ? Format("%02d:%02d", hours, minutes)
                                         : Format("%02d:%02d:%02d", hours, minutes, int(tick.ySeconds));
    }
    case TableColumnKind::kWeekday: return kWeekdays[ShownTimeOf(*m_set, record).GetDayOfWeek()];
    default: break;
    }
    // Bars may be there before the quote that tells how their prices are written.
    if (double price = 0; kind.rule == TableColumnKind::kPrice && m_set->GetPriceType(field) == kPriceUndefined) {
        std::string decimals = m_set->GetRecDouble(record, field, &price) ? PriceDoubleToText(price, kPriceDecimal4) : "";
        TrimTrailingZeros(decimals);
        return decimals;
    }
    char text[128] = "";
    if (!m_set->GetRecString(record, field, text, sizeof text)) return "";
    return kind.rule == TableColumnKind::kPrice ? WithCurrencyDecimals(text, m_symbol, m_set->GetPriceType(field)) : text;
}

// ---- Times

std::optional<int32_t> TableRecords::RecordFrom(ETime time) const {
    const auto loaded = Loaded();
    if (!loaded) return {};
    // A tick is a moment, and several may share it: the first follows the last of the moment before.
    const bool ticks = m_mode == TableMode::TimeAndSales;
    const int32_t record = m_set->GetIndex((ticks ? time - 1 : time).GetValue(), nullptr);
    uint32_t close = 0;
    if (record == kNoRecord || !m_set->GetETime(record, TRecordSet::CloseTime, &close)) return {};
    const bool isOver = ticks ? close < time : close <= time;
    if (record + isOver > loaded->last) return {};
    return record + isOver;
}

std::optional<RecordSpan> TableRecords::RecordsBetween(ETime begin, ETime end) const {
    const auto first = RecordFrom(begin);
    if (!first) return {};
    end = std::max(end, begin + 1);
    int32_t last = std::min(m_set->GetIndex((end - 1).GetValue(), nullptr), Loaded()->last);
    if (uint32_t open = 0; m_set->GetETime(last, TRecordSet::OpenTime, &open) && open >= end) --last;
    if (last < *first) return {};
    return RecordSpan{*first, last};
}
