#include "externals/frostel/common/EventLogs.h"

#include "externals/statlib/Folders.h"
#include "externals/statlib/Texts.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

namespace frostel {
namespace {

using namespace statlib;

constexpr uint32_t kOwnLogFlags = kFlushed | kThreadColumn;
constexpr char kInternalLog[] = "internal", kEventsLog[] = "events", kOwnModule[] = "frostel.dll";
constexpr std::string_view kLineEnd = "\r\n";

template <class Letter> Letter Cleaned(Letter letter) {
    switch (letter) {
    case ';': return ',';
    case '"': return '\'';
    case '\r':
    case '\n': return ' ';
    default: return letter;
    }
}

// Takes the letters of a text in turn, and gives them as UTF-8.
template <class Put> void EncodeUtf8(std::u16string_view text, Put put) {
    constexpr char32_t kHighSurrogate = 0xD800, kLowSurrogate = 0xDC00, kSurrogateMask = 0xFC00, kReplacement = 0xFFFD;
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t code = text[i];
        if (code < 0x80) {
            put(char(code));
            continue;
        }
        if ((code & kSurrogateMask) == kHighSurrogate && i + 1 < text.size() && (text[i + 1] & kSurrogateMask) == kLowSurrogate)
            code = 0x10000 + ((code - kHighSurrogate) << 10) + (text[++i] - kLowSurrogate);
        else if ((code & kSurrogateMask) == kHighSurrogate || (code & kSurrogateMask) == kLowSurrogate)
            code = kReplacement;
        constexpr char32_t kLeads[] = {0, 0xC0, 0xE0, 0xF0};
        const int following = 1 + (code >= 0x800) + (code >= 0x10000);
        put(char(kLeads[following] | code >> 6 * following));
        for (int k = following - 1; k >= 0; --k) put(char(0x80 | (code >> 6 * k & 0x3F)));
    }
}

// One line of a table. What doesn't fit is cut off; the line end always does.
class Line {
public:
    void Add(std::string_view plain) {
        plain = plain.substr(0, Room(plain.size()));
        m_size += plain.copy(m_bytes + m_size, plain.size());
    }
    void Add(std::u16string_view text) {
        EncodeUtf8(text.substr(0, Room(text.size())), [this](char byte) { m_bytes[m_size++] = byte; });
    }
    void AddCleaned(std::u16string_view text) {
        EncodeUtf8(text.substr(0, Room(text.size())), [this](char byte) { m_bytes[m_size++] = Cleaned(byte); });
    }
    void AddNumber(int64_t number, int base = 10) {
        char digits[24];
        Add(std::string_view(digits, std::to_chars(digits, std::end(digits), number, base).ptr));
    }
    void AddAddress(uint32_t address) {
        char digits[8];
        for (char& digit : digits) {
            address = std::rotl(address, 4);
            digit = "0123456789ABCDEF"[address & 0xF];
        }
        Add(std::string_view(digits, sizeof digits));
    }
    std::string_view End() { return {m_bytes, m_size + kLineEnd.copy(m_bytes + m_size, kLineEnd.size())}; }

private:
    static constexpr size_t kMostLetters = 7998, kMostBytesALetter = 3;

    size_t Room(size_t wanted) {
        const size_t granted = std::min(wanted, m_lettersLeft);
        m_lettersLeft -= granted;
        return granted;
    }

    size_t m_size = 0, m_lettersLeft = kMostLetters;
    char m_bytes[kMostLetters * kMostBytesALetter + kLineEnd.size()];
};

constexpr uint32_t kAlways = 0;
constexpr struct {
    uint32_t flag;
    std::string_view header;
    void (*write)(Line& line, const LogRecord& record, int32_t number);
} kColumns[] = {
    {kAlways, "Time Stamp", [](Line& line, const LogRecord&, int32_t) { line.Add(LocalTimeStamp()); }},
    {kAlways, "Record ID", [](Line& line, const LogRecord&, int32_t number) { line.AddNumber(number); }},
    {kModuleColumn, "Module name", [](Line& line, const LogRecord& record, int32_t) { line.Add(record.module); }},
    {kFileColumn, "Source File", [](Line& line, const LogRecord& record, int32_t) { line.Add(record.file); }},
    {kFunctionColumn, "Function name", [](Line& line, const LogRecord& record, int32_t) { line.Add(record.function); }},
    {kLineColumn, "Source Line", [](Line& line, const LogRecord& record, int32_t) { line.AddNumber(record.line); }},
    {kThreadColumn, "Thread ID",
     [](Line& line, const LogRecord&, int32_t) {
         line.Add("0x");
         line.AddNumber(CurrentThreadId(), 16);
     }},
    {kObjectColumn, "This", [](Line& line, const LogRecord& record, int32_t) { line.AddAddress(record.object); }},
    {kAlways, "Message", [](Line& line, const LogRecord& record, int32_t) { line.AddCleaned(record.message); }},
};

template <class Write> std::string_view Compose(Line& line, uint32_t flags, Write write) {
    for (const auto& column : kColumns) {
        if (column.flag != kAlways && !(flags & column.flag)) continue;
        if (&column != kColumns) line.Add(";");
        write(column);
    }
    return line.End();
}

std::string PlainText(std::u16string_view message) {
    std::string bytes;
    EncodeUtf8(message, [&bytes](char byte) {
        if (byte == '\n' && !bytes.ends_with('\r')) bytes += '\r';
        bytes += byte;
    });
    return bytes;
}

bool GoTogether(uint32_t flags) {
    constexpr uint32_t kNeedsTable = kModuleColumn | kFileColumn | kFunctionColumn | kLineColumn | kThreadColumn;
    return !(flags & kFlushed && flags & kNotFlushed) && !(flags & kPlainText && flags & kNeedsTable);
}

} // namespace

