#include "ravolt/quotes/LabelledQuote.h"

#include "client/include/QuoteAge.h"
#include "platform/core/include/Clock.h"
#include "ravolt/base/FrameCalls.h"

#include <algorithm>
#include <utility>

LabelledQuote::LabelledQuote(Listener listener) : m_listener(std::move(listener)), m_wasReady(Frame().IsReady()) {}

bool LabelledQuote::Open(const std::string& expression, int32_t storedLastDay) {
    m_markEnds.clear();
    m_row.emplace(m_rows).KeepLastDay(storedLastDay);
    return m_row->Open(expression, !m_row->HasExpired());
}

void LabelledQuote::OnChange() {
    const uint32_t now = GetTickCount();
    m_rows.Pump(now, [&](LiveRow& row, const FieldChangeSet& changed) {
        for (FieldId field = 0; field <= kLastServerDefinedField; ++field)
            if (row.GetNews().Contains(field)) m_markEnds[field] = now + LiveRows::kFlashMs;
        m_listener(changed.Contains(Snap::ClearDown) ? FieldChangeSet::All() : changed);
    });
}

void LabelledQuote::ExpireFlashes(uint32_t now) {
    const bool ready = Frame().IsReady();
    FieldChangeSet stale = std::exchange(m_wasReady, ready) != ready ? FieldChangeSet::All() : FieldChangeSet();
    if (m_row->FollowDay()) stale = FieldChangeSet::All();
    stale.Add(Snap::SinceTrade);
    std::erase_if(m_markEnds, [&](const auto& mark) {
        const bool over = TickDiff(now, mark.second) > 0;
        if (over) stale.Add(mark.first);
        return over;
    });
    m_listener(stale);
}

GridCell LabelledQuote::ValueCell(FieldId field, const LabelledLook& look) const {
    const GridColors& colors = look.colors;
    FieldText shown = m_row->GetSet() ? ScreenText(*m_row, field, look.style) : FieldText();
    CellColors cell{colors.text, shown.text.empty() ? colors.empty : colors.back};
    if (!Frame().IsReady() || !IsFollowed(m_row->GetSet())) {
        cell = NotReady(cell);
    } else {
        switch (shown.AccentOf(field, m_markEnds.contains(field))) {
        case Accent::None: break;
        case Accent::Change: cell = colors.Highlighted(cell, colors.change); break;
        case Accent::High: cell = colors.Highlighted(cell, colors.high); break;
        case Accent::Low: cell = colors.Highlighted(cell, colors.low); break;
        }
    }
    return {std::move(shown.text), cell, shown.fraction && look.alignFractions ? CellAlign::Fraction : CellAlign::Right};
}

int LabelledQuote::LabelWidth(const CellPainter& painter, FieldId field, bool abbreviated) {
    const std::string_view label = FindQuoteField(field).Title(abbreviated);
    return label.empty() ? 0 : painter.Width(label) + 2 * CellPainter::kPadding;
}

void LabelledQuote::Draw(CellPainter& painter, const CRect& rect, FieldId field, const LabelledLook& look, int columnLabelWidth) const {
    const GridCell value = ValueCell(field, look);
    const int label = LabelWidth(painter, field, look.abbreviations);
    const int room = rect.Width() - painter.Width(value.text) - CellPainter::kPadding - 1;
    if (label == 0 || label > room) return painter.Draw(rect, value);
    const int split = rect.left + std::clamp(columnLabelWidth, label, room);
    painter.Draw({rect.left, rect.top, split, rect.bottom},
                 {FindQuoteField(field).Title(look.abbreviations), {look.colors.labelText, look.colors.labelBack}, CellAlign::Left});
    painter.Draw({split, rect.top, rect.right, rect.bottom}, value);
}
