#include "brimlet/query/QueryLink.h"

#include "brimlet/base/NewsProgram.h"

bool QueryLink::SetText(const std::string& text) {
    if (m_query) return Execute("DELETE;*") && m_query->SetQuery(To16(text), false);
    if (NewsServer* server = GlimberApp()->Server()) Hold(server->CreateQuery());
    return m_query && m_query->SetQuery(To16(text), false);
}

bool QueryLink::Resend() { return m_query && m_query->SetQuery(To16(Text()), true); }

bool QueryLink::Open(int32_t number) {
    NewsServer* server = GlimberApp()->Server();
    const auto query = server ? server->OpenQuery(number) : nullptr;
    if (query && query != m_query) Hold(query);
    return query != nullptr;
}

void QueryLink::Hold(std::shared_ptr<NewsQuery> query) {
    Close();
    m_query = std::move(query);
    if (m_query) m_query->Advise(*this);
}

void QueryLink::Close() {
    if (m_query) std::exchange(m_query, nullptr)->Unadvise(*this);
    const std::lock_guard guard(m_pendingLock);
    m_pending.clear();
}

CVariant QueryLink::Property(QueryProperty property) const {
    CVariant value;
    return m_query && m_query->GetProperty(property, value) ? value : CVariant();
}

std::string QueryLink::Text() const { return Property(QueryProperty::Text).ToText().value_or(""); }
int32_t QueryLink::Number() const { return Property(QueryProperty::Number).ToInt().value_or(0); }
int32_t QueryLink::Count() const { return Property(QueryProperty::Count).ToInt().value_or(0); }
int32_t QueryLink::Omitted() const { return Property(QueryProperty::Omitted).ToInt().value_or(0); }
bool QueryLink::IsDownloading() const { return Property(QueryProperty::Downloading).ToBool().value_or(false); }
QueryState QueryLink::State() const { return m_query ? m_query->GetState() : QueryState::Disconnected; }
bool QueryLink::Execute(const std::string& command) { return m_query && m_query->Execute(To16(command)); }

std::shared_ptr<NewsCursor> QueryLink::OpenCursor(const std::string& selection) const {
    return m_query ? m_query->OpenCursor(To16(selection)) : nullptr;
}

// ---- On the library's thread

void QueryLink::OnPropertyChanged(QueryProperty property, const CVariant& before, const CVariant& now) {
    Queue({property, [=](NewsQuerySink& owner) { owner.OnPropertyChanged(property, before, now); }});
}

void QueryLink::OnHeadlines(uint32_t flags, const std::shared_ptr<NewsCursor>& headlines) {
    Queue({{}, [=](NewsQuerySink& owner) { owner.OnHeadlines(flags, headlines); }});
}

void QueryLink::OnHeadlineChanged(const std::shared_ptr<NewsCursor>& headlines) {
    Queue({{}, [=](NewsQuerySink& owner) { owner.OnHeadlineChanged(headlines); }});
}

void QueryLink::Queue(Event event) {
    const std::lock_guard guard(m_pendingLock);
    const auto older = event.property ? std::ranges::find(m_pending, event.property, &Event::property) : m_pending.end();
    if (older != m_pending.end()) {
        *older = std::move(event);
        return;
    }
    m_pending.push_back(std::move(event));
    PostFunction([self = std::weak_ptr(m_self)] {
        // No count is held while the owner is called: he may end this link, and open a dialog in which the next delivery runs.
        QueryLink* link = self.expired() ? nullptr : *self.lock();
        if (link) link->DeliverOne();
    });
}

void QueryLink::DeliverOne() {
    std::unique_lock guard(m_pendingLock);
    if (m_pending.empty()) return;
    const Event event = std::move(m_pending.front());
    m_pending.pop_front();
    guard.unlock();
    event.tell(m_owner);
}
