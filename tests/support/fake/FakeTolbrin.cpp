#include "tests/support/fake/FakeTolbrin.h"

#include "outside/tolbrin/NewsRecords.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/MsgWnd.h"

#include <deque>
#include <mutex>
#include <stdexcept>

struct FakeTolbrin::State {
    struct Message {
        int kind, sub;
        std::string text, data;
    };
    struct Connection {
        int service;
        CEvent* event;
        HWND window;
        UINT message;
        std::deque<Message> messages;
    };

    std::recursive_mutex mutex;
    std::vector<Call> calls;
    std::map<tolbrin::Handle, Connection> connections;
    std::map<std::string, int> results;
    std::map<std::string, bool> served;
    tolbrin::Callback callback = nullptr;

    int Record(Call call) {
        std::lock_guard lock(mutex);
        const auto result = results.find(call.function);
        calls.push_back(std::move(call));
        return result == results.end() ? tolbrin::kOk : result->second;
    }
    // Like Record, for calls that need a connection.
    int Ask(Call call) {
        std::lock_guard lock(mutex);
        const bool known = connections.count(call.handle);
        const int result = Record(std::move(call));
        return known ? result : tolbrin::kNoSuchHandle;
    }
    bool IsServed(const char* symbol) {
        std::lock_guard lock(mutex);
        const auto found = served.find(symbol);
        return found == served.end() || found->second;
    }
};

static FakeTolbrin* s_current = nullptr;
static tolbrin::Handle s_lastHandle = 0; // never used again, in any test of the process

static FakeTolbrin::State& Current() {
    if (!s_current) throw std::logic_error("a call of the data-access library outside the life of a FakeTolbrin");
    return s_current->GetState();
}

FakeTolbrin::FakeTolbrin() : m_state(std::make_unique<State>()) {
    if (s_current) throw std::logic_error("two FakeTolbrin at a time");
    s_current = this;
}

FakeTolbrin::~FakeTolbrin() { s_current = nullptr; }

std::vector<FakeTolbrin::Call> FakeTolbrin::Calls(std::string_view function) const {
    std::lock_guard lock(m_state->mutex);
    std::vector<Call> found;
    for (const Call& call : m_state->calls)
        if (function.empty() || call.function == function) found.push_back(call);
    return found;
}

std::vector<std::string> FakeTolbrin::Texts(std::string_view function) const {
    std::vector<std::string> texts;
    for (Call& call : Calls(function)) texts.push_back(std::move(call.text));
    return texts;
}

void FakeTolbrin::ForgetCalls() {
    std::lock_guard lock(m_state->mutex);
    m_state->calls.clear();
}

void FakeTolbrin::Send(tolbrin::Service service, int kind, int sub, std::string_view text, std::string_view data) {
    std::unique_lock lock(m_state->mutex);
    for (auto& [handle, connection] : m_state->connections) {
        if (connection.service != service) continue;
        if (m_state->callback) {
            const auto callback = m_state->callback;
            const tolbrin::Handle called = handle;
            lock.unlock();
            callback(called, kind, std::string(text).c_str(), data.data(), int(data.size()));
            return;
        }
        connection.messages.push_back({kind, sub, std::string(text), std::string(data)});
        if (connection.event)
            connection.event->Set();
        else
            PostMessage(connection.window, connection.message);
        return;
    }
    throw std::logic_error("no open connection of service " + std::to_string(service));
}

bool FakeTolbrin::IsOpen(tolbrin::Service service) const {
    std::lock_guard lock(m_state->mutex);
    for (const auto& [handle, connection] : m_state->connections)
        if (connection.service == service) return true;
    return false;
}

void FakeTolbrin::SetResult(const std::string& function, int result) {
    std::lock_guard lock(m_state->mutex);
    m_state->results[function] = result;
}

void FakeTolbrin::SetServed(const std::string& symbol, bool served) {
    std::lock_guard lock(m_state->mutex);
    m_state->served[symbol] = served;
}

// A field is its id and format (16 bits each), the size of its value and the value. Id 0 ends a record.
static constexpr size_t kFieldHead = 8;

