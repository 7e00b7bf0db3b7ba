// Depth, news and compressed bars have nobody who serves them yet: hosts get what a missing feed or plug-in answers.
#include "quillmod/manager/InternalManager.h"

IMarketDepth* CInternalManager::SubscribeMarketDepth(const char*, IMarketDepthListener*, DEPTHTYPE) { return nullptr; }
void CInternalManager::UnsubscribeMarketDepth(IMarketDepth*, IMarketDepthListener*) {}

IBarSetPlugin* CInternalManager::CreateCompressionBarSetPlugin(IBarSetPlugin*, int) { return nullptr; }
void CInternalManager::DestroyBarSetPlugin(IBarSetPlugin* plugin) { delete plugin; }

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
