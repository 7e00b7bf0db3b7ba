// The record protocol between data servers, the data-manager program and its clients: one connection header each way, then blocks
// with a 20-byte head. Servers send flat blocks, clients a request text.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

constexpr uint32_t kRecordTag = 0xABCD;
constexpr size_t kRecordHeadSize = 20;
constexpr uint32_t kImplodedFlag = 0x100, kRunLengthFlag = 0x2000, kOtherRunLengthFlag = 0x4000, kAnyCodingFlag = 0x6F00;
constexpr size_t kLongestRequest = 129; // a server drops all its input behind a longer one

enum RequestKind : uint32_t {
    kSubscribe = 0, // an image, then updates
    kUnsubscribe = 1,
    kAskOnce = 2,
    kUnsubscribeAll = 3,
    kSignOfLife = 5,
    kRefresh = 6,
    kFirstRecordSeen = 51
};

struct RecordHead {
    uint32_t flags = 0;  // client: the request kind; server: how the block is coded
    uint32_t length = 0; // of the whole block
    uint32_t sequence = 0;
    uint32_t time = 0; // seconds since 1970; also the setting of the coding
};
bool ReadRecordHead(std::span<const uint8_t> bytes, RecordHead& out); // false without the tag or with too few bytes
std::vector<uint8_t> MakeRecord(std::span<const uint8_t> flatBlock, uint32_t sequence, uint32_t time);
std::vector<uint8_t> MakeRequest(RequestKind kind, std::string_view text, uint32_t time);

constexpr size_t kConnectionHeaderSize = 468, kShortConnectionHeaderSize = 172;
constexpr size_t kConnectionTagSize = 12;

enum ConnectionStatus : int32_t {
    kAccepted = 0,
    kRefusedProgram = -11,
    kWrongUser = -100,
    kNoRights = -101,
    kAlreadyConnected = -102,
    kOldBuild = -103,
    kUndecided = 999 // what the client writes
};

struct ConnectionHeader {
    bool brief = false; // the older form, without what stands behind the password
    std::string protocol = "*v01";
    std::string program;
    uint32_t time = 0;
    bool redirect = false; // the program text then names another server, as "[address]"
    int32_t status = kUndecided;
    std::string user, password;
    std::string clientAddress;
    uint16_t build = 0, capability = 2;
    std::string machine;
    uint8_t heartbeat = 0, heartbeatFactor = 0;

    size_t Size() const { return brief ? kShortConnectionHeaderSize : kConnectionHeaderSize; }
    std::vector<uint8_t> Write() const;
    // The bytes that the header takes, 0 when more are needed, -1 when there is none.
    int Read(std::span<const uint8_t> bytes);
};
