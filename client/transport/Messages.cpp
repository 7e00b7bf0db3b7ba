#include "client/transport/Messages.h"

#include "ECommon/Globals.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <algorithm>
#include <array>

// number, name, twin, shortest answer, place of the operator's id
static constexpr MessageRow kMessages[] = {
    {ZTMSG_LOGON_ARKWELL, "ZTMSG_LOGON_ARKWELL", 105, 1, 0},
    {ZTMSG_LOGOFF_ARKWELL, "ZTMSG_LOGOFF_ARKWELL", 99, 1, 0},
    {ZTMSG_ECHO, "ZTMSG_ECHO", 88, 1, 0},
    {ZTMSG_SYSTEMTIME, "ZTMSG_SYSTEMTIME", 98, 17, 0},
    {KWOMSG_EDBDATA, "KWOMSG_EDBDATA", 101, 16, 8},
    {KWOMSG_BASALE, "KWOMSG_BASALE", 0, 30, 0},
    {KWOMSG_SYMBOLINFO, "KWOMSG_SYMBOLINFO", 89, 12, 0},
    {ZTMSG_SENDFILE, "ZTMSG_SENDFILE", 97, 1, 0},
    {ZTMSG_RECVFILE, "ZTMSG_RECVFILE", 96, 1, 0},
    {KWOMSG_TOPNLIST, "KWOMSG_TOPNLIST", 113, 1, 0},
    {KWOMSG_SNAPSHOT, "KWOMSG_SNAPSHOT", 90, 12, 4},
    {KWOMSG_HALTRTDATA, "KWOMSG_HALTRTDATA", 94, 1, 0},
    {ZTMSG_STATS, "ZTMSG_STATS", 0, 1, 0},
    {ZTMSG_COMMAND, "ZTMSG_COMMAND", 0, 1, 0},
    {ZTMSG_INFO, "ZTMSG_INFO", 0, 1, 0},
    {ZTMSG_ROUTER, "ZTMSG_ROUTER", 91, 1, 0},
    {ZTMSG_PERMISSIONS, "ZTMSG_PERMISSIONS", 0, 1, 0},
    {ZTMSG_USER, "ZTMSG_USER", 0, 1, 0},
    {KWOMSG_BASALE_FIX, "KWOMSG_BASALE_FIX", 0, 6, 0},
    {KWOMSG_SNAPSHOT_FIX, "KWOMSG_SNAPSHOT_FIX", 93, 6, 0},
    {KWOMSG_RAWFEED, "KWOMSG_RAWFEED", 0, 1, 0},
    {KWOMSG_BASALE2, "KWOMSG_BASALE2", 0, 14, 0},
    {KWOMSG_BASALE_EDIT, "KWOMSG_BASALE_EDIT", 0, 1, 0},
    {KWOMSG_RESTOREFEEDSTATE, "KWOMSG_RESTOREFEEDSTATE", 0, 1, 0},
    {KWOMSG_RESTORESNAPSHOTS, "KWOMSG_RESTORESNAPSHOTS", 0, 1, 0},
    {KWOMSG_SYMBOL_LIST, "KWOMSG_SYMBOL_LIST", 114, 8, 4},
    {KWOMSG_SUMMARY_EDIT, "KWOMSG_SUMMARY_EDIT", 0, 1, 0},
    {KWOMSG_SNAPSHOT_CHUNK, "KWOMSG_SNAPSHOT_CHUNK", 92, 1, 0},
    {KWOMSG_RGNLBIDASK, "KWOMSG_RGNLBIDASK", 0, 1, 0},
    {KWOMSG_FIX_DATA, "KWOMSG_FIX_DATA", 0, 1, 0},
    {KWOMSG_BASALEC_DELAY_INIT, "KWOMSG_BASALEC_DELAY_INIT", 0, 1, 0},
    {KWOMSG_BASALEC_RT_INIT, "KWOMSG_BASALEC_RT_INIT", 0, 1, 0},
    {KWOMSG_BASALEC_DELAY_UPDATE, "KWOMSG_BASALEC_DELAY_UPDATE", 0, 1, 0},
    {KWOMSG_BASALEC_RT_UPDATE, "KWOMSG_BASALEC_RT_UPDATE", 0, 1, 0},
    {KWOMSG_LEVELII_INFO, "KWOMSG_LEVELII_INFO", 110, 8, 4},
    {KWOMSG_LEVELI__INIT, "KWOMSG_LEVELI__INIT", 111, 1, 0},
    {KWOMSG_LEVELII_UPDATE, "KWOMSG_LEVELII_UPDATE", 112, 1, 0},
    {KWOMSG_FEEDINPUT, "KWOMSG_FEEDINPUT", 0, 1, 0},
    {KWOMSG_REFERENCECHECK, "KWOMSG_REFERENCECHECK", 0, 1, 0},
    {KWOMSG_BASALE_EDIT2, "KWOMSG_BASALE_EDIT2", 0, 1, 0},
    {KWOMSG_IF_DMT, "KWOMSG_IF_DMT", 0, 1, 0},
    {KWOMSG_TEXT_MSG, "KWOMSG_TEXT_MSG", 0, 1, 0},
    {KWOMSG_INSERTION_LIST_DIR, "KWOMSG_INSERTION_LIST_DIR", 0, 1, 0},
    {KWOMSG_INSERTION_START, "KWOMSG_INSERTION_START", 0, 1, 0},
    {KWOMSG_INSERTION_STOP, "KWOMSG_INSERTION_STOP", 0, 1, 0},
    {KWOMSG_INSERTION_STATUS, "KWOMSG_INSERTION_STATUS", 0, 1, 0},
    {KWOMSG_INSERTION_NEXT_FILE, "KWOMSG_INSERTION_NEXT_FILE", 0, 1, 0},
    {KWOMSG_LEVELII_ADMIN_SUBSCRIBE, "KWOMSG_LEVELII_ADMIN_SUBSCRIBE", 0, 1, 0},
    {KWOMSG_LEVELII_ADMIN_LMMID, "KWOMSG_LEVELII_ADMIN_LMMID", 0, 1, 0},
    {KWOMSG_LEVELII_ADMIN_GETLIST, "KWOMSG_LEVELII_ADMIN_GETLIST", 0, 1, 0},
    {KWOMSG_LEVELII_BADMMID, "KWOMSG_LEVELII_BADMMID", 0, 1, 0},
    {KWOMSG_MULTI_PACKET, "KWOMSG_MULTI_PACKET", 0, 1, 0},
    {KWOMSG_MULTI_PACKET_FLUSH, "KWOMSG_MULTI_PACKET_FLUSH", 0, 1, 0},
    {KWOMSG_FORCE_INVALIDATE_UI, "KWOMSG_FORCE_INVALIDATE_UI", 0, 1, 0},
    {KWOMSG_QUILLMOD_CHAIN_RESPONSE_ZENTRIK, "KWOMSG_QUILLMOD_CHAIN_RESPONSE_ZENTRIK", 0, 1, 0},
    {KWOMSG_GUARDED_PACKET_ZENTRIK, "KWOMSG_GUARDED_PACKET_ZENTRIK", 0, 1, 0},
    {KWOMSG_ECHO_ZENTRIK, "KWOMSG_ECHO_ZENTRIK", 2, 1, 0},
    {KWOMSG_SYMBOLINFO_ZENTRIK, "KWOMSG_SYMBOLINFO_ZENTRIK", 6, 12, 0},
    {KWOMSG_SNAPSHOT_ZENTRIK, "KWOMSG_SNAPSHOT_ZENTRIK", 10, 12, 4},
    {KWOMSG_ROUTER_ZENTRIK, "KWOMSG_ROUTER_ZENTRIK", 19, 1, 0},
    {KWOMSG_SNAPSHOT_CHUNK_ZENTRIK, "KWOMSG_SNAPSHOT_CHUNK_ZENTRIK", 36, 1, 0},
    {KWOMSG_SNAPSHOT_FIX_ZENTRIK, "KWOMSG_SNAPSHOT_FIX_ZENTRIK", 28, 6, 0},
    {KWOMSG_HALTRTDATA_ZENTRIK, "KWOMSG_HALTRTDATA_ZENTRIK", 11, 1, 0},
    {KWOMSG_FILETRANSFER_ZENTRIK, "KWOMSG_FILETRANSFER_ZENTRIK", 0, 1, 0},
    {KWOMSG_RECVFILE_ZENTRIK, "KWOMSG_RECVFILE_ZENTRIK", 8, 1, 0},
    {KWOMSG_SENDFILE_ZENTRIK, "KWOMSG_SENDFILE_ZENTRIK", 7, 1, 0},
    {KWOMSG_SYSTEMTIME_ZENTRIK, "KWOMSG_SYSTEMTIME_ZENTRIK", 3, 17, 0},
    {KWOMSG_LOGOFF_ZENTRIK, "KWOMSG_LOGOFF_ZENTRIK", 1, 1, 0},
    {KWOMSG_LOGOFF_PREV_ZENTRIK, "KWOMSG_LOGOFF_PREV_ZENTRIK", 0, 1, 0},
    {KWOMSG_EDBDATA_ZENTRIK, "KWOMSG_EDBDATA_ZENTRIK", 4, 16, 8},
    {KWOMSG_BASALE_ZENTRIK, "KWOMSG_BASALE_ZENTRIK", 5, 30, 0},
    {ZTMSG_LOGON_ZENTRIK, "ZTMSG_LOGON_ZENTRIK", 0, 1, 0},
    {KWOMSG_LEVELII_INFO_ZENTRIK, "KWOMSG_LEVELII_INFO_ZENTRIK", 43, 12, 4},
    {KWOMSG_LEVELII_INIT_ZENTRIK, "KWOMSG_LEVELII_INIT_ZENTRIK", 44, 1, 0},
    {KWOMSG_LEVELII_UPDATE_ZENTRIK, "KWOMSG_LEVELII_UPDATE_ZENTRIK", 45, 32, 4},
    {KWOMSG_TOPNLIST_ZENTRIK, "KWOMSG_TOPNLIST_ZENTRIK", 9, 1, 0},
    {KWOMSG_SYMBOL_LIST_ZENTRIK, "KWOMSG_SYMBOL_LIST_ZENTRIK", 34, 8, 4},
    {KWOMSG_REQUEST_LOGGED_ON_MSG_ZENTRIK, "KWOMSG_REQUEST_LOGGED_ON_MSG_ZENTRIK", 0, 1, 0},
    {KWOMSG_EDBDATA_ZENTRIK_DIRECT, "KWOMSG_EDBDATA_ZENTRIK_DIRECT", 0, 1, 0},
    {KWOMSG_SNAPSHOT_RECEIVED_ZENTRIK, "KWOMSG_SNAPSHOT_RECEIVED_ZENTRIK", 0, 1, 0},
    {KWOMSG_ADD_NEW_DAILY_BAR_ZENTRIK, "KWOMSG_ADD_NEW_DAILY_BAR_ZENTRIK", 0, 1, 0},
};

