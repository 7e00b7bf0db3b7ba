// Texts that a crashed thread may make or read, without the heap and without a lock.
#pragma once
#include <atomic>
#include <charconv>
#include <deque>
#include <string>

namespace frostel {

class NumberText {
public:
    static NumberText Decimal(uint64_t number) { return {"", number, 10}; }
    static NumberText Hex(uint64_t number) { return {"0x", number, 16}; }
    const char* Get() const { return m_text; }

private:
    NumberText(std::string_view lead, uint64_t number, int base) {
        std::to_chars(m_text + lead.copy(m_text, lead.size()), std::end(m_text), number, base);
    }
    char m_text[24] = {};
};

// Set by one thread at a time. Every value that it has had stays readable.
class LastingText {
public:
    void Set(std::string text) { m_present = m_all.emplace_back(std::move(text)).c_str(); }
    const char* Get() const { return m_present; }

private:
    std::deque<std::string> m_all;
    std::atomic<const char*> m_present = "";
};

} // namespace frostel
