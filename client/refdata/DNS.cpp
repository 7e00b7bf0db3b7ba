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
    template <class T> struct Known {
        T value{};
        uint32_t time = 0; // clock of the last look-up; 0: never in this process
        void Stamp() { time = std::max(uint32_t(ClockMs()), 1u); }
        bool IsFresh() const { return time && ClockMs() - time <= kFreshMs; }
    };
    CCriticalSection lock;
    std::unordered_map<uint32_t, Known<std::string>> names;
    std::unordered_map<std::string, Known<uint32_t>> addresses; // by name, in lower case
    std::set<uint32_t> nameWanted;                              // what is being looked up
    std::set<std::string> addressWanted;
    std::string path;
    CEvent wake, stop{true};
    CThread thread;

    // What an address is called doesn't yet tell where that name leads.
    void SetName(uint32_t address, const std::string& name) {
        CSingleLock guard(lock);
        names[address].value = name.substr(0, kNameSize - 1);
        addresses.try_emplace(Lower(name), Known<uint32_t>{address});
    }
    void SetAddress(const std::string& name, uint32_t address) {
        CSingleLock guard(lock);
        addresses[name].value = address;
        names.try_emplace(address, Known<std::string>{name.substr(0, kNameSize - 1)});
    }
    template <class T> std::set<T> Wanted(const std::set<T>& wanted) {
        CSingleLock guard(lock);
        return wanted;
    }
    // After a failed look-up what was known before counts for another hour.
    void LookUp() {
        for (const std::string& name : Wanted(addressWanted)) {
            std::string dotted;
            if (ResolveHost(name, dotted, 5000, &stop)) SetAddress(name, ParseIpAddress(dotted));
            CSingleLock guard(lock);
            if (const auto known = addresses.find(name); known != addresses.end()) known->second.Stamp();
            addressWanted.erase(name);
        }
        for (const uint32_t address : Wanted(nameWanted)) {
            if (stop.Test()) return;
            std::string name;
            if (ReverseHost(FormatIpAddress(address), name)) SetName(address, name);
            CSingleLock guard(lock);
            names[address].Stamp();
            nameWanted.erase(address);
        }
    }
    int Run() {
        CWaitable* events[] = {&stop, &wake};
        while (WaitAny(events, INFINITE) != 0) LookUp();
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
    CSingleLock guard(m_state->lock);
    for (uint32_t i = 0; i < count && in.Left() >= 8 + kNameSize; ++i) {
        const uint32_t address = in.U32();
        in.Skip(4); // a time of another process's clock
        std::string name = in.Text(kNameSize);
        name.resize(std::min(name.find('\0'), name.size()));
        if (name.empty()) continue;
        m_state->names.try_emplace(address, State::Known<std::string>{name});
        m_state->addresses.try_emplace(Lower(name), State::Known<uint32_t>{address});
    }
}

void DNS::Save() {
    CSingleLock guard(m_state->lock);
    if (m_state->path.empty()) return;
    ByteWriter out;
    out.U32(kFileVersion);
    out.U32(uint32_t(m_state->addresses.size()));
    for (const auto& [name, address] : m_state->addresses) {
        out.U32(address.value);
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
        if (ReverseHost(FormatIpAddress(address), name)) m_state->SetName(address, name);
    }
    CSingleLock guard(m_state->lock);
    auto& known = m_state->names[address];
    if (lookupNow) known.Stamp();
    if (!known.IsFresh() && m_state->nameWanted.insert(address).second) m_state->wake.Set();
    return known.value.empty() ? FormatIpAddress(address) : known.value;
}

// A server may have moved since its address was stored, so an old one counts only when the name can't be looked up again.
uint32_t DNS::GetHostAddr(const char* text) {
    if (!text || !*text) return 0;
    if (const uint32_t address = ParseIpAddress(text)) return address;
    if (IsDottedAddress(text)) return 0;
    const std::string name = Lower(text);
    CSingleLock guard(m_state->lock);
    const auto known = m_state->addresses.find(name);
    if (known != m_state->addresses.end() && known->second.IsFresh()) return known->second.value;
    if (m_state->addressWanted.insert(name).second) {
        E_LOG("looking up %s", name);
        m_state->wake.Set();
    }
    return 0; // the caller tries again
}
