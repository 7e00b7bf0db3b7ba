// The messages between the session and its servers. Every body is a struct that reads and writes itself; nobody else counts offsets.
#pragma once
#include "client/include/ETrade.h"
#include "client/include/Ids.h"
#include "client/refdata/BASFilter.h"
#include "platform/core/include/Bytes.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

enum MsgType : uint8_t {
    ZTMSG_LOGON_ARKWELL = 0,
    ZTMSG_LOGOFF_ARKWELL = 1,
    ZTMSG_ECHO = 2,
    ZTMSG_SYSTEMTIME = 3,
    KWOMSG_EDBDATA = 4,
    KWOMSG_BASALE = 5,
    KWOMSG_SYMBOLINFO = 6,
    ZTMSG_SENDFILE = 7,
    ZTMSG_RECVFILE = 8,
    KWOMSG_TOPNLIST = 9,
    KWOMSG_SNAPSHOT = 10,
    KWOMSG_HALTRTDATA = 11,
    ZTMSG_STATS = 12,
    ZTMSG_COMMAND = 13,
    ZTMSG_INFO = 14,
    ZTMSG_ROUTER = 19,
    ZTMSG_PERMISSIONS = 22,
    ZTMSG_USER = 25,
    KWOMSG_BASALE_FIX = 27,
    KWOMSG_SNAPSHOT_FIX = 28,
    KWOMSG_RAWFEED = 29,
    KWOMSG_BASALE2 = 30,
    KWOMSG_BASALE_EDIT = 31,
    KWOMSG_RESTOREFEEDSTATE = 32,
    KWOMSG_RESTORESNAPSHOTS = 33,
    KWOMSG_SYMBOL_LIST = 34,
    KWOMSG_SUMMARY_EDIT = 35,
    KWOMSG_SNAPSHOT_CHUNK = 36,
    KWOMSG_RGNLBIDASK = 37,
    KWOMSG_FIX_DATA = 38,
    KWOMSG_BASALEC_DELAY_INIT = 39,
    KWOMSG_BASALEC_RT_INIT = 40,
    KWOMSG_BASALEC_DELAY_UPDATE = 41,
    KWOMSG_BASALEC_RT_UPDATE = 42,
    KWOMSG_LEVELII_INFO = 43,
    KWOMSG_LEVELI__INIT = 44,
    KWOMSG_LEVELII_UPDATE = 45,
    KWOMSG_FEEDINPUT = 46,
    KWOMSG_REFERENCECHECK = 47,
    KWOMSG_BASALE_EDIT2 = 48,
    KWOMSG_IF_DMT = 49,
    KWOMSG_TEXT_MSG = 50,
    KWOMSG_INSERTION_LIST_DIR = 51,
    KWOMSG_INSERTION_START = 52,
    KWOMSG_INSERTION_STOP = 53,
    KWOMSG_INSERTION_STATUS = 54,
    KWOMSG_INSERTION_NEXT_FILE = 55,
    KWOMSG_LEVELII_ADMIN_SUBSCRIBE = 56,
    KWOMSG_LEVELII_ADMIN_LMMID = 57,
    KWOMSG_LEVELII_ADMIN_GETLIST = 58,
    KWOMSG_LEVELII_BADMMID = 59,
    KWOMSG_MULTI_PACKET = 80,
    KWOMSG_MULTI_PACKET_FLUSH = 81,
    KWOMSG_FORCE_INVALIDATE_UI = 82,
    KWOMSG_QUILLMOD_CHAIN_RESPONSE_ZENTRIK = 85,
    KWOMSG_GUARDED_PACKET_ZENTRIK = 87,
    KWOMSG_ECHO_ZENTRIK = 88,
    KWOMSG_SYMBOLINFO_ZENTRIK = 89,
    KWOMSG_SNAPSHOT_ZENTRIK = 90,
    KWOMSG_ROUTER_ZENTRIK = 91,
    KWOMSG_SNAPSHOT_CHUNK_ZENTRIK = 92,
    KWOMSG_SNAPSHOT_FIX_ZENTRIK = 93,
    KWOMSG_HALTRTDATA_ZENTRIK = 94,
    KWOMSG_FILETRANSFER_ZENTRIK = 95,
    KWOMSG_RECVFILE_ZENTRIK = 96,
    KWOMSG_SENDFILE_ZENTRIK = 97,
    KWOMSG_SYSTEMTIME_ZENTRIK = 98,
    KWOMSG_LOGOFF_ZENTRIK = 99,
    KWOMSG_LOGOFF_PREV_ZENTRIK = 100,
    KWOMSG_EDBDATA_ZENTRIK = 101,
    KWOMSG_BASALE_ZENTRIK = 102,
    ZTMSG_LOGON_ZENTRIK = 105,
    KWOMSG_LEVELII_INFO_ZENTRIK = 110,
    KWOMSG_LEVELII_INIT_ZENTRIK = 111,
    KWOMSG_LEVELII_UPDATE_ZENTRIK = 112,
    KWOMSG_TOPNLIST_ZENTRIK = 113,
    KWOMSG_SYMBOL_LIST_ZENTRIK = 114,
    KWOMSG_REQUEST_LOGGED_ON_MSG_ZENTRIK = 115,
    KWOMSG_EDBDATA_ZENTRIK_DIRECT = 116,
    KWOMSG_SNAPSHOT_RECEIVED_ZENTRIK = 117,
    KWOMSG_ADD_NEW_DAILY_BAR_ZENTRIK = 118
};

