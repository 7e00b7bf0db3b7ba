// A copy of all preferences, which a page edits. Nothing of it reaches the program before Commit.
#pragma once
#include "platform/ui/include/DlgRows.h"
#include "ravolt/base/PreferenceTable.h"

#include <vector>

class PreferenceDraft {
public:
    PreferenceDraft();

    template <class T, class Owner> T& operator[](T Owner::*member) { return std::get<T>(m_values[PreferenceIndex(member)]); }
    void Revert() { m_values = m_opening; }

    // Puts into force and stores what was edited, and only that: others may have changed the rest meanwhile. Answers the effects due.
    [[nodiscard]] uint32_t Commit();

private:
    std::vector<Preference::Value> m_opening, m_committed, m_values; // by row
};

// The field of a dialog row whose record is a draft.
template <class T, class Owner> DlgField Drafted(T Owner::*member) {
    return [member](PreferenceDraft& draft) -> T& { return draft[member]; };
}

void RunPreferenceEffects(uint32_t effects);
