// The option chains of the quote feed: asks the data-manager program for them and fills them from its several kinds of answers.
#pragma once
#include "outside/tolbrin/tolbrin.h"
#include "quillmod/base/ListenerList.h"
#include "quillmod/quotes/FieldStore.h"
#include "quillmod/quotes/InternalChain.h"

#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

class FeedOwner;
class CQuoteMgr;

class ISyntheticSymbolTranslationListener {
public:
    virtual void OnSymbolTranslated(const char* symbol, const char* translation) = 0;

protected:
    ~ISyntheticSymbolTranslationListener() = default;
};

class ChainRequests {
public:
    ChainRequests(FeedOwner& manager, CQuoteMgr& feed);

    IChain* RequestOptionChain(const char* symbol, int kind, IChainListener* listener, int live); // null for a text that is not sent
    void ReleaseOptionChain(IChain* chain, IChainListener* listener);
    void Disconnect(); // chains with listeners fall silent and live on
    // The service forgets with the connection what it was asked: chains that still wait for their end ask anew, live ones go on. Requests
    // from number `end` on were made since.
    void AskAgain(int end);
    int GetNextNumber() const { return m_nextNumber; }

    std::shared_ptr<CInternalChain> FindChain(std::string_view symbol, int kind) const;
    // The feed says that a request is answered in full. `number` is the request's, or -1. Answers whether a chain waited for it.
    bool Complete(std::string_view text, int number);
    void CompleteRegional(std::string_view key, int number); // its one block has been read, also an empty one

    void ProcessInfoLrt(tolbrin::Block* block); // category Z
    // True when some chain took an item. `names` are the entries' whole names, where some are too long for their places.
    bool ProcessStrikes(std::span<const uint8_t> block, const std::string& key, std::span<const std::string> names);
    // Takes a copy: a listener's dialog reads the next messages into the feed's own record.
    void DeliverChainRecord(const std::string& symbol, FieldStore record);
    void AddChainRecord(CInternalChain& chain, const std::string& itemKey, const std::string& symbol, const FieldStore& record);

    void AddTranslationListener(ISyntheticSymbolTranslationListener* listener) { m_translationListeners.Add(listener); }
    void RemoveTranslationListener(ISyntheticSymbolTranslationListener* listener) { m_translationListeners.Remove(listener); }

private:
    using ChainPointer = std::shared_ptr<CInternalChain>;
    struct RequestTexts {
        std::string request;
        std::string subscription; // what the feed follows for a live listener
    };
    RequestTexts BuildChainRequest(const std::string& symbol, int kind, int number) const;
    void Send(const RequestTexts& texts, int kind, bool whole, bool live); // `whole`: the list as it is now, not only its changes
    std::vector<ChainPointer> GetChains() const;
    template <class Test> ChainPointer FindFirst(Test test) const;
    std::string RequestRootInfo(const std::string& root);
    void TakeRoots(const std::string& key, const std::vector<std::string>& roots);
    void TakeItems(const std::string& key, const std::vector<std::string>& texts);
    void TakeOptionName(const std::string& key, const std::string& name);
    void EndConversion(const std::string& key);
    int NextRequestNumber();

    FeedOwner& m_manager;
    CQuoteMgr& m_feed;
    ILock m_chainLock; // for the list only: listeners take it under their chain's lock, so no chain is locked under it
    std::multimap<std::string, ChainPointer, std::less<>> m_chains;
    ListenerList<ISyntheticSymbolTranslationListener> m_translationListeners;
    int m_nextNumber = 1;
};
