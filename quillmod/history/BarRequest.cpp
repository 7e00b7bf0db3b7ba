#include "quillmod/history/BarRequest.h"

#include "platform/core/include/Text.h"
#include "quillmod/base/Logging.h"

#include <utility>

CBarRequest::~CBarRequest() { Trace("~CBarRequest"); }

// A series over many contracts makes hundreds of requests: their text is only made for the log.
void CBarRequest::Trace(const char* step) const {
    if (IsLogged(LogSwitch::Trace)) TraceMessage("%s %s\n", step, Describe());
}

void CBarRequest::Initialize(const char* symbol, int32_t startTime, int32_t endTime, IBar::EINTERVAL interval) {
    CSingleLock lock(m_section);
    m_symbol = symbol;
    m_startTime = startTime;
    m_endTime = endTime;
    m_interval = interval;
    if (interval > 0) m_pendingSet = std::make_unique<BarSet>(m_manager, symbol, interval, m_useSettlement, startTime, endTime);
    Trace("CBarRequest::initialize");
}

void CBarRequest::Initialize(const char* symbol, int barCount, int32_t startTime, int32_t endTime, IBar::EINTERVAL interval) {
    CSingleLock lock(m_section);
    m_barCount = barCount;
    Initialize(symbol, startTime, endTime, interval);
}

void CBarRequest::SetCallback(IBarCallback* callback) {
    CSingleLock lock(m_section);
    m_callback = callback;
}

void CBarRequest::SetCidEvent(std::unique_ptr<CID::IEvent> event) {
    CSingleLock lock(m_section);
    m_cidEvent = std::move(event);
}

std::unique_ptr<CID::IEvent> CBarRequest::TakeCidEvent() {
    CSingleLock lock(m_section);
    return std::move(m_cidEvent);
}

bool CBarRequest::HasCallback() const {
    CSingleLock lock(m_section);
    return m_callback;
}

std::string CBarRequest::Describe() const {
    return Format("{0x%0x, %s%s}", reinterpret_cast<uintptr_t>(this), m_symbol, m_complete ? " (complete)" : "");
}

// Both call back outside the lock, since the requester takes locks of its own.
void CBarRequest::OnError(int code) {
    CSingleLock lock(m_section);
    IBarCallback* const callback = std::exchange(m_callback, nullptr);
    lock.Unlock();
    if (callback) callback->OnBarError(code, 0);
}

void CBarRequest::deliverSegment(BarSet& segment, bool endOfList) {
    Trace(endOfList ? "CBarRequest::deliverSegment (endoflist = TRUE)" : "CBarRequest::deliverSegment (endoflist = FALSE)");
    CSingleLock lock(m_section);
    if (endOfList) {
        m_complete = true;
        segment.SetComplete(1);
    }
    IBarCallback* const callback = m_callback;
    lock.Unlock();
    if (callback)
        callback->OnBars(segment, nullptr, endOfList);
    else
        Trace("CBarRequest::deliverSegment client abandoned us");
}
