#include "ravolt/settings/PreferenceDraft.h"

#include "platform/ui/include/MDIFrameWnd.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/messages.h"

PreferenceDraft::PreferenceDraft() {
    for (const PreferenceRow& row : PreferenceRows()) m_opening.push_back(row.Get());
    m_values = m_committed = m_opening;
}

uint32_t PreferenceDraft::Commit() {
    uint32_t effects = kNoEffect;
    for (size_t i = 0; i < m_values.size(); ++i) {
        if (m_values[i] == m_committed[i]) continue;
        const PreferenceRow& row = PreferenceRows()[i];
        row.Set(m_values[i]);
        row.Store();
        effects |= row.effects;
    }
    m_committed = m_values;
    return effects;
}

void RunPreferenceEffects(uint32_t effects) {
    if (CWnd* frame = Frame().GetFrameWindow(); frame && effects) frame->SendMessage(WM_PREFERENCES_CHANGED, effects);
}
