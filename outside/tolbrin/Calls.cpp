// The library's functions: they check what they are given and hand it to the feed.
#include "outside/tolbrin/DepthFeed.h"
#include "outside/tolbrin/HeadlineRelay.h"
#include "outside/tolbrin/Library.h"
#include "outside/tolbrin/Log.h"
#include "outside/tolbrin/NewsRecords.h"
#include "outside/tolbrin/QuoteFeed.h"
#include "outside/tolbrin/TickFeed.h"

#include "formats/records/RecordProtocol.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cstring>

namespace tolbrin {
namespace {

constexpr char kVersionText[] = "Tolbrin data access 1.40";
constexpr char kCloseCommand[] = "101,59,VESKCOMMAND_CLOSE";
constexpr uint16_t kVersion = 140;
constexpr size_t kLongestSymbol = 23, kLongestAnsweredSymbol = 31;

std::string Text(const char* text) { return text ? text : ""; }

// Texts become fields and lines on their way: a control character would begin another one.
bool IsPlain(std::string_view text) {
    return std::none_of(text.begin(), text.end(), [](char c) { return uint8_t(c) < 32; });
}

bool IsSymbol(std::string_view text, size_t longest) {
    return !text.empty() && text.size() <= longest && text.front() != ' ' && text.back() != ' ' && IsPlain(text)
           && text.find_first_of(",|()[]{}\"") == text.npos
           && std::none_of(text.begin(), text.end(), [](char c) { return uint8_t(c) > 126; });
}

// The market hangs up on an endless line, and the request would come again with each new connection. Cut, the symbol is still unknown.
void CutToFit(std::string& symbol) { symbol.resize(std::min<size_t>(symbol.size(), kLongestRequest)); }

int AskForPast(Handle handle, bool bars, PastRequest request) {
    if (!IsPlain(request.symbol) || !IsPlain(request.options) || request.symbol.empty()) return kRefused;
    CutToFit(request.symbol);
    return Library::Get().Ask<TickFeed>(handle,
                                        [bars, request](TickFeed& feed) { bars ? feed.RequestBars(request) : feed.RequestTicks(request); });
}

int AskForDays(Handle handle, DaysRequest request) {
    if (!IsPlain(request.symbol) || request.symbol.empty()) return kRefused;
    CutToFit(request.symbol);
    return Library::Get().Ask<HistoryFeed>(handle, [request](HistoryFeed& feed) { feed.RequestDays(request); });
}

uint64_t Key(uint32_t low, uint32_t high) { return uint64_t(high) << 32 | low; }

} // namespace

int Attach(int code, const char identity[26], uint8_t* reply) {
    std::string program(identity ? identity : "", identity ? strnlen(identity, 13) : 0);
    Library::Get().Attach(program, code == kDataManagerCode);
    if (!reply) return kOk;
    std::memset(reply, 0, kStartReplySize);
    std::memcpy(reply, kVersionText, sizeof kVersionText);
    Put16le(reply + kStartReplyVersionAt, kVersion);
    return kOk;
}

void Detach() { Library::Get().Detach(); }

int SetLog(int level, const char* path, int, int) {
    SetLogFile(level, Text(path));
    return kOk;
}

int SetProxy(const char* host, int port, int, const char* user, const char* password) {
    UseProxy({Text(host), Text(user), Text(password), port});
    return kOk;
}

int SetCallback(Callback callback) {
    Library::Get().SetCallback(callback);
    return kOk;
}

int Open(const char* server, const char* user, const char* password, int service, Handle* handle, CEvent* event, HWND window, UINT message,
         int) {
    if (!handle) return kRefused;
    return Library::Get().Open(service, {Text(server), Text(user), Text(password), ""}, handle, event, window, message);
}

void Close(Handle handle) { Library::Get().Close(handle); }

int Read(Handle handle, int* kind, int* sub, char* text, int* textLength, void* data, uint32_t* size, int) {
    const auto mailbox = Library::Get().Find(handle);
    if (!mailbox) return kNoSuchHandle;
    bool drained = false;
    const int result = mailbox->Read(kind, sub, text, textLength, data, size, drained);
    if (drained) Library::Get().Do([] {}); // the feed may read on
    return result;
}

int Request(Handle handle, const char* text, int mode) {
    const std::string asked = Text(text);
    if (asked.empty() || asked.size() > kLongestRequest || !IsPlain(asked)) return kRefused;
    const auto request = [asked, mode](QuoteFeed& feed) { feed.Request(asked, mode); };
    if (!asked.starts_with(kCloseCommand)) return Library::Get().Ask<QuoteFeed>(handle, request);
    // The data-manager program is to end also while it has no feed, and the caller may itself end right after this.
    const int result = Library::Get().Tell<QuoteFeed>(handle, request);
    if (result == kOk) Library::Get().FinishTasks();
    return result;
}

int Cancel(Handle handle, const char* symbol) {
    const std::string text = Text(symbol);
    if (text.empty() || text.size() > kLongestRequest || !IsPlain(text)) return kRefused;
    return Library::Get().Ask<QuoteFeed>(handle, [text](QuoteFeed& feed) { feed.Cancel(text); });
}

int Action(Handle handle, const char* text) {
    const std::string action = Text(text);
    if (action.empty() || action.size() > kLongestRequest || !IsPlain(action)) return kRefused;
    return Library::Get().Ask<QuoteFeed>(handle, [action](QuoteFeed& feed) { feed.SendAction(action); });
}

int IsServed(Handle handle, const char* symbol) {
    return Library::Get().Find(handle) ? IsSymbol(Text(symbol), kLongestAnsweredSymbol) : int(kNoSuchHandle);
}

int CheckSymbol(const char* symbol) { return IsSymbol(Text(symbol), kLongestSymbol) ? kOk : kRefused; }

int RequestTicks(Handle handle, const char* symbol, int32_t start, int32_t end, const char* options, int32_t id) {
    return RequestTicks(handle, symbol, start, end, options, id, 0, 0);
}
int RequestTicks(Handle handle, const char* symbol, int32_t start, int32_t end, const char* options, int32_t id, uint32_t keyLow,
                 uint32_t keyHigh) {
    return AskForPast(handle, false, {Text(symbol), start, end, 0, Text(options), id, Key(keyLow, keyHigh)});
}

int RequestBars(Handle handle, const char* symbol, int32_t start, int32_t end, int interval, const char* options, int32_t id) {
    return RequestBars(handle, symbol, start, end, interval, options, id, 0, 0);
}
int RequestBars(Handle handle, const char* symbol, int32_t start, int32_t end, int interval, const char* options, int32_t id,
                uint32_t keyLow, uint32_t keyHigh) {
    return interval > 0 ? AskForPast(handle, true, {Text(symbol), start, end, interval, Text(options), id, Key(keyLow, keyHigh)})
                        : int(kRefused);
}

// Flags, value and detail ask for adjustments that the market's prices don't need.
int RequestHistoryCount(Handle handle, const char* symbol, int count, int32_t endDate, int period, int, int, const char*, int32_t id) {
    return AskForDays(handle, {Text(symbol), count, endDate, period, id});
}
int RequestHistoryDates(Handle handle, const char* symbol, int32_t startDate, int32_t endDate, int period, int, int, const char*,
                        int32_t id) {
    return AskForDays(handle, {Text(symbol), startDate, endDate, period, id});
}

int OpenBook(Handle handle, Book book, const char* symbol, int flag) {
    const std::string text = Text(symbol);
    if (text.empty() || !IsPlain(text)) return kRefused;
    return Library::Get().Ask<DepthFeed>(handle, [book, flag, text](DepthFeed& feed) { feed.OpenBook(book, flag, text); });
}

int CloseBook(Handle handle, Book book, const char* symbol, int flag) {
    return Library::Get().Ask<DepthFeed>(handle, [book, flag, text = Text(symbol)](DepthFeed& feed) { feed.CloseBook(book, flag, text); });
}

int RequestNews(Handle handle, int kind, const void* request, int size, const void* parameters, int parametersSize, int32_t transaction) {
    HeadlineRequest headlines{kind, size >= int(kLongNewsRequest.requestSize)};
    if (request && headlines.longRecords) {
        ByteReader in(request, size_t(size));
        for (std::string HeadlineRequest::*slot :
             {&HeadlineRequest::symbol, &HeadlineRequest::category, &HeadlineRequest::service, &HeadlineRequest::keyword}) {
            headlines.*slot = in.Text(NewsRequestLayout::kSlot);
            if (!IsPlain(headlines.*slot)) return kRefused;
        }
    }
    if (parameters && parametersSize >= 20) {
        ByteReader in(parameters, size_t(parametersSize));
        in.Seek(4);
        headlines.wholeWords = in.I32() != 0;
        in.Seek(16);
        headlines.most = in.I32();
    }
    headlines.transaction = transaction;
    return Library::Get().Ask<NewsFeed>(handle, [headlines](NewsFeed& feed) { feed.RequestHeadlines(headlines); });
}

int RequestStory(Handle handle, const uint8_t key[8], const char* symbol, uint32_t requester) {
    if (!key) return kRefused;
    return Library::Get().Ask<NewsFeed>(handle, [first = Get16le(key), second = Get32le(key + 4), text = Text(symbol),
                                                 requester](NewsFeed& feed) { feed.RequestStory(first, second, text, requester); });
}

int ReadNews(Handle handle, int* kind, int* status, char* text, int* textLength, void* body, uint32_t* size) {
    char whole[256];
    const int result = Read(handle, kind, status, whole, nullptr, body, size, 0);
    if (result != kOk || !text || !textLength || *textLength <= 0) return result;
    *textLength = int(std::string_view(whole).copy(text, size_t(*textLength) - 1));
    text[*textLength] = 0;
    return kOk;
}

int GetNewsState(Handle handle, int* state) {
    const auto mailbox = Library::Get().Find(handle);
    if (!mailbox || !state) return kNoSuchHandle;
    *state = mailbox->IsKnownConnected() ? kNewsConnected : kNewsConnecting;
    return kOk;
}

int AddHeadlineSymbol(Handle handle, const char* symbol) {
    return Library::Get().Tell<HeadlineRelay>(handle, [text = Text(symbol)](HeadlineRelay& feed) { feed.AddSymbol(text); });
}

int RemoveHeadlineSymbol(Handle handle, const char* symbol) {
    return Library::Get().Tell<HeadlineRelay>(handle, [text = Text(symbol)](HeadlineRelay& feed) { feed.RemoveSymbol(text); });
}

int GetStatistics(Handle handle, uint8_t* block) {
    const auto mailbox = Library::Get().Find(handle);
    if (!mailbox || !block) return kNoSuchHandle;
    const Statistics s = mailbox->Counted();
    ByteWriter out(block, 108);
    out.Text(s.server, 64);
    out.I32(s.connected);
    for (uint32_t total : {s.bytes, s.lostSequences, s.outOfSync, s.records, s.goodAnswers, s.badAnswers, s.headlines}) out.U32(total);
    out.Zeros(108 - out.Size());
    return kOk;
}

int GetSessionAddress(char*, int) { return 1; } // there are no terminal sessions here

} // namespace tolbrin
