#include "outside/tolbrin/QuoteFeed.h"

#include "formats/records/FieldIds.h"
#include "formats/records/RecordProtocol.h"
#include "outside/tolbrin/Log.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

namespace tolbrin {
namespace {

enum Kind { kShortQuote = 19, kFundQuote = 21, kFullQuote = 23, kRecords = 28, kStatus = 78 };
constexpr size_t kStatusSize = 324;
constexpr uint8_t kListRecord = '1';
constexpr int kListEnds = 4, kListStops = 10;
constexpr int kNotEntitled = 2;

// The message kinds by which the data-manager program refuses a client.
enum Refusal { kInvalid = 3, kNotAuthorised = 10, kNotThisSymbol = 11, kNotThisService = 14 };

int KindOf(uint16_t recordType) {
    switch (recordType) {
    case kIssueRecord:
    case kIssueUpdate: return kShortQuote;
    case kFundRecord:
    case kFundUpdate: return kFundQuote;
    case kLongIssueRecord:
    case kLongIssueUpdate: return kFullQuote;
    default: return 0;
    }
}

} // namespace

// --- The connection ---

void QuoteFeed::OnOpened() {
    ConnectionHeader header;
    header.program = m_options.program;
    header.time = uint32_t(Now());
    header.user = m_options.user;
    header.password = m_options.password;
    header.machine = Format("%08X", VolumeSerial());
    m_wire.Send(header.Write());
}

void QuoteFeed::OnData(std::span<const uint8_t> bytes) {
    if (m_patience) m_deadline = TickCount64() + uint64_t(m_patience);
    if (!m_greeted) {
        m_greeting.insert(m_greeting.end(), bytes.begin(), bytes.end());
        ConnectionHeader header;
        const int size = header.Read(m_greeting);
        if (size == 0) return;
        if (size < 0) {
            Log(0, m_options.server + " doesn't speak the record protocol");
            return Hangup();
        }
        m_greeted = true;
        m_patience = header.heartbeat * header.heartbeatFactor * 1000;
        m_mailbox->Count([&](Statistics& s) { s.server = header.program; });
        m_stream = std::make_unique<RecordStream>();
        m_stream->Append(std::span(m_greeting).subspan(size_t(size)));
        SetConnected(header.status);
        if (header.status) return;
    } else {
        m_stream->Append(bytes);
    }
    while (m_stream) {
        const auto block = m_stream->Next();
        if (block.empty()) break;
        TakeBlock(block);
    }
    if (!m_stream) return;
    m_mailbox->Count([&](Statistics& s) {
        s.outOfSync += uint32_t(m_stream->Dropped() - m_dropped);
        s.lostSequences += uint32_t(m_stream->Lost() - m_lost);
    });
    m_dropped = m_stream->Dropped();
    m_lost = m_stream->Lost();
}

void QuoteFeed::OnClosed() {
    m_greeting.clear();
    m_greeted = false;
    m_patience = m_dropped = m_lost = 0;
    m_stream.reset();
    m_interests.clear();
    m_lists.clear();
    m_market.Reset();
}

void QuoteFeed::AddWaitables(std::vector<CWaitable*>& list) {
    Feed::AddWaitables(list);
    m_market.AddWaitables(list);
}

void QuoteFeed::Serve() {
    Feed::Serve();
    m_market.Serve();
}

uint64_t QuoteFeed::NextTime() const {
    const uint64_t own = Feed::NextTime(), market = m_market.NextTime();
    return own && market ? std::min(own, market) : own + market;
}

// --- Requests ---

void QuoteFeed::Send(uint32_t kind, const std::string& text) { m_wire.Send(MakeRequest(RequestKind(kind), text, uint32_t(Now()))); }

void QuoteFeed::Request(const std::string& text, int mode) {
    const bool lasting = mode == kLasting;
    const QuoteText meaning(text);
    if (meaning.kind != QuoteText::Symbol) return m_market.Request(text, meaning, lasting);
    const std::string& symbol = meaning.key;
    if (symbol.starts_with("LIST_") || symbol.starts_with("ALL_")) m_lists[symbol] = {text, meaning.number};
    if (lasting) m_interests[symbol].asked = true;
    Send(lasting ? kSubscribe : kAskOnce, symbol);
}

void QuoteFeed::Cancel(const std::string& text) {
    const QuoteText meaning(text);
    if (meaning.kind != QuoteText::Symbol) return m_market.Cancel(meaning);
    Interest& interest = m_interests[meaning.key];
    interest.asked = false;
    if (interest.chains) return;
    m_interests.erase(meaning.key);
    Send(kUnsubscribe, meaning.key);
}

void QuoteFeed::SendAction(const std::string& text) { Send(kSubscribe, text); }

void QuoteFeed::Subscribe(const std::string& symbol) {
    ++m_interests[symbol].chains;
    Send(kSubscribe, symbol);
}

void QuoteFeed::Unsubscribe(const std::string& symbol) {
    const auto found = m_interests.find(symbol);
    if (found == m_interests.end() || --found->second.chains || found->second.asked) return;
    m_interests.erase(found);
    Send(kUnsubscribe, symbol);
}

void QuoteFeed::AskImage(const std::string& symbol) { Send(kAskOnce, symbol); }

// --- Answers ---

// Typed records go out as they came, in one message for the block, but for those that are not for the caller.
void QuoteFeed::TakeBlock(std::span<const uint8_t> block) {
    FlatBlockReader reader(block);
    RecordGroup group;
    std::vector<RecordGroup> kept;
    size_t records = 0;
    for (; reader.Next(group); ++records) {
        if (group.type == kTypedRecord || group.type == kProcessedRecord) {
            if (!TakeTyped(group.records)) kept.push_back(group);
        } else if (group.type == kMessageRecord) {
            TakeMessage(group);
        } else if (const int kind = KindOf(group.type)) {
            const size_t size = FixedRecordSize(group.type);
            for (auto left = group.records; left.size() >= size; left = left.subspan(size))
                Post({kind, 0, std::string(group.name), {left.begin(), left.begin() + ptrdiff_t(size)}});
        }
    }
    m_mailbox->Count([&](Statistics& s) { s.records += uint32_t(records); });
    if (kept.empty()) return;
    if (kept.size() == records) return Post({kRecords, 0, "", {block.begin(), block.end()}});
    FlatBlockWriter rest;
    for (const RecordGroup& each : kept) rest.AddGroup(each.type, each.name, each.records);
    Post({kRecords, 0, "", rest.Block()});
}

// True when the caller doesn't get the record, or gets it in another form.
bool QuoteFeed::TakeTyped(std::span<const uint8_t> area) {
    FieldCursor cursor(area);
    TypedField field;
    if (!cursor.Next(field)) return true;
    const bool listState = field.id == fields::Letter && field.Int() == kListRecord;
    if (!listState && !m_market.IsWaiting()) return false;

    std::string key, list;
    int state = 0;
    bool aliased = false;
    while (cursor.Next(field)) {
        if (field.id == fields::Key) key = field.Text();
        if (field.id == fields::ListName) list = field.Text();
        if (field.id == fields::ListState) state = field.Int();
        aliased = aliased || field.id == fields::Alias;
    }
    if (listState) {
        if (state == kListEnds || state == kListStops) EndList(list);
        return true;
    }
    if (m_market.TakeImage(key, area) && !m_interests.contains(key)) return true;
    const std::string* alias = aliased ? nullptr : m_market.AliasOf(key);
    if (!alias) return false;
    CLastRecType record;
    record.LoadData(area);
    record.AddStringField(fields::Alias, *alias);
    PostRecord(record);
    return true;
}

void QuoteFeed::TakeMessage(const RecordGroup& group) {
    MessageRecord message;
    if (!message.Read(group.records)) return;
    const std::string name(group.name);
    switch (message.kind) {
    case MessageRecord::ListEnd:
    case MessageRecord::OtherListEnd: return EndList(name);
    case kInvalid: return PostStatus(name, kInvalidSymbol, int(message.flags), message.value);
    case MessageRecord::NoData:
        if (m_market.TakeImage(name, {})) return;
        return PostStatus(name, kNoData, int(message.flags), message.value);
    case kNotAuthorised:
    case kNotThisSymbol:
    case kNotThisService: return PostStatus(name, kNoData, kHasDetail, kNotEntitled);
    default: return; // the feed's own state
    }
}

// The caller knows the list by the text with which it asked.
void QuoteFeed::EndList(std::string name) {
    name = Trim(name.substr(0, name.find_first_of("{[")));
    auto asked = m_lists.find(name);
    if (asked == m_lists.end() && name.starts_with("ALL_")) asked = m_lists.find("LIST_" + name.substr(4));
    if (asked == m_lists.end()) return PostStatus(name, kListEnd, 0, 0);
    PostStatus(asked->second.first, kListEnd, asked->second.second ? kHasDetail : 0, asked->second.second);
}

void QuoteFeed::PostRecord(const CLastRecType& record) { Post({kRecords, 0, "", record.ToBlock()}); }

void QuoteFeed::PostStatus(const std::string& text, int code, int flags, int detail) {
    std::vector<uint8_t> data(kStatusSize);
    std::copy_n(text.begin(), std::min<size_t>(text.size(), 55), data.begin());
    Put32le(&data[312], uint32_t(code));
    Put32le(&data[316], uint32_t(flags));
    Put32le(&data[320], uint32_t(detail));
    CountAnswer(code == kListEnd);
    Post({kStatus, 0, text, std::move(data)});
}

} // namespace tolbrin
