#include "client/bridge/MyChainListener.h"

#include "ECommon/Globals.h"
#include "client/bridge/AdapterSession.h"
#include "client/refdata/RefData.h"
#include "client/transport/Messages.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/include/Quillmod.h"

#include <set>

namespace {

constexpr uint32_t kPatienceMs = 30000; // some chains never tell their end
constexpr uint32_t kAskAgainMs = 10000; // a request that the feed got before its connection stood is lost

// Options of stocks come as the plain list: the strike blocks of kChainOptionRoots have room for seven characters of a name.
int KindOf(uint8_t setType) {
    switch (setType) {
    case kFutureOptions: return kChainFutureOptions;
    case kFutures: return kChainFutures;
    default: return kChainOptionList;
    }
}

int Today() {
    int year, month, day;
    TheSession().GetServerETime().GetYMD(year, month, day);
    return year * 10000 + month * 100 + day;
}

// Chains of futures name their month only in the symbol.
int ExpiryOf(const IChainItem& item) {
    const char* text = item.GetExpiration();
    if (const int date = text ? ParseInt(text) : 0) return date;
    const auto symbol = ParseSymbol(item.GetSymbol());
    const auto* parts = symbol ? std::get_if<FuturesParts>(&symbol->parts) : nullptr;
    return parts ? parts->GetYear() * 10000 + parts->month * 100 + std::max(parts->day, 1) : 0;
}

} // namespace

MyChainListener::MyChainListener(uint8_t setType, const std::string& argument, OpId op, const std::string& description)
    : MyListener("", 0, op, description), m_setType(setType), m_kind(KindOf(setType)), m_filter(argument) {
    m_symbol = TheRefData().a2z.Map(m_filter.GetRoot().c_str());
    if (const auto symbol = ParseSymbol(m_symbol); symbol && m_kind != kChainFutures) {
        // Windows ask for the options of any symbol as for those of a stock.
        const auto* const place = std::get_if<ChainParts>(&symbol->parts);
        if (place && symbol->kind == kSymbolListNumber) m_place = ParseInt(place->name);
        if (place && symbol->kind == kSymbolListName && place->name == "F") m_place = 1; // "ES #F" is the front month
        if (symbol->kind == kSymbolFuture || m_place) m_kind = kChainFutureOptions;
        // Chains know no "ES 2!", but that of the root comes with the options of the next contracts. In its last month a contract needs
        // theirs.
        if (m_place) {
            m_symbol.erase(symbol->root.size(), std::string_view(" 2!").size());
        } else if (const FuturesParts* parts = symbol->GetFuturesParts(); parts && parts->GetYear() * 100 + parts->month == Today() / 100) {
            m_month = Today() / 100;
            m_symbol.erase(symbol->root.size(), m_symbol.find('-') - symbol->root.size());
        }
    }
    AddDescription(argument);
}

void MyChainListener::Subscribe() {
    if (m_chain || m_answered) return;
    Quillmod* manager = Globals().m_pQuillmod;
    m_waitsForDataManager = !manager;
    if (!manager || Globals().m_bClientClosing) return;
    Touch();
    m_asked = m_lastActivity;
    IChain* chain = manager->RequestOptionChain(m_symbol.c_str(), m_kind, this, 0);
    if (!chain) return Answer();
    if (m_answered) // inside the call
        manager->ReleaseOptionChain(chain, this);
    else
        m_chain = chain;
}

void MyChainListener::Unsubscribe() {
    IChain* chain = std::exchange(m_chain, nullptr);
    if (Quillmod* manager = Globals().m_pQuillmod; manager && chain) manager->ReleaseOptionChain(chain, this);
}

void MyChainListener::OnTimer(uint32_t clock) {
    if (m_waitsForDataManager) Subscribe();
    if (m_answered) return ChainListeners().Remove(this);
    if (!m_chain) return;
    if (clock - m_lastActivity > kPatienceMs) return Answer();
    if (!m_contracts.empty() || clock - m_asked < kAskAgainMs) return;
    const uint32_t lastActivity = m_lastActivity;
    Unsubscribe();
    Subscribe();
    m_lastActivity = lastActivity;
}

// Chains of futures come with the contracts' quotes.
IQuoteListener* MyChainListener::OnChainItemQuote(IChain* chain, IChainItem* item, IQuote*) {
    OnChainItem(chain, item);
    return nullptr;
}

void MyChainListener::OnChainItem(IChain*, IChainItem* item) {
    Touch();
    m_contracts.push_back({item->GetSymbol(), ExpiryOf(*item), item->GetStrike(), item->IsCall() ? 'C' : item->IsPut() ? 'P' : char(0)});
}

void MyChainListener::KeepWantedFuture() {
    std::set<int> expiries;
    for (const ChainContract& contract : m_contracts) expiries.insert(contract.expiry);
    int place = 0;
    const auto wanted = std::ranges::find_if(expiries, [&](int expiry) { return m_place ? ++place == m_place : expiry / 100 == m_month; });
    if (wanted == expiries.end()) return m_contracts.clear();
    std::erase_if(m_contracts, [&](const ChainContract& contract) { return contract.expiry < *wanted; });
    for (ChainContract& contract : m_contracts) contract.onNextFuture = contract.expiry > *wanted;
}

void MyChainListener::Answer() {
    if (std::exchange(m_answered, true)) return;
    std::vector<std::string>& symbols = ChainStore()[Format("%s,%d", m_symbol, m_setType)];
    if (m_place > 0 || m_month > 0) KeepWantedFuture();
    symbols = m_filter.Select(std::move(m_contracts), Today());
    SendSymbolList(m_setType, m_operator, symbols);
}

std::map<std::string, std::vector<std::string>>& ChainStore() {
    static std::map<std::string, std::vector<std::string>> store;
    return store;
}

MyListenerMap<MyChainListener>& ChainListeners() {
    static MyListenerMap<MyChainListener> listeners("CHAIN", false);
    return listeners;
}