const MessageRow* FindMessage(uint8_t type) {
    static constexpr auto kRows = [] {
        std::array<const MessageRow*, 256> rows{};
        for (const MessageRow& row : kMessages) rows[row.type] = &row;
        return rows;
    }();
    return kRows[type];
}

// Where a message names its symbol by key, the text follows only when there is none; "~" marks an internal symbol.
static void ReadSymbol(ByteReader& in, ServerKey key, std::string& symbol) {
    symbol.clear();
    if (key) return;
    symbol = in.TextZ();
    if (symbol.starts_with('~')) symbol.erase(0, 1);
}
static void WriteSymbol(ByteWriter& out, ServerKey key, const std::string& symbol) {
    if (!key) out.TextZ("~" + symbol);
}

bool EdbRequest::Read(ByteReader& in) {
    if (!Message::Read(in)) return false;
    ReadSymbol(in, eaServerSymbol, symbol);
    filter.reset();
    if (in.bad || in.Left() == 0) return !in.bad;
    if (!filter.emplace().ReadMsg(in))
        filter.reset(); // served without it
    else if (!E_ASSERT(in.Left() == 0))
        return false;
    return true;
}
void EdbRequest::Write(ByteWriter& out) const {
    Message::Write(out);
    WriteSymbol(out, eaServerSymbol, symbol);
    if (filter) filter->WriteMsg(out);
}

