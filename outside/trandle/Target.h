// The process that is dumped: all its threads stand still from Stop until Resume or the end of the object.
#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <sys/types.h>
#include <sys/user.h>
#include <vector>

namespace trandle {

constexpr uint64_t kPage = 4096;

struct Mapping {
    uint64_t begin = 0, end = 0, offset = 0;
    bool readable = false, writable = false;
    std::string name; // a file's path, "[vdso]" and the like, or nothing

    bool IsFile() const { return name.starts_with('/'); }
};

struct Thread {
    pid_t id = 0;
    user_regs_struct registers{};
    int heldSignal = 0; // arrived while it was being stopped; it gets it afterwards
};

class Target {
public:
    explicit Target(pid_t process) : m_process(process) {}
    ~Target() { Resume(); }
    Target(const Target&) = delete;
    Target& operator=(const Target&) = delete;

    int Stop(); // 0, or the system's reason why no thread could be traced
    void Resume();

    pid_t Process() const { return m_process; }
    const std::vector<Thread>& Threads() const { return m_threads; }
    const std::vector<Mapping>& Mappings() const { return m_mappings; } // by address
    const Mapping* MappingFrom(uint64_t address) const;                 // the one that holds it, else the next one above
    std::string ProcessFile(const char* name) const;                    // one of its files under /proc

    bool Read(uint64_t address, std::span<std::byte> out) const; // pages that can't be read give zeros and false
    template <class T> std::optional<T> Read(uint64_t address) const {
        T value;
        return Read(address, std::as_writable_bytes(std::span(&value, 1))) ? std::optional(value) : std::nullopt;
    }

private:
    std::vector<pid_t> ListThreads() const;
    void AwaitStop(pid_t thread);
    void ReadMappings();

    pid_t m_process;
    std::vector<Thread> m_threads;
    std::vector<Mapping> m_mappings;
};

} // namespace trandle
