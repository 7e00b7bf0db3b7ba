// The server's side of TLS. It only turns bytes into bytes; whoever owns the accepted socket carries them.
#pragma once
#include <memory>
#include <string>
#include <string_view>

// A server's key with its self-signed certificate for 127.0.0.1. Once loaded, it serves any number of threads.
class CTlsIdentity {
public:
    CTlsIdentity();
    ~CTlsIdentity();

    // Makes both files, readable by the user alone, when they are missing, damaged or out of date by the real clock.
    [[nodiscard]] bool LoadOrCreate(const std::string& keyPath, const std::string& certificatePath, const std::string& owner);

private:
    friend class CTlsChannel;
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

// One connection. After each call, TakeOutput has what must go to the peer; that includes the handshake and its alerts.
class CTlsChannel {
public:
    explicit CTlsChannel(const CTlsIdentity& identity);
    ~CTlsChannel();

    [[nodiscard]] bool Decrypt(std::string_view received, std::string& plain); // appends; false when the connection is over
    [[nodiscard]] bool Encrypt(std::string_view plain);
    void Shutdown();
    std::string TakeOutput();

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
