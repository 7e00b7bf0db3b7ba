#include "daskel/feed/DkHl.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/db/ND.h"
#include "daskel/feed/DkApi.h"
#include "daskel/feed/FeedHost.h"
#include "daskel/records/Headline.h"
#include "daskel/subscriptions/Vesk.h"
#include "formats/records/FieldIds.h"
#include "outside/tolbrin/NewsRecords.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int kOldHeadline = 8; // the message kind of the first layout
constexpr int kLastState = 10, kMostMessagesPerPump = 1001;
constexpr size_t kBodySize = 100000, kTextSize = 50, kLongestSymbol = 15, kRequestSize = 432;
constexpr char kStoryLetter = '*';
constexpr char kStoryCommand[] = "VESKCOMMAND_STORY", kAllStocks[] = "ALL_STOCK";

} // namespace

CDkHl::CDkHl(FeedHost& shell, CVesk& subscriptions, CND& db, const std::string& host, const std::string& user, const std::string& password)
    : m_shell(shell), m_subscriptions(subscriptions), m_db(db), m_body(kBodySize) {
    const int flags = int(PassProxyToLibrary());
    if (tolbrin::Open(host.c_str(), user.c_str(), password.c_str(), tolbrin::kNews, &m_handle, nullptr, m_shell.LibraryWindow(),
                      FeedHost::kNewsWaits, flags)
        != tolbrin::kOk)
        m_handle = 0;
    WriteLog(m_handle ? "NEWSERVER Initialized correctly" : "SVR:HEADLINE->Failed to initialize");
}

CDkHl::~CDkHl() {
    if (m_handle) tolbrin::Close(m_handle);
}

int CDkHl::GetNewsState() const {
    int state = -1;
    return m_handle && tolbrin::GetNewsState(m_handle, &state) == tolbrin::kOk && state >= 0 && state <= kLastState ? state : -1;
}

bool CDkHl::NeedsRestart() const {
    const int state = GetNewsState();
    return state == 0 || state == 2 || state == 4; // the three ways of being down
}

void CDkHl::SubscribeNews(std::string_view text, Kind kind, bool remove) {
    std::string symbol(Before(Before(text, ','), '='));
    const SymbolKind symbolKind = GetSymbolKind(symbol);
    if (!m_handle || (symbolKind != kStock && symbolKind != kAllList) || symbol.size() > kLongestSymbol) return;

    if (kind == NewsRequest) {
        symbol.resize(kRequestSize);
        if (!remove) tolbrin::RequestNews(m_handle, tolbrin::kNewsLive, symbol.data(), kRequestSize, nullptr, 0, 0);
        return;
    }
    if (symbolKind == kAllList) {
        if (GetListType(symbol) != ListType::Stocks || std::exchange(m_allStocks, !remove) == !remove) return;
        symbol = kAllStocks;
    }
    if (remove)
        tolbrin::RemoveHeadlineSymbol(m_handle, symbol.c_str());
    else
        tolbrin::AddHeadlineSymbol(m_handle, symbol.c_str());
}

int CDkHl::RequestStory(const CLastRecType& request) {
    if (!IsConnected()) return kNotConnected;
    const auto number = [&](int id) {
        const auto field = FindTypedField(request.FieldArea(), id);
        return field ? field->Int() : -1;
    };
    const int32_t day = number(fields::StoryDay), story = number(fields::StoryNumber), requester = number(fields::RequestNumber);
    if (day == -1 || story == -1) return kBadRequest;
    const auto symbolField = FindTypedField(request.FieldArea(), fields::FileName);
    const std::string symbol(symbolField ? symbolField->Text() : "");

    uint8_t key[8] = {};
    Put16le(key, uint16_t(day));
    Put32le(key + 4, uint32_t(story));
    const int result = tolbrin::RequestStory(m_handle, key, symbol.c_str(), uint32_t(requester));
    WriteLog(Format("NEWSSERVER: Requesting story- %s %d %d %d returned %d", symbol, day, story, requester, result));
    return result;
}

int CDkHl::Pump() {
    if (!m_handle) return -1;
    int handled = 0;
    for (; handled < kMostMessagesPerPump; ++handled) {
        int kind = 0, status = 0, textLength = kTextSize;
        char text[kTextSize + 1] = {};
        uint32_t size = kBodySize;
        if (tolbrin::ReadNews(m_handle, &kind, &status, text, &textLength, m_body.data(), &size) != tolbrin::kOk) break;
        const auto body = std::span<const uint8_t>(m_body).first(std::min<size_t>(size, kBodySize));

        if (kind == tolbrin::kLost && StopReasonOf(status)) {
            m_stopReason = StopReasonOf(status);
            WriteLog(Format("DISCONNECT: %d", status));
        } else if (kind == kOldHeadline || kind == tolbrin::kNewsHeadline) {
            OnHeadline(kind, text, body);
        } else if (kind == tolbrin::kNewsStory) {
            OnStory(body);
        } else if (kind == tolbrin::kNewsCount) {
            OnCount(text, body);
        }
    }
    return handled;
}

void CDkHl::OnHeadline(int kind, std::string_view text, std::span<const uint8_t> body) {
    CHeadline headline;
    headline.issue.SetSource(kFromNewsServer);
    if (!(kind == kOldHeadline ? headline.LoadNewsMessage(body, text) : headline.LoadNewsMessage2(body, text)))
        return WriteLog("NEWSSERVER: A headline is too short");
    headline.SetSymbol(ByteReader(body.subspan(tolbrin::HeadlineLayout::kKey)).Text(tolbrin::HeadlineLayout::kKeyWidth));
    // With the internet link as input the news server keeps the headlines, so they are only passed on.
    const bool passOn = Options().IsInternetTcpInput() && (kind == kOldHeadline || !Options().midLdm);
    headline.Update(m_db, passOn ? UpdateMode::Deliver : UpdateMode::Store);
}

void CDkHl::OnStory(std::span<const uint8_t> body) {
    ByteReader in(body);
    in.Seek(tolbrin::story_notice::kRequester);
    const int32_t requester = in.I32();
    CLastRecType record;
    record.Reset(CND::kLongestRecord);
    record.AddByteField(fields::Letter, kStoryLetter);
    record.AddStringField(fields::Command, kStoryCommand);
    if (in.bad || record.AddRawField(fields::Story, kFieldBytes, body) < 0) return WriteLog("NEWSSERVER: Bad lrt length returned");
    m_shell.ForwardTypedRecord(Format("%s(%d)", kStoryCommand, requester), record.FieldArea());
}

bool CDkHl::IsKnownStock(std::string_view symbol) const { return m_db.FindRecord(symbol, kStock) || m_subscriptions.FindEntry(symbol); }

void CDkHl::SetHeadlineCount(std::string_view symbol, int32_t count) {
    CLastRecType record;
    record.AddByteField(fields::Letter, 'B');
    record.AddStringField(fields::Key, symbol);
    record.AddLongField(fields::HeadlineCount, count);
    m_db.HandleTypedRecord(record.FieldArea(), kFromNewsServer);
}

void CDkHl::OnCount(const std::string& symbol, std::span<const uint8_t> body) {
    ByteReader in(body);
    const int32_t count = in.I32();
    if (in.bad || symbol.empty()) return;
    // The news server names stocks of the bulletin board and the counter without their suffix.
    if (!IsKnownStock(symbol))
        for (const char* suffix : {"-BB", "-OT"}) {
            if (!IsKnownStock(symbol + suffix)) continue;
            SetHeadlineCount(symbol + suffix, count);
            break;
        }
    SetHeadlineCount(symbol, count);
}
