#include "quillmod/news/NewsStories.h"

#include "outside/tolbrin/tolbrin.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Http.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/IFeed.h"

uint32_t StoryRequests::Ask(StoryId story, Deliver deliver) {
    m_waiting[++m_lastRequester] = {story, std::move(deliver)};
    Send(m_lastRequester, story);
    return m_lastRequester;
}

// Without a connection it is refused, and goes out with the next one.
void StoryRequests::Send(uint32_t requester, StoryId story) const {
    uint8_t key[8] = {};
    Put16le(key, story.first);
    Put32le(key + 4, story.second);
    tolbrin::RequestStory(m_feed.GetHandle(), key, nullptr, requester);
}

void StoryRequests::AskAllAgain() const {
    for (const auto& [requester, waiting] : m_waiting) Send(requester, waiting.story);
}

// Whatever else a message names is neither read nor deleted.
static std::optional<std::string> TakeStoryFile(const std::string& path) {
    const std::string name = PathTail(path);
    std::string text;
    if (!name.starts_with(tolbrin::story_notice::kFilePrefix) || path != PathJoin(TempFolder(), name) || !ReadWholeFile(path, text)) {
        OutputDebugString(Format("[Quillmod] error > Cannot open file \"%s\"\n", path));
        return {};
    }
    DeleteFile(path);
    return text;
}

void StoryRequests::OnNotice(std::span<const uint8_t> notice) {
    namespace at = tolbrin::story_notice;
    if (notice.size() < at::kSize) return;
    ByteReader in(notice.data(), notice.size());
    in.Seek(at::kPath);
    const auto text = TakeStoryFile(in.Text(at::kPathWidth));
    if (const auto entry = m_waiting.extract(in.U32())) entry.mapped().deliver(text);
}

void CNewsStory::SetReference(const std::string& reference, StoryTimeouts timeouts) {
    constexpr size_t kLargestBody = 16 << 20;
    constexpr int kFirstRefusal = 400;
    m_reference = reference;
    m_body.clear();
    UrlParts url;
    if (!ParseUrl(reference, url) || url.service.empty()) return;
    try {
        CInternetSession session("QuillmodNews");
        session.SetTimeouts(timeouts.connectMs, timeouts.receiveMs);
        const auto file = session.GetHttpConnection(url.server, url.port)
                              .OpenRequest("GET", url.object + url.extra, url.service == "https" ? CHttpConnection::Secure : 0);
        file->SendRequest();
        if (file->QueryStatus() >= kFirstRefusal) return;
        char piece[4096];
        for (int got; m_body.size() < kLargestBody && (got = file->Read(piece, sizeof piece)) > 0;) m_body.append(piece, size_t(got));
    } catch (const CInternetException& failure) { // what has come so far stays
        OutputDebugString(Format("[Quillmod] error > A story from %s: %s\n", url.server, failure.what()));
    }
}

void CNewsStory::TellListener() {
    if (m_listener) m_listener->OnStoryReady(this);
}

void CNewsStory::GetStoryId(uint16_t* first, uint32_t* second) const {
    if (first) *first = m_id.first;
    if (second) *second = m_id.second;
}
