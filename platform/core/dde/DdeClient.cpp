#include "platform/core/dde/DdeChannel.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"

namespace {

constexpr DWORD kAnswerWait = 30000; // ms

class Conversation {
public:
    using Changed = std::function<void(const std::string&)>;

    static std::shared_ptr<Conversation> Open(const std::string& service);

    std::optional<DdeFrame> Ask(const DdeFrame& question);
    bool Advise(const std::string& item, UINT format, Changed changed);
    bool Unadvise(const std::string& item, UINT format);
    void Close();

    std::function<void()> serverGone;

private:
    using LinkKey = std::pair<std::string, UINT>; // the item in capitals, and the format
    struct Link {
        Changed changed;
        int starts = 0;
    };

    void Take(const DdeFrame& frame);
    void Ended();
    void Release(const LinkKey& key);

    std::shared_ptr<DdeChannel> m_channel;
    std::map<LinkKey, Link> m_links;
    // Answers come in the order of the questions, and a callback may ask while another question waits.
    std::deque<std::shared_ptr<std::optional<DdeFrame>>> m_awaited;
    bool m_open = true;
};

std::shared_ptr<Conversation> Conversation::Open(const std::string& service) {
    const int socket = ConnectToDdeService(service);
    if (socket < 0) return nullptr;
    auto conversation = std::make_shared<Conversation>();
    const std::weak_ptr weak = conversation;
    const auto take = [weak](const DdeFrame& frame) {
        if (const auto self = weak.lock()) self->Take(frame);
    };
    const auto ended = [weak] {
        if (const auto self = weak.lock()) self->Ended();
    };
    conversation->m_channel = std::make_shared<DdeChannel>(socket, take, ended);
    return conversation;
}

std::optional<DdeFrame> Conversation::Ask(const DdeFrame& question) {
    const auto answer = std::make_shared<std::optional<DdeFrame>>();
    if (m_open) {
        m_awaited.push_back(answer);
        m_channel->Write(question);
        PumpFor(kAnswerWait, [&] { return answer->has_value() || !m_open; });
    }
    if (!*answer) SetDdeError(kDdeServerDied);
    return *answer;
}

bool Conversation::Advise(const std::string& item, UINT format, Changed changed) {
    const LinkKey key{Upper(item), format};
    Link& link = m_links[key]; // before the question: the first value may come together with the answer
    link.changed = std::move(changed);
    ++link.starts;
    const auto answer = Ask({DdeFrame::AdviseStart, format, item});
    if (answer && answer->number) return true;
    Release(key);
    return false;
}

bool Conversation::Unadvise(const std::string& item, UINT format) {
    Release({Upper(item), format});
    const auto answer = Ask({DdeFrame::AdviseStop, format, item});
    return answer && answer->number;
}

void Conversation::Release(const LinkKey& key) {
    const auto link = m_links.find(key);
    if (link != m_links.end() && --link->second.starts == 0) m_links.erase(link);
}

void Conversation::Close() {
    m_open = false;
    m_channel->Close();
}

void Conversation::Take(const DdeFrame& frame) {
    if (frame.kind == DdeFrame::Value) {
        if (const auto link = m_links.find({Upper(frame.name), frame.number}); link != m_links.end()) {
            const Changed changed = link->second.changed; // it may end its own link
            changed(frame.data);
        }
        m_channel->Write({DdeFrame::Taken, frame.number, frame.name});
    } else if (!m_awaited.empty()) {
        *m_awaited.front() = frame;
        m_awaited.pop_front();
    }
}

void Conversation::Ended() {
    m_open = false;
    if (serverGone) serverGone();
}

using Conversations = std::map<HCONV, std::shared_ptr<Conversation>>;
Conversations& All() {
    static auto& conversations = *new Conversations; // those still open at the end could not close behind the loop
    return conversations;
}

std::shared_ptr<Conversation> Find(HCONV handle) {
    const auto found = All().find(handle);
    if (found != All().end()) return found->second;
    SetDdeError(kDdeInvalidParameter);
    return nullptr;
}

std::optional<DdeFrame> Ask(const std::shared_ptr<Conversation>& conversation, const DdeFrame& question) {
    return conversation ? conversation->Ask(question) : std::nullopt;
}

} // namespace

HCONV DdeConnect(const std::string& service, const std::string& topic, std::function<void()> serverGone) {
    static HCONV s_last = 0;
    const auto conversation = Conversation::Open(service);
    const auto answer = Ask(conversation, {DdeFrame::Connect, 0, topic});
    if (!answer || !answer->number) return 0;
    conversation->serverGone = std::move(serverGone);
    All()[++s_last] = conversation;
    return s_last;
}

std::vector<std::string> DdeConnectList(const std::string& service) {
    const auto answer = Ask(Conversation::Open(service), {DdeFrame::ListTopics});
    return answer ? Split(answer->data, '\n', false) : std::vector<std::string>();
}

std::optional<std::string> DdeRequest(HCONV conversation, const std::string& item, UINT format) {
    const auto answer = Ask(Find(conversation), {DdeFrame::Request, format, item});
    if (!answer || !answer->number) return std::nullopt;
    return answer->data;
}

bool DdeAdvise(HCONV conversation, const std::string& item, UINT format, std::function<void(const std::string&)> changed) {
    const auto found = Find(conversation);
    return found && found->Advise(item, format, std::move(changed));
}

bool DdeUnadvise(HCONV conversation, const std::string& item, UINT format) {
    const auto found = Find(conversation);
    return found && found->Unadvise(item, format);
}

uint32_t DdeExecute(HCONV conversation, const std::string& command) {
    const auto answer = Ask(Find(conversation), {DdeFrame::Execute, 0, "", command});
    return answer ? answer->number : 0;
}

void DdeDisconnect(HCONV conversation) {
    if (auto node = All().extract(conversation)) node.mapped()->Close();
}
