#include "quillmod/news/NewsTransaction.h"

#include "platform/core/include/Text.h"

#include <algorithm>
#include <atomic>

// ---- Headlines

CNewsHeadline::CNewsHeadline(HeadlineRecord record, std::weak_ptr<CNewsTransaction> transaction, std::weak_ptr<StoryRequests> stories)
    : m_record(std::move(record)), m_symbols(Split(m_record.symbols, ' ', false)), m_transaction(std::move(transaction)),
      m_stories(std::move(stories)) {}

CNewsHeadline::~CNewsHeadline() {
    if (const auto stories = m_stories.lock()) stories->Cancel(m_requester);
}

const char* CNewsHeadline::GetStory() {
    if (!m_record.story.HasStory()) return "No Story";
    if (!m_story.empty()) return m_story.c_str();
    if (const auto stories = m_stories.lock(); stories && !m_requester)
        m_requester = stories->Ask(m_record.story, [this](const auto& text) { OnStory(text); });
    return nullptr;
}

void CNewsHeadline::OnStory(const std::optional<std::string>& text) {
    m_requester = 0;
    if (!text) return;
    m_story = *text;
    if (const auto transaction = m_transaction.lock()) transaction->TellStory(*this);
}

void CNewsHeadline::GetStoryId(uint16_t* first, uint32_t* second) const {
    if (first) *first = m_record.story.first;
    if (second) *second = m_record.story.second;
}

const char* CNewsHeadline::GetSymbol(int index) const {
    return index >= 0 && index < GetSymbolCount() ? m_symbols[size_t(index)].c_str() : "";
}

// ---- Transactions

static int32_t NextTransactionId() { // 0 stands for live headlines
    static std::atomic<uint32_t> made = 0;
    return int32_t(made++ % INT32_MAX) + 1;
}

static void InsertByAge(std::vector<std::unique_ptr<CNewsHeadline>>& list, std::unique_ptr<CNewsHeadline> headline) {
    const auto older = std::ranges::upper_bound(list, headline->GetSortValue(), std::greater(), &CNewsHeadline::GetSortValue);
    list.insert(older, std::move(headline));
}

CNewsTransaction::CNewsTransaction(NewsQuery query, INewsListener* listener, std::weak_ptr<StoryRequests> stories)
    : m_query(std::move(query)), m_listener(listener), m_stories(std::move(stories)), m_id(NextTransactionId()) {}

bool CNewsTransaction::Ask(tolbrin::Handle feed, const std::vector<std::string>& knownServices) {
    m_state = State::Asked;
    m_outstanding = 0;
    // A question that finds the connection gone counts too: the next connection asks them all again.
    for (const NewsQuestion& question : m_query.Questions(knownServices))
        m_outstanding += m_query.Ask(feed, question, m_id) != tolbrin::kRefused;
    return m_outstanding > 0;
}

void CNewsTransaction::ForgetQuestions() {
    if (m_state == State::Asked && m_outstanding > 0) m_state = State::Unasked;
}

void CNewsTransaction::Offer(const HeadlineRecord& record) {
    const bool isFull = !record.form->isNewer && record.transaction && m_query.maximum > 0 && GetCount() >= m_query.maximum;
    if (!m_listener || isFull || !m_query.Passes(record)) return;
    if (record.story.HasStory() && !m_seen.insert(record.story).second) return;

    auto headline = std::make_unique<CNewsHeadline>(record, weak_from_this(), m_stories);
    if (!record.form->isNewer) {
        CNewsHeadline* const kept = headline.get();
        InsertByAge(m_kept, std::move(headline));
        m_listener->OnHeadline(this, kept);
    } else if (m_query.realTime)
        m_listener->OnHeadline(this, headline.release());
    else
        InsertByAge(m_received, std::move(headline));
}

void CNewsTransaction::OnAnswerEnded() {
    if (m_state == State::Asked && --m_outstanding == 0) Complete();
}

void CNewsTransaction::Complete() {
    m_state = State::Complete;
    if (m_query.maximum >= 0 && std::ssize(m_received) > m_query.maximum) m_received.resize(size_t(m_query.maximum));
    for (auto& headline : std::exchange(m_received, {})) InsertByAge(m_kept, std::move(headline));
    if (m_listener) m_listener->OnHeadlinesComplete(this);
}

void CNewsTransaction::TellStory(CNewsHeadline& headline) {
    if (m_listener) m_listener->OnHeadlineStory(this, &headline);
}

INewsHeadline* CNewsTransaction::GetHeadline(int index) const {
    return index >= 0 && index < GetCount() ? m_kept[size_t(index)].get() : nullptr;
}
