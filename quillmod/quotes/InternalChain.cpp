#include "quillmod/quotes/InternalChain.h"

#include "quillmod/base/ManagerServices.h"

#include <algorithm>
#include <utility>

namespace {

class DeliverChainDeferredCall : public DeferredCall {
public:
    explicit DeliverChainDeferredCall(std::shared_ptr<CInternalChain> chain) : m_chain(std::move(chain)) {}
    void Run() override { m_chain->TellEnd(); }

private:
    std::shared_ptr<CInternalChain> m_chain;
};

} // namespace

CInternalChain::CInternalChain(ManagerServices& manager, std::string text, int kind)
    : IChain(manager.IsSingleThreaded()), m_manager(manager), m_text(std::move(text)), m_kind(kind) {}

int CInternalChain::GetItemCount() const {
    IAutoLock lock(this);
    return int(m_items.size());
}

IChainItem* CInternalChain::GetItem(int index) const {
    IAutoLock lock(this);
    return index >= 0 && size_t(index) < m_items.size() ? m_items[size_t(index)].get() : nullptr;
}

void CInternalChain::AddItem(std::unique_ptr<ChainItemBase> item) {
    IAutoLock lock(this);
    if (!*item->GetUnderlyingText()) item->SetUnderlyingText(item->GetUnderlying());
    m_itemsBySymbol[item->GetSymbol()] = item.get();
    m_items.push_back(std::move(item));
}

ChainItemBase* CInternalChain::FindItem(std::string_view symbol) const {
    IAutoLock lock(this);
    const auto found = m_itemsBySymbol.find(std::string(symbol));
    return found == m_itemsBySymbol.end() ? nullptr : found->second;
}

const CInternalChain::Entry* CInternalChain::FindEntry(IChainListener* listener) const {
    const auto found = std::find_if(m_entries.begin(), m_entries.end(), [&](const Entry& entry) { return entry.listener == listener; });
    return found == m_entries.end() ? nullptr : &*found;
}

void CInternalChain::AddListener(IChainListener* listener, int requestId, bool live, std::string text) {
    IAutoLock lock(this);
    if (!listener || FindEntry(listener)) return;
    m_entries.push_back({listener, requestId, live, std::move(text)});
    if (m_complete || !m_error.empty()) m_manager.AddDeferredCall(std::make_unique<DeliverChainDeferredCall>(shared_from_this()));
}

void CInternalChain::RemoveListener(IChainListener* listener) {
    IAutoLock lock(this);
    if (!listener) return;
    if (m_calls > 0) {
        if (const Entry* entry = FindEntry(listener)) const_cast<Entry*>(entry)->listener = nullptr;
    } else {
        std::erase_if(m_entries, [&](const Entry& entry) { return entry.listener == listener; });
    }
}

std::string CInternalChain::GetListenerText(IChainListener* listener) const {
    IAutoLock lock(this);
    const Entry* const entry = listener ? FindEntry(listener) : nullptr;
    return entry && entry->live ? entry->text : "";
}

int CInternalChain::GetListenerCount() const {
    IAutoLock lock(this);
    return int(std::count_if(m_entries.begin(), m_entries.end(), [](const Entry& entry) { return entry.listener; }));
}

int CInternalChain::GetLiveListenerCount() const {
    IAutoLock lock(this);
    return int(std::count_if(m_entries.begin(), m_entries.end(), [](const Entry& entry) { return entry.listener && entry.live; }));
}

bool CInternalChain::HasRequestId(int id) const {
    IAutoLock lock(this);
    return std::any_of(m_entries.begin(), m_entries.end(), [&](const Entry& entry) { return entry.listener && entry.requestId == id; });
}

std::vector<CInternalChain::Request> CInternalChain::GetRequests() const {
    IAutoLock lock(this);
    std::vector<Request> requests;
    for (const Entry& entry : m_entries)
        if (entry.listener) requests.push_back({entry.requestId, entry.waits, entry.live});
    return requests;
}

void CInternalChain::AddPendingText(std::string_view text) {
    IAutoLock lock(this);
    m_pendingTexts.emplace_back(text.substr(0, text.find('[')));
}