bool EdbAnswer::Read(ByteReader& in) {
    FieldReader fields(in);
    fields(type, edbType, yDelayed, Pad{1}, wSeq, Pad{2}, pOperator, eaServerSym);
    dwTimeA = dwTimeZ = nItems = 0;
    payload = {};
    if (wSeq == kLast) return !in.bad;
    fields(dwTimeA, dwTimeZ, nItems);
    payload = in.Take(in.U32());
    return !in.bad;
}
void EdbAnswer::Write(ByteWriter& out) const {
    FieldWriter fields(out);
    fields(type, edbType, yDelayed, Pad{1}, wSeq, uint16_t(2), pOperator, eaServerSym);
    if (wSeq != kLast) fields(dwTimeA, dwTimeZ, nItems, uint32_t(payload.size()), Rest{payload});
}

bool SnapshotRequest::Read(ByteReader& in) {
    if (!Message::Read(in)) return false;
    ReadSymbol(in, key, symbol);
    return !in.bad;
}
void SnapshotRequest::Write(ByteWriter& out) const {
    Message::Write(out);
    WriteSymbol(out, key, symbol);
}

bool DepthRequest::Read(ByteReader& in) {
    if (!Message::Read(in)) return false;
    ReadSymbol(in, key, symbol);
    return !in.bad;
}
void DepthRequest::Write(ByteWriter& out) const {
    Message::Write(out);
    WriteSymbol(out, key, symbol);
}

