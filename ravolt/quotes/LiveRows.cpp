#include "ravolt/quotes/LiveRows.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "ravolt/quotes/FieldText.h"

#include <algorithm>
#include <utility>

namespace {

using Place = std::optional<std::list<LiveRow*>::iterator>;

void Leave(std::list<LiveRow*>& list, Place& place) {
    if (place) list.erase(*place);
    place.reset();
}

void ReadPivots(const SnapshotSet& set, Pivots& pivots) {
    pivots.Compute(set.RetDouble(Snap::Open), set.RetDouble(Snap::High), set.RetDouble(Snap::Low), set.RetDouble(Snap::Last));
}

} // namespace

LiveRow::LiveRow(LiveRows& rows) : m_rows(rows), m_amongAll(rows.m_all.insert(rows.m_all.end(), this)) {}

LiveRow::~LiveRow() {
    DeleteSet();
    m_rows.m_all.erase(m_amongAll);
}

bool LiveRow::Open(const std::string& expression, bool createSet) {
    DeleteSet();
    m_expression = expression;
    m_pivots = {};
    if (createSet && Restore()) return true;
    OnSetChanged();
    return !createSet;
}

void LiveRow::Release() {
    if (!m_set) return;
    m_expression = LiveRow::GetExpr(true);
    DeleteSet();
    OnSetChanged();
}

bool LiveRow::Restore() {
    if (m_set) return true;
    if (m_expression.empty() || !pArkwellClient) return false;
    m_set = pArkwellClient->CreateSnapshotSet(m_expression.c_str());
    if (!m_set) return false;
    m_set->SetSink(this);
    m_set->Init();
    for (const FieldId field : m_rows.m_serverFields) m_set->SubscribeServerDefinedField(field);
    ReadPivots(*m_set, m_pivots);
    OnSetChanged();
    return true;
}

void LiveRow::Refresh() {
    if (!m_set) return;
    m_set->Init();
    m_set->RequestChunkData();
}

void LiveRow::DeleteSet() {
    Leave(m_rows.m_pending, m_amongPending);
    Leave(m_rows.m_flashing, m_amongFlashing);
    m_pending.Clear();
    m_flashing.Clear();
    m_known.clear();
    if (!m_set) return;
    for (const FieldId field : m_rows.m_serverFields) m_set->UnsubscribeServerDefinedField(field);
    pArkwellClient->DeleteSnapshotSet(std::exchange(m_set, nullptr));
}

// The service writes the symbols that it knows. A formula, which has no quote, it would make a mere list of its operands.
std::string LiveRow::GetExpr(bool full) const {
    char text[kLongestText];
    if (!m_set || m_set->GetSymbolStatus() != SymbolStatus::Known || !m_set->GetExpr(text, sizeof text, full, nullptr)) return m_expression;
    const std::string_view expression = text;
    return expression.size() + 1 < sizeof text ? std::string(expression) : m_expression; // a cut one would be another symbol
}

std::string LiveRow::GetTitle() const {
    char text[kLongestText];
    return m_set && m_set->GetTitle(text, sizeof text) ? text : "";
}

void LiveRow::MarkChanged(FieldId field) {
    m_pending.Add(field);
    m_rows.NoteChange(*this);
}

void LiveRow::OnUpdate(SnapshotSet*, uint8_t count, const uint8_t* ids) {
    if (count == 0) return;
    for (const uint8_t id : std::span(ids, count)) m_pending.Add(id);
    m_rows.NoteChange(*this);
}

// Quotes also tell values that they had before, and those that a window has just asked for.
void LiveRow::FindNews(const FieldChangeSet& changed) {
    constexpr SortKey kNothing;
    m_news.Clear();
    for (const FieldId field : m_rows.m_shownFields) {
        if (!changed.Contains(field)) continue;
        SortKey value = FindQuoteField(field).IsSortable() ? FieldSortKey(*this, field) : SortKey(ScreenText(*this, field, {}).text);
        const SortKey before = std::exchange(m_known[field], value);
        if (before != kNothing && value != kNothing && before != value) m_news.Add(field);
    }
}

// LiveRows

void LiveRows::NoteChange(LiveRow& row) {
    if (!row.m_amongPending) row.m_amongPending = m_pending.insert(m_pending.end(), &row);
    m_onChange();
}

void LiveRows::SetShownFields(std::span<const FieldId> fields) {
    m_shownFields.assign(fields.begin(), fields.end());
    std::ranges::sort(m_shownFields);
    m_shownFields.erase(std::unique(m_shownFields.begin(), m_shownFields.end()), m_shownFields.end());
    std::vector<FieldId> wanted, added, dropped;
    std::ranges::copy_if(m_shownFields, std::back_inserter(wanted), IsServerDefinedQuoteField);
    if (wanted == m_serverFields) return;
    std::ranges::set_difference(wanted, m_serverFields, std::back_inserter(added));
    std::ranges::set_difference(m_serverFields, wanted, std::back_inserter(dropped));
    m_serverFields = std::move(wanted);
    for (const LiveRow* row : m_all) {
        if (!row->m_set) continue;
        for (const FieldId field : dropped) row->m_set->UnsubscribeServerDefinedField(field);
        for (const FieldId field : added) row->m_set->SubscribeServerDefinedField(field);
    }
}

void LiveRows::Pump(uint32_t now, const Visitor& visit) {
    // Rows that the visitor changes wait for the next pump, so that this one ends.
    for (size_t left = m_pending.size(); left > 0 && !m_pending.empty(); --left) {
        LiveRow& row = *m_pending.front();
        Leave(m_pending, row.m_amongPending);
        FieldChangeSet changed = std::exchange(row.m_pending, {});
        if (row.m_set
            && (changed.Contains(Snap::Last) || changed.Contains(Snap::Open) || changed.Contains(Snap::High)
                || changed.Contains(Snap::Low))) {
            ReadPivots(*row.m_set, row.m_pivots);
            for (const FieldId field : {Field::Tidx, Field::Kod, Field::Tkod}) changed.Add(field);
        }
        if (changed.Contains(Snap::Symbol)) changed.Add(Field::Exchange);
        if (changed.Contains(Snap::Last)) changed.Add(Field::PriceType);
        row.ApplyChanges(changed);
        row.FindNews(changed);
        if (row.m_flashing.Merge(row.m_news)) { // a field that flashes already does not make the flash longer
            row.m_flashEnd = now + kFlashMs;
            Leave(m_flashing, row.m_amongFlashing);
            row.m_amongFlashing = m_flashing.insert(m_flashing.end(), &row);
        }
        visit(row, changed);
    }
}

void LiveRows::ExpireFlashes(uint32_t now, const Visitor& visit) {
    while (!m_flashing.empty() && TickDiff(now, m_flashing.front()->m_flashEnd) > 0) {
        LiveRow& row = *m_flashing.front();
        Leave(m_flashing, row.m_amongFlashing);
        visit(row, std::exchange(row.m_flashing, {}));
    }
}
