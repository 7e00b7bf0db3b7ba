#include "client/transport/EClientLocal.h"

bool EClientLocal::Init() {
    if (!m_queue.Open(kLocalChannel)) return false;
    uint32_t size = 0; // what an earlier session left
    while (m_queue.OpenReadPkt(size)) m_queue.CloseReadPkt(true);
    return true;
}

uint8_t* EClientLocal::OpenWritePkt(uint32_t size) {
    m_writers.Lock();
    uint8_t* place = m_queue.OpenWritePkt(size);
    if (!place) m_writers.Unlock();
    return place;
}

bool EClientLocal::CloseWritePkt(bool, uint32_t) {
    m_queue.CloseWritePkt(true);
    m_writers.Unlock();
    return true;
}

uint8_t* EClientLocal::OpenReadPkt(uint32_t& size) {
    m_readers.Lock();
    uint8_t* packet = m_queue.OpenReadPkt(size);
    if (!packet) m_readers.Unlock();
    return packet;
}

void EClientLocal::CloseReadPkt() {
    m_queue.CloseReadPkt(true);
    m_readers.Unlock();
}

bool EClientLocal::GetReadPkt(uint8_t* destination, uint32_t& size) {
    const uint8_t* packet = OpenReadPkt(size);
    if (!packet) return false;
    std::memcpy(destination, packet, size);
    CloseReadPkt();
    return true;
}
