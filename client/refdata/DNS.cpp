#include "client/include/DNS.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Threads.h"

#include <cstring>
#include <set>
#include <unordered_map>

namespace {

constexpr uint32_t kFileVersion = 1;
constexpr size_t kNameSize = 32; // in the file, with its zero
constexpr uint32_t kFreshMs = 3600000;
constexpr DWORD kThreadEndMs = 10000;

} // namespace

std::string FormatIpAddress(uint32_t address, bool padded) {
    uint8_t part[4];
    std::memcpy(part, &address, sizeof part);
    return Format(padded ? "%3u.%3u.%3u.%3u" : "%u.%u.%u.%u", part[0], part[1], part[2], part[3]);
}

uint32_t ParseIpAddress(const std::string& text) {
    if (!IsDottedAddress(text)) return 0;
    uint8_t part[4];
    size_t i = 0;
    for (const std::string& number : Split(text, '.'))
        if (i < 4) part[i++] = uint8_t(ParseInt(number));
    uint32_t address;
    std::memcpy(&address, part, sizeof address);
    return address;
}

uint32_t GetLocalHostIp() {
    const std::vector<std::string> addresses = LocalAddresses();
    return addresses.empty() ? 0 : ParseIpAddress(addresses.front());
}

// Look-ups run on a thread of their own, which may outlast the object when a name server is slow.
struct DNS::State {
    struct Entry {
        std::string name;
        uint32_t time = 0; // clock of the last successful look-up; 0: never in this process
    };
    CCriticalSection lock;
    std::unordered_map<uint32_t, Entry> byAddress;
    std::unordered_map<std::string, uint32_t> byName; // lower case
    std::set<std::string> wanted;                     // names whose address is being looked up
    std::string path;
    CEvent wake, stop{true};
    CThread thread;

    void Set(uint32_t address, const std::string& name) {
        CSingleLock guard(lock);
        byAddress[address] = {name.substr(0, kNameSize - 1), std::max(ClockMs(), 1u)};
        byName[Lower(name)] = address;
    }
    void LookUpNames() {
        std::set<std::string> names;
        {
            CSingleLock guard(lock);
            names = wanted;
        }
        for (const std::string& name : names) {
            std::string dotted;
            if (ResolveHost(name, dotted, 5000, &stop)) Set(ParseIpAddress(dotted), name);
            CSingleLock guard(lock);
            wanted.erase(name);
        }
    }
    void LookUpAddresses() {
        std::vector<uint32_t> stale;
        {
            CSingleLock guard(lock);
            for (const auto& [address, entry] : byAddress)
                if (!entry.time || ClockMs() - entry.time > kFreshMs) stale.push_back(address);
        }
        for (const uint32_t address : stale) {
            if (stop.Test()) return;
            std::string name;
            if (ReverseHost(FormatIpAddress(address), name)) Set(address, name);
        }
    }
    int Run() {
        CWaitable* events[] = {&stop, &wake};
        while (WaitAny(events, kFreshMs) != 0) {
            LookUpNames();
            LookUpAddresses();
        }
        return 0;
    }
};

DNS::DNS() : m_state(std::make_shared<State>()) {
    m_state->thread.Start([state = m_state.get()] { return state->Run(); });
}

DNS::~DNS() {
    Save();
    m_state->stop.Set();
    if (m_state->thread.Join(kThreadEndMs)) return;
    E_LOG("DNS leaves its thread behind");
    m_state->thread.Abandon();
    new std::shared_ptr<State>(m_state); // the thread still uses it
}

void DNS::SetPath(const std::string& path) {
    CSingleLock guard(m_state->lock);
    m_state->path = path;
}

void DNS::Load() {
    std::string text;
    if (!ReadWholeFile(m_state->path, text)) return;
    ByteReader in(text);
    if (in.U32() != kFileVersion) return;
    const uint32_t count = in.U32();
    {
        CSingleLock guard(m_state->lock);
        for (uint32_t i = 0; i < count && in.Left() >= 8 + kNameSize; ++i) {
            const uint32_t address = in.U32();
            in.Skip(4); // a time of another process's clock
            std::string name = in.Text(kNameSize);
            name.resize(std::min(name.find('\0'), name.size()));
            if (name.empty()) continue;
            m_state->byAddress.try_emplace(address, State::Entry{name, 0});
            m_state->byName.try_emplace(Lower(name), address);
        }
    }
    m_state->wake.Set();
}

void DNS::Save() {
    CSingleLock guard(m_state->lock);
    if (m_state->path.empty()) return;
    ByteWriter out;
    out.U32(kFileVersion);
    out.U32(uint32_t(m_state->byName.size()));
    for (const auto& [name, address] : m_state->byName) {
        out.U32(address);
        out.U32(0);
        std::string field = name.substr(0, kNameSize - 1);
        field.resize(kNameSize);
        out.Write(field.data(), field.size());
    }
    const std::vector<uint8_t> bytes = out.Release();
    if (!WriteWholeFile(m_state->path, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}))
        E_LOG("Could not save the known addresses to %s\r\n", m_state->path);
}

std::string DNS::GetHostName(uint32_t address, bool lookupNow) {
    if (lookupNow) {
        E_LOG("looking up %s", FormatIpAddress(address));
        std::string name;
        if (ReverseHost(FormatIpAddress(address), name)) m_state->Set(address, name);
    }
    CSingleLock guard(m_state->lock);
    const auto [entry, isNew] = m_state->byAddress.try_emplace(address);
    if (isNew) m_state->wake.Set();
    return entry->second.name.empty() ? FormatIpAddress(address) : entry->second.name;
}

uint32_t DNS::GetHostAddr(const char* name) {
    if (const uint32_t address = ParseIpAddress(name)) return address;
    if (!*name || IsDottedAddress(name)) return 0;
    CSingleLock guard(m_state->lock);
    const auto found = m_state->byName.find(Lower(name));
    if (found != m_state->byName.end()) return found->second;
    if (m_state->wanted.insert(name).second) {
        E_LOG("looking up %s", name);
        m_state->wake.Set();
    }
    return 0; // the caller tries again
}
