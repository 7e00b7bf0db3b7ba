// What the data server does for one client, whichever way requests and records travel: it answers requests and makes the records of what
// is subscribed as their seconds come.
#pragma once
#include "formats/records/FlatBlock.h"
#include "formats/records/RecordProtocol.h"
#include "market/server/Market.h"
#include "market/server/QuoteFeed.h"

#include <map>

class DataService {
public:
    using Outlet = std::function<void(std::vector<uint8_t> flatBlock)>;
    DataService(const Market& market, int64_t now, Outlet outlet);

    void Answer(uint32_t kind, std::string text);
    bool HasSlept(int64_t now) const { return now - m_time > QuoteFeed::kLongestGap; }
    void Advance(int64_t now);
    void SendStatus();

private:
    struct Subscription {
        std::unique_ptr<QuoteFeed> feed;
        bool asked = false; // by its own name
        int lists = 0;      // that hold it
    };
    using Feeds = std::map<std::string, Subscription, std::less<>>;

    void AnswerCommand(const std::string& word, const std::vector<std::string>& words);
    void AnswerSymbol(uint32_t kind, const std::string& symbol);
    Subscription* SendImage(const std::string& symbol, bool lasting);
    void DropUnwanted(Feeds::iterator subscription);

    void AnswerList(uint32_t kind, const std::string& list);
    std::vector<std::string> MembersOf(const std::string& list) const;
    void CancelList(const std::string& list);
    void SendHeadlines(int64_t after, size_t most);
    void SendNewsAlerts(int64_t after);
    void SendGainers(const std::string& list);

    void Send(const CLastRecType& record);
    void SendNoData(const std::string& symbol, const char* text, int32_t reason);
    QuoteFeed::Take Sender() {
        return [this](const CLastRecType& record) { Send(record); };
    }

    const Market& m_market;
    const Outlet m_outlet;
    int64_t m_time; // everything is sent up to it
    Feeds m_feeds;
    std::map<std::string, std::vector<std::string>> m_lists; // subscribed lists and chains, with the feeds that they hold
    int64_t m_ping = 0;                                      // when the next ping is due; 0: not wanted
};