// What the dispatcher knows of a type. The local service has numbers of its own for most messages of the Arkwell servers.
struct MessageRow {
    uint8_t type;
    const char* name;
    uint8_t twin;     // the same message at the other service; 0: none
    uint16_t minSize; // shorter ones are dropped
    uint8_t idOffset; // of the operator's id in answers; 0: it has none
};
const MessageRow* FindMessage(uint8_t type); // null for a number without a name
constexpr bool IsZentrikMessage(uint8_t type) { return type >= KWOMSG_FORCE_INVALIDATE_UI; }

// Field kinds beside plain numbers and trades; a std::string is a text with its zero.
struct Pad {
    size_t size;
};                                            // zeros, skipped
template <class T> struct Sized { T& text; }; // 16-bit length, then the text
template <class T> struct Rest { T& bytes; }; // everything up to the end
template <class T> Sized(T&) -> Sized<T>;
template <class T> Rest(T&) -> Rest<T>;

class FieldReader {
public:
    explicit FieldReader(ByteReader& in) : m_in(in) {}
    template <class... F> void operator()(F&&... fields) { (One(fields), ...); }

private:
    template <class T> void One(T& number) {
        static_assert(std::is_trivially_copyable_v<T>);
        m_in.Read(&number, sizeof number);
    }
    void One(std::string& text) { text = m_in.TextZ(); }
    void One(Pad& pad) { m_in.Skip(pad.size); }
    void One(Sized<std::string>& field) {
        const auto bytes = m_in.Take(m_in.U16());
        field.text.assign(bytes.begin(), bytes.end());
    }
    void One(Rest<std::span<const uint8_t>>& field) { field.bytes = m_in.Take(m_in.Left()); }
    void One(Rest<std::string>& field) { field.bytes = m_in.Text(m_in.Left()); }
    template <class T> void One(Rest<std::vector<T>>& field) {
        field.bytes.resize(m_in.Left() / sizeof(T));
        if (!field.bytes.empty()) m_in.Read(field.bytes.data(), field.bytes.size() * sizeof(T));
    }
    ByteReader& m_in;
};

class FieldWriter {
public:
    explicit FieldWriter(ByteWriter& out) : m_out(out) {}
    template <class... F> void operator()(F&&... fields) { (One(fields), ...); }

private:
    template <class T> void One(const T& number) { m_out.Write(&number, sizeof number); }
    void One(const std::string& text) { m_out.TextZ(text); }
    void One(const Pad& pad) { m_out.Zeros(pad.size); }
    void One(const Sized<const std::string>& field) {
        const size_t size = std::min<size_t>(field.text.size(), 0xFFFF);
        m_out.U16(uint16_t(size));
        m_out.Write(field.text.data(), size);
    }
    void One(const Rest<const std::span<const uint8_t>>& field) { m_out.Write(field.bytes.data(), field.bytes.size()); }
    void One(const Rest<const std::string>& field) { m_out.Write(field.bytes.data(), field.bytes.size()); }
    template <class T> void One(const Rest<const std::vector<T>>& field) {
        m_out.Write(field.bytes.data(), field.bytes.size() * sizeof(T));
    }
    ByteWriter& m_out;
};

// Gives a body its Read and Write from the one list of its fields. Views into the message stay valid as long as its bytes.
template <class M> struct Message {
    bool Read(ByteReader& in) {
        FieldReader fields(in);
        M::Fields(static_cast<M&>(*this), fields);
        return !in.bad;
    }
    bool Read(std::span<const uint8_t> bytes) {
        ByteReader in(bytes);
        return static_cast<M&>(*this).Read(in);
    }
    void Write(ByteWriter& out) const {
        FieldWriter fields(out);
        M::Fields(static_cast<const M&>(*this), fields);
    }
    std::vector<uint8_t> Bytes() const {
        ByteWriter out;
        static_cast<const M&>(*this).Write(out);
        return out.Release();
    }
};

