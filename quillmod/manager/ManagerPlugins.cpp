// Who serves a subscription: the first plug-in that takes the symbol, else a feed.
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/plugins/BuiltInPlugins.h"
#include "quillmod/plugins/continuous/CompressionBarSet.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "quillmod/quotes/SymbolValidator.h"
#include "quillmod/ticks/InternalTicSet.h"

#include <algorithm>

// A call may come without a symbol. Plug-ins need not expect that; no feed knows "", which the listener then hears.
template <class Plugin, class... A> static Plugin* FindPlugin(const std::vector<Plugin*>& plugins, const char* symbol, A... interval) {
    if (!symbol) symbol = "";
    const auto serves = [&](Plugin* plugin) { return plugin->CanHandleSymbol(symbol, interval...); };
    const auto found = std::find_if(plugins.begin(), plugins.end(), serves);
    return found == plugins.end() ? nullptr : *found;
}

template <class Plugin, class Ask> bool CInternalManager::IsTakenBack(const std::vector<Plugin*>& listed, Ask ask) {
    for (size_t i = 0; i < listed.size(); ++i) // by index: a plug-in may change the list
        if (ask(*listed[i])) return true;
    return m_builtInPlugins && m_builtInPlugins->AnyRetired<Plugin>(ask);
}

void CInternalManager::AddQuotePlugin(IQuotePlugin* plugin) {
    IAutoLock lock(this);
    m_quotePlugins.push_back(plugin);
}
void CInternalManager::RemoveQuotePlugin(IQuotePlugin* plugin) {
    IAutoLock lock(this);
    std::erase(m_quotePlugins, plugin);
}
IQuotePlugin* CInternalManager::FindQuotePlugin(const char* symbol) {
    IAutoLock lock(this);
    m_builtInPlugins->EnsurePlugins();
    return FindPlugin(m_quotePlugins, symbol);
}

void CInternalManager::AddBarSetPlugin(IBarSetPlugin* plugin) {
    IAutoLock lock(this);
    m_barSetPlugins.push_back(plugin);
}
void CInternalManager::RemoveBarSetPlugin(IBarSetPlugin* plugin) {
    IAutoLock lock(this);
    std::erase(m_barSetPlugins, plugin);
}
IBarSetPlugin* CInternalManager::FindBarSetPlugin(const char* symbol, IBar::EINTERVAL interval) {
    IAutoLock lock(this);
    m_builtInPlugins->EnsurePlugins();
    return FindPlugin(m_barSetPlugins, symbol, interval);
}

IBarSetPlugin* CInternalManager::CreateCompressionBarSetPlugin(IBarSetPlugin* source, int mode) {
    return new CCompressionBarSetPlugin(*this, source, mode);
}
void CInternalManager::DestroyBarSetPlugin(IBarSetPlugin* plugin) { delete plugin; }

bool CInternalManager::GiveBackToPlugin(IBarSet* set, IBarListener* listener) {
    return IsTakenBack(m_barSetPlugins, [&](IBarSetPlugin& plugin) { return plugin.UnsubscribeBars(set, listener); });
}

void CInternalManager::AddTicSetPlugin(ITicSetPlugin* plugin) {
    IAutoLock lock(this);
    m_ticSetPlugins.push_back(plugin);
}
void CInternalManager::RemoveTicSetPlugin(ITicSetPlugin* plugin) {
    IAutoLock lock(this);
    std::erase(m_ticSetPlugins, plugin);
}
ITicSetPlugin* CInternalManager::FindTicSetPlugin(const char* symbol) {
    IAutoLock lock(this);
    m_builtInPlugins->EnsurePlugins();
    return FindPlugin(m_ticSetPlugins, symbol);
}

bool CInternalManager::IsSymbolServed(const char* symbol) {
    CQuoteMgr* const quotes = GetQuoteMgr();
    return FindQuotePlugin(symbol) || (quotes && quotes->QueryServedSymbol(symbol) > 0);
}

