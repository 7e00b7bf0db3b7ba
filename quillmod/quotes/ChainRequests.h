// The option chains of the quote feed: asks the data-manager program for them and fills them from its several kinds of answers.
#pragma once
#include "outside/tolbrin/tolbrin.h"
#include "quillmod/quotes/FieldStore.h"
#include "quillmod/quotes/InternalChain.h"

#include <map>
#include <memory>
#include <span>
#include <string>

class CInternalManager;
class CQuoteMgr;
class ISyntheticSymbolTranslationListener;

enum ChainKind {
    kChainOptionList = 0,
    kChainOptionRoots = 1,
    kChainFutures = 2,
    kChainFutureOptions = 3,
    kChainSpreads = 4,
    kChainRolled = 5, // "#RS", "#RSW" and "#RSCW"
    kChainRolledWeekly = 6,
    kChainRolledContinuous = 7,
    kChainRegional = 8
};

class ChainRequests {
public:
    ChainRequests(CInternalManager& manager, CQuoteMgr& feed);
    ~ChainRequests();

    IChain* RequestOptionChain(const char* symbol, int kind, IChainListener* listener, int live); // null for a text that is not sent
    void ReleaseOptionChain(IChain* chain, IChainListener* listener);
    void Disconnect(); // chains with listeners fall silent and live on

    CInternalChain* FindChain(std::string_view symbol, int kind) const;
    // The feed says that a request is answered in full. `detail` is its number, or -1. Answers whether a chain waited for it.
    bool Complete(std::string_view text, int detail, bool honourDetail);

    int ProcessInfoLrt(tolbrin::Block* block, int& counter); // category Z
    int ProcessStrikes(tolbrin::Block* block, const std::string& key);
    void DeliverChainRecord(const std::string& symbol, const FieldStore& record);
    void AddChainRecord(CInternalChain* chain, const std::string& itemKey, const std::string& symbol, const FieldStore& record);

    void AddTranslationListener(ISyntheticSymbolTranslationListener* listener);
    void RemoveTranslationListener(ISyntheticSymbolTranslationListener* listener);

private:
    struct RequestTexts {
        std::string request, subscription;
    };
    RequestTexts BuildChainRequest(const std::string& symbol, int kind, int requestId) const;
    std::string RequestRootInfo(const std::string& root);
    int NextRequestId();

    CInternalManager& m_manager;
    CQuoteMgr& m_feed;
    ILock m_chainLock;
    std::multimap<std::string, std::unique_ptr<CInternalChain>, std::less<>> m_chains;
    std::vector<ISyntheticSymbolTranslationListener*> m_translationListeners;
    CCriticalSection m_idLock;
    int m_nextRequestId = 1;
};
