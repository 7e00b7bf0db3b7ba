// One hot link of a DDE client, with the value that waits for it. Owned by the DDE server.
#pragma once
#include "daskel/delivery/DdeValues.h"
#include "platform/core/include/Dde.h"

#include <memory>

class ListWalk;

struct CDdeDiag {
    int64_t advisePosts = 0, adviseRequests = 0, lostPosts = 0, droppedUpdates = 0, deliveredUpdates = 0;
    int64_t adviseStarts = 0, adviseStops = 0, requests = 0;
    int64_t activeLinks = 0, conversations = 0;
};

class CDdeActive {
public:
    CDdeActive(const DdeTransaction& start, std::string_view topicName, bool binary);
    ~CDdeActive();

    bool Is(const DdeTransaction& call) const;
    void Update(const CND& db, const DdeSubject& subject, CDdeDiag& diag);
    std::string Fetch(CDdeDiag& diag);
    bool HasPending() const { return !m_pending.empty(); }
    bool HasRoom() const; // for one more update, without losing any

    const HCONV conversation;
    const HSZ topic, item;
    int starts = 1;
    std::unique_ptr<ListWalk> list; // of a LIST_ link, until its end has been handed over

private:
    bool Append(std::string_view data);

    const UINT m_format;
    const std::string_view m_topicName;
    const bool m_binary, m_accumulates;
    std::string m_pending;
    int m_updates = 0; // in what is pending
};
