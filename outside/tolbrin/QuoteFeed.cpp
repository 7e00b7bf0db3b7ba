#include "outside/tolbrin/QuoteFeed.h"

#include "formats/records/FieldIds.h"
#include "formats/records/RecordProtocol.h"
#include "formats/records/ShortRecord.h"
#include "formats/records/ShortUnits.h"
#include "outside/tolbrin/Log.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace tolbrin {
namespace {

enum Kind { kShortQuote = 19, kFundQuote = 21, kFullQuote = 23, kRecords = 28, kStatus = 78 };
constexpr uint8_t kListRecord = '1';
constexpr int kListEnds = 4, kListStops = 10;
constexpr int kNotEntitled = 2;

constexpr char kDataManagerName[] = "Daskel:", kStatusSymbol[] = "MESSAGE_STATUS";
constexpr char kEndOfOld[] = "$OLD.ENDS"; // comes back as a wrong symbol
constexpr char kTypedAndShortRecords[] = "101,59,VESKCOMMAND_DEFAULT,60,111126";
constexpr uint16_t kTakesShortRecords = 20;      // the capability in the connection header
constexpr int kFeedUp = 1, kAccountRefused = 96; // a bit of the status byte, and a value of it
constexpr uint64_t kRetryNoticeTime = 1000;
constexpr int kAnswerTime = 12000;   // for confirming that the old subscriptions have ended
constexpr uint64_t kMuteTime = 5000; // an input that nobody can ask may never bring an image

bool IsList(std::string_view text) { return text.starts_with("LIST_") || text.starts_with("ALL_"); }
bool IsCommand(std::string_view text) {
    return text.starts_with("101,") || text.starts_with("VESKCOMMAND_") || text.starts_with("MESSAGE_");
}

bool MarksImage(std::string_view status) {
    constexpr size_t kSubjectAt = 5;
    constexpr int kTradeBidOrAsk = 0x38;
    return status.size() <= kSubjectAt || !(status[kSubjectAt] & kTradeBidOrAsk);
}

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
    ConnectionHeader header = ClientHeader(m_options);
    header.capability = kTakesShortRecords;
    m_wire.Send(header.Write());
}

void QuoteFeed::OnData(std::span<const uint8_t> bytes) {
    if (m_stream)
        m_stream->Append(bytes);
    else if (!TakeGreeting(bytes))
        return;
    if (m_viaDataManager && IsOwnDataManager(m_options.server)) // whose heartbeat is made for distant clients
        ListenForSigns();
    else if (m_patience)
        m_deadline = TickCount64() + uint64_t(m_patience);
    ReadStream();
}

bool QuoteFeed::TakeGreeting(std::span<const uint8_t> bytes) {
    m_greeting.insert(m_greeting.end(), bytes.begin(), bytes.end());
    ConnectionHeader header;
    const int size = header.Read(m_greeting);
    if (size < 0) {
        Log(0, m_options.server + " doesn't speak the record protocol");
        Hangup();
    }
    if (size <= 0) return false;
    m_mailbox->Count([&](Statistics& s) { s.server = header.program; });
    if (header.status != kAccepted) {
        SetConnected(header.status);
        return false;
    }
    m_patience = header.heartbeat * header.heartbeatFactor * 1000;
    m_stream = std::make_unique<RecordStream>();
    m_stream->Append(std::span(m_greeting).subspan(size_t(size)));
    m_viaDataManager = header.program.starts_with(kDataManagerName);
    if (m_viaDataManager)
        GreetDataManager();
    else
        SetConnected();
    return true;
}

void QuoteFeed::ReadStream() {
    for (;;) {
        const auto block = m_stream->Next();
        if (m_stream->HasStrayed()) {
            Log(0, "Damaged data from " + m_options.server + ": the connection begins anew");
            return Hangup();
        }
        const uint32_t dropped = uint32_t(m_stream->Dropped()) - m_dropped, lost = uint32_t(m_stream->Lost()) - m_lost;
        m_dropped += dropped;
        m_lost += lost;
        if (lost && m_viaDataManager && IsConnected()) BeginAnew();
        if (dropped || lost)
            m_mailbox->Count([&](Statistics& s) {
                s.outOfSync += dropped;
                s.lostSequences += lost;
            });
        if (block.empty()) return;
        if (IsShortUnit(block[0]))
            TakeShortRecord(block);
        else
            TakeBlock(block);
    }
}

