#include "client/transport/RingBuffer.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

// Packets of every size pass unharmed and in order while both sides run into the ends of a small ring.
template <class Ring> static void Streams(uint32_t size, uint32_t longest) {
    Ring ring(size);
    constexpr uint32_t kPackets = 200000;
    std::thread writer([&] {
        for (uint32_t i = 0; i < kPackets; ++i) {
            const std::string packet(1 + i * 7919 % longest, char(i));
            while (!ring.Put(packet.data(), uint32_t(packet.size()))) std::this_thread::yield();
        }
    });
    for (uint32_t i = 0; i < kPackets; ++i) {
        uint32_t length = 0;
        const uint8_t* packet;
        while (!(packet = ring.Peek(length))) std::this_thread::yield();
        if (length != 1 + i * 7919 % longest || packet[0] != uint8_t(i) || packet[length - 1] != uint8_t(i)) {
            ADD_FAILURE() << "packet " << i;
            break;
        }
        ring.Advance(true);
    }
    writer.join();
    EXPECT_TRUE(ring.IsEmpty());
}

TEST(RingBuffer, CarriesPacketsBetweenTwoThreads) {
    Streams<RingBuffer>(1000, 300);
    Streams<SharedRingBuffer>(1001, 301);
}

TEST(RingBuffer, NeverLooksEmptyWhenItIsFull) {
    RingBuffer ring(100);
    int count = 0;
    while (ring.Put("12345678", 8)) ++count;
    EXPECT_EQ(count, 9);
    EXPECT_FALSE(ring.IsEmpty());
    uint32_t length;
    for (; ring.Peek(length); ring.Advance(true)) --count;
    EXPECT_EQ(count, 0);
    EXPECT_FALSE(ring.Put("", 0));
}
