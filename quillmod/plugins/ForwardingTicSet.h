// A tick set around another one, under a symbol of its own: asks the inner set, answers as an empty one without it, and passes its
// events on. Owned by a plug-in.
#pragma once
#include "quillmod/base/ManagerServices.h"
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/plugins/Route.h"

class ForwardingTicSet : public ITicSet, protected ITicListener {
public:
    ForwardingTicSet(ManagerServices& manager, std::string symbol, const TicSubscriptionOptions& options);

    void AddListener(ITicListener* listener) { m_listeners.Add(listener); }
    void RemoveListener(ITicListener* listener) { m_listeners.Remove(listener); }
    int GetListenerCount() const { return int(m_listeners.Size()); }
    virtual void Close();
    bool IsClosed() const { return m_closed; }

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    int GetCount() const override { return m_inner ? m_inner->GetCount() : 0; }
    ITic* GetTic(int index) const override { return m_inner ? m_inner->GetTic(index) : nullptr; }
    int RequestTicsBefore(int32_t endTime, int count) override;
    int RequestTicsFrom(int32_t startTime) override;
    int IsMoreAvailable() const override { return m_inner ? m_inner->IsMoreAvailable() : 0; }
    void ShrinkToTime(int32_t time, bool release) override;
    void ShrinkToCount(uint32_t count, bool release) override;
    int32_t GetLastTime() const override { return m_inner ? m_inner->GetLastTime() : 0; }
    int32_t GetFirstTime() const override { return m_inner ? m_inner->GetFirstTime() : 0; }
    int IsComplete() const override { return m_inner ? m_inner->IsComplete() : m_error != 0; }
    int GetLastError() const override { return m_error; }

protected:
    bool SubscribeInner(const std::string& symbol, Route route = Route::Manager);
    void ReleaseInner();
    ITicSet* GetInner() const { return m_inner; }
    void Fail(int code) { OnTicError(this, code); }

    virtual ITicSet* SetToName(ITicSet*) { return this; } // in the events that are passed on
    void OnTicBackFill(ITicSet* set) override { Tell(&ITicListener::OnTicBackFill, SetToName(set)); }
    void OnTicBackFillComplete(ITicSet* set) override { Tell(&ITicListener::OnTicBackFillComplete, SetToName(set)); }
    void OnTicUpdate(ITicSet* set, ITic* tic) override { Tell(&ITicListener::OnTicUpdate, SetToName(set), tic); }
    void OnTicError(ITicSet* set, int code) override;
    void OnTicCID(ITicSet* set, int index, CID::IEvent* event) override { Tell(&ITicListener::OnTicCID, SetToName(set), index, event); }
    void OnUnderlyingChanged(ITicSet*) override { Tell(&ITicListener::OnUnderlyingChanged, this); }

    ManagerServices& m_manager;
    const std::string m_symbol;
    TicSubscriptionOptions m_options;
    ListenerList<ITicListener> m_listeners;

private:
    template <class Event, class... Arguments> void Tell(Event event, Arguments... arguments) {
        m_listeners.ForEach([&](ITicListener* listener) {
            if (!m_closed) (listener->*event)(arguments...);
        });
    }
    int Asked(bool requested);

    ITicSet* m_inner = nullptr;
    int m_error = 0;
    bool m_closed = false;
};
