#include "client/transport/EIPCQueue.h"

#include "ECommon/Globals.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

namespace {
CCriticalSection s_lock; // for the names of all channels
}

bool EIPCQueue::Create(const std::string& name, uint32_t readSize, uint32_t writeSize) {
    auto channel = std::make_shared<Channel>();
    channel->toServer.Init(readSize);
    channel->toClient.Init(writeSize);
    {
        CSingleLock lock(s_lock);
        Names()[name] = channel;
    }
    Use(std::move(channel), true);
    return true;
}

bool EIPCQueue::Open(const std::string& name) {
    std::shared_ptr<Channel> channel;
    {
        CSingleLock lock(s_lock);
        const auto found = Names().find(name);
        if (found != Names().end()) channel = found->second.lock();
    }
    if (!channel) return false;
    Use(std::move(channel), false);
    return true;
}

std::map<std::string, std::weak_ptr<EIPCQueue::Channel>>& EIPCQueue::Names() {
    static std::map<std::string, std::weak_ptr<Channel>> names;
    return names;
}

void EIPCQueue::Use(std::shared_ptr<Channel> channel, bool server) {
    m_channel = std::move(channel);
    m_read = server ? &m_channel->toServer : &m_channel->toClient;
    m_write = server ? &m_channel->toClient : &m_channel->toServer;
    m_readEvent = server ? &m_channel->clientWrote : &m_channel->serverWrote;
    m_writeEvent = server ? &m_channel->serverWrote : &m_channel->clientWrote;
}

uint8_t* EIPCQueue::OpenWritePkt(uint32_t size) {
    if (!m_channel) return nullptr;
    uint8_t* place = m_write->Reserve(size);
    if (!place && Globals().m_bLocalQueue_ASSERT_on_OpenWritePkt_Failure) E_ASSERT(!"no room in the local queue");
    return place;
}

void EIPCQueue::CloseWritePkt(bool keep) {
    m_write->Commit(keep);
    if (keep) m_writeEvent->Set();
}

uint8_t* EIPCQueue::OpenReadPkt(uint32_t& size) { return m_channel ? m_read->Peek(size) : nullptr; }

void EIPCQueue::CloseReadPkt(bool taken) { m_read->Advance(taken); }
