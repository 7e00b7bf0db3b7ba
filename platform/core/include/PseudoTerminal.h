// The far end of a serial line that exists only in this computer. Whoever opens its device as a serial port talks to this object.
#pragma once
#include <string>
#include <string_view>

class CPseudoTerminal {
public:
    CPseudoTerminal() = default;
    ~CPseudoTerminal();
    CPseudoTerminal(const CPseudoTerminal&) = delete;
    CPseudoTerminal& operator=(const CPseudoTerminal&) = delete;

    [[nodiscard]] bool Open();
    const std::string& Device() const { return m_device; }

    // Neither waits.
    std::string Read();
    [[nodiscard]] size_t Write(std::string_view bytes); // as many as found room

private:
    int m_farEnd = -1, m_nearEnd = -1;
    std::string m_device;
};
