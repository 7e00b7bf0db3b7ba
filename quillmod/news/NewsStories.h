// Stories: those that hosts hold, and the table of who waits for one. The feed knows a requester only by its number in that table.
#pragma once
#include "quillmod/include/INews.h"
#include "quillmod/news/HeadlineRecord.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>

class IFeed;

// Owned by the news feed. Headlines that hosts have taken over may outlive it.
class StoryRequests {
public:
    using Deliver = std::function<void(const std::optional<std::string>& text)>; // none: its file could not be read
    explicit StoryRequests(const IFeed& feed) : m_feed(feed) {}

    uint32_t Ask(StoryId story, Deliver deliver); // never 0
    void Cancel(uint32_t requester) { m_waiting.erase(requester); }
    void AskAllAgain() const; // the answers of a lost connection never come
    void OnNotice(std::span<const uint8_t> notice);

private:
    struct Waiting {
        StoryId story;
        Deliver deliver;
    };
    void Send(uint32_t requester, StoryId story) const;

    const IFeed& m_feed;
    std::map<uint32_t, Waiting> m_waiting;
    uint32_t m_lastRequester = 0;
};

struct StoryTimeouts {
    uint32_t connectMs, receiveMs;
};

// Shared, since its listener may release it.
class CNewsStory final : public INewsStory {
public:
    CNewsStory(StoryId id, INewsStoryListener* listener) : m_id(id), m_listener(listener) {}

    void SetReference(const std::string& reference, StoryTimeouts timeouts); // fetches the body, which blocks
    void TellListener();
    void Release() { m_listener = nullptr; }
    uint32_t requester = 0; // 0: it was made from a reference

    void GetStoryId(uint16_t* first, uint32_t* second) const override;
    const char* GetReference() const override { return m_reference.c_str(); }
    const char* GetBody() const override { return m_body.c_str(); }

private:
    const StoryId m_id;
    INewsStoryListener* m_listener;
    std::string m_reference, m_body;
};
