#include "quillmod/news/NewsMgr.h"

#include "quillmod/feeds/FeedOwner.h"

#include <algorithm>

namespace {

// Where an answer may be empty, a single record only marks its end.
enum Kind { kServices = 5, kStory = 10, kOlder = 31, kOlderOrEmpty = 34, kNewer = 72, kNewerOrEmpty = 74 };

uint32_t Timeout(FeedOwner& manager, int setting) {
    constexpr int32_t kUsualMs = 1000;
    int32_t ms = 0;
    return uint32_t(manager.GetIntSetting(setting, &ms) && ms > 0 ? ms : kUsualMs);
}

// The host doesn't know its transaction before the request has returned.
class CompleteLater : public DeferredCall {
public:
    explicit CompleteLater(std::weak_ptr<CNewsTransaction> transaction) : m_transaction(std::move(transaction)) {}
    void Run() override {
        if (const auto transaction = m_transaction.lock()) transaction->Complete();
    }

private:
    const std::weak_ptr<CNewsTransaction> m_transaction;
};

} // namespace

CNewsMgr::CNewsMgr(FeedOwner& manager, std::string server, std::string user, std::string password)
    : CFeedMgr(manager, std::move(server), std::move(user), std::move(password), "NewsMgr"),
      m_timeouts{Timeout(manager, kSettingNewsConnectTimeout), Timeout(manager, kSettingNewsReceiveTimeout)} {}

CNewsMgr::~CNewsMgr() { EndAll(); }

int CNewsMgr::GetFeedKind() const { return kFeedNews; }

// What hosts still hold stays readable, but tells nothing any more.
void CNewsMgr::EndAll() {
    for (const Transaction& transaction : std::exchange(m_transactions, {})) {
        transaction->Release();
        m_manager.KeepUntilEnd(transaction);
    }
    for (const auto& [key, story] : std::exchange(m_stories, {})) {
        story->Release();
        m_manager.KeepUntilEnd(story);
    }
}

int CNewsMgr::Disconnect() {
    CloseConnection();
    EndAll();
    ReportStatus(kStatusDisconnected, 0);
    return 0;
}

int CNewsMgr::OnMessage(int kind, int sub, const char*, int, const void* data, int length) {
    if (TakeConnectionNotice(kind, sub)) return 0;
    const std::span bytes(static_cast<const uint8_t*>(data), size_t(std::max(length, 0)));
    switch (kind) {
    case kServices:
        m_services.AddLines(std::string(bytes.begin(), bytes.end()));
        AskUnasked();
        break;
    case kStory: m_storyRequests->OnNotice(bytes); break;
    case kOlder:
    case kOlderOrEmpty: OnHeadlines(kOlderHeadlines, bytes, kind == kOlderOrEmpty); break;
    case kNewer:
    case kNewerOrEmpty: OnHeadlines(kNewerHeadlines, bytes, kind == kNewerOrEmpty); break;
    }
    return 0;
}

// What waited is sent before the hosts hear of the connection, since what they ask for then goes out by itself.
void CNewsMgr::OnConnected() {
    const auto live = std::ranges::find_if(m_transactions, [](const Transaction& each) { return each->Query().realTime; });
    if (live != m_transactions.end()) FollowLive((*live)->Query(), kOlderHeadlines);
    for (const Transaction& transaction : m_transactions) transaction->ForgetQuestions();
    AskUnasked();
    m_storyRequests->AskAllAgain();
    ReportStatus(kStatusConnected, 0);
}

// ---- Headlines

INews* CNewsMgr::RequestHeadlines(NewsQuery query, INewsListener* listener) {
    if (!IsConnected() || !listener) return nullptr;
    if (query.realTime) FollowLive(query, kNewerHeadlines);
    m_transactions.push_back(std::make_shared<CNewsTransaction>(std::move(query), listener, m_storyRequests));
    AskUnasked();
    return m_transactions.back().get();
}

// The feed sends all live headlines; each transaction picks its own.
void CNewsMgr::FollowLive(const NewsQuery& query, const HeadlineForm& form) const {
    query.Ask(GetHandle(), {.kind = tolbrin::kNewsLive, .most = std::max(query.maximum, 0)}, 0, form);
}

void CNewsMgr::AskUnasked() {
    for (const Transaction& transaction : m_transactions) {
        if (!transaction->IsUnasked() || (transaction->Query().AsksEveryService() && !m_services.IsAnnounced())) continue;
        if (!transaction->Ask(GetHandle(), m_services.Codes())) m_manager.AddDeferredCall(std::make_unique<CompleteLater>(transaction));
    }
}

void CNewsMgr::OnHeadlines(const HeadlineForm& form, std::span<const uint8_t> data, bool mayBeEmpty) {
    std::vector<HeadlineRecord> records;
    for (const size_t size = form.layout.size; data.size() >= size; data = data.subspan(size)) records.emplace_back(form, data.first(size));
    if (records.empty()) return;
    const int32_t id = records[0].transaction;
    const bool endsAnswer = id && records[0].isLast;
    if (mayBeEmpty && records.size() == 1) records.clear();

    for (const Transaction& transaction : std::vector(m_transactions)) {
        if (id ? transaction->Id() != id : !transaction->Query().realTime) continue;
        for (const HeadlineRecord& record : records) transaction->Offer(record);
        if (endsAnswer) transaction->OnAnswerEnded();
    }
}

void CNewsMgr::ReleaseHeadlines(INews* news) {
    const auto found = std::ranges::find_if(m_transactions, [news](const Transaction& each) { return each.get() == news; });
    if (found == m_transactions.end()) return;
    (*found)->Release();
    m_transactions.erase(found);
}

// ---- Stories

INewsStory* CNewsMgr::CreateNewsStory(const std::string& reference, INewsStoryListener* listener) {
    const auto story = std::make_shared<CNewsStory>(StoryId(), listener);
    m_stories[story.get()] = story;
    story->SetReference(reference, m_timeouts);
    story->TellListener();
    return story.use_count() > 1 ? story.get() : nullptr;
}

INewsStory* CNewsMgr::RequestNewsStory(StoryId id, INewsStoryListener* listener) {
    const auto story = std::make_shared<CNewsStory>(id, listener);
    m_stories[story.get()] = story;
    story->requester = m_storyRequests->Ask(id, [story, timeouts = m_timeouts](const std::optional<std::string>& reference) {
        if (reference) story->SetReference(*reference, timeouts);
        story->TellListener();
    });
    return story.get();
}

void CNewsMgr::ReleaseNewsStory(INewsStory* story) {
    const auto entry = m_stories.extract(story);
    if (!entry) return;
    entry.mapped()->Release();
    m_storyRequests->Cancel(entry.mapped()->requester);
}
