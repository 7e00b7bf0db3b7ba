// After a wrong password the next logon from the same address waits, longer with each, so that nobody can try thousands. Owned by the
// socket server.
#pragma once
#include <cstdint>
#include <map>
#include <string>

class LogonPauses {
public:
    void AddWrongLogon(const std::string& address);
    bool Holds(const std::string& address) const;

private:
    struct Sender {
        int wrongLogons = 0;
        uint64_t waitsUntil = 0;
    };
    std::map<std::string, Sender> m_senders;
};
