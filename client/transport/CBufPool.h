// Texts on their way to the host, a limited number at a time. The host gives each one back.
#pragma once
#include "platform/core/include/Threads.h"

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class CBufPool {
public:
    explicit CBufPool(int maxInUse) : m_maxInUse(maxInUse) {}
    const char* AcquireText(const std::string& text); // once a warning, then null when too many are out
    void ReturnBuf(const char* text);

private:
    CCriticalSection m_lock;
    int m_maxInUse;
    bool m_overflowOut = false;
    std::vector<std::unique_ptr<std::string>> m_free;
    std::unordered_map<const char*, std::unique_ptr<std::string>> m_inUse;
};