static std::string ReadShortText(ByteReader& in) {
    const auto text = in.Take(in.U8());
    return {text.begin(), text.end()};
}
static void WriteShortText(ByteWriter& out, const std::string& text) {
    const size_t size = std::min<size_t>(text.size(), 255);
    out.U8(uint8_t(size));
    out.Write(text.data(), size);
}

bool MarketMakerNamesAnswer::Read(ByteReader& in) {
    FieldReader{in}(type, Pad{3}, pOperator);
    names.clear();
    for (uint16_t count = in.U16(); count > 0 && !in.bad; --count) {
        const uint16_t id = in.U16();
        names.push_back({id, ReadShortText(in)});
    }
    return !in.bad;
}
void MarketMakerNamesAnswer::Write(ByteWriter& out) const {
    FieldWriter{out}(type, uint8_t(LII_ITYPE_INIT), Pad{2}, pOperator, uint16_t(names.size()));
    for (const Name& name : names) {
        out.U16(name.id);
        WriteShortText(out, name.text);
    }
}

bool SymbolListAnswer::Read(ByteReader& in) {
    FieldReader{in}(type, setType, Pad{1}, closing, pOperator);
    symbols.clear();
    if (closing) return !in.bad;
    for (uint16_t count = in.U16(); count > 0 && !in.bad; --count) symbols.push_back(ReadShortText(in));
    return !in.bad;
}
void SymbolListAnswer::Write(ByteWriter& out) const {
    FieldWriter{out}(type, setType, Pad{1}, closing, pOperator);
    if (closing) return;
    out.U16(uint16_t(symbols.size()));
    for (const std::string& symbol : symbols) WriteShortText(out, symbol);
}

bool LogonAnswer::Read(ByteReader& in) {
    constexpr size_t kTextAt = 17, kLongest = 127;
    FieldReader{in}(type, result);
    const bool whole = !in.bad;
    value = extra = 0;
    text.clear();
    if (in.Left() >= 4) value = in.U32();
    if (in.Size() <= kTextAt) return whole;
    in.Seek(kTextAt);
    const auto rest = in.Take(in.Left());
    const size_t length = size_t(std::find(rest.begin(), rest.end(), 0) - rest.begin());
    text.assign(rest.begin(), rest.begin() + ptrdiff_t(std::min(length, kLongest)));
    if (rest.size() >= length + 5) extra = Get32le(&rest[length + 1]);
    return whole;
}
void LogonAnswer::Write(ByteWriter& out) const { FieldWriter{out}(type, result, value, Pad{11}, text, extra); }

bool TextMsg::Read(ByteReader& in) {
    FieldReader{in}(type, kind);
    style = 0;
    caption.clear();
    if (kind == 11)
        FieldReader{in}(style, text, caption);
    else
        text = in.Text(in.Left());
    return !in.bad;
}
void TextMsg::Write(ByteWriter& out) const {
    FieldWriter fields(out);
    fields(type, kind);
    if (kind == 11)
        fields(style, text, caption);
    else
        fields(text);
}

bool FileRequest::Read(ByteReader& in) {
    FieldReader fields(in);
    fields(type, name);
    times.reset();
    length = 0;
    if (in.Left() >= 8) {
        times.emplace();
        fields(times->first, times->second);
    }
    if (in.Left() >= 4) fields(length);
    return !in.bad;
}
void FileRequest::Write(ByteWriter& out) const {
    FieldWriter fields(out);
    fields(type, name);
    if (!times) return;
    fields(times->first, times->second);
    if (length) fields(length);
}

