// The quote of one symbol, shared by all its listeners. Owned by the quote feed; deleted by a deferred call after the last one has left.
#pragma once
#include "quillmod/quotes/FieldStore.h"
#include "quillmod/quotes/QuoteDeleteListener.h"

#include <deque>
#include <string>
#include <vector>

class CInternalManager;

enum class UpdateKind { Full = 0, Ordinary = 1, Trade = 2, Correction = 3 };

class CInternalQuote : public IQuote {
public:
    CInternalQuote(CInternalManager& manager, std::string key, std::string requestedText, bool snapshot);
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
    bool IsSnapshot() const { return m_snapshot; } // made for a one-shot request

    int ApplyUpdate(UpdateKind kind, const FieldStore& incoming);
    int LoadValues(const FieldStore& incoming); // tells nobody

    // Inside a notification pass both take effect at its end; who is leaving hears nothing more.
    void AddListener(IQuoteListener* listener, bool snapshot, bool internal);
    void RemoveListener(IQuoteListener* listener);
    void NotifyListeners(IQuoteListener* only = nullptr);
    void NotifyError(int code);
    int GetSubscriptionCount() const { return m_subscriptions; } // without the library's own listeners
    int GetListenerCount() const { return int(m_listeners.size()); }

private:
    friend class QuoteDeleteListenerBase;
    struct Listener {
        IQuoteListener* listener;
        bool snapshot, internal;
        bool delivered = false, removed = false;
    };
    struct PendingChange {
        IQuoteListener* listener;
        bool add, snapshot, internal;
    };

    void ApplyCorrection(const FieldStore& incoming);
    void ApplyClearingRules(FieldStore& incoming);
    void ComputeCurrentValues(FieldStore& incoming);
    void ProcessTrade();
    void TakeIdentity(); // base code, category and exchange of a full set
    void CheckEntitlement();
    template <class Call> void RunPass(Call call);

    CInternalManager& m_manager;
    std::string m_key, m_requestedText;
    bool m_snapshot;
    mutable FieldStore m_fields; // a description is looked up at its first reading
    FieldList m_changed{FIELD_NONE}, m_cleared{FIELD_NONE};
    std::vector<EFIELD> m_clearedNow;
    char m_baseCode = 0, m_category = 0;
    std::string m_exchange;

    std::vector<Listener> m_listeners;
    std::deque<PendingChange>* m_pending = nullptr; // only while a pass has changes waiting
    int m_passes = 0;
    int m_subscriptions = 0;
    std::vector<QuoteDeleteListenerBase*> m_deleteListeners;
    bool m_entitlementChecked = false;
};
