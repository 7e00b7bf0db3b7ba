// Records that hosts pass to ArkwellClient::SetParam, with the number of the parameter.
#pragma once
#include "platform/core/include/Types.h"

#include <string>
#include <vector>

struct BarSummary { // of TRecordSet::GetRecSummary: bit i of `present` and v[i] belong to field i of a bar set
    uint32_t present = 0;
    uint32_t time = 0;
    uint8_t priceType = 255;
    double v[13] = {};
};

struct UrlFileEntry { // the last one has size 0
    uint32_t size;
    uint32_t one;
    const char* name;
    const char* text;
    uint32_t zero;
};
struct UrlFileCheck { // 8
    uint32_t acknowledge;
    const UrlFileEntry* table;
};

struct ServerEntry {
    uint32_t ip, own;
    uint16_t port, kind;
    uint32_t ping; // low 16 bits, ms
};
struct ServerListQuery { // 34
    uint32_t result = 0, reserved = 0;
    std::vector<ServerEntry> servers;
};

#pragma pack(push, 1)
struct ServerChoice { // 35
    uint32_t ip;
    uint16_t port;
};
#pragma pack(pop)

struct SplitQuery { // 36
    const char* symbol;
    std::vector<std::string>* lines;
};

struct ClientItem { // Param::ReturnItem: an item of message 18050 comes back
    uintptr_t code, data;
};

struct FileSyncEntry { // GetParam 61: the table ends with size 0
    uint32_t size;
    int32_t state;
    uint8_t own[100];
    char name[100];
};
static_assert(sizeof(FileSyncEntry) == 208);
