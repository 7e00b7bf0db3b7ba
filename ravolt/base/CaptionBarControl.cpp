#include "ravolt/base/CaptionBarControl.h"

#include "platform/ui/include/DC.h"
#include "platform/ui/include/Wnd.h"
#include "ravolt/base/ExprLink.h"

constexpr char kNever[] = "link-never", kWhenActive[] = "link-when-active", kAlways[] = "link-always", kIdle[] = "link-idle";
constexpr int kWordLeft = 17; // behind the lamp

constexpr int kLinkIdle = 3;

CaptionBarControl::CaptionBarControl(LinkButton link) : m_link(link) {
    if (const CBitmap* picture = LoadBitmap(kNever)) m_size = picture->Size();
}

void CaptionBarControl::Draw(CDC& dc) const {
    const CBitmap* picture = GetBitmap(false);
    if (!picture) return;
    dc.DrawBitmap(m_left, m_top, *picture);
    const CSelect font(dc, GetStatusFont());
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextColor(GetSysColor(picture == LoadBitmap(kIdle) ? COLOR_INACTIVECAPTIONTEXT : COLOR_CAPTIONTEXT));
    CRect place{m_left + kWordLeft, m_top, m_left + m_size.cx, m_top + m_size.cy};
    dc.DrawText(m_link == LinkButton::Symbol ? "Sym" : "Intv", place, DT_SINGLELINE | DT_VCENTER);
}

std::string CaptionBarControl::GetHint() const {
    const bool symbol = m_link == LinkButton::Symbol;
    switch (GetState()) {
    case kLinkWhenActive:
        return symbol ? "Takes the symbol from the bar while it is the active window"
                      : "Takes the interval from the bar while it is the active window";
    case kLinkAlways:
        return symbol ? "Always takes the symbol from the bar, and follows clicks in quote sheets"
                      : "Always takes the interval from the bar";
    case kLinkCalls: return "Shows the call that is selected in an option montage";
    case kLinkPuts: return "Shows the put that is selected in an option montage";
    default: return symbol ? "Keeps its symbol" : "Keeps its interval";
    }
}

void CaptionBarControl::Redraw() {
    if (m_owner && m_owner->m_hWnd) m_owner->SendMessage(WM_NCPAINT, 1);
}

// Drawn twice, the half transparent ground stands out.
void CaptionBarControl::DrawPressed(CDC& dc) const {
    Draw(dc);
    Draw(dc);
}

const CBitmap* CBC4State::GetBitmap(bool) const {
    const char* const pictures[] = {kNever, kWhenActive, kAlways, kIdle};
    return LoadBitmap(pictures[m_state]);
}

void CBC4State::Advance() { SetState(m_state < 2 ? m_state + 1 : 0); }

void CBC4State::SetState(int state) {
    m_state = state >= 0 && state <= 3 ? state : 1;
    Redraw();
}

constexpr CCBNState::Entry kSymbolStates[] = {
    {kNever, kLinkNever}, {"link-calls", kLinkCalls}, {"link-puts", kLinkPuts}, {kWhenActive, kLinkWhenActive}, {kAlways, kLinkAlways}};
constexpr CCBNState::Entry kIntervalStates[] = {
    {kNever, kLinkNever}, {kAlways, kLinkAlways}, {kWhenActive, kLinkWhenActive}, {kIdle, kLinkIdle}};

CCBNState::CCBNState(LinkButton link) : CaptionBarControl(link), m_entries(kSymbolStates) {
    if (link == LinkButton::Interval) m_entries = kIntervalStates;
    CCBNState::SetState(kLinkWhenActive); // as a new window is linked
}

const CBitmap* CCBNState::GetBitmap(bool) const { return LoadBitmap(m_entries[m_current].picture); }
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