struct BareMsg : Message<BareMsg> { // a type and nothing else: 88, 105, 115, keep-alive 2
    uint8_t type = 0;
    BareMsg() = default;
    explicit BareMsg(uint8_t t) : type(t) {}
    static void Fields(auto& m, auto& f) { f(m.type); }
};

// History and live updates (4, 101)
enum EdbType : uint8_t { EDBT_BASALE = 0, EDBT_SUMMARY = 1, EDBT_TRACE = 2, EDBT_TRACE5 = 3 };

struct EdbRequest : Message<EdbRequest> {
    enum { RqTimeA = 2, RqstUpdate = 4 };
    uint8_t type = KWOMSG_EDBDATA_ZENTRIK;
    uint8_t edbType = EDBT_BASALE;
    uint8_t yDelayed = 0;
    uint8_t yRequestFlag = 0;
    ServerKey eaServerSymbol = 0;
    ETime etLast, etFirst;
    uint16_t wResolution = 0; // minutes; 0 ticks and daily bars
    uint16_t wFlags = 0;
    OpId pOperator = 0;
    std::string symbol; // internal; travels only when there is no key
    std::optional<BASFilter> filter;

    static void Fields(auto& m, auto& f) {
        f(m.type, m.edbType, m.yDelayed, m.yRequestFlag, m.eaServerSymbol, m.etLast, m.etFirst, m.wResolution, m.wFlags, m.pOperator);
    }
    using Message::Read;
    bool Read(ByteReader& in);
    void Write(ByteWriter& out) const;
};

struct EdbAnswer : Message<EdbAnswer> {
    static constexpr uint16_t kLast = 0xFFFF; // no block follows, the fields behind the key are missing
    static constexpr uint16_t kLive = 0xFFFE; // ticks that have come since the answer
    uint8_t type = KWOMSG_EDBDATA_ZENTRIK;
    uint8_t edbType = EDBT_BASALE;
    uint8_t yDelayed = 0;
    uint16_t wSeq = 0;
    OpId pOperator = 0;
    ServerKey eaServerSym = 0;
    ETime dwTimeA, dwTimeZ; // of the first and the last record
    uint32_t nItems = 0;
    std::span<const uint8_t> payload; // a stored RTOpTradeC, ESummaryArray or RTOpTraceC, by edbType

    using Message::Read;
    bool Read(ByteReader& in); // false when the payload is shorter than it says
    void Write(ByteWriter& out) const;
};

// Quotes (10, 90)
struct SnapshotRequest : Message<SnapshotRequest> {
    uint8_t type = KWOMSG_SNAPSHOT_ZENTRIK;
    uint8_t yUpdate = 1, yDelay = 0;
    uint8_t yChunk = 0; // a bit each chunk; 0 asks the first four
    ServerKey key = 0;
    OpId pOperator = 0;
    std::string symbol; // as in EdbRequest

    static void Fields(auto& m, auto& f) { f(m.type, m.yUpdate, m.yDelay, m.yChunk, m.key, m.pOperator); }
    using Message::Read;
    bool Read(ByteReader& in);
    void Write(ByteWriter& out) const;
};
struct SnapshotAnswer : Message<SnapshotAnswer> {
    uint8_t type = KWOMSG_SNAPSHOT_ZENTRIK;
    uint8_t yUpdate = 1, yDelay = 0, yChunk = 0;
    OpId pOperator = 0;
    ServerKey key = 0;
    std::span<const uint8_t> summary; // a stored ESummary, or nothing
    static void Fields(auto& m, auto& f) { f(m.type, m.yUpdate, m.yDelay, m.yChunk, m.pOperator, m.key, Rest{m.summary}); }
};

struct TradeMsg : Message<TradeMsg> { // 5, 102
    uint8_t type = KWOMSG_BASALE;
    ETrade trade;
    uint8_t m_bDelayed = 0;
    ServerKey key = 0;
    static void Fields(auto& m, auto& f) { f(m.type, m.trade, m.m_bDelayed, m.key); }
};
struct FixMsg : Message<FixMsg> { // 27, 28, 93
    uint8_t type = KWOMSG_BASALE_FIX;
    uint8_t delayed = 0;
    ServerKey key = 0;
    std::span<const uint8_t> data;
    static void Fields(auto& m, auto& f) { f(m.type, m.delayed, m.key, Rest{m.data}); }
};
struct HaltRequest : Message<HaltRequest> { // 11, 94
    uint8_t type = KWOMSG_HALTRTDATA_ZENTRIK;
    uint8_t kind = 0; // the notification list that became empty
    ServerKey key = 0;
    static void Fields(auto& m, auto& f) { f(m.type, m.kind, m.key); }
};

