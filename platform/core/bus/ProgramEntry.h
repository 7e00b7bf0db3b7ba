// What each program of the suite shows the others: a file in the run folder, locked while the program lives, a list of its top-level
// windows beside it, and the socket where it listens.
#pragma once
#include "platform/core/include/Bus.h"

struct ProgramWindows {
    std::string id; // process and start, so that a later process of the same number is another program
    uint32_t process = 0;
    std::vector<TopLevelWindow> windows;
};

class ProgramEntry {
public:
    ProgramEntry(); // makes the own one; there is one a process
    ~ProgramEntry();
    ProgramEntry(const ProgramEntry&) = delete;
    ProgramEntry& operator=(const ProgramEntry&) = delete;

    const std::string& Id() const { return m_id; }
    void Write(const std::vector<TopLevelWindow>& windows);

    static std::vector<ProgramWindows> Living(); // the own one included; removes what dead programs have left
    static bool IsLiving(const std::string& id);
    static void GiveUp(); // in a crash, whose report may be open for long: from now on the others take this program for dead

private:
    std::string m_id;
    int m_file = -1;
};

// The name of a program's socket through a folder descriptor: socket names may hold only 107 bytes.
class SocketName {
public:
    explicit SocketName(const std::string& id);
    ~SocketName();
    SocketName(const SocketName&) = delete;
    SocketName& operator=(const SocketName&) = delete;
    const std::string& Text() const { return m_text; }

private:
    int m_folder = -1;
    std::string m_text;
};
