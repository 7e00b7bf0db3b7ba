#include "daskel/delivery/DdeLink.h"

#include "daskel/delivery/ListWalk.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Bytes.h"

namespace {

constexpr size_t kLongestUpdate = 1000, kMostPending = 30000;
constexpr size_t kLengthAt = 4, kCountAt = 8; // in the head of a flat block

bool IsWholeBlock(std::string_view data) { return data.size() >= kBlockHeadSize && Get32le(&data[kLengthAt]) == data.size(); }

} // namespace

CDdeActive::CDdeActive(const DdeTransaction& start, std::string_view topicName, bool binary)
    : conversation(start.conversation), topic(start.topic), item(start.item), m_format(start.format), m_topicName(topicName),
      m_binary(binary), m_accumulates(IsWholeRecordTopic(topicName)) {}

CDdeActive::~CDdeActive() = default;

bool CDdeActive::Is(const DdeTransaction& call) const {
    return call.conversation == conversation && call.topic == topic && call.item == item && call.format == m_format;
}

bool CDdeActive::HasRoom() const { return m_accumulates ? m_pending.size() + kLongestUpdate <= kMostPending : !HasPending(); }

void CDdeActive::Update(const CND& db, const DdeSubject& subject, CDdeDiag& diag) {
    std::string data = MakeVeskItems(db, subject, m_topicName, m_binary);
    if (data.empty() || data.size() > kLongestUpdate) return;
    if (m_accumulates && HasPending() && m_pending.size() + data.size() <= kMostPending) {
        m_updates += Append(data);
        return;
    }
    if (HasPending()) {
        ++diag.lostPosts;
        if (m_accumulates) diag.droppedUpdates += m_updates;
    }
    m_pending = std::move(data);
    m_updates = 1;
}

// Binary updates become groups of one flat block.
bool CDdeActive::Append(std::string_view data) {
    if (!m_binary) {
        m_pending += data;
        return true;
    }
    if (!IsWholeBlock(m_pending) || !IsWholeBlock(data)) return false;
    m_pending += data.substr(kBlockHeadSize);
    Put32le(&m_pending[kLengthAt], uint32_t(m_pending.size()));
    Put32le(&m_pending[kCountAt], Get32le(&m_pending[kCountAt]) + Get32le(&data[kCountAt]));
    return true;
}

std::string CDdeActive::Fetch(CDdeDiag& diag) {
    diag.deliveredUpdates += std::exchange(m_updates, 0);
    return std::exchange(m_pending, {});
}
