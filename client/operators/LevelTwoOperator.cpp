#include "client/operators/LevelTwoOperator.h"

static constexpr uint32_t kKeepMs = 100; // a host that shows another symbol deletes its set and makes the next one

bool LevelTwoOperator::AttachSet(LevelIISet* set) {
    OnUserAttached(m_sets.Add(set));
    return true;
}

void LevelTwoOperator::DetachSet(LevelIISet* set) {
    if (m_sets.Remove(set) == 0) m_deleteTimer.Start(kKeepMs);
}

void LevelTwoOperator::NotifySets(int code, int side, int32_t position, int32_t flags) {
    m_sets.ForEach(*this, [&](LevelIISet& set) { set.Notify(code, side, position, flags); });
}
