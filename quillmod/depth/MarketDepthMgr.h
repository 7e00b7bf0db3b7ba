// The feed of order books. One book serves all who follow the same symbol in the same depth type.
#pragma once
#include "quillmod/depth/InternalMarketDepth.h"
#include "quillmod/feeds/FeedMgr.h"

#include <map>
#include <memory>

class CMarketDepthMgr : public CFeedMgr {
public:
    CMarketDepthMgr(FeedOwner& manager, std::string server, std::string user, std::string password);
    ~CMarketDepthMgr() override;

    int GetFeedKind() const override { return kFeedDepth; }
    int Connect(FeedPool& pool) override { return OpenConnection(pool, tolbrin::kDepth) ? -1 : 0; }
    int Disconnect() override;
    int OnMessage(int kind, int sub, const char* text, int textLength, const void* data, int length) override;

    IMarketDepth* Subscribe(const std::string& symbol, IMarketDepthListener* listener, Quillmod::DEPTHTYPE type);
    void Unsubscribe(IMarketDepth* book, IMarketDepthListener* listener);

private:
    using BookPointer = std::shared_ptr<InternalMarketDepth>; // a listener may end the book that tells it something
    void OnConnected() override;
    template <class Call> void ForEachBook(Call call);
    void RefreshBooks();

    ILock m_lock;
    std::map<std::string, BookPointer> m_books;
    const std::shared_ptr<InternalMarketDepth::All> m_all = std::make_shared<InternalMarketDepth::All>(); // with those that outlive us
};