FakeRecords& FakeRecords::Add(int id, int format, const void* data, size_t size) {
    char head[kFieldHead];
    Put16le(head, uint16_t(id));
    Put16le(head + 2, uint16_t(format));
    Put32le(head + 4, uint32_t(size));
    m_data.append(head, sizeof head).append(static_cast<const char*>(data), size);
    return *this;
}
FakeRecords& FakeRecords::Char(int id, char value) { return Add(id, 1, &value, 1); }
FakeRecords& FakeRecords::Text(int id, std::string_view value) { return Add(id, 2, value.data(), value.size()); }
FakeRecords& FakeRecords::Int(int id, int32_t value, int format) { return Add(id, format, &value, sizeof value); }
FakeRecords& FakeRecords::Double(int id, double value) { return Add(id, 7, &value, sizeof value); }
FakeRecords& FakeRecords::Time(int id, int32_t value) { return Add(id, 9, &value, sizeof value); }
FakeRecords& FakeRecords::Bytes(int id, std::string_view value, int format) { return Add(id, format, value.data(), value.size()); }
FakeRecords& FakeRecords::End() { return Add(0, 0, "", 0); }
FakeRecords& FakeRecords::Texts(int id, const std::vector<std::string>& values) {
    std::string joined;
    for (const std::string& value : values) joined.append(value).push_back('\0');
    return Add(id, 3, joined.data(), joined.size());
}

namespace tolbrin {

struct Block {
    std::string data;
    size_t field = 0, record = 0;
    bool started = false;

