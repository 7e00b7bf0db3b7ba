#include "quillmod/history/TicRequest.h"

#include "quillmod/base/Logging.h"

#include <utility>

CTicRequest::CTicRequest() { TraceMessage("CTicRequest:CTAW 0x%x\n", reinterpret_cast<uintptr_t>(this)); }
CTicRequest::~CTicRequest() { TraceMessage("~CTicRequest this=0x%x\n", reinterpret_cast<uintptr_t>(this)); }

void CTicRequest::Init(const char* symbol, int32_t startTime, int32_t endTime) {
    CSingleLock lock(m_section);
    m_symbol = symbol;
    m_startTime = startTime;
    m_endTime = endTime;
}

void CTicRequest::SetCallback(ITicCallback* callback) {
    CSingleLock lock(m_section);
    m_callback = callback;
}

bool CTicRequest::HasCallback() const {
    CSingleLock lock(m_section);
    return m_callback;
}

// Both call back outside the lock: the tick set takes its own there, and cancels its requests under it.
void CTicRequest::Deliver(const ITicResponse& response, int final) {
    TraceMessage("CTicRequest::deliver this=0x%x\n", reinterpret_cast<uintptr_t>(this));
    CSingleLock lock(m_section);
    ITicCallback* const callback = final ? std::exchange(m_callback, nullptr) : m_callback;
    lock.Unlock();
    if (callback) callback->OnTics(response, final);
}

void CTicRequest::OnError(int code) {
    CSingleLock lock(m_section);
    ITicCallback* const callback = std::exchange(m_callback, nullptr);
    lock.Unlock();
    if (callback) callback->OnTicRequestError(code);
}