std::string CleanedMessage(std::string_view text) {
    std::string cleaned(text);
    std::ranges::transform(cleaned, cleaned.begin(), Cleaned<char>);
    return cleaned;
}

EventLogs::~EventLogs() {
    for (LogEntry* entry = m_newest; entry;) delete std::exchange(entry, entry->next);
}

std::string EventLogs::FullName(const std::string& fileName) const { return ToLowerText(m_settings.workingFolder) + fileName; }

int64_t EventLogs::DefineLogFile(std::string_view name, uint32_t flags) {
    const std::string fileName = SafeFileName(TransformText(kTrim | kLower, name) + (flags & kPlainText ? ".log" : ".csv"));
    if (!m_settings.guiAllowed) flags = (flags & ~kNotFlushed) | kFlushed;
    if (m_closed || std::ranges::count(m_settings.ignoredLogs, fileName) || !GoTogether(flags)) return kNoLog;
    const std::string fullName = FullName(fileName);
    for (const LogEntry* known = m_newest; known; known = known->next)
        if (known->name == fullName) return known->Handle();

    auto entry = std::make_unique<LogEntry>();
    entry->name = fullName;
    entry->flags = flags;
    if (!entry->file.Create(m_settings.workingFolder + fileName)) return kNoLog;
    entry->file.Append(kByteOrderMark);
    if (Line line; !(flags & kPlainText)) entry->file.Append(Compose(line, flags, [&](const auto& column) { line.Add(column.header); }));
    return Add(std::move(entry));
}

void EventLogs::JoinInternalLog() {
    const std::string fileName = std::string(kInternalLog) + ".csv";
    auto entry = std::make_unique<LogEntry>();
    entry->name = FullName(fileName);
    entry->flags = kOwnLogFlags;
    if (entry->file.Join(m_settings.workingFolder + fileName)) Add(std::move(entry));
}

int64_t EventLogs::Add(std::unique_ptr<LogEntry> entry) {
    LogEntry* const added = entry.release();
    added->next = m_newest;
    while (!m_newest.compare_exchange_weak(added->next, added)) {}
    return added->Handle();
}

EventLogs::LogEntry* EventLogs::Find(int64_t log) const {
    LogEntry* entry = m_closed ? nullptr : m_newest.load();
    while (entry && entry->Handle() != log) entry = entry->next;
    return entry;
}

bool EventLogs::WriteLogRecord(int64_t log, const LogRecord& record, bool copyToDebugger) {
    LogEntry* const entry = Find(log);
    if (!entry) return false;
    if (entry->flags & kPlainText) {
        entry->file.Append(PlainText(record.message));
        return !record.message.empty();
    }
    const int32_t number = ++m_recordCounter;
    Line line;
    const std::string_view bytes = Compose(line, entry->flags, [&](const auto& column) { column.write(line, record, number); });
    entry->file.Append(bytes);
    if (copyToDebugger) OutputDebugString(FromUtf8(bytes.substr(0, bytes.size() - kLineEnd.size())));
    return true;
}

std::string EventLogs::GetLogName(int64_t log) const {
    const LogEntry* const entry = Find(log);
    return entry ? entry->name : "";
}

// Another thread may be in the middle of a record, so the descriptors stay open.
void EventLogs::CloseAllLogs() {
    m_closed = true;
    for (LogEntry* entry = m_newest; entry; entry = entry->next) entry->file.Release();
}

void EventLogs::WriteOwn(const char* log, std::string_view message) {
    WriteLogRecord(DefineLogFile(log, kOwnLogFlags), {.module = To16(kOwnModule), .message = To16(message)},
                   m_settings.CopiesToDebugger(kOwnModule));
}

void EventLogs::WriteInternal(std::string_view message) { WriteOwn(kInternalLog, "[internal log] " + std::string(message)); }
void EventLogs::WriteEvent(std::string_view message) { WriteOwn(kEventsLog, message); }

} // namespace frostel
