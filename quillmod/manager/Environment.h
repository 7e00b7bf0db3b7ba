// The one process-wide object of the library: the data-access library's start, the market tables and the named managers.
#pragma once
#include "outside/tolbrin/tolbrin.h"
#include "platform/core/include/Threads.h"
#include "quillmod/include/ILock.h"

#include <list>
#include <map>
#include <memory>
#include <string>
#include <vector>

class CInternalManager;
class CSOLSymbolDefaultCollection;
class FeedPool;

class Environment : public ILock {
public:
    Environment(const char* application, uint16_t applicationId, const char* text, uint32_t versionDate, uint32_t flags);
    ~Environment() override;
    static Environment* Get(); // null before Quillmod::Init and after Shutdown
    static void Set(std::unique_ptr<Environment> environment);

    bool Initialize(); // the three steps in turn; when one fails, the trace names it
    bool Start();
    bool ApplyProxySettings();
    bool LoadSymbolDefaults();
    void Close();

    CSOLSymbolDefaultCollection& GetSymbolDefaults() { return *m_symbolDefaults; }
    const uint8_t* GetStartReply() const { return m_startReply; }
    bool IsCallbackMode() const;
    void SetTableReloadDelay(int seconds); // only before the start

    CInternalManager* CreateInstance(const std::string& name);
    CInternalManager* GetInstance(const std::string& name);
    int DestroyInstance(CInternalManager* instance);
    bool Shutdown();

    std::string DirectQuoteServer() const; // the user's own data server; empty when quotes come through the data manager
    bool StartDataManagerProcess(int pauseAfterStart);
    void EndDataManagerProcess() const;

    void RegisterFeedPool(FeedPool* pool); // both: in callback mode only
    void UnregisterFeedPool(FeedPool* pool);
    void DispatchLibraryCallback(tolbrin::Handle handle, int kind, const char* text, const void* data, int length);

private:
    int m_started = 0;
    std::unique_ptr<CSOLSymbolDefaultCollection> m_symbolDefaults;
    bool m_symbolDefaultsLoaded = false;
    std::map<std::string, std::unique_ptr<CInternalManager>> m_instances;
    std::list<CThread> m_endingThreads; // each ends an instance that was destroyed on one of its own threads
    std::string m_application, m_text;
    uint32_t m_flags, m_versionDate;
    uint16_t m_applicationId;
    uint8_t m_startReply[tolbrin::kStartReplySize] = {};
    int m_tableReloadDelay = 0;
    struct RegisteredPool {
        FeedPool* pool;
        std::shared_ptr<CCriticalSection> calling;
    };
    CCriticalSection m_poolLock; // for the list only, which hosts change under the lock that a call waits for
    std::vector<RegisteredPool> m_pools;
};
