// Who serves a subscription: the first plug-in that takes the symbol, else a feed.
#include "quillmod/manager/InternalManager.h"
#include "quillmod/manager/SubscriptionOptions.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "quillmod/quotes/SymbolValidator.h"
#include "quillmod/ticks/InternalTicSet.h"

#include <algorithm>

template <class Plugin, class... A> static Plugin* FindPlugin(const std::vector<Plugin*>& plugins, A... symbol) {
    const auto found = std::find_if(plugins.begin(), plugins.end(), [&](Plugin* plugin) { return plugin->CanHandleSymbol(symbol...); });
    return found == plugins.end() ? nullptr : *found;
}

void CInternalManager::AddQuotePlugin(IQuotePlugin* plugin) { m_quotePlugins.push_back(plugin); }
void CInternalManager::RemoveQuotePlugin(IQuotePlugin* plugin) { std::erase(m_quotePlugins, plugin); }
IQuotePlugin* CInternalManager::FindQuotePlugin(const char* symbol) { return FindPlugin(m_quotePlugins, symbol); }

void CInternalManager::AddBarSetPlugin(IBarSetPlugin* plugin) { m_barSetPlugins.push_back(plugin); }
void CInternalManager::RemoveBarSetPlugin(IBarSetPlugin* plugin) { std::erase(m_barSetPlugins, plugin); }
IBarSetPlugin* CInternalManager::FindBarSetPlugin(const char* symbol, IBar::EINTERVAL interval) {
    return FindPlugin(m_barSetPlugins, symbol, interval);
}

void CInternalManager::AddTicSetPlugin(ITicSetPlugin* plugin) { m_ticSetPlugins.push_back(plugin); }
void CInternalManager::RemoveTicSetPlugin(ITicSetPlugin* plugin) { std::erase(m_ticSetPlugins, plugin); }
ITicSetPlugin* CInternalManager::FindTicSetPlugin(const char* symbol) { return FindPlugin(m_ticSetPlugins, symbol); }

bool CInternalManager::IsSymbolServed(const char* symbol) {
    CQuoteMgr* const quotes = GetQuoteMgr();
    return FindQuotePlugin(symbol) || (quotes && quotes->QueryServedSymbol(symbol) > 0);
}

IQuote* CInternalManager::SubscribeQuote(const char* symbol, IQuoteListener* listener, int flags) {
    if (IQuotePlugin* plugin = FindQuotePlugin(symbol)) return plugin->SubscribeQuote(symbol, listener, flags);
    CQuoteMgr* const quotes = GetQuoteMgr();
    return quotes ? quotes->SubscribeQuote(symbol, listener, flags) : nullptr;
}

IQuote* CInternalManager::SnapQuote(const char* symbol, IQuoteListener* listener, int flags) {
    if (IQuotePlugin* plugin = FindQuotePlugin(symbol)) return plugin->SnapQuote(symbol, listener, flags);
    CQuoteMgr* const quotes = GetQuoteMgr();
    return quotes ? quotes->SnapQuote(symbol, listener, flags) : nullptr;
}

void CInternalManager::UnsubscribeQuote(const char* symbol, IQuoteListener* listener) {
    for (IQuotePlugin* plugin : std::vector(m_quotePlugins))
        if (plugin->CanHandleSymbol(symbol) && plugin->UnsubscribeQuote(symbol, listener)) return;
    if (CQuoteMgr* quotes = GetQuoteMgr()) quotes->UnsubscribeQuote(symbol, listener);
}

void CInternalManager::UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) {
    if (!quote) return;
    for (IQuotePlugin* plugin : std::vector(m_quotePlugins))
        if (plugin->CanHandleSymbol(quote->GetSymbol()) && plugin->UnsubscribeQuote(quote, listener)) return;
    if (CQuoteMgr* quotes = GetQuoteMgr()) quotes->UnsubscribeQuote(quote, listener);
}

ITicSet* CInternalManager::SubscribeTics(const char* symbol, ITicListener* listener, ITicSubscriptionOptions* options) {
    CQuoteMgr* const quotes = GetQuoteMgr();
    if (!quotes) return nullptr;
    if (ITicSetPlugin* plugin = FindTicSetPlugin(symbol)) return plugin->SubscribeTics(symbol, listener, options);
    CTickMgr* const ticks = IsSymbolValid(symbol) ? GetSecondTickMgr() : GetTickMgr();
    if (!ticks) return nullptr;
    TicSubscriptionOptions defaults;
    return new CInternalTicSet(*this, *ticks, *quotes, symbol, options ? options : &defaults, listener);
}

void CInternalManager::UnsubscribeTics(ITicSet* set, ITicListener* listener) {
    for (ITicSetPlugin* plugin : std::vector(m_ticSetPlugins))
        if (plugin->UnsubscribeTics(set, listener)) return;
    if (auto* live = dynamic_cast<ILiveSet*>(set)) live->Close();
    // Not at once: a listener may give its set back inside the set's own call.
    if (set) AddDeferredCall(std::make_unique<DeleteDeferredCall<ITicSet>>(std::unique_ptr<ITicSet>(set)));
}

IChain* CInternalManager::RequestOptionChain(const char* symbol, int kind, IChainListener* listener, int live) {
    CQuoteMgr* const quotes = GetQuoteMgr();
    return quotes ? quotes->GetChains().RequestOptionChain(symbol, kind, listener, live) : nullptr;
}

void CInternalManager::ReleaseOptionChain(IChain* chain, IChainListener* listener) {
    if (CQuoteMgr* quotes = GetQuoteMgr()) quotes->GetChains().ReleaseOptionChain(chain, listener);
}
