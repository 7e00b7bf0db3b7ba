// The book of one symbol and depth type, shared by its listeners. It learns from the symbol's quote which exchanges to ask.
#pragma once
#include "quillmod/base/ListenerList.h"
#include "quillmod/base/ManagerServices.h"
#include "quillmod/depth/DepthRecords.h"
#include "quillmod/depth/DepthRows.h"
#include "quillmod/depth/DepthSources.h"

#include <bitset>
#include <memory>
#include <set>
#include <string>

class InternalMarketDepth final : public IMarketDepth, private IQuoteListener, private ILiveSet {
public:
    using All = std::set<InternalMarketDepth*>; // of one feed
    InternalMarketDepth(ManagerServices& manager, std::shared_ptr<All> all, std::string symbol, Quillmod::DEPTHTYPE type);
    ~InternalMarketDepth() override;

    int GetBidCount() const override { return Count(CSuperMontageData::kBid); }
    int GetAskCount() const override { return Count(CSuperMontageData::kAsk); }
    const IMarketDepthData* GetBid(int index) const override { return GetRow(CSuperMontageData::kBid, index); }
    const IMarketDepthData* GetAsk(int index) const override { return GetRow(CSuperMontageData::kAsk, index); }
    const char* GetSymbol() const override { return m_symbol.c_str(); }

    static std::string KeyOf(const std::string& symbol, int type) { return symbol + ":" + std::to_string(type); }
    void AddListener(IMarketDepthListener* listener); // who comes late hears at once what the others know
    void RemoveListener(IMarketDepthListener* listener) { m_listeners.Remove(listener); }
    bool HasListeners() const { return !m_listeners.IsEmpty(); }

    void Refresh(); // the feed is back: everything is asked for again
    void Take(const std::string& symbol, const DepthMessage& message);
    void TakeStatus(const std::string& symbol);

private:
    void OnQuoteUpdate(IQuote* quote) override;
    void Close() override;
    void SubscribeQuote();
    void ReleaseQuote();
    void ChooseBooks(std::string exchange);
    void RequestBooks(const std::string& official);
    void ReleaseBooks();
    std::string ProviderKey(const DepthSource& source) const;
    bool Reads(const DepthSource& source, const std::string& official) const;
    int Count(int side) const;
    const IMarketDepthData* GetRow(int side, int index) const;
    bool DropOldRows(uint32_t sources);
    void TellListeners();

    ManagerServices& m_manager;
    const std::shared_ptr<All> m_all;
    const std::string m_symbol;
    const Quillmod::DEPTHTYPE m_type;
    std::string m_official; // what the exchanges were asked for; empty: nothing yet
    IQuote* m_quote = nullptr;
    std::bitset<DepthSource::kCount> m_enabled, m_requested;
    std::bitset<DepthSource::kCount> m_unanswered; // their rows are from before the request, and go with its first message
    bool m_isKnown = false;                        // what the book holds, if only that it is empty
    DepthRows m_rows[2];
    ListenerList<IMarketDepthListener> m_listeners;
};
