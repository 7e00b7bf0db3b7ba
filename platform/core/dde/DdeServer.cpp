#include "platform/core/dde/DdeChannel.h"
#include "platform/core/net/Descriptor.h"

#include <sys/socket.h>
#include <unistd.h>

namespace {

class HeldString {
public:
    explicit HeldString(std::string_view text) : m_handle(DdeCreateStringHandle(text)) {}
    ~HeldString() { DdeFreeStringHandle(m_handle); }
    HeldString(const HeldString&) = delete;
    HeldString& operator=(const HeldString&) = delete;
    operator HSZ() const { return m_handle; }

private:
    const HSZ m_handle;
};

std::map<HDDEDATA, std::string> s_data;
HDDEDATA s_lastData = 0;

std::optional<std::string> TakeData(HDDEDATA handle) {
    auto node = s_data.extract(handle);
    if (!node) return std::nullopt;
    return std::move(node.mapped());
}

class Server {
public:
    explicit Server(DdeCallback callback) : m_callback(std::move(callback)) {}

    bool AddService(const std::string& name);
    void RemoveService(HSZ name) { m_services.erase(name); }
    void PostAdvise(HSZ topic, HSZ item);

private:
    struct Service {
        Service(const std::string& text, int file, std::function<void()> called)
            : name(text), listener(file), watch(file, DescriptorWatch::For::Reading, std::move(called)) {}
        ~Service() { RemoveDdeService(DdeQueryString(name)); }
        HeldString name;
        Descriptor listener;
        DescriptorWatch watch;
    };
    struct Conversation {
        std::shared_ptr<DdeChannel> channel;
        HSZ service = 0;
        std::optional<HeldString> topic; // once it is accepted
    };
    struct LinkKey {
        HSZ topic = 0, item = 0;
        HCONV conversation = 0;
        UINT format = 0;
        auto operator<=>(const LinkKey&) const = default;
    };
    struct Link {
        explicit Link(const std::string& text) : item(text) {}
        HeldString item;
        int starts = 0;
        bool untaken = false; // the client has not confirmed the last value
        bool postedMeanwhile = false;
    };

    void Accept(HSZ service);
    void Take(HCONV id, const DdeFrame& frame);
    DdeFrame Connect(HCONV id, const std::string& topic);
    DdeFrame ListTopics(HSZ service);
    DdeFrame Answer(const LinkKey& key, const DdeFrame& frame);
    void ValueTaken(const LinkKey& key);
    void SendValue(const LinkKey& key, Link& link);
    void End(HCONV id);
    uint32_t Call(DdeType type, const LinkKey& key, HDDEDATA data = 0) {
        return m_callback({type, key.format, key.conversation, key.topic, key.item, data});
    }

