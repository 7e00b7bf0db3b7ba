#include "client/web/FieldProvider.h"

#include "client/web/WebServices.h"
#include "client/web/XmlNode.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace ServerDefinedFields {

static constexpr size_t kLongestUrl = 8000;
static constexpr int kNoExpiry = 1000 * kSecondsPerDay;
static constexpr UINT kGatherMs = 100; // a window subscribes all its rows in one go

void Provider::subscribe(const std::string& dataset, const std::string& symbol, IDataListener& listener) {
    m_subscriptions[symbol][&listener].insert(dataset);
    m_lastUpdateTime.reset();
    m_nextRequestTime = 0;
    if (!std::exchange(m_subscriptionsChanged, true) && !m_timer.IsRunning() && !m_requester.isBusy()) RequestIn(kGatherMs);
}

void Provider::unsubscribe(const std::string& dataset, const std::string& symbol, IDataListener& listener) {
    auto& listeners = m_subscriptions[symbol];
    E_ASSERT(listeners[&listener].erase(dataset));
    if (listeners[&listener].empty()) listeners.erase(&listener);
    if (listeners.empty()) m_subscriptions.erase(symbol);
}

void Provider::stop() {
    m_timer.Stop();
    m_requester.cancelAll();
    m_subscriptionsChanged = false;
}

std::vector<std::string> Provider::buildRequestUrls() const {
    if (m_subscriptions.empty() || Now() < m_nextRequestTime) return {};
    std::set<std::string> datasets;
    for (const auto& [symbol, listeners] : m_subscriptions)
        for (const auto& [listener, wanted] : listeners) datasets.insert(wanted.begin(), wanted.end());
    std::string names;
    for (const std::string& dataset : datasets) names += (names.empty() ? "" : ",") + dataset;

    const WebAccount account = CurrentWebAccount();
    const std::string head = WithQuery(ContentServer() + "/content",
                                       {{"client", "RORER"}, {"username", account.user}, {"pwd", account.password}, {"dataset", names}});
    std::string tail;
    if (std::tm fields; m_lastUpdateTime && UtcTime(*m_lastUpdateTime, fields))
        tail = "&delta=" + UrlEncode(FormatTime("%Y-%m-%d %H:%M:%S", fields));

    std::vector<std::string> urls;
    for (const auto& subscription : m_subscriptions) {
        const std::string key = UrlEncode(subscription.first);
        if (urls.empty() || urls.back().size() + 1 + key.size() + tail.size() > kLongestUrl)
            urls.push_back(head + "&key=" + key);
        else
            urls.back() += ',' + key;
    }
    for (std::string& url : urls) url += tail;
    return urls;
}

void Provider::RequestIn(UINT ms) {
    m_timer.Start(ms, [this] { RequestNow(); });
}

void Provider::RequestNow() {
    m_subscriptionsChanged = m_failed = false;
    m_expiry = 0;
    const auto onRequestError = [this](const NetworkLib::HttpError& error) {
        E_LOG("Provider::onRequestError %s\n", error.Reason());
        OnAnswered(false);
    };
    for (std::string& url : buildRequestUrls())
        m_requester.get({std::move(url)}, {[this](const std::string& body) { OnAnswered(processReply(body)); }, onRequestError});
    if (!m_requester.isBusy() && !m_subscriptions.empty()) RequestIn(TheWebIntervals().fieldRefresh);
}

void Provider::OnAnswered(bool accepted) {
    m_failed = m_failed || !accepted;
    if (m_requester.isBusy()) return;
    // A subscription that came meanwhile needs a full request.
    if (!m_failed && !m_subscriptionsChanged) {
        m_lastUpdateTime = Now();
        m_nextRequestTime = Now() + (m_expiry ? m_expiry : kNoExpiry);
    }
    RequestIn(m_failed ? TheWebIntervals().retry : TheWebIntervals().fieldRefresh);
}

// One of the codes, "TTMNPM%", is no name that a strict parser would take.
bool Provider::processReply(const std::string& reply) {
    XmlNode root;
    XmlParseOptions options{.escape = 0};
    const bool parsed = root.load(FromUtf8(reply), options);
    const XmlNode* content = root.name == "content" ? &root : root.find("content");
    if (!parsed || !content) {
        const XmlNode* error = root.find("error");
        E_LOG("The content server's reply has no content: %s\n", error ? error->value : options.errorText);
        return false;
    }
    for (const XmlNode& block : content->children) TakeBlock(block);
    return true;
}

void Provider::TakeBlock(const XmlNode& block) {
    const std::string *status = block.attributeValue("status"), *symbol = block.attributeValue("key");
    if (!status || *status != "ok" || !symbol) return;
    const std::string* expiryText = block.attributeValue("expiry");
    if (const int expiry = expiryText ? ParseInt(*expiryText) : 0; expiry > 0) m_expiry = m_expiry ? std::min(m_expiry, expiry) : expiry;

    Values values;
    for (const XmlNode& field : block.children)
        if (field.kind == XmlNode::Kind::Element) values[field.name] = XmlEntities::decode(field.text());

    // Listeners may come and go inside the call.
    const auto subscribed = m_subscriptions.find(*symbol);
    if (subscribed == m_subscriptions.end()) return;
    std::vector<IDataListener*> listeners;
    for (const auto& each : subscribed->second) listeners.push_back(each.first);
    for (IDataListener* listener : listeners)
        if (const auto now = m_subscriptions.find(*symbol); now != m_subscriptions.end() && now->second.contains(listener))
            listener->onDataUpdate(block.name, values);
}

} // namespace ServerDefinedFields
