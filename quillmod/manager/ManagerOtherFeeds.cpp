// Depth and news. Nobody serves the latter yet: hosts get what a missing feed answers.
#include "quillmod/depth/MarketDepthMgr.h"
#include "quillmod/manager/InternalManager.h"

IMarketDepth* CInternalManager::SubscribeMarketDepth(const char* symbol, IMarketDepthListener* listener, DEPTHTYPE type) {
    CMarketDepthMgr* const feed = GetQuoteMgr() ? GetMarketDepthMgr() : nullptr;
    return feed && symbol && listener ? feed->Subscribe(symbol, listener, type) : nullptr;
}
void CInternalManager::UnsubscribeMarketDepth(IMarketDepth* book, IMarketDepthListener* listener) {
    if (CMarketDepthMgr* const feed = GetMarketDepthMgr(); feed && book && listener) feed->Unsubscribe(book, listener);
}

INewsServices* CInternalManager::GetNewsServices() { return nullptr; }
INewsCategories* CInternalManager::GetNewsCategories() { return nullptr; }
INewsStory* CInternalManager::CreateNewsStory(const char*, INewsStoryListener*) { return nullptr; }
INewsStory* CInternalManager::RequestNewsStory(uint16_t, uint32_t, INewsStoryListener*) { return nullptr; }
void CInternalManager::ReleaseNewsStory(INewsStory*, INewsStoryListener*) {}
INews* CInternalManager::RequestNewsHeadlines(INewsListener*) { return nullptr; }
INews* CInternalManager::RequestNewsHeadlines(const char*, const char*, int, int, int, int, INewsListener*) { return nullptr; }
INews* CInternalManager::RequestNewsHeadlines(const char*, int, int, int, int, INewsListener*) { return nullptr; }
INews* CInternalManager::RequestNewsHeadlinesByCategory(const char*, const char*, int, int, int, int, INewsListener*) { return nullptr; }
INews* CInternalManager::RequestNewsHeadlines(const char*, const char*, const char*, int, int, int, int, int, int, INewsListener*) {
    return nullptr;
}
INews* CInternalManager::RequestNewsHeadlines(const char*, const char*, int, int, const char*, const char*, const char*, int, int, int, int,
                                              INewsListener*) {
    return nullptr;
}
void CInternalManager::ReleaseNewsHeadlines(INews*, INewsListener*) {}
