// Depth and news, which their feeds serve by themselves.
#include "quillmod/depth/MarketDepthMgr.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/news/NewsMgr.h"

IMarketDepth* CInternalManager::SubscribeMarketDepth(const char* symbol, IMarketDepthListener* listener, DEPTHTYPE type) {
    CMarketDepthMgr* const feed = GetQuoteMgr() ? GetMarketDepthMgr() : nullptr;
    return feed && symbol && listener ? feed->Subscribe(symbol, listener, type) : nullptr;
}
void CInternalManager::UnsubscribeMarketDepth(IMarketDepth* book, IMarketDepthListener* listener) {
    if (CMarketDepthMgr* const feed = GetMarketDepthMgr(); feed && book && listener) feed->Unsubscribe(book, listener);
}

static CNewsMgr* News(const CInternalManager& manager) { return static_cast<CNewsMgr*>(manager.GetFeed(kFeedNews)); }
static std::string TextOf(const char* text) { return text ? text : ""; }

INewsServices* CInternalManager::GetNewsServices() { return News(*this) ? News(*this)->GetNewsServices() : nullptr; }
INewsCategories* CInternalManager::GetNewsCategories() { return News(*this) ? News(*this)->GetNewsCategories() : nullptr; }

INewsStory* CInternalManager::CreateNewsStory(const char* reference, INewsStoryListener* listener) {
    return News(*this) ? News(*this)->CreateNewsStory(TextOf(reference), listener) : nullptr;
}
INewsStory* CInternalManager::RequestNewsStory(uint16_t idHigh, uint32_t idLow, INewsStoryListener* listener) {
    return News(*this) ? News(*this)->RequestNewsStory({idHigh, idLow}, listener) : nullptr;
}
void CInternalManager::ReleaseNewsStory(INewsStory* story, INewsStoryListener*) {
    if (News(*this)) News(*this)->ReleaseNewsStory(story);
}

static INews* RequestHeadlines(const CInternalManager& manager, NewsQuery query, INewsListener* listener) {
    return News(manager) ? News(manager)->RequestHeadlines(std::move(query), listener) : nullptr;
}

INews* CInternalManager::RequestNewsHeadlines(INewsListener* listener) {
    return RequestHeadlines(*this, {.realTime = true, .maximum = -1}, listener);
}
INews* CInternalManager::RequestNewsHeadlines(const char* symbols, const char* services, int maximum, int lowerLimit, int upperValue,
                                              int realTime, INewsListener* listener) {
    return RequestNewsHeadlines(symbols, nullptr, 1, 0, nullptr, services, nullptr, maximum, lowerLimit, upperValue, realTime, listener);
}
INews* CInternalManager::RequestNewsHeadlines(const char* services, int maximum, int lowerLimit, int upperValue, int realTime,
                                              INewsListener* listener) {
    return RequestNewsHeadlines(nullptr, services, maximum, lowerLimit, upperValue, realTime, listener);
}
INews* CInternalManager::RequestNewsHeadlinesByCategory(const char* categories, const char* services, int maximum, int lowerLimit,
                                                        int upperValue, int realTime, INewsListener* listener) {
    return RequestNewsHeadlines(categories, services, nullptr, 1, 0, maximum, lowerLimit, upperValue, realTime, listener);
}
INews* CInternalManager::RequestNewsHeadlines(const char* categories, const char* services, const char* keywords, int wholeWords,
                                              int matchCase, int maximum, int lowerLimit, int upperValue, int realTime,
                                              INewsListener* listener) {
    return RequestNewsHeadlines(nullptr, keywords, wholeWords, matchCase, categories, services, nullptr, maximum, lowerLimit, upperValue,
                                realTime, listener);
}
INews* CInternalManager::RequestNewsHeadlines(const char* symbols, const char* keywords, int wholeWords, int matchCase,
                                              const char* categories, const char* services, const char* items, int maximum, int lowerLimit,
                                              int upperValue, int realTime, INewsListener* listener) {
    return RequestHeadlines(*this,
                            {TextOf(symbols), TextOf(keywords), TextOf(categories), TextOf(services), TextOf(items), wholeWords != 0,
                             matchCase != 0, realTime != 0, maximum, lowerLimit, upperValue},
                            listener);
}
void CInternalManager::ReleaseNewsHeadlines(INews* news, INewsListener*) {
    if (News(*this)) News(*this)->ReleaseHeadlines(news);
}
