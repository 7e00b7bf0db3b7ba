// Live quotes over the record protocol, from the data-manager program or straight from a data server.
#pragma once
#include "formats/records/FlatBlock.h"
#include "formats/records/RecordStream.h"
#include "outside/tolbrin/Feed.h"
#include "outside/tolbrin/MarketQuotes.h"

namespace tolbrin {

class QuoteFeed : public Feed, private QuoteSource {
public:
    QuoteFeed(FeedOptions options, std::shared_ptr<Mailbox> mailbox) : Feed(std::move(options), std::move(mailbox)) {}
    void Request(const std::string& text, int mode);
    void Cancel(const std::string& text);
    void SendAction(const std::string& text);

    void AddWaitables(std::vector<CWaitable*>& list) override;
    void Serve() override;
    uint64_t NextTime() const override;

private:
    Dialer MakeDialer() const override { return DialDataServer(m_options.server); }
    void OnOpened() override;
    void OnData(std::span<const uint8_t> bytes) override;
    void OnClosed() override;
    void AskForSign() override;

    void Subscribe(const std::string& symbol) override;
    void Unsubscribe(const std::string& symbol) override;
    void AskImage(const std::string& symbol) override;
    void PostRecord(const CLastRecType& record) override;
    void PostStatus(const std::string& text, int code, int flags, int detail) override;

    bool TakeGreeting(std::span<const uint8_t> bytes); // true when records may follow
    void ReadStream();
    void Forget(); // all that was asked for

    // The data-manager program is there long before its own feed is, and stays when that goes.
    void GreetDataManager();
    void FollowFeedState(int statusByte);
    void LoseFeed();
    void BeginAnew();
    void AwaitEndOfOld();

    struct Interest {
        bool asked = false; // by the caller itself
        int chains = 0;
        bool untilImage = false; // the data-manager program answers only what it holds, so one value takes a subscription
    };
    using Interests = std::unordered_map<std::string, Interest>;
    Interest& InterestIn(const std::string& symbol);
    void Send(RequestKind kind, const std::string& text);
    void AskOnce(const std::string& text);
    void EndWaiting(const std::string& symbol);
    void CancelUnwanted(Interests::iterator interest);
    bool IsWanted(const std::string& symbol) const;

    // The data-manager program passes on what is under way: updates of a subscription that has ended, also ahead of the next one's image.
    void Mute(const std::string& symbol);
    bool IsMuted(const std::string& symbol, bool image);

    void TakeBlock(std::span<const uint8_t> block);
    void TakeShortRecord(std::span<const uint8_t> unit);
    bool TakeTyped(std::span<const uint8_t> area);
    void TakeMessage(const RecordGroup& group);
    void EndList(std::string name);

    std::vector<uint8_t> m_greeting; // until the peer's header is complete
    int m_patience = 0;              // ms that the peer may be silent
    std::unique_ptr<RecordStream> m_stream;
    uint32_t m_dropped = 0, m_lost = 0;

    bool m_viaDataManager = false;
    bool m_refused = false;
    int m_feedState = 0;        // the newest status byte
    uint64_t m_oldEndsBy = 0;   // what comes is still of the old subscriptions; when the peer must have confirmed their end
    uint64_t m_retryNotice = 0; // when the caller is told again that the data-manager program has no feed

    Interests m_interests;
    size_t m_waiting = 0;                                                 // interests that wait for an image
    std::unordered_map<std::string, std::pair<std::string, int>> m_lists; // list name: request text and number
    std::unordered_map<std::string, uint64_t> m_muted;                    // symbol: until when
    uint64_t m_lastMuteEnds = 0;
    bool m_followsList = false; // then any symbol may be wanted
    MarketQuotes m_market{*this};
};

} // namespace tolbrin
