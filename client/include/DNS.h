// Caches host names and addresses between runs. The host makes the one object, stores it in the globals and deletes it at its end.
// No caller waits for a name server, except with `lookupNow`.
#pragma once
#include "platform/core/include/Types.h"

#include <memory>
#include <string>

class DNS {
public:
    DNS();
    ~DNS(); // saves
    DNS(const DNS&) = delete;
    DNS& operator=(const DNS&) = delete;

    void SetPath(const std::string& path); // of the cache file
    void Load();
    void Save();

    // IPv4 addresses in network order. Until a name is known the answer is the dotted text.
    std::string GetHostName(uint32_t address, bool lookupNow = false);
    uint32_t GetHostAddr(const char* name); // 0 until it is known; ask again

private:
    struct State;
    std::shared_ptr<State> m_state;
};

std::string FormatIpAddress(uint32_t address, bool padded = false);
uint32_t ParseIpAddress(const std::string& text); // 0 unless it is a dotted address
uint32_t GetLocalHostIp();                        // the first address of this computer, 0 without a network card
