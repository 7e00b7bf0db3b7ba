// The history feed: daily, weekly and monthly bars.
#pragma once
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/history/BarRequest.h"

#include <span>

class CHistMgr : public CFeedMgr {
public:
    CHistMgr(FeedOwner& manager, std::string server, std::string user, std::string password, int flags);
    ~CHistMgr() override;

    int GetFeedKind() const override;
    int Connect(FeedPool& pool) override;
    int Disconnect() override;
    int OnMessage(int kind, int sub, const char* text, int textLength, const void* data, int length) override;

    int Submit(const std::shared_ptr<CBarRequest>& request, int32_t id); // kept while there is no connection

private:
    void OnConnected() override;
    void OnAnswer(int kind, std::span<const uint8_t> answer);
    bool m_otherKind;
};