void QuoteFeed::OnClosed() {
    m_greeting.clear();
    m_patience = 0;
    m_dropped = m_lost = 0;
    m_stream.reset();
    m_viaDataManager = m_refused = false;
    m_retryNotice = m_oldEndsBy = 0;
    m_muted.clear();
    Forget();
}

void QuoteFeed::Forget() {
    m_interests.clear();
    m_waiting = 0;
    m_lists.clear();
    m_followsList = false;
    m_market.Reset();
}

void QuoteFeed::AddWaitables(std::vector<CWaitable*>& list) {
    Feed::AddWaitables(list);
    m_market.AddWaitables(list);
}

void QuoteFeed::Serve() {
    Feed::Serve();
    m_market.Serve();
    if (m_oldEndsBy && m_mailbox->IsFull()) AwaitEndOfOld(); // nothing is read meanwhile
    if (m_oldEndsBy && TickCount64() >= m_oldEndsBy) {
        Log(0, m_options.server + " doesn't answer behind a gap: the connection begins anew");
        Hangup();
    }
    if (!m_retryNotice || TickCount64() < m_retryNotice) return;
    m_retryNotice = TickCount64() + kRetryNoticeTime;
    ReportRetrying();
}

void QuoteFeed::AskForSign() { Send(kAskOnce, kStatusSymbol); }

uint64_t QuoteFeed::NextTime() const { return Earliest({Feed::NextTime(), m_market.NextTime(), m_retryNotice, m_oldEndsBy}); }

// --- The state of the data-manager program ---

void QuoteFeed::GreetDataManager() {
    const std::string account = Format("101,59,VESKCOMMAND_SET(%s|%s|||)", m_options.user, m_options.password);
    // The program takes all between the first bar and the last three for the password, whatever marks it holds.
    if (account.size() <= kLongestRequest && m_options.user.find('|') == std::string::npos) Send(kAskOnce, account);
    Send(kAskOnce, kTypedAndShortRecords);
    Send(kSubscribe, kStatusSymbol);
    m_retryNotice = TickCount64() + kRetryNoticeTime;
}

void QuoteFeed::FollowFeedState(int statusByte) {
    m_feedState = statusByte;
    if (m_oldEndsBy) return; // what was under way may tell of several outages, with images behind each
    const bool up = statusByte & kFeedUp, refused = statusByte == kAccountRefused;
    if (!up && IsConnected()) LoseFeed();
    if (up && !IsConnected()) ReportConnected();
    if (refused && !m_refused) ReportConnected(kWrongUser);
    m_refused = refused;
    if (up || refused)
        m_retryNotice = 0;
    else if (!m_retryNotice)
        m_retryNotice = TickCount64() + kRetryNoticeTime;
}

// The caller asks for everything again when it is connected, and must get an image before any update then.
void QuoteFeed::LoseFeed() {
    ReportLost();
    for (const auto& [symbol, interest] : m_interests) Mute(symbol);
    Forget();
    Send(kUnsubscribeAll, "");
    Send(kSubscribe, kStatusSymbol);
}

// Only a new start makes the caller fetch the trades that it has missed. Until the data-manager program has heard of it, it goes on with
// the old subscriptions. One of their images would pass for the new subscription's first, and all trades between the two be missing.
void QuoteFeed::BeginAnew() {
    LoseFeed();
    Send(kAskOnce, Format("MESSAGE_BADSYM,%s", kEndOfOld));
    AwaitEndOfOld();
}

// Who has promised more frequent signs of life has to answer sooner.
void QuoteFeed::AwaitEndOfOld() { m_oldEndsBy = TickCount64() + uint64_t(m_patience ? std::min(m_patience, kAnswerTime) : kAnswerTime); }

// --- Requests ---

void QuoteFeed::Send(RequestKind kind, const std::string& text) { m_wire.Send(MakeRequest(kind, text, uint32_t(Now()))); }

QuoteFeed::Interest& QuoteFeed::InterestIn(const std::string& symbol) {
    const auto [interest, isNew] = m_interests.try_emplace(symbol);
    if (isNew) Mute(symbol);
    return interest->second;
}

