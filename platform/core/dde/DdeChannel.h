// The connection of one conversation: frames over a link of the bus, read and written from the GUI thread's loop. Shared by both ends.
#pragma once
#include "platform/core/bus/BusLink.h"
#include "platform/core/include/Dde.h"

#include <memory>

class QSocketNotifier;

struct DdeFrame {
    enum Kind : uint8_t { Connect, ListTopics, Request, AdviseStart, AdviseStop, Execute, Taken, Answer, Value };
    Kind kind = Answer;
    uint32_t number = 0; // the format; in an answer the result
    std::string name;    // the item; while connecting the topic
    std::string data;
};

// Calls back when a descriptor is ready. It may be destroyed inside its own call.
class DescriptorWatch {
public:
    enum class For { Reading, Writing };
    DescriptorWatch(int file, For what, std::function<void()> ready);
    ~DescriptorWatch();
    DescriptorWatch(const DescriptorWatch&) = delete;
    DescriptorWatch& operator=(const DescriptorWatch&) = delete;
    void Turn(bool on);

private:
    QSocketNotifier* const m_notifier;
};

// Its owner may let go of it inside either callback; none comes after Close.
class DdeChannel : public std::enable_shared_from_this<DdeChannel> {
public:
    DdeChannel(int socket, std::function<void(const DdeFrame&)> take, std::function<void()> ended);

    void Write(const DdeFrame& frame); // a peer that is gone or takes nothing is told as `ended`, later
    void Close();

private:
    void Read();

    BusLink m_link;
    DescriptorWatch m_reads, m_writes;
    const std::function<void(const DdeFrame&)> m_take;
    const std::function<void()> m_ended;
    bool m_closed = false;
};

// Sockets of a service in the run folder; -1 when it fails.
int ConnectToDdeService(const std::string& service);
int ListenAsDdeService(const std::string& service);
void RemoveDdeService(const std::string& service);

void SetDdeError(DdeError error);
