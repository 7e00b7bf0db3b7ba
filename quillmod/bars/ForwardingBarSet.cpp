#include "quillmod/bars/ForwardingBarSet.h"

void ForwardingBarSet::Lock() const {
    if (m_inner && !IsSingleThreaded()) m_inner->Lock();
}

void ForwardingBarSet::Unlock() const {
    if (m_inner && !IsSingleThreaded()) m_inner->Unlock();
}