bool CInternalChain::IsPendingText(std::string_view text) const {
    IAutoLock lock(this);
    return std::find(m_pendingTexts.begin(), m_pendingTexts.end(), text) != m_pendingTexts.end();
}

void CInternalChain::RemovePendingText(std::string_view text) {
    IAutoLock lock(this);
    const auto found = std::find(m_pendingTexts.begin(), m_pendingTexts.end(), text);
    if (found != m_pendingTexts.end()) m_pendingTexts.erase(found);
}

void CInternalChain::ClearPendingTexts() {
    IAutoLock lock(this);
    m_pendingTexts.clear();
}

template <class Call> void CInternalChain::ForEachEntry(Call call) {
    const auto self = shared_from_this();
    std::vector<std::function<void()>> waiting;
    {
        IAutoLock lock(this);
        struct Running {
            explicit Running(CInternalChain& chain) : chain(chain) { ++chain.m_calls; }
            ~Running() {
                if (--chain.m_calls == 0) std::erase_if(chain.m_entries, [](const Entry& entry) { return !entry.listener; });
            }
            CInternalChain& chain;
        } running(*this);
        for (size_t i = m_entries.size(); i-- > 0;)
            if (m_entries[i].listener) call(m_entries[i]);
        if (m_calls == 1) waiting.swap(m_afterCalls);
    }
    for (const auto& work : waiting) work();
}

void CInternalChain::RunAfterCalls(std::function<void()> work) {
    {
        IAutoLock lock(this);
        if (m_calls > 0) return m_afterCalls.push_back(std::move(work));
    }
    work();
}

void CInternalChain::DeliverNewItems() {
    ForEachEntry([this](Entry& entry) {
        while (entry.listener && entry.delivered < m_items.size()) entry.listener->OnChainItem(this, m_items[entry.delivered++].get());
    });
}

void CInternalChain::Deliver() {
    m_complete = true; // also for who joins inside these calls
    m_error.clear();
    ForEachEntry([this](Entry& entry) {
        const bool told = entry.complete && entry.delivered == m_items.size();
        while (entry.listener && entry.delivered < m_items.size()) entry.listener->OnChainItem(this, m_items[entry.delivered++].get());
        entry.waits = false;
        if (told || !entry.listener) return;
        entry.complete = true;
        entry.listener->OnChainComplete(this);
    });
}

void CInternalChain::CompleteRequest(int requestId) {
    ForEachEntry([&](Entry& entry) {
        if (entry.requestId != requestId) return;
        entry.waits = false;
        entry.listener->OnChainComplete(this);
    });
}

IQuoteListener* CInternalChain::DeliverItemQuotes(IQuote* quote) {
    IQuoteListener* answer = nullptr;
    ForEachEntry([&](Entry& entry) {
        while (entry.listener && entry.delivered < m_items.size()) {
            IQuoteListener* const wanted = entry.listener->OnChainItemQuote(this, m_items[entry.delivered++].get(), quote);
            answer = entry.live ? wanted : nullptr;
        }
    });
    return answer;
}

IQuoteListener* CInternalChain::DeliverItemQuoteToRequest(IChainItem* item, IQuote* quote, int requestId) {
    IQuoteListener* answer = nullptr;
    bool asked = false;
    ForEachEntry([&](Entry& entry) {
        if (asked || entry.requestId != requestId) return;
        asked = true;
        IQuoteListener* const wanted = entry.listener->OnChainItemQuote(this, item, quote);
        answer = entry.live ? wanted : nullptr;
    });
    return answer;
}

void CInternalChain::ReportError(const char* text) {
    m_error = text;
    ForEachEntry([&](Entry& entry) {
        entry.complete = true;
        entry.listener->OnChainError(this, text);
    });
}

void CInternalChain::TellEnd() {
    if (m_error.empty() || !m_items.empty()) return Deliver();
    ForEachEntry([&, error = m_error](Entry& entry) {
        if (!std::exchange(entry.complete, true)) entry.listener->OnChainError(this, error.c_str());
    });
}
