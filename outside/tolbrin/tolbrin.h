// The data-access library: one connection for each feed. No call waits for the network; answers arrive as messages, announced by an
// event or a window message, once for each.
#pragma once
#include "platform/core/include/Threads.h"

#include <cstdint>
#include <string>

namespace tolbrin {

using Handle = uintptr_t; // never used again, so a late call with an old one fails with kNoSuchHandle
struct Block;             // a cursor over the typed records of one message

enum Result { kOk = 0, kRefused = -1, kTooSmall = -4, kNoSuchHandle = -104, kNotConnected = -105, kEmpty = -109 };
enum Service { kQuotes = 1, kTicks = 2, kHistory = 4, kNews = 8, kDepth = 16, kSecondTicks = 32 };
enum RequestMode { kOnce = 0, kLasting = 1, kOnceNoImage = 3 };

// Kinds of messages that every feed gets; the other kinds belong to the feeds.
enum MessageKind { kConnected = 0, kLost = 1, kRetrying = 41 }; // kConnected with another code than 0: refused

// The exchanges whose depth books can be had.
enum class Book { Nasdaq, TotalView, Ecn, NyseOpen, Cbot, Cme, Lse, Otc, Euronext, Tsx, OpenView };

// The message that tells what became of a request for quotes: two texts, then numbers of 32 bits.
namespace request_status {
constexpr size_t kSymbolWidth = 56, kWordWidth = 256;
constexpr size_t kCode = kSymbolWidth + kWordWidth, kFlags = kCode + 4, kDetail = kFlags + 4, kSize = kDetail + 4;
} // namespace request_status

constexpr int kDataManagerCode = 185; // with which the data-manager program attaches
// `reply` begins with a text, which ends before the version (140) of 16 bits. Attaching again answers the same.
constexpr size_t kStartReplySize = 390, kStartReplyVersionAt = 128;
int Attach(int code, const char identity[26], uint8_t* reply);
void Detach();
int SetLog(int level, const char* path, int fileLevel, int flags);
int SetProxy(const char* host, int port, int kind, const char* user, const char* password);
using Callback = void (*)(Handle handle, int kind, const char* text, const void* data, int length);
int SetCallback(Callback callback);

// Exactly one of event and window is given. After Close has returned there is no message, event or callback of that handle.
int Open(const char* server, const char* user, const char* password, int service, Handle* handle, CEvent* event, HWND window, UINT message,
         int flags);
void Close(Handle handle);
// One message; kTooSmall leaves it in place and puts the size it needs into `size`. `text` holds 256 characters.
int Read(Handle handle, int* kind, int* sub, char* text, int* textLength, void* data, uint32_t* size, int flags);

int Request(Handle handle, const char* text, int mode);
int Cancel(Handle handle, const char* symbol);
int Action(Handle handle, const char* text);
int IsServed(Handle handle, const char* symbol); // above 0 when it is
int CheckSymbol(const char* symbol);             // 0 = valid

int CreateBlock(int length, Block** block);
int LoadBlock(Block* block, const void* data, int length);
void FreeBlock(Block* block);
int FirstField(Block* block);                    // the start of the current record; 0 = on a field
int NextField(Block* block);                     // goes on across records, giving id 0 at the end of each
int FindField(Block* block, int id, int format); // inside the current record; format 0: any
int FieldId(Block* block);
int FieldFormat(Block* block);
int FieldSize(Block* block);
int FieldChar(Block* block);
int32_t FieldInt(Block* block);
int32_t FieldTime(Block* block);
double FieldDouble(Block* block);
int FieldText(Block* block, char* buffer, int* size);
int FieldBinary(Block* block, void* buffer, int* size);
const char* const* FieldList(Block* block, void* buffer, int* size); // null-ended, inside the caller's buffer; null when it is none
int FieldRecordId(Block* block, uint8_t out[20]);
int FieldCorrection(Block* block, uint8_t out[36]);
int FieldShortCorrection(Block* block, uint8_t out[24]);

// `keyLow` and `keyHigh` continue a long answer; the options then stand behind the key and `options` is empty.
int RequestTicks(Handle handle, const char* symbol, int32_t start, int32_t end, const char* options, int32_t id);
int RequestTicks(Handle handle, const char* symbol, int32_t start, int32_t end, const char* options, int32_t id, uint32_t keyLow,
                 uint32_t keyHigh);
int RequestBars(Handle handle, const char* symbol, int32_t start, int32_t end, int interval, const char* options, int32_t id);
int RequestBars(Handle handle, const char* symbol, int32_t start, int32_t end, int interval, const char* options, int32_t id,
                uint32_t keyLow, uint32_t keyHigh);
int RequestHistoryCount(Handle handle, const char* symbol, int count, int32_t endDate, int period, int flags, int value, const char* detail,
                        int32_t id);
int RequestHistoryDates(Handle handle, const char* symbol, int32_t startDate, int32_t endDate, int period, int flags, int value,
                        const char* detail, int32_t id);

int OpenBook(Handle handle, Book book, const char* symbol, int flag = 0); // flag: 0x20 Arca, 8 single book, 2 TSX, 1 TSX book
int CloseBook(Handle handle, Book book, const char* symbol, int flag = 0);

// Kinds of headline requests. The request block names a symbol, a category or item, a service and a keyword, 257 bytes each; answers
// carry the transaction. The older form of 432 and 84 bytes knows kNewsLive only.
enum NewsKind { kNewsOfSymbol = 0, kNewsOfCategory = 1, kNewsOfService = 2, kNewsWithKeyword = 3, kNewsLive = 7, kNewsOfItem = 15 };
int RequestNews(Handle handle, int kind, const void* request, int size, const void* parameters, int parametersSize, int32_t transaction);
// The answer names a file that holds the story's address; the reader deletes it. `requester` comes back with it.
int RequestStory(Handle handle, const uint8_t key[8], const char* symbol, uint32_t requester);

// The messages of the data-manager program's news feed:
//   kNewsHeadline  text: the key (two letters of the service, then the story number); the key again at 12, the headline at 27, its time
//                  at 148, symbols at 152, categories at 272, the service at 392, the two numbers for RequestStory at 412 and 416
//   kNewsStory     text: the symbol that was given; the story's address at 12, the requester at 152
//   kNewsCount     text: a symbol that was added; the 32-bit number of today's headlines about it, when there are any, as it rises and as a
//   day ends
// Each headline comes once, whether an added symbol, "ALL_STOCK" or RequestNews with kNewsLive has asked for it.
enum NewsMessageKind { kNewsStory = 10, kNewsCount = 30, kNewsHeadline = 31 };
enum NewsState { kNewsConnecting = 1, kNewsConnected = 3 }; // the library tries again by itself, and asks again for what was added
// `textLength` and `size` give the room and take what was filled; kEmpty when nothing waits.
int ReadNews(Handle handle, int* kind, int* status, char* text, int* textLength, void* body, uint32_t* size);
int GetNewsState(Handle handle, int* state);
int AddHeadlineSymbol(Handle handle, const char* symbol);
int RemoveHeadlineSymbol(Handle handle, const char* symbol);

// A raw connection: the library dials and exchanges the connection headers, then the socket belongs to the caller.
struct RawConnection {
    int32_t status = 0;
    int32_t socket = 0;    // a descriptor for CAsyncSocket::Attach, with status 0 only
    uint8_t header[468]{}; // the server's; nothing behind it has been read
};
enum RawStatus {
    kRawNoServer = -1,
    kRawNoRights = -2,
    kRawOldBuild = -5,
    kRawAlreadyConnected = -6,
    kRawWrongUser = -7,
    kRawProxyRefuses = -115
};
constexpr int kUsualPort = 1; // 2189
// After kOk `result` is filled on another thread and `message` is posted once. The host "*.localhost" is the market.
int OpenRaw(const char* host, const char* user, const char* password, int port, int build, RawConnection* result, HWND window, UINT message,
            uint32_t flags);
// Afterwards `result` is left alone. A socket that still stands in it is closed, and status and socket become 0: who has taken the socket
// clears it there.
int AbortRaw(RawConnection* result);

// The handlers run on a thread of the library. A packet holds one unit of the record stream. It is the handler's until FreePacket, unless
// the handler refuses it by answering 0.
using PacketHandler = int (*)(uint8_t* packet, int length);
using BroadcastInfoHandler = int (*)(uint16_t port, const int32_t values[5], const char* address);
using BroadcastStatusHandler = int (*)(int status, uint32_t sequence, uint32_t previous, const char* text);
enum BroadcastStatus { kBroadcastStarted = 0, kBroadcastLate = 3, kBroadcastGap = 4 };
// Not 0: on. `request` then holds the text that makes the server of `socket` send its updates here. One broadcast for the process.
int EnableBroadcast(int socket, char* request, int size, PacketHandler packet, BroadcastInfoHandler info, BroadcastStatusHandler status);
int FreePacket(uint8_t* packet); // answers 1, so that a handler that drops a packet can pass it on as "taken"
void DisableBroadcast();         // afterwards no handler runs

int GetStatistics(Handle handle, uint8_t* block); // 108 bytes
int GetSessionAddress(char* buffer, int size);    // not 0: no terminal session

} // namespace tolbrin
