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

    void Subscribe(const std::string& symbol) override;
    void Unsubscribe(const std::string& symbol) override;
    void AskImage(const std::string& symbol) override;
    void PostRecord(const CLastRecType& record) override;
    void PostStatus(const std::string& text, int code, int flags, int detail) override;

    void Send(uint32_t kind, const std::string& text);
    void TakeBlock(std::span<const uint8_t> block);
    bool TakeTyped(std::span<const uint8_t> area);
    void TakeMessage(const RecordGroup& group);
    void EndList(std::string name);

    std::vector<uint8_t> m_greeting; // until the peer's header is complete
    bool m_greeted = false;
    int m_patience = 0; // ms that the peer may be silent
    std::unique_ptr<RecordStream> m_stream;
    int m_dropped = 0, m_lost = 0;

    struct Interest {
        bool asked = false; // by the caller itself
        int chains = 0;
    };
    std::unordered_map<std::string, Interest> m_interests;
    std::unordered_map<std::string, std::pair<std::string, int>> m_lists; // list name: request text and number
    MarketQuotes m_market{*this};
};

} // namespace tolbrin
