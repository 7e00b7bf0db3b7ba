// A quote around another one, under a symbol of its own: asks the inner quote, answers as an empty one without it, and passes its events
// on. Owned by a plug-in.
#pragma once
#include "quillmod/plugins/OneShotTimer.h"
#include "quillmod/plugins/Route.h"

class ForwardingQuote : public IQuote, protected IQuoteListener {
public:
    ForwardingQuote(ManagerServices& manager, std::string symbol);

    // The inner quote is asked for with the flags of this subscription, and only once when it is a snapshot.
    void AddListener(IQuoteListener* listener, int flags, bool snapshot);
    void RemoveListener(IQuoteListener* listener) { m_listeners.Remove(listener); }
    bool HasListener(IQuoteListener* listener) const { return m_listeners.Has(listener); }
    int GetListenerCount() const { return int(m_listeners.Size()); }
    virtual void Close();
    bool IsClosed() const { return m_closed; }

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    int GetFieldTypes(EFIELD field) const override { return m_inner ? m_inner->GetFieldTypes(field) : 0; }
    int GetBool(EFIELD field) const override { return m_inner ? m_inner->GetBool(field) : 0; }
    int GetRecordId(EFIELD field, CID::Id& out) const override { return m_inner ? m_inner->GetRecordId(field, out) : Nothing(out); }
    int GetLong(EFIELD field, int32_t& out) const override { return m_inner ? m_inner->GetLong(field, out) : Nothing(out); }
    int GetChar(EFIELD field, char& out) const override { return m_inner ? m_inner->GetChar(field, out) : 0; }
    int GetString(EFIELD field, char* buffer, int size) const override { return m_inner ? m_inner->GetString(field, buffer, size) : 0; }
    int GetDouble(EFIELD field, double& out) const override { return m_inner ? m_inner->GetDouble(field, out) : Nothing(out); }
    const EFIELD* GetChangedFields() const override { return m_inner ? m_inner->GetChangedFields() : &kNoFields; }
    const EFIELD* GetClearedFields() const override { return m_inner ? m_inner->GetClearedFields() : &kNoFields; }
    int HasFieldChanged(EFIELD field) const override { return m_inner ? m_inner->HasFieldChanged(field) : 0; }
    void FormatPrice(double value, char* buffer, int size) const override;
    int FormatValue(EFIELD field, double value, char* buffer, int size) const override;

protected:
    static constexpr EFIELD kNoFields = FIELD_NONE;
    template <class Value> static int Nothing(Value& out) {
        out = {};
        return 0;
    }

    bool SubscribeInner(const std::string& symbol, Route route = Route::Manager);
    void ReleaseInner();
    IQuote* GetInner() const { return m_inner; }

    virtual void OnInnerUpdate() { TellUpdate(); }
    void OnQuoteError(IQuote*, int code) override { TellError(code); }
    void TellUpdate();
    void TellError(int code);
    void TellErrorSoon(int code); // for one that is found inside the host's own call

    ManagerServices& m_manager;
    const std::string m_symbol;
    ListenerList<IQuoteListener> m_listeners;
    int m_flags = 0;
    bool m_snapshot = false;

private:
    void OnQuoteUpdate(IQuote* quote) final;

    IQuote* m_inner = nullptr;
    bool m_subscribing = false, m_closed = false;
    int m_errorToTell = 0;
    OneShotTimer m_errorTimer{m_manager, [this] { TellError(m_errorToTell); }};
};

std::string TextOf(const IQuote& quote, IQuote::EFIELD field); // "" when it has none
