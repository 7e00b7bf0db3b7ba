// One connection between two programs: frames of a 32-bit length and that many bytes. Shared by both ends of the bus.
#pragma once
#include "platform/core/include/Bytes.h"

#include <mutex>

// The first byte of a request. Windows are named by the numbers of the program that is asked.
enum class BusCall : uint8_t { Send = 1, Post, GetText, GetPlacement, SetPlacement, Show, SetForeground, Request };

class BusLink {
public:
    explicit BusLink(int socket) : m_socket(socket) {}
    ~BusLink();
    BusLink(const BusLink&) = delete;
    BusLink& operator=(const BusLink&) = delete;

    int Descriptor() const { return m_socket; }
    static bool IsOwnUser(int socket); // who is at the other end?

    // Never waits. What the peer doesn't take yet stays here; false when it is gone or has stopped reading altogether.
    bool Write(std::span<const uint8_t> frame);
    bool WriteRest();
    bool HasRest();
    // Takes what has arrived; false when the peer is gone or talks nonsense.
    bool Read();
    bool Next(std::vector<uint8_t>& frame);

private:
    bool Flush();
    size_t NextLength() const;
    const int m_socket;
    std::mutex m_lock; // answers are written by the threads of the windows
    std::vector<uint8_t> m_out, m_in;
    size_t m_taken = 0; // of m_in
};
