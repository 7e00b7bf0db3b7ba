// DDE between the programs of one user: a server names a service, and clients hold conversations with it, each on one topic. All calls
// belong to the GUI thread, and all callbacks come from its loop.
#pragma once
#include "platform/core/include/Types.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

using HSZ = uint32_t; // 0 is none, for all three
using HCONV = uint32_t;
using HDDEDATA = uint32_t;

constexpr UINT CF_TEXT = 1;
UINT RegisterClipboardFormat(const std::string& name); // one number in all programs

// Counted. Texts that differ only in case have the same handle.
HSZ DdeCreateStringHandle(std::string_view text);
std::string DdeQueryString(HSZ handle, size_t most = std::string::npos);
void DdeFreeStringHandle(HSZ handle);

enum DdeError : UINT {
    kDdeOk = 0,
    kDdeInvalidParameter = 0x4006,
    kDdeLowMemory = 0x4007,
    kDdeMemoryError = 0x4008,
    kDdeServerDied = 0x400E
};
UINT DdeGetLastError(); // reading clears it

// The server.

// What the callback answers to each: 1 or 0 unless said otherwise.
enum class DdeType : uint8_t {
    Connect,
    ConnectConfirm,
    WildConnect, // a data handle with pairs of service and topic, ended by a pair of zeros
    AdviseStart,
    AdviseStop,
    AdviseRequest, // a data handle
    Request,       // a data handle
    Execute,       // kDdeDone, kDdeBusy or 0
    Disconnect
};
constexpr uint32_t kDdeDone = 0x8000, kDdeBusy = 0x4000;

struct DdeTransaction {
    DdeType type = DdeType::Connect;
    UINT format = 0;
    HCONV conversation = 0;
    HSZ topic = 0;
    HSZ item = 0;      // the service, while connecting
    HDDEDATA data = 0; // the command of Execute
};
using DdeCallback = std::function<uint32_t(const DdeTransaction&)>;

bool DdeInitialize(DdeCallback callback);  // one server a program
void DdeUninitialize();                    // ends its conversations; not from inside the callback
bool DdeNameService(HSZ service, bool on); // false when another program serves that name

HDDEDATA DdeCreateDataHandle(std::string data); // a handle that the callback answers is freed by the layer
std::string DdeGetData(HDDEDATA handle);
// One AdviseRequest for each hot link that matches. A link whose client has not taken its last value is asked when it has.
bool DdePostAdvise(HSZ topic, HSZ item);

// The client. Its calls run the loop while they wait for the answer.

HCONV DdeConnect(const std::string& service, const std::string& topic, std::function<void()> serverGone = {});
std::vector<std::string> DdeConnectList(const std::string& service); // its topics
std::optional<std::string> DdeRequest(HCONV conversation, const std::string& item, UINT format = CF_TEXT);
bool DdeAdvise(HCONV conversation, const std::string& item, UINT format, std::function<void(const std::string&)> changed);
bool DdeUnadvise(HCONV conversation, const std::string& item, UINT format = CF_TEXT);
uint32_t DdeExecute(HCONV conversation, const std::string& command);
void DdeDisconnect(HCONV conversation);
