// A socket that one thread may close while others are inside a call on it: it ends their waiting at once, but its number goes back to
// the system only when the last of them has left, so that nobody ever reads from somebody else's connection.
#pragma once
#include "platform/core/include/SocketAddresses.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/system/Waiting.h"

#include <netinet/in.h>
#include <poll.h>

class Descriptor {
public:
    explicit Descriptor(int file) : file(file) {}
    ~Descriptor();
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    const int file;
};

class SocketHandle {
public:
    SocketHandle() : readable(*this, POLLIN), writable(*this, POLLOUT), closed(*this, 0) {}

    void Set(int file); // takes it over; -1 closes
    int Detach();       // nobody may be inside a call
    void Close(bool abortive = false);
    std::shared_ptr<Descriptor> Use() const; // null when closed; sets the error then
    bool IsOpen() const;

    struct Side : CWaitable { // also ready when the socket is closed: the next call then tells so
        Side(SocketHandle& h, short e) : handle(h), events(e) {}
        bool Take(bool polled) override;
        WaitList* Waiters() override { return &waiters; }
        int PollDescriptor() override;
        short PollEvents() override { return events; }
        SocketHandle& handle;
        const short events;
        WaitList waiters;
    };
    Side readable, writable, closed;

private:
    std::shared_ptr<Descriptor> m_descriptor; // under the lock of all waits
};

bool MakeAddress(const std::string& dotted, int port, sockaddr_in& out); // an empty text means all of this computer's
void ReadAddress(const sockaddr_in& from, std::string& address, int& port);
