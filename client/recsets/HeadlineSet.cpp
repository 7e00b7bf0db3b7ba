#include "client/include/HeadlineSet.h"

#include "client/operators/lists/OpHeadlines.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

HeadlineSet::HeadlineSet(OpHeadlines& source) : m_operator(&source) { source.AttachHeadlineSet(this); }

HeadlineSet::~HeadlineSet() {
    if (m_operator) m_operator->DetachHeadlineSet(this);
}

bool HeadlineSet::SkDataChange(const void* message, int size) {
    OutputDebugString(Format("HeadlineSet::SkDataChange size %d\n", size));
    if (m_sink) m_sink->OnChange(this, message, size);
    return true;
}