// Symbols (6, 89)
struct SymbolInfoRequest : Message<SymbolInfoRequest> {
    uint8_t type = KWOMSG_SYMBOLINFO_ZENTRIK;
    std::string symbol; // 118 has this form too
    static void Fields(auto& m, auto& f) { f(m.type, m.symbol); }
};
struct SymbolInfoAnswer : Message<SymbolInfoAnswer> {
    uint8_t type = KWOMSG_SYMBOLINFO_ZENTRIK;
    uint8_t found = 0;
    uint8_t delayMinutes = 0;
    ServerKey key = 0;
    uint16_t currencyCode = 0, categoryCode = 0;
    std::string requested; // letter by letter as asked
    std::string official;  // "=" and the internal symbol
    std::string title, sessions, exchanges;
    static void Fields(auto& m, auto& f) {
        f(m.type, m.found, m.delayMinutes, Pad{1}, m.key, m.currencyCode, m.categoryCode, Sized{m.requested}, Sized{m.official},
          Sized{m.title}, Sized{m.sessions}, Sized{m.exchanges});
    }
};

// Market depth (43, 110, 112)
enum LII_ITYPE : uint8_t { LII_ITYPE_SYMBOL = 0, LII_ITYPE_INIT = 1, LII_ITYPE_UPDATE = 2, LII_ITYPE_MMID = 3 };

struct DepthRequest : Message<DepthRequest> {
    uint8_t type = KWOMSG_LEVELII_INFO_ZENTRIK;
    uint8_t marketMakers = 1;
    ServerKey key = 0;
    OpId pOperator = 0;
    std::string symbol; // as in EdbRequest

    static void Fields(auto& m, auto& f) { f(m.type, Pad{1}, m.marketMakers, Pad{1}, m.key, m.pOperator); }
    using Message::Read;
    bool Read(ByteReader& in);
    void Write(ByteWriter& out) const;
};
struct DepthAnswer : Message<DepthAnswer> {
    uint8_t type = KWOMSG_LEVELII_INFO_ZENTRIK;
    uint8_t itemKind = LII_ITYPE_SYMBOL;
    uint8_t marketMakers = 1;
    uint8_t part = 0; // 0 clears the book, 0xFF brings its records
    OpId pOperator = 0;
    ServerKey key = 0;
    std::span<const uint8_t> trades; // EncodeTrades
    static void Fields(auto& m, auto& f) { f(m.type, m.itemKind, m.marketMakers, m.part, m.pOperator, m.key, Rest{m.trades}); }
};
struct DepthUpdate : Message<DepthUpdate> { // a row; size 0 takes it away
    uint8_t type = KWOMSG_LEVELII_UPDATE_ZENTRIK;
    OpId pOperator = 0;
    ETrade row;
    static void Fields(auto& m, auto& f) { f(m.type, Pad{3}, m.pOperator, m.row); }
};
struct MarketMakerNamesRequest : Message<MarketMakerNamesRequest> {
    uint8_t type = KWOMSG_LEVELII_INFO;
    uint8_t itemKind = LII_ITYPE_MMID;
    OpId pOperator = 0;
    uint16_t count = 0;
    std::vector<uint16_t> ids;
    static void Fields(auto& m, auto& f) { f(m.type, m.itemKind, Pad{2}, m.pOperator, m.count, Rest{m.ids}); }
};
struct MarketMakerNamesAnswer : Message<MarketMakerNamesAnswer> {
    struct Name {
        uint16_t id;
        std::string text;
    };
    uint8_t type = KWOMSG_LEVELII_INFO;
    OpId pOperator = 0;
    std::vector<Name> names;
    using Message::Read;
    bool Read(ByteReader& in);
    void Write(ByteWriter& out) const;
};