IQuote* CInternalManager::SubscribeQuote(const char* symbol, IQuoteListener* listener, int flags) {
    IAutoLock lock(this);
    if (!symbol) symbol = "";
    if (IQuotePlugin* plugin = FindQuotePlugin(symbol)) return plugin->SubscribeQuote(symbol, listener, flags);
    CQuoteMgr* const quotes = GetQuoteMgr();
    return quotes ? quotes->SubscribeQuote(symbol, listener, flags) : nullptr;
}

IQuote* CInternalManager::SnapQuote(const char* symbol, IQuoteListener* listener, int flags) {
    IAutoLock lock(this);
    if (!symbol) symbol = "";
    if (IQuotePlugin* plugin = FindQuotePlugin(symbol)) return plugin->SnapQuote(symbol, listener, flags);
    CQuoteMgr* const quotes = GetQuoteMgr();
    return quotes ? quotes->SnapQuote(symbol, listener, flags) : nullptr;
}

void CInternalManager::UnsubscribeQuote(const char* symbol, IQuoteListener* listener) {
    IAutoLock lock(this);
    if (!symbol) symbol = "";
    const auto takesBack = [&](IQuotePlugin& plugin) {
        return plugin.CanHandleSymbol(symbol) && plugin.UnsubscribeQuote(symbol, listener);
    };
    if (IsTakenBack(m_quotePlugins, takesBack)) return;
    if (CQuoteMgr* quotes = GetQuoteMgr()) quotes->UnsubscribeQuote(symbol, listener);
}

void CInternalManager::UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) {
    IAutoLock lock(this);
    if (!quote) return;
    const char* const symbol = quote->GetSymbol();
    const auto takesBack = [&](IQuotePlugin& plugin) { return plugin.CanHandleSymbol(symbol) && plugin.UnsubscribeQuote(quote, listener); };
    if (IsTakenBack(m_quotePlugins, takesBack)) return;
    if (CQuoteMgr* quotes = GetQuoteMgr()) quotes->UnsubscribeQuote(quote, listener);
}

ITicSet* CInternalManager::SubscribeTics(const char* symbol, ITicListener* listener, ITicSubscriptionOptions* options) {
    IAutoLock lock(this);
    if (!GetQuoteMgr()) return nullptr;
    if (!symbol) symbol = "";
    if (ITicSetPlugin* plugin = FindTicSetPlugin(symbol)) return plugin->SubscribeTics(symbol, listener, options);
    return SubscribeFeedTics(symbol, listener, options);
}

ITicSet* CInternalManager::SubscribeFeedTics(const char* symbol, ITicListener* listener, ITicSubscriptionOptions* options) {
    CQuoteMgr* const quotes = GetQuoteMgr();
    CTickMgr* const ticks = IsSymbolValid(symbol) ? GetSecondTickMgr() : GetTickMgr();
    if (!quotes || !ticks) return nullptr;
    TicSubscriptionOptions defaults;
    return new CInternalTicSet(*this, *ticks, *quotes, symbol, options ? options : &defaults, listener);
}

void CInternalManager::UnsubscribeTics(ITicSet* set, ITicListener* listener) {
    IAutoLock lock(this);
    if (IsTakenBack(m_ticSetPlugins, [&](ITicSetPlugin& plugin) { return plugin.UnsubscribeTics(set, listener); })) return;
    if (auto* live = dynamic_cast<ILiveSet*>(set)) live->Close();
    // Not at once: a listener may give its set back inside the set's own call.
    if (set) AddDeferredCall(std::make_unique<DeleteDeferredCall<ITicSet>>(std::unique_ptr<ITicSet>(set)));
}

IChain* CInternalManager::RequestOptionChain(const char* symbol, int kind, IChainListener* listener, int live) {
    IAutoLock lock(this);
    CQuoteMgr* const quotes = GetQuoteMgr();
    if (quotes) m_builtInPlugins->EnsurePlugins();
    return quotes ? quotes->GetChains().RequestOptionChain(symbol, kind, listener, live) : nullptr;
}

void CInternalManager::ReleaseOptionChain(IChain* chain, IChainListener* listener) {
    IAutoLock lock(this);
    if (CQuoteMgr* quotes = GetQuoteMgr()) quotes->GetChains().ReleaseOptionChain(chain, listener);
}
