// Fetches the datasets of the content server for the symbols that subscribe to them, and again when they expire. It outlives its
// subscribers.
#pragma once
#include "client/web/Delay.h"
#include "client/web/NetworkLib.h"

#include <set>

struct XmlNode;

namespace ServerDefinedFields {

using Values = std::map<std::string, std::string>; // by the field's code

struct IDataListener {
    virtual void onDataUpdate(const std::string& dataset, const Values& values) = 0;

protected:
    ~IDataListener() = default;
};

class Provider {
public:
    // A listener hears of every dataset that comes for its symbol.
    void subscribe(const std::string& dataset, const std::string& symbol, IDataListener& listener);
    void unsubscribe(const std::string& dataset, const std::string& symbol, IDataListener& listener);
    void stop();

    std::vector<std::string> buildRequestUrls() const; // none when nothing is due
    [[nodiscard]] bool processReply(const std::string& reply);

private:
    void RequestIn(UINT ms);
    void RequestNow();
    void OnAnswered(bool accepted);
    void TakeBlock(const XmlNode& block);

    std::map<std::string, std::map<IDataListener*, std::set<std::string>>> m_subscriptions; // symbol, who, which datasets
    bool m_subscriptionsChanged = false;                                                    // since the last requests went out
    std::optional<int64_t> m_lastUpdateTime;
    int64_t m_nextRequestTime = 0;
    bool m_failed = false; // one of the requests that went out together
    int m_expiry = 0;      // the shortest in their replies, in seconds
    Delay m_timer;
    NetworkLib::HTTPRequester m_requester;
};

} // namespace ServerDefinedFields
