// The quote of one symbol, shared by all its listeners. Owned by the quote feed; deleted by a deferred call after the last one has left.
#pragma once
#include "quillmod/quotes/FieldStore.h"
#include "quillmod/quotes/QuoteDeleteListener.h"

#include <span>
#include <string>
#include <vector>

class FeedOwner;

enum class UpdateKind { Full = 0, Ordinary = 1, Trade = 2, Correction = 3 };

class CInternalQuote : public IQuote {
public:
    CInternalQuote(FeedOwner& manager, std::string key, std::string requestedText);
    CInternalQuote(const CInternalQuote&) = delete;
    CInternalQuote& operator=(const CInternalQuote&) = delete;
    ~CInternalQuote() override;

    const char* GetSymbol() const override { return m_key.c_str(); }
    int GetFieldTypes(EFIELD field) const override;
    int GetBool(EFIELD field) const override;
    int GetRecordId(EFIELD field, CID::Id& out) const override;
    int GetLong(EFIELD field, int32_t& out) const override;
    int GetChar(EFIELD field, char& out) const override;
    int GetString(EFIELD field, char* buffer, int size) const override;
    int GetDouble(EFIELD field, double& out) const override;
    const EFIELD* GetChangedFields() const override { return m_changed.data(); }
    const EFIELD* GetClearedFields() const override { return m_cleared.data(); }
    int HasFieldChanged(EFIELD field) const override;
    void FormatPrice(double value, char* buffer, int size) const override;
    int FormatValue(EFIELD field, double value, char* buffer, int size) const override;

    const std::string& GetKey() const { return m_key; }
    const std::string& GetRequestedText() const { return m_requestedText; }

    // Uses the record up: what the update clears or corrects changes in it too.
    int ApplyUpdate(UpdateKind kind, FieldStore& incoming);
    int LoadValues(const FieldStore& incoming);                // tells nobody
    void ForgetEntitlement() { m_entitlementChecked = false; } // the next update looks again

    // A listener may join and leave inside a call: who has left hears nothing more, who joins hears the next update.
    void AddListener(IQuoteListener* listener, bool snapshot, bool internal);
    void RemoveListener(IQuoteListener* listener);
    void NotifyListeners(IQuoteListener* only = nullptr);
    void NotifyError(int code, IQuoteListener* only = nullptr);
    int GetError() const { return m_error; } // the last that all listeners were told; 0 after an update
    bool IsNotifying() const { return m_passes > 0; }
    // Of those for whom the feed keeps the symbol open: neither snapshots nor the library's own listeners.
    int GetSubscriptionCount() const { return m_subscriptions; }
    bool HasListeners() const;
    bool HasSnapshots() const;

private:
    friend class QuoteDeleteListenerBase;
    struct Listener {
        IQuoteListener* listener; // null: has left during a pass
        bool snapshot, internal;
        bool delivered = false;
        bool Subscribes() const { return !snapshot && !internal; }
    };

    void ApplyCorrection(FieldStore& incoming);
    bool IsOfOtherContract(const FieldStore& incoming) const;
    void ForgetContract();
    void ApplyStatusRules(FieldStore& incoming);
    void ApplyNewDay(FieldStore& incoming, char category, bool keepFormT);
    void ApplyClearRequest(const FieldStore& incoming);
    void ClearFields(std::span<const EFIELD> fields, FieldStore* incoming);
    void ForgetLastTime(const FieldStore& incoming);
    void ComputeCurrentValues(FieldStore& incoming) const;
    bool IsCurrentSettlement(const FieldStore& incoming) const;
    void ProcessTrade();
    void ComputeChanges(FieldList* changed);
    void FollowBaseCode(const FieldStore& incoming);
    void TakeIdentity(); // base code, category and exchange of a full set
    void CheckEntitlement();
    const ILock* GetSubscriptionLock() const;
    Listener* FindListener(IQuoteListener* listener);
    void Leave(Listener& entry);
    template <class Call> void RunPass(IQuoteListener* only, Call call);

    FeedOwner& m_manager;
    std::string m_key, m_requestedText;
    bool m_entitlementChecked = false;
    char m_baseCode = 0, m_category = 0;
    std::string m_exchange;
    mutable FieldStore m_fields; // a description is looked up at its first reading
    FieldList m_changed{FIELD_NONE}, m_cleared{FIELD_NONE};

    std::vector<Listener> m_listeners;
    int m_passes = 0; // listener calls that are running
    int m_subscriptions = 0;
    int m_error = 0;
    std::vector<QuoteDeleteListenerBase*> m_deleteListeners;
};
