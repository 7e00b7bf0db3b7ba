// A user of the library as small as one can be: opens a feed, waits for its event and reads.
#pragma once
#include "outside/tolbrin/tolbrin.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"

#include <gtest/gtest.h>

struct Received {
    int kind = -1, sub = 0;
    std::string text;
    std::vector<uint8_t> data;
    int32_t Int(size_t at) const { return at + 4 <= data.size() ? int32_t(Get32le(&data[at])) : 0; }
    double Double(size_t at) const { return at + 8 <= data.size() ? GetDoubleLe(&data[at]) : 0; }
    std::string Text(size_t at, size_t width = 256) const {
        ByteReader in(data);
        in.Seek(at);
        return in.Text(std::min(width, in.Left()));
    }
};

class Client {
public:
    explicit Client(int service, const std::string& server = "", bool connect = true, const char* password = "secret") {
        EXPECT_EQ(tolbrin::Open(server.c_str(), "user", password, service, &handle, &event, 0, 0, 0), 0);
        if (connect) { EXPECT_EQ(Next().kind, tolbrin::kConnected); }
    }
    ~Client() { tolbrin::Close(handle); }

    int Read(Received& out) {
        char text[256];
        int length = 255;
        uint32_t size = uint32_t(m_buffer.size());
        const int result = tolbrin::Read(handle, &out.kind, &out.sub, text, &length, m_buffer.data(), &size, 1);
        if (result == tolbrin::kTooSmall) {
            m_buffer.resize(size);
            return Read(out);
        }
        if (result) return result;
        out.text.assign(text, size_t(length));
        out.data.assign(m_buffer.begin(), m_buffer.begin() + size);
        return 0;
    }
    // The next message; kind -1 when none comes in time.
    Received Next(DWORD ms = 20000) {
        Received message;
        for (const uint64_t end = TickCount64() + ms; Read(message) != 0;) {
            const uint64_t now = TickCount64();
            if (now >= end || !event.Wait(DWORD(end - now))) return {};
        }
        return message;
    }
    Received NextOf(int kind, DWORD ms = 20000) {
        for (;;) {
            Received message = Next(ms);
            if (message.kind == kind || message.kind < 0) return message;
        }
    }

    CEvent event;
    tolbrin::Handle handle = 0;

private:
    std::vector<uint8_t> m_buffer = std::vector<uint8_t>(1000);
};