    bool IsOn(size_t position) const { return position + kFieldHead <= data.size(); }
    int Id() const { return IsOn(field) ? Get16le(&data[field]) : 0; }
    int Format() const { return IsOn(field) ? Get16le(&data[field + 2]) : 0; }
    std::string_view Value() const {
        return IsOn(field) ? std::string_view(data).substr(field + kFieldHead, Get32le(&data[field + 4])) : std::string_view();
    }
    size_t Next() const { return field + kFieldHead + Value().size(); }
    template <class T> T Number() const {
        T value{};
        std::memcpy(&value, Value().data(), std::min(sizeof value, Value().size()));
        return value;
    }
    int Copy(void* buffer, size_t size) const {
        if (Value().size() > size) return kTooSmall;
        std::memcpy(buffer, Value().data(), Value().size());
        return kOk;
    }
};

int Attach(int code, const char identity[26], uint8_t* reply) {
    std::memset(reply, 0, 390);
    std::memcpy(reply, "FakeTolbrin", 11);
    Put16le(reply + 128, 140);
    return Current().Record({.function = "Attach", .text = std::string(identity, 26), .mode = code});
}
void Detach() { Current().Record({.function = "Detach"}); }
int SetLog(int level, const char* path, int, int flags) {
    return Current().Record({.function = "SetLog", .text = path, .mode = level, .flags = flags});
}
// clang-format off
int SetProxy(const char* host, int port, int kind, const char* user, const char* password) {
    return Current().Record({.function = "SetProxy", .text = host, .options = std::string(user) + " " + password, .mode = kind, .value = port});
}
// clang-format on
int SetCallback(Callback callback) {
    Current().callback = callback;
    return Current().Record({.function = "SetCallback"});
}

// clang-format off
int Open(const char* server, const char* user, const char* password, int service, Handle* handle, CEvent* event, HWND window, UINT message,
         int flags) {
    auto& state = Current();
    std::lock_guard lock(state.mutex);
    if ((event != nullptr) == (window != 0)) throw std::logic_error("Open wants either an event or a window");
    const int result = state.Record({.function = "Open", .handle = s_lastHandle + 1, .text = server,
                                     .options = std::string(user) + " " + password, .mode = service, .flags = flags});
    if (result == kOk) state.connections[*handle = ++s_lastHandle] = {service, event, window, message, {}};
    return result;
}
void Close(Handle handle) {
    auto& state = Current();
    std::lock_guard lock(state.mutex);
    state.Record({.function = "Close", .handle = handle});
    state.connections.erase(handle);
}
// clang-format on
int Read(Handle handle, int* kind, int* sub, char* text, int* textLength, void* data, uint32_t* size, int) {
    auto& state = Current();
    std::lock_guard lock(state.mutex);
    const auto connection = state.connections.find(handle);
    if (connection == state.connections.end()) return kNoSuchHandle;
    auto& messages = connection->second.messages;
    if (messages.empty()) return kEmpty;
    const auto& message = messages.front();
    const uint32_t room = *size;
    *size = uint32_t(message.data.size());
    if (*size > room) return kTooSmall;
    *kind = message.kind;
    *sub = message.sub;
    const int length = std::min(int(message.text.size()), std::min(*textLength, 255));
    std::memcpy(text, message.text.data(), size_t(length));
    text[*textLength = length] = 0;
    std::memcpy(data, message.data.data(), message.data.size());
    messages.pop_front();
    if (!messages.empty() && connection->second.event) connection->second.event->Set();
    return kOk;
}

int Request(Handle handle, const char* text, int mode) {
    return Current().Ask({.function = "Request", .handle = handle, .text = text, .mode = mode});
}
int Cancel(Handle handle, const char* symbol) { return Current().Ask({.function = "Cancel", .handle = handle, .text = symbol}); }
int Action(Handle handle, const char* text) { return Current().Ask({.function = "Action", .handle = handle, .text = text}); }
int IsServed(Handle handle, const char* symbol) {
    const int result = Current().Ask({.function = "IsServed", .handle = handle, .text = symbol});
    return result != kOk ? result : Current().IsServed(symbol);
}
int CheckSymbol(const char* symbol) { return Current().IsServed(symbol) ? kOk : kRefused; }

// The last block is kept, so that measurements don't count the fake's own allocations.
static std::unique_ptr<Block> s_freeBlock;

int CreateBlock(int, Block** block) {
    *block = s_freeBlock ? s_freeBlock.release() : new Block;
    return kOk;
}
int LoadBlock(Block* block, const void* data, int length) {
    block->data.assign(static_cast<const char*>(data), size_t(length));
    block->field = block->record = 0;
    block->started = false;
    return kOk;
}
void FreeBlock(Block* block) { s_freeBlock.reset(block); }

int FirstField(Block* block) {
    block->field = block->record;
    block->started = true;
    return block->IsOn(block->field) ? kOk : kRefused;
}
int NextField(Block* block) {
    if (!block->started) return FirstField(block);
    if (!block->IsOn(block->field)) return kRefused;
    const bool recordEnds = block->Id() == 0;
    block->field = block->Next();
    if (recordEnds) block->record = block->field;
    return block->IsOn(block->field) ? kOk : kRefused;
}
int FindField(Block* block, int id, int format) {
    const size_t before = block->field;
    for (block->field = block->record; block->Id() != 0; block->field = block->Next())
        if (block->Id() == id && (format == 0 || block->Format() == format)) return kOk;
    block->field = before;
    return kRefused;
}
int FieldId(Block* block) { return block->Id(); }
int FieldFormat(Block* block) { return block->Format(); }
int FieldSize(Block* block) {
    const std::string_view value = block->Value();
    if (block->Format() != 3) return int(value.size());
    return int(value.size() + (size_t(std::count(value.begin(), value.end(), '\0')) + 1) * sizeof(char*));
}
int FieldChar(Block* block) { return block->Number<uint8_t>(); }
int32_t FieldInt(Block* block) { return block->Number<int32_t>(); }
int32_t FieldTime(Block* block) { return block->Number<int32_t>(); }
double FieldDouble(Block* block) { return block->Number<double>(); }
int FieldText(Block* block, char* buffer, int* size) {
    const std::string_view value = block->Value();
    if (int(value.size()) >= *size) return kTooSmall;
    std::memcpy(buffer, value.data(), value.size());
    buffer[*size = int(value.size())] = 0;
    return kOk;
}
int FieldBinary(Block* block, void* buffer, int* size) {
    const int result = block->Copy(buffer, size_t(*size));
    *size = int(block->Value().size());
    return result;
}
const char* const* FieldList(Block* block, void* buffer, int* size) {
    const std::string_view value = block->Value();
    const int need = FieldSize(block);
    if (block->Format() != 3 || need > *size) return nullptr;
    *size = need;
    const size_t count = size_t(std::count(value.begin(), value.end(), '\0'));
    const char** list = static_cast<const char**>(buffer);
    char* texts = static_cast<char*>(buffer) + (count + 1) * sizeof(char*);
    std::memcpy(texts, value.data(), value.size());
    for (size_t i = 0; i < count; ++i, texts += std::strlen(texts) + 1) list[i] = texts;
    list[count] = nullptr;
    return list;
}
int FieldRecordId(Block* block, uint8_t out[20]) { return block->Copy(out, 20); }
int FieldCorrection(Block* block, uint8_t out[36]) { return block->Copy(out, 36); }
int FieldShortCorrection(Block* block, uint8_t out[24]) { return block->Copy(out, 24); }

// clang-format off
int RequestTicks(Handle handle, const char* symbol, int32_t start, int32_t end, const char* options, int32_t id) {
    return RequestTicks(handle, symbol, start, end, options, id, 0, 0);
}
int RequestTicks(Handle handle, const char* symbol, int32_t start, int32_t end, const char* options, int32_t id, uint32_t keyLow,
                 uint32_t keyHigh) {
    return Current().Ask({.function = "RequestTicks", .handle = handle, .text = symbol, .options = options, .start = start, .end = end,
                          .id = id, .key = keyLow | uint64_t(keyHigh) << 32});
}
int RequestBars(Handle handle, const char* symbol, int32_t start, int32_t end, int interval, const char* options, int32_t id) {
    return RequestBars(handle, symbol, start, end, interval, options, id, 0, 0);
}
int RequestBars(Handle handle, const char* symbol, int32_t start, int32_t end, int interval, const char* options, int32_t id,
                uint32_t keyLow, uint32_t keyHigh) {
    return Current().Ask({.function = "RequestBars", .handle = handle, .text = symbol, .options = options, .mode = interval, .start = start,
                          .end = end, .id = id, .key = keyLow | uint64_t(keyHigh) << 32});
}
int RequestHistoryCount(Handle handle, const char* symbol, int count, int32_t endDate, int period, int flags, int value, const char* detail,
                        int32_t id) {
    return Current().Ask({.function = "RequestHistoryCount", .handle = handle, .text = symbol, .options = detail, .mode = period,
                          .count = count, .end = endDate, .flags = flags, .value = value, .id = id});
}
int RequestHistoryDates(Handle handle, const char* symbol, int32_t startDate, int32_t endDate, int period, int flags, int value,
                        const char* detail, int32_t id) {
    return Current().Ask({.function = "RequestHistoryDates", .handle = handle, .text = symbol, .options = detail, .mode = period,
                          .start = startDate, .end = endDate, .flags = flags, .value = value, .id = id});
}
// clang-format on

// Its text: the four slots, each followed by "|".
int RequestNews(Handle handle, int kind, const void* request, int size, const void* parameters, int parametersSize, int32_t transaction) {
    constexpr size_t kMaximumAt = 16;
    ByteReader slots(request, size_t(size)), numbers(parameters, size_t(parametersSize));
    std::string text;
    while (slots.Left() >= 2 * NewsRequestLayout::kSlot) text += slots.Text(NewsRequestLayout::kSlot) + '|';
    numbers.Seek(kMaximumAt);
    return Current().Ask(
        {.function = "RequestNews", .handle = handle, .text = text, .mode = kind, .count = numbers.I32(), .id = transaction});
}
int RequestStory(Handle handle, const uint8_t key[8], const char*, uint32_t requester) {
    return Current().Ask({.function = "RequestStory", .handle = handle, .id = int32_t(requester), .key = Get32le(key + 4)});
}

int OpenBook(Handle handle, Book book, const char* symbol, int flag) {
    return Current().Ask({.function = "OpenBook", .handle = handle, .text = symbol, .mode = int(book), .flags = flag});
}
int CloseBook(Handle handle, Book book, const char* symbol, int flag) {
    return Current().Ask({.function = "CloseBook", .handle = handle, .text = symbol, .mode = int(book), .flags = flag});
}

int GetStatistics(Handle handle, uint8_t* block) {
    std::memset(block, 0, 108);
    return Current().Ask({.function = "GetStatistics", .handle = handle});
}
int GetSessionAddress(char* buffer, int size) {
    if (size > 0) *buffer = 0;
    return 1;
}

} // namespace tolbrin
