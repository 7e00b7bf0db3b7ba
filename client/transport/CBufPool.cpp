#include "client/transport/CBufPool.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"

namespace {
constexpr char kOverflow[] = "TOO MUCH DATA; NOT ALL PACKETS LOGGED!\r\n";
}

const char* CBufPool::AcquireText(const std::string& text) {
    CSingleLock lock(m_lock);
    if (int(m_inUse.size()) >= m_maxInUse) {
        if (m_overflowOut) return nullptr;
        m_overflowOut = true;
        return kOverflow;
    }
    std::unique_ptr<std::string> buffer;
    if (m_free.empty()) {
        buffer = std::make_unique<std::string>();
    } else {
        buffer = std::move(m_free.back());
        m_free.pop_back();
    }
    *buffer = text;
    m_overflowOut = false;
    const char* out = buffer->c_str();
    m_inUse.emplace(out, std::move(buffer));
    return out;
}

void CBufPool::ReturnBuf(const char* text) {
    if (text == kOverflow) return;
    CSingleLock lock(m_lock);
    const auto found = m_inUse.find(text);
    if (!E_ASSERT(found != m_inUse.end())) return;
    m_free.push_back(std::move(found->second));
    m_inUse.erase(found);
}
