#include "ravolt/base/CaptionBarControl.h"

#include "platform/core/include/Services.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Wnd.h"

void CaptionBarControl::Redraw() {
    if (m_owner && m_owner->m_hWnd) m_owner->SendMessage(WM_NCPAINT, 1);
}

// Drawn twice, the half transparent ground stands out.
void CaptionBarControl::DrawPressed() {
    const CBitmap* bitmap = GetBitmap(false);
    if (!m_owner || !bitmap) return;
    CWindowDC dc(m_owner);
    dc.DrawBitmap(m_left, m_top, *bitmap);
}

CBC4State::CBC4State(UINT firstBitmap) : m_firstBitmap(firstBitmap) {
    if (const CBitmap* first = LoadBitmap(firstBitmap)) m_size = first->Size();
}

const CBitmap* CBC4State::GetBitmap(bool active) const { return LoadBitmap(m_firstBitmap + UINT(!active && m_state == 1 ? 3 : m_state)); }

void CBC4State::Advance() { SetState(m_state < 2 ? m_state + 1 : 0); }

void CBC4State::SetState(int state) {
    m_state = state >= 0 && state <= 3 ? state : 1;
    Redraw();
}

// Red: never; blue and yellow: calls and puts; empty: when active; green: always.
constexpr CCBNState::Entry kSymbolStates[] = {{161, 0}, {305, 4}, {306, 5}, {162, 1}, {163, 2}};
constexpr CCBNState::Entry kIntervalStates[] = {{165, 0}, {167, 2}, {166, 1}, {168, 3}};

CCBNState::CCBNState(UINT table) : m_entries(kSymbolStates) {
    if (table == 165)
        m_entries = kIntervalStates;
    else if (table != 161)
        ReportCheck(__FILE__, __LINE__, __func__, "table == 161 || table == 165");
    if (const CBitmap* first = LoadBitmap(m_entries[0].bitmap)) m_size = first->Size();
}

const CBitmap* CCBNState::GetBitmap(bool) const { return LoadBitmap(m_entries[m_current].bitmap); }
int CCBNState::GetState() const { return m_entries[m_current].code; }

void CCBNState::Advance() {
    m_current = (m_current + 1) % m_entries.size();
    Redraw();
}

void CCBNState::SetState(int code) {
    m_current = 0;
    for (size_t i = 0; i < m_entries.size(); ++i)
        if (m_entries[i].code == code) m_current = i;
    Redraw();
}