void QuoteFeed::Request(const std::string& text, int mode) {
    const bool lasting = mode == kLasting;
    const QuoteText meaning(text);
    if (meaning.kind != QuoteText::Symbol) return m_market.Request(text, meaning, lasting);
    const std::string& symbol = meaning.key;
    // The data-manager program would answer under the name in capitals, for which nobody waits.
    if (m_viaDataManager && !IsCommand(symbol) && Upper(symbol) != symbol) return PostStatus(symbol, kInvalidSymbol, 0, 0);
    if (IsList(symbol)) m_lists[symbol] = {text, meaning.number};
    if (symbol.starts_with("ALL_")) m_followsList = true;
    if (!lasting) return AskOnce(symbol);
    InterestIn(symbol).asked = true;
    Send(kSubscribe, symbol);
}

void QuoteFeed::Cancel(const std::string& text) {
    const QuoteText meaning(text);
    if (meaning.kind != QuoteText::Symbol) return m_market.Cancel(meaning);
    const auto interest = m_interests.try_emplace(meaning.key).first;
    interest->second.asked = false;
    CancelUnwanted(interest);
}

void QuoteFeed::SendAction(const std::string& text) { Send(kSubscribe, text); }

void QuoteFeed::Subscribe(const std::string& symbol) {
    ++InterestIn(symbol).chains;
    Send(kSubscribe, symbol);
}

void QuoteFeed::Unsubscribe(const std::string& symbol) {
    const auto interest = m_interests.find(symbol);
    if (interest == m_interests.end()) return;
    --interest->second.chains;
    CancelUnwanted(interest);
}

void QuoteFeed::AskImage(const std::string& symbol) { AskOnce(symbol); }

void QuoteFeed::AskOnce(const std::string& text) {
    if (!m_viaDataManager || IsCommand(text)) return Send(kAskOnce, text);
    if (!std::exchange(InterestIn(text).untilImage, true)) ++m_waiting;
    Send(kSubscribe, text);
}

void QuoteFeed::EndWaiting(const std::string& symbol) {
    const auto interest = m_interests.find(symbol);
    if (interest == m_interests.end() || !std::exchange(interest->second.untilImage, false)) return;
    --m_waiting;
    CancelUnwanted(interest);
}

void QuoteFeed::CancelUnwanted(Interests::iterator interest) {
    if (interest->second.untilImage || IsWanted(interest->first)) return;
    Send(kUnsubscribe, interest->first);
    Mute(interest->first);
    m_interests.erase(interest);
}

bool QuoteFeed::IsWanted(const std::string& symbol) const {
    const auto interest = m_interests.find(symbol);
    return interest != m_interests.end() && (interest->second.asked || interest->second.chains > 0);
}

void QuoteFeed::Mute(const std::string& symbol) {
    if (m_viaDataManager && !IsList(symbol) && !IsCommand(symbol)) m_muted[symbol] = m_lastMuteEnds = TickCount64() + kMuteTime;
}

bool QuoteFeed::IsMuted(const std::string& symbol, bool image) {
    const uint64_t now = TickCount64();
    if (now >= m_lastMuteEnds) m_muted.clear();
    const auto muted = m_muted.find(symbol);
    if (muted == m_muted.end()) return false;
    if (now < muted->second && !m_followsList && !(image && m_interests.contains(symbol))) return true;
    m_muted.erase(muted);
    return false;
}

// --- Answers ---

// Typed records go out as they came, in one message for the block, but for those that are not for the caller.
void QuoteFeed::TakeBlock(std::span<const uint8_t> block) {
    FlatBlockReader reader(block);
    RecordGroup group;
    std::vector<RecordGroup> kept;
    size_t records = 0;
    for (; reader.Next(group); ++records) {
        if (group.type == kMessageRecord) {
            TakeMessage(group);
        } else if (m_oldEndsBy) {
            continue;
        } else if (group.type == kTypedRecord || group.type == kProcessedRecord) {
            if (!TakeTyped(group.records)) kept.push_back(group);
        } else if (const int kind = KindOf(group.type)) {
            const size_t size = FixedRecordSize(group.type);
            for (auto left = group.records; left.size() >= size; left = left.subspan(size))
                Post({kind, 0, std::string(group.name), {left.begin(), left.begin() + ptrdiff_t(size)}});
            EndWaiting(std::string(group.name));
        }
    }
    m_mailbox->Count([&](Statistics& s) { s.records += uint32_t(records); });
    if (kept.empty()) return;
    if (kept.size() == records) return Post({kRecords, 0, "", {block.begin(), block.end()}});
    FlatBlockWriter rest;
    for (const RecordGroup& each : kept) rest.AddGroup(each.type, each.name, each.records);
    Post({kRecords, 0, "", rest.Block()});
}