// Lists of symbols (34, 114)
enum SymbolSetType : uint8_t { kStockOptions = 2, kIndustryGroups = 3, kOptionables = 4, kFutureOptions = 5, kFutures = 6 };
struct SymbolListRequest : Message<SymbolListRequest> {
    uint8_t type = KWOMSG_SYMBOL_LIST_ZENTRIK;
    uint8_t setType = 0;
    OpId pOperator = 0;
    std::string argument; // up to the end or the first zero
    static void Fields(auto& m, auto& f) { f(m.type, m.setType, Pad{2}, m.pOperator, Rest{m.argument}); }
};
struct SymbolListAnswer : Message<SymbolListAnswer> {
    uint8_t type = KWOMSG_SYMBOL_LIST_ZENTRIK;
    uint8_t setType = 0;
    uint8_t closing = 0; // 1: the list is complete, no symbols in this one
    OpId pOperator = 0;
    std::vector<std::string> symbols; // in user form, up to 255 characters each
    using Message::Read;
    bool Read(ByteReader& in);
    void Write(ByteWriter& out) const;
};

// The session's own messages
struct LogonRequest : Message<LogonRequest> { // never logged or dumped
    uint8_t type = ZTMSG_LOGON_ARKWELL;
    std::string user, password;
    uint8_t level = 2;
    uint32_t address = 0;
    static void Fields(auto& m, auto& f) { f(m.type, m.user, m.password, m.level, m.address, Pad{2}); }
};
struct LogonAnswer : Message<LogonAnswer> {
    uint8_t type = ZTMSG_LOGON_ARKWELL;
    int8_t result = 0;
    uint32_t value = 0;
    std::string text;
    uint32_t extra = 0;
    using Message::Read;
    bool Read(ByteReader& in); // text and extra may be missing
    void Write(ByteWriter& out) const;
};
struct EchoMsg : Message<EchoMsg> {
    uint8_t type = ZTMSG_ECHO;
    uint8_t zero = 0;
    uint32_t clock = 0;
    static void Fields(auto& m, auto& f) { f(m.type, m.zero, m.clock); }
};
struct SystemTimeMsg : Message<SystemTimeMsg> { // 3, 98
    uint8_t type = ZTMSG_SYSTEMTIME;
    SYSTEMTIME time;
    static void Fields(auto& m, auto& f) { f(m.type, m.time); }
};
struct PermissionsMsg : Message<PermissionsMsg> {
    uint8_t type = ZTMSG_PERMISSIONS;
    std::vector<uint32_t> words;
    static void Fields(auto& m, auto& f) { f(m.type, Rest{m.words}); }
};
struct RouterMsg : Message<RouterMsg> {
    uint8_t type = ZTMSG_ROUTER;
    uint8_t kind = 0; // 0: lines "Server=host:port&Name=...&Ping=n"
    std::string lines;
    static void Fields(auto& m, auto& f) { f(m.type, m.kind, Rest{m.lines}); }
};
struct TextMsg : Message<TextMsg> {
    uint8_t type = KWOMSG_TEXT_MSG;
    uint8_t kind = 10; // 10 a text, 11 a text with style and caption
    uint32_t style = 0;
    std::string text, caption;
    using Message::Read;
    bool Read(ByteReader& in);
    void Write(ByteWriter& out) const;
};
struct FileRequest : Message<FileRequest> {
    uint8_t type = ZTMSG_SENDFILE;
    std::string name;
    std::optional<std::pair<ETime, ETime>> times; // made, last written: of the copy that is here
    uint32_t length = 0;                          // 0: not told
    using Message::Read;
    bool Read(ByteReader& in);
    void Write(ByteWriter& out) const;
};
struct FileChunkMsg : Message<FileChunkMsg> {
    static constexpr uint16_t kAbandoned = 0xFFFE, kLast = 0xFFFF;
    uint8_t type = ZTMSG_RECVFILE;
    uint16_t chunk = 0;
    std::string name;
    std::span<const uint8_t> data;
    static void Fields(auto& m, auto& f) { f(m.type, m.chunk, m.name, Rest{m.data}); }
};

// One trade in its short form (30), expanded.
struct ETradeMsg2 : Message<ETradeMsg2> {
    uint8_t type = KWOMSG_BASALE2;
    ETrade trade;
    uint8_t m_bDelayed = 0;
    ServerKey key = 0; // 24 bits
    using Message::Read;
    bool Read(ByteReader& in);
    void Write(ByteWriter& out) const;
    // An extended-hours trade of the data manager; `utc` gives the seconds within the minute.
    void SetFromQuote(ETime time, int64_t utc, bool delayed, ServerKey symbol, uint16_t exchange, int32_t price, uint8_t priceType,
                      uint32_t size);
};

// A packet of type 87 wraps another one. False when its length or its guard words don't fit; any other packet passes unchanged.
bool UnpackGuardablePacket(std::span<const uint8_t>& packet);