namespace {
enum ShortTradeFlags : uint8_t {
    kByteExchange = 0x01,
    kHasIndicator = 0x02,
    kWordPrice = 0x04,
    kHasPriceType = 0x08,
    kSizeBits = 0x30,
    kSizeOne = 0x10,
    kSizeHundreds = 0x20,
    kSizeFull = 0x30,
    kOddSecond = 0x40,
    kDelayed = 0x80
};
}

bool ETradeMsg2::Read(ByteReader& in) {
    type = in.U8();
    key = in.U16();
    key |= ServerKey(in.U8()) << 16;
    const uint8_t flags = in.U8();
    trade = {};
    trade.SetETime(in.U32(), flags & kOddSecond);
    trade.wFlags = in.U16();
    trade.dwCoExg = flags & kByteExchange ? in.U8() : in.U32();
    trade.dwIndcs_Container = flags & kHasIndicator ? in.U8() : 0;
    trade.lPrice = flags & kWordPrice ? in.U16() : in.I32();
    trade.yPriceType = flags & kHasPriceType ? in.U8() : 8;
    switch (flags & kSizeBits) {
    case kSizeOne: trade.dwSize = 1; break;
    case kSizeHundreds: trade.dwSize = in.U16() * 100u; break;
    case kSizeFull: trade.dwSize = in.U32(); break;
    default: trade.dwSize = in.U8();
    }
    m_bDelayed = (flags & kDelayed) != 0;
    E_ASSERT(!m_bDelayed || !Globals().m_bAssertDelayed);
    return !in.bad;
}

void ETradeMsg2::Write(ByteWriter& out) const {
    const uint32_t size = trade.dwSize;
    uint8_t flags = size == 1 ? kSizeOne : size < 256 ? 0 : size % 100 == 0 && size / 100 < 65536 ? kSizeHundreds : kSizeFull;
    if (trade.dwCoExg < 256) flags |= kByteExchange;
    if (trade.GetIndc()) flags |= kHasIndicator;
    if (trade.lPrice >= 0 && trade.lPrice < 65536) flags |= kWordPrice;
    if (trade.yPriceType != 8) flags |= kHasPriceType;
    if (trade.ySeconds % 2) flags |= kOddSecond;
    if (m_bDelayed) flags |= kDelayed;

    out.U8(type);
    out.U16(uint16_t(key));
    out.U8(uint8_t(key >> 16));
    out.U8(flags);
    out.U32(trade.GetETime().GetValue());
    out.U16(trade.wFlags);
    flags& kByteExchange ? out.U8(uint8_t(trade.dwCoExg)) : out.U32(trade.dwCoExg);
    if (flags & kHasIndicator) out.U8(trade.GetIndc());
    flags& kWordPrice ? out.U16(uint16_t(trade.lPrice)) : out.I32(trade.lPrice);
    if (flags & kHasPriceType) out.U8(trade.yPriceType);
    switch (flags & kSizeBits) {
    case kSizeOne: break;
    case kSizeHundreds: out.U16(uint16_t(size / 100)); break;
    case kSizeFull: out.U32(size); break;
    default: out.U8(uint8_t(size));
    }
}

void ETradeMsg2::SetFromQuote(ETime time, int64_t utc, bool delayed, ServerKey symbol, uint16_t exchange, int32_t price, uint8_t priceType,
                              uint32_t size) {
    trade = {};
    trade.dwTime = time.GetValue() / ETime::kMinute;
    trade.ySeconds = uint8_t((utc % 60 + 60) % 60);
    trade.yPriceType = priceType;
    trade.wFlags = kTradeExtended | kTradeVolume;
    trade.dwIndcs_Container = kExtHoursIndicator;
    trade.dwCoExg = exchange;
    trade.lPrice = price;
    trade.dwSize = size;
    m_bDelayed = delayed;
    key = symbol;
}

bool UnpackGuardablePacket(std::span<const uint8_t>& packet) {
    constexpr size_t kHead = 3; // the type and the whole length; no program sends guard words any more
    if (packet.empty()) return false;
    if (packet[0] != KWOMSG_GUARDED_PACKET_ZENTRIK) return true;
    if (packet.size() <= kHead || Get16le(&packet[1]) != packet.size()) return false;
    packet = packet.subspan(kHead);
    return true;
}