void QuoteFeed::TakeShortRecord(std::span<const uint8_t> unit) {
    if (m_oldEndsBy) return;
    CLastRecType record;
    if (!CShortCid(CShortCid::Side::Host).Expand(unit, record)) return Log(1, "A short record can't be read");
    m_mailbox->Count([](Statistics& s) { ++s.records; });
    if (!TakeTyped(record.FieldArea())) PostRecord(record);
}

// True when the caller doesn't get the record, or gets it in another form.
bool QuoteFeed::TakeTyped(std::span<const uint8_t> area) {
    FieldCursor cursor(area);
    TypedField field;
    if (!cursor.Next(field)) return true;
    const bool listState = field.id == fields::Letter && field.Int() == kListRecord;
    if (!listState && !m_waiting && m_muted.empty() && !m_market.IsWaiting()) return false;

    std::string key, secondKey, list;
    int state = 0;
    bool image = true;
    while (cursor.Next(field)) {
        if (field.id == fields::Key) key = field.Text();
        if (field.id == fields::Alias) secondKey = field.Text();
        if (field.id == fields::Status) image = MarksImage(field.Text());
        if (field.id == fields::CorrectionKind) return false;
        if (field.id == fields::ListName) list = field.Text();
        if (field.id == fields::ListState) state = field.Int();
    }
    if (listState) {
        if (state == kListEnds || state == kListStops) EndList(list);
        return true;
    }
    if (IsMuted(key, image) && !m_interests.contains(secondKey)) return true;
    if (image) {
        EndWaiting(key);
        EndWaiting(secondKey);
        if (m_market.TakeImage(key, area) && !IsWanted(key)) return true;
    }
    const std::string* alias = secondKey.empty() ? m_market.AliasOf(key) : nullptr;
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
    if (name == kEndOfOld) {
        if (std::exchange(m_oldEndsBy, 0)) FollowFeedState(m_feedState);
        return;
    }
    switch (message.kind) {
    case MessageRecord::ListEnd:
    case MessageRecord::OtherListEnd: return EndList(name);
    case MessageRecord::FeedState:
        if (m_viaDataManager) FollowFeedState(message.value >> 8 & 0xFF);
        return;
    case MessageRecord::NoData:
        if (m_viaDataManager && !(message.flags & MessageRecord::kHasValue)) return; // not yet
        if (!m_market.TakeImage(name, {})) PostStatus(name, kNoData, int(message.flags), message.value);
        break;
    case kInvalid: PostStatus(name, kInvalidSymbol, int(message.flags), message.value); break;
    case kNotAuthorised:
    case kNotThisSymbol:
    case kNotThisService: PostStatus(name, kNoData, kHasDetail, kNotEntitled); break;
    default: return;
    }
    EndWaiting(name);
}

// The caller knows the list by the text with which it asked.
void QuoteFeed::EndList(std::string name) {
    name = Trim(name.substr(0, name.find_first_of("{[")));
    auto asked = m_lists.find(name);
    if (asked == m_lists.end() && name.starts_with("ALL_")) asked = m_lists.find("LIST_" + name.substr(4));
    if (asked == m_lists.end()) return PostStatus(name, kListEnd, 0, 0);
    EndWaiting(asked->first);
    PostStatus(asked->second.first, kListEnd, asked->second.second ? kHasDetail : 0, asked->second.second);
}

void QuoteFeed::PostRecord(const CLastRecType& record) { Post({kRecords, 0, "", record.ToBlock()}); }

void QuoteFeed::PostStatus(const std::string& text, int code, int flags, int detail) {
    std::vector<uint8_t> data(request_status::kSize);
    std::copy_n(text.begin(), std::min<size_t>(text.size(), request_status::kSymbolWidth - 1), data.begin());
    Put32le(&data[request_status::kCode], uint32_t(code));
    Put32le(&data[request_status::kFlags], uint32_t(flags));
    Put32le(&data[request_status::kDetail], uint32_t(detail));
    CountAnswer(code == kListEnd);
    Post({kStatus, 0, text, std::move(data)});
}

} // namespace tolbrin