    const DdeCallback m_callback;
    std::map<HSZ, Service> m_services;
    std::map<HCONV, Conversation> m_conversations;
    std::map<LinkKey, Link> m_links;
    HCONV m_lastConversation = 0;
};

bool Server::AddService(const std::string& name) {
    const int file = ListenAsDdeService(name);
    if (file < 0) return false;
    const HeldString handle(name);
    m_services.try_emplace(handle, name, file, [this, service = HSZ(handle)] { Accept(service); });
    return true;
}

void Server::Accept(HSZ service) {
    const int socket = accept4(m_services.at(service).listener.file, nullptr, nullptr, SOCK_CLOEXEC);
    if (socket < 0) return;
    if (!BusLink::IsOwnUser(socket)) {
        close(socket);
        return;
    }
    const HCONV id = ++m_lastConversation;
    Conversation& conversation = m_conversations[id];
    conversation.service = service;
    conversation.channel = std::make_shared<DdeChannel>(
        socket, [this, id](const DdeFrame& frame) { Take(id, frame); }, [this, id] { End(id); });
}

void Server::Take(HCONV id, const DdeFrame& frame) {
    const Conversation& conversation = m_conversations.at(id);
    if (!conversation.topic)
        return conversation.channel->Write(frame.kind == DdeFrame::Connect ? Connect(id, frame.name) : ListTopics(conversation.service));
    const HeldString item(frame.name);
    const LinkKey key{*conversation.topic, item, id, frame.number};
    if (frame.kind == DdeFrame::Taken)
        ValueTaken(key);
    else
        conversation.channel->Write(Answer(key, frame));
}

DdeFrame Server::Connect(HCONV id, const std::string& topic) {
    Conversation& conversation = m_conversations.at(id);
    const HeldString asked(topic);
    if (!Call(DdeType::Connect, {asked, conversation.service})) return {};
    conversation.topic.emplace(topic);
    Call(DdeType::ConnectConfirm, {asked, conversation.service, id});
    return {.number = 1};
}

DdeFrame Server::ListTopics(HSZ service) {
    const std::string pairs = TakeData(Call(DdeType::WildConnect, {0, service})).value_or("");
    DdeFrame answer;
    for (ByteReader in(pairs); in.U32();) answer.data += DdeQueryString(in.U32()) + '\n';
    return answer;
}

DdeFrame Server::Answer(const LinkKey& key, const DdeFrame& frame) {
    switch (frame.kind) {
    case DdeFrame::Request: {
        const auto data = TakeData(Call(DdeType::Request, key));
        return {.number = data.has_value(), .data = data.value_or("")};
    }
    case DdeFrame::AdviseStart:
        if (!Call(DdeType::AdviseStart, key)) return {};
        ++m_links.try_emplace(key, frame.name).first->second.starts;
        return {.number = 1};
    case DdeFrame::AdviseStop: {
        const auto link = m_links.find(key);
        if (link == m_links.end()) return {};
        Call(DdeType::AdviseStop, key);
        if (--link->second.starts == 0) m_links.erase(link);
        return {.number = 1};
    }
    case DdeFrame::Execute: {
        const HDDEDATA command = DdeCreateDataHandle(frame.data);
        const uint32_t result = Call(DdeType::Execute, key, command);
        TakeData(command);
        return {.number = result};
    }
    default: return {};
    }
}

void Server::PostAdvise(HSZ topic, HSZ item) {
    for (auto link = m_links.lower_bound({topic, item}); link != m_links.end(); ++link) {
        if (link->first.topic != topic || link->first.item != item) break;
        if (link->second.untaken)
            link->second.postedMeanwhile = true;
        else
            SendValue(link->first, link->second);
    }
}

void Server::ValueTaken(const LinkKey& key) {
    const auto link = m_links.find(key);
    if (link == m_links.end()) return;
    link->second.untaken = false;
    if (std::exchange(link->second.postedMeanwhile, false)) SendValue(key, link->second);
}

void Server::SendValue(const LinkKey& key, Link& link) {
    auto data = TakeData(Call(DdeType::AdviseRequest, key));
    if (!data) return;
    link.untaken = true;
    m_conversations.at(key.conversation).channel->Write({DdeFrame::Value, key.format, DdeQueryString(key.item), std::move(*data)});
}

void Server::End(HCONV id) {
    if (const auto& topic = m_conversations.at(id).topic) Call(DdeType::Disconnect, {*topic, 0, id});
    std::erase_if(m_links, [id](const auto& link) { return link.first.conversation == id; });
    m_conversations.erase(id);
}

Server* s_server = nullptr; // no static owner: it could not end properly behind the loop

bool FailWith(DdeError error) {
    SetDdeError(error);
    return false;
}

} // namespace

bool DdeInitialize(DdeCallback callback) {
    if (s_server || !callback) return FailWith(kDdeInvalidParameter);
    s_server = new Server(std::move(callback));
    return true;
}

void DdeUninitialize() { delete std::exchange(s_server, nullptr); }

bool DdeNameService(HSZ service, bool on) {
    const std::string name = DdeQueryString(service);
    if (!s_server || name.empty()) return FailWith(kDdeInvalidParameter);
    if (on) return s_server->AddService(name);
    s_server->RemoveService(service);
    return true;
}

HDDEDATA DdeCreateDataHandle(std::string data) {
    if (++s_lastData == 0) ++s_lastData;
    s_data[s_lastData] = std::move(data);
    return s_lastData;
}

std::string DdeGetData(HDDEDATA handle) {
    const auto found = s_data.find(handle);
    return found == s_data.end() ? "" : found->second;
}

bool DdePostAdvise(HSZ topic, HSZ item) {
    if (!s_server || !topic || !item) return FailWith(kDdeInvalidParameter);
    s_server->PostAdvise(topic, item);
    return true;
}
