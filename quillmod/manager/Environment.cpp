#include "quillmod/manager/Environment.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Text.h"
#include "quillmod/feeds/FeedPool.h"
#include "quillmod/include/ProxyPassword.h"
#include "quillmod/include/Quillmod.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <algorithm>
#include <cstdio>
#include <utility>

static std::unique_ptr<Environment> s_environment;

Environment* Environment::Get() { return s_environment.get(); }
void Environment::Set(std::unique_ptr<Environment> environment) {
    UseSymbolDefaults(environment ? &environment->GetSymbolDefaults() : nullptr); // first: the old ones end here
    s_environment = std::move(environment);
}

Environment::Environment(const char* application, uint16_t applicationId, const char* text, uint32_t versionDate, uint32_t flags)
    : ILock(0), m_symbolDefaults(std::make_unique<CSOLSymbolDefaultCollection>()), m_application(application ? application : ""),
      m_text(text ? text : ""), m_flags(flags), m_versionDate(versionDate), m_applicationId(applicationId) {}

Environment::~Environment() = default;

bool Environment::IsCallbackMode() const { return m_flags & kStartCallbacks; }

bool Environment::Initialize() {
    static constexpr struct {
        bool (Environment::*run)();
        const char* name;
    } kSteps[] = {
        {&Environment::Start, "the data-access library"},
        {&Environment::ApplyProxySettings, "the proxy settings (Software\\Kvr)"},
        {&Environment::LoadSymbolDefaults, "the market tables"},
    };
    IAutoLock lock(this);
    if (m_started) return true;
    for (const auto& step : kSteps) {
        if ((this->*step.run)()) continue;
        std::fprintf(stderr, "Quillmod can't start without %s. Has the suite folder been set up?\n", step.name);
        return false;
    }
    m_started = 1;
    return true;
}

bool Environment::Start() {
    if (m_flags & kStartNoDataManager) m_application.insert(m_application.begin(), '\'');
    char identity[26];
    ByteWriter out(identity, sizeof identity);
    out.Text(m_application, 13);
    out.U8(0);
    out.U16(m_applicationId);
    out.U8(uint8_t(m_versionDate % 10000 / 100));
    out.U8(uint8_t(m_versionDate % 100));
    out.U16(uint16_t(m_versionDate / 10000));
    out.Text(m_text, 5);
    out.U8(0);
    if (tolbrin::Attach(m_flags & kStartOtherCode ? 1001 : 175, identity, m_startReply) != 0) return false;
    if (IsCallbackMode())
        tolbrin::SetCallback([](tolbrin::Handle handle, int kind, const char* text, const void* data, int length) {
            if (Environment* environment = Get()) environment->DispatchLibraryCallback(handle, kind, text, data, length);
        });
    return true;
}

bool Environment::ApplyProxySettings() {
    IAutoLock lock(this);
    CRegKey key;
    DWORD useProxy, port;
    if (!key.Open(kRegMachine, "Software\\Kvr") || !key.GetDword("UseProxy", useProxy)) return false;
    if (!useProxy) return true;
    std::string host, user;
    std::vector<uint8_t> stored;
    if (!key.GetText("ProxyHostName", host) || !key.GetDword("ProxyPort", port) || !key.GetText("ProxyUserName", user)
        || !key.GetBinary("ProxyPassword", stored))
        return false;
    char password[1024] = {};
    if (ProxyPassword::UnCompressBuffer(stored.data(), reinterpret_cast<uint8_t*>(password), int32_t(stored.size()), sizeof password - 1)
        < 0)
        return false;
    return tolbrin::SetProxy(host.c_str(), int(port), 5, user.c_str(), password) == 0;
}

bool Environment::LoadSymbolDefaults() {
    IAutoLock lock(this);
    if (!m_symbolDefaultsLoaded)
        m_symbolDefaultsLoaded = m_symbolDefaults->Load(m_flags & kStartOwnIniFile, m_tableReloadDelay, m_flags & kStartNoSessions);
    return m_symbolDefaultsLoaded;
}

void Environment::SetTableReloadDelay(int seconds) {
    IAutoLock lock(this);
    if (!m_started) m_tableReloadDelay = seconds;
}

void Environment::Close() {
    tolbrin::Detach();
    std::fill(std::begin(m_startReply), std::end(m_startReply), uint8_t(0));
}

CInternalManager* Environment::CreateInstance(const std::string& name) {
    IAutoLock lock(this);
    if (!m_started) return nullptr;
    if (const auto found = m_instances.find(name); found != m_instances.end()) return found->second.get();
    auto manager = std::make_unique<CInternalManager>();
    CInternalManager* const made = manager.get();
    m_instances[name.empty() ? Format("0x%08llX", uintptr_t(made)) : name] = std::move(manager);
    return made;
}

CInternalManager* Environment::GetInstance(const std::string& name) {
    IAutoLock lock(this);
    const auto found = m_instances.find(name);
    return found == m_instances.end() ? nullptr : found->second.get();
}

int Environment::DestroyInstance(CInternalManager* instance) {
    std::unique_ptr<CInternalManager> destroyed; // ends after the lock: it stops threads that may ask here
    {
        IAutoLock lock(this);
        const auto found = std::ranges::find_if(m_instances, [&](const auto& entry) { return entry.second.get() == instance; });
        if (found == m_instances.end()) return 0;
        destroyed = std::move(m_instances.extract(found).mapped());
        if (destroyed->IsOnOwnThread()) { // another thread has to wait for this one
            m_endingThreads.emplace_back().Start([manager = destroyed.release()] {
                delete manager;
                return 0;
            });
            return 1;
        }
    }
    CInternalManager::EndAfterCalls(std::move(destroyed));
    return 1;
}

bool Environment::Shutdown() {
    decltype(m_instances) instances;
    {
        IAutoLock lock(this);
        if (!std::exchange(m_started, 0)) return true;
        instances.swap(m_instances);
    }
    while (!instances.empty()) CInternalManager::EndAfterCalls(std::move(instances.extract(instances.begin()).mapped()));
    for (CThread& thread : m_endingThreads) thread.Join();
    Close();
    return true;
}

void Environment::RegisterFeedPool(FeedPool* pool) {
    if (!IsCallbackMode()) return;
    CSingleLock lock(m_poolLock);
    if (std::ranges::find(m_pools, pool, &RegisteredPool::pool) == m_pools.end())
        m_pools.push_back({pool, std::make_shared<CCriticalSection>()});
}

void Environment::UnregisterFeedPool(FeedPool* pool) {
    if (!IsCallbackMode()) return;
    CSingleLock lock(m_poolLock);
    const auto found = std::ranges::find(m_pools, pool, &RegisteredPool::pool);
    if (found == m_pools.end()) return;
    const std::shared_ptr<CCriticalSection> calling = found->calling;
    m_pools.erase(found);
    lock.Unlock();
    const CSingleLock ended(*calling); // a call that another thread is making
}

void Environment::DispatchLibraryCallback(tolbrin::Handle handle, int kind, const char* text, const void* data, int length) {
    CSingleLock lock(m_poolLock);
    for (const auto& [pool, calling] : std::vector(m_pools)) {
        lock.Unlock();
        const CSingleLock call(*calling);
        lock.Lock();
        if (std::ranges::find(m_pools, calling, &RegisteredPool::calling) == m_pools.end()) continue;
        lock.Unlock();
        if (pool->DispatchLibraryCallback(handle, kind, text, data, length)) return;
        lock.Lock();
    }
}
