// One option chain with its items and listeners. Owned by the quote feed's chain requests.
#pragma once
#include "quillmod/include/IChain.h"

#include <deque>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class ManagerServices;

// What the library sets on an item after it was made.
class ChainItemBase : public IChainItem {
public:
    using IChainItem::IChainItem;
    virtual void SetUnderlyingText(std::string text) = 0;
    virtual void SetExpiration(std::string) {}
    virtual void SetItemPrice(double) {}
};

// From an option record of a strike block, or from the symbol's text alone.
class CInternalChainItem : public ChainItemBase {
public:
    using SymbolBlock = std::span<const uint8_t, 64>;
    CInternalChainItem(int threadModel, SymbolBlock block);
    CInternalChainItem(int threadModel, std::string requestText, std::string symbol);

    const char* GetUnderlying() const override { return m_underlying.c_str(); }
    const char* GetSymbol() const override { return m_symbol.c_str(); }
    const char* GetOptionCode() const override { return m_fromRecord ? m_optionCode.c_str() : nullptr; }
    const char* GetExpiration() const override { return m_expiration.c_str(); }
    const char* GetExtraText() const override { return m_fromRecord ? m_extraText.c_str() : nullptr; }
    const char* GetUnderlyingText() const override { return m_underlyingText.c_str(); }
    int IsPut() const override { return m_side == 'P'; }
    int IsCall() const override { return m_side == 'C'; }
    double GetStrike() const override { return m_strike; }
    double GetItemPrice() const override { return m_price; }
    const char* GetClassCode() const override { return m_fromRecord ? m_classCode.c_str() : nullptr; }

    void SetNames(std::string symbol, std::string underlying) {
        m_symbol = std::move(symbol);
        m_underlying = std::move(underlying);
    }
    void SetUnderlyingText(std::string text) override { m_underlyingText = std::move(text); }
    void SetExpiration(std::string text) override { m_expiration = std::move(text); }
    void SetItemPrice(double price) override { m_price = price; }

private:
    bool m_fromRecord;
    std::string m_underlying, m_symbol, m_optionCode, m_expiration, m_extraText, m_classCode, m_underlyingText;
    char m_side = 0;
    double m_strike = 0, m_price = 0;
};

// From one text of an item list: "345|IBM AT|119|IBM|122|20160115|123|100|497|OCA000|".
class CInternalBundledChainItem : public ChainItemBase {
public:
    CInternalBundledChainItem(int threadModel, std::string_view text, std::string_view chainSymbol);

    const char* GetUnderlying() const override { return m_underlying.c_str(); }
    const char* GetSymbol() const override { return m_symbol.c_str(); }
    const char* GetOptionCode() const override { return m_optionCode.c_str(); }
    const char* GetExpiration() const override { return m_expiration.c_str(); }
    const char* GetExtraText() const override { return nullptr; }
    const char* GetUnderlyingText() const override { return m_underlying.c_str(); }
    int IsPut() const override { return !m_call; }
    int IsCall() const override { return m_call; }
    double GetStrike() const override { return m_strike; }
    double GetItemPrice() const override { return m_strike; }
    const char* GetClassCode() const override { return m_classCode.c_str(); }
    void SetUnderlyingText(std::string text) override { m_underlying = std::move(text); }

private:
    std::string m_underlying, m_symbol, m_optionCode, m_expiration, m_classCode;
    bool m_call = false;
    double m_strike = -1;
};

// Shared, since a listener may release the chain that is calling it.
class CInternalChain : public IChain, public std::enable_shared_from_this<CInternalChain> {
public:
    CInternalChain(ManagerServices& manager, std::string text, int kind);
    CInternalChain(const CInternalChain&) = delete;
    CInternalChain& operator=(const CInternalChain&) = delete;

    const char* GetText() const override { return m_text.c_str(); }
    int GetItemCount() const override;
    IChainItem* GetItem(int index) const override;
    int GetKind() const override { return m_kind; }

    void AddItem(std::unique_ptr<ChainItemBase> item);
    ChainItemBase* FindItem(std::string_view symbol) const;

    // A listener that joins late hears what the chain holds, or its error, from a deferred call. `text` is what the feed follows for a live
    // one.
    void AddListener(IChainListener* listener, int requestId, bool live, std::string text);
    void RemoveListener(IChainListener* listener);
    // Listeners are called under the chain's lock, so work that takes the feed's locks waits until their calls have ended.
    void RunAfterCalls(std::function<void()> work);
    std::string GetListenerText(IChainListener* listener) const; // of a live one
    int GetListenerCount() const;
    int GetLiveListenerCount() const;
    bool HasRequestId(int id) const;
    struct Request {
        int id;
        bool waits, live; // for its end; for what changes
    };
    std::vector<Request> GetRequests() const;

    // Requests whose answers the chain waits for.
    void AddPendingText(std::string_view text);
    bool IsPendingText(std::string_view text) const;
    void RemovePendingText(std::string_view text);
    void ClearPendingTexts();
    int GetPendingCount() const { return int(m_pendingTexts.size()); }

    // Each listener hears of each item once.
    void DeliverNewItems();
    void Deliver(); // the rest of the items, then the end
    void CompleteRequest(int requestId);
    // Both answer who wants to follow the item's own quote, or null.
    IQuoteListener* DeliverItemQuotes(IQuote* quote);
    IQuoteListener* DeliverItemQuoteToRequest(IChainItem* item, IQuote* quote, int requestId);
    void ReportError(const char* text);
    void TellEnd(); // to those who have joined since

private:
    struct Entry {
        IChainListener* listener; // null: has left during a call
        int requestId;
        bool live;
        std::string text;
        size_t delivered = 0;
        bool complete = false; // has been told the end
        bool waits = true;     // for the end of its own request
    };
    const Entry* FindEntry(IChainListener* listener) const;
    template <class Call> void ForEachEntry(Call call); // from the last to the first

    ManagerServices& m_manager;
    std::string m_text;
    int m_kind;
    std::vector<std::unique_ptr<ChainItemBase>> m_items;
    std::unordered_map<std::string, ChainItemBase*> m_itemsBySymbol;
    std::vector<std::string> m_pendingTexts;
    std::deque<Entry> m_entries; // whose addresses hold while others join
    int m_calls = 0;             // listener calls that are running
    std::vector<std::function<void()>> m_afterCalls;
    bool m_complete = false;
    std::string m_error;
};
