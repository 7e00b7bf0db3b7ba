#include "client/operators/lists/OpHeadlines.h"

#include "client/operators/OperatorTypes.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

static OperatorMakerFor<OpHeadlines> s_maker(OP_HEADLINES);

OpHeadlines::OpHeadlines(uint16_t type, SessionServices& session) : Operator(type, session) {
    OutputDebugString("OpHeadlines::OpHeadlines\n");
}

OpHeadlines::~OpHeadlines() {
    OutputDebugString("OpHeadlines::~OpHeadlines\n");
    while (m_sets.Count()) delete m_sets.All().back(); // which detaches it
}

void OpHeadlines::Dump(std::string& text) const {
    Operator::Dump(text);
    const std::lock_guard lock(m_numbersLock);
    text += Format(" sets=%d new=%d earlier=%d", m_sets.Count(), m_newNumbers.size(), m_earlierNumbers.size());
}

bool OpHeadlines::Parse(const OpRequest& request) {
    m_request = request;
    return true;
}

int OpHeadlines::Compare(const Operator& other) const {
    const uint32_t ours = m_request.GetSymbolAtom(), theirs = other.GetRequest().GetSymbolAtom();
    return ours < theirs ? -1 : ours > theirs;
}

bool OpHeadlines::OnMsgDataRcv(uint8_t, const void* data, uint32_t length) {
    OutputDebugString(Format("OpHeadlines::OnMsgDataRcv size = %d\n", m_sets.Count()));
    m_sets.ForEach(*this, [&](HeadlineSet& set) { set.SkDataChange(data, int(length)); });
    return true;
}

bool OpHeadlines::DetachHeadlineSet(HeadlineSet* set) {
    OutputDebugString("OpHeadlines::DetackHeadlineSet\n");
    const bool found = m_sets.Contains(set);
    m_sets.Remove(set);
    return found;
}

void OpHeadlines::OnNewHeadline(uint32_t number) {
    const std::lock_guard lock(m_numbersLock);
    m_newNumbers.push_back(number);
}

void OpHeadlines::OnEarlierHeadline(uint32_t number) {
    const std::lock_guard lock(m_numbersLock);
    m_earlierNumbers.push_back(number);
}
