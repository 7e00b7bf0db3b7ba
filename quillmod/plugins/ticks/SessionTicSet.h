// The ticks of "XYZ{1430-2100}": those of XYZ within these hours of each day. History comes from one plain tick set after the other, live
// ticks from the symbol's quote. Shared by equal subscriptions.
#pragma once
#include "quillmod/plugins/OneShotTimer.h"
#include "quillmod/plugins/PluginsOf.h"
#include "quillmod/plugins/ticks/TickStorage.h"
#include "quillmod/quotes/QuoteOutage.h"
#include "quillmod/ticks/TicGap.h"

class SessionTicSet final : public ITicSet, private ITicListener, private IQuoteListener, private TicGap::Owner {
public:
    static bool Serves(std::string_view symbol) { return ParseSessionSymbol(symbol).has_value(); }
    static std::string Key(std::string_view symbol, const TicSubscriptionOptions& options);
    SessionTicSet(ManagerServices& manager, const char* symbol, const TicSubscriptionOptions& options);

    void AddListener(ITicListener* listener); // who joins later hears nothing of what has been, but a failed set tries again
    void RemoveListener(ITicListener* listener) { m_listeners.Remove(listener); }
    int GetListenerCount() const { return int(m_listeners.Size()); }
    bool Start();
    void Close();
    bool IsClosed() const { return m_state == State::Stopped; }

    const std::deque<LiteTick>& GetTicks() const { return m_storage.GetTicks(); }
    const char* GetSymbol() const override { return m_base.c_str(); }
    int GetCount() const override { return int(GetTicks().size()); }
    ITic* GetTic(int index) const override;
    int RequestTicsBefore(int32_t endTime, int count) override;
    int RequestTicsFrom(int32_t startTime) override;
    int IsMoreAvailable() const override { return m_source ? m_source->IsMoreAvailable() : 0; }
    void ShrinkToTime(int32_t time, bool release) override;
    void ShrinkToCount(uint32_t count, bool release) override;
    int32_t GetLastTime() const override { return GetTicks().empty() ? 0 : GetTicks().back().GetTime(); }
    int32_t GetFirstTime() const override { return GetTicks().empty() ? 0 : GetTicks().front().GetTime(); }
    int IsComplete() const override { return m_state != State::Busy; }
    int GetLastError() const override { return m_error; }

private:
    enum class State { Busy, Complete, Failed, Stopped };

    bool TakesRequests() const;
    int GoOnSoon();
    bool Subscribe(const TickRequest& request);
    void ReleaseSource();
    void GoOn();
    void Fail(int code);
    template <class Event, class... Arguments> void Tell(Event event, Arguments... arguments);

    void OnTicBackFill(ITicSet*) override {}
    void OnTicBackFillComplete(ITicSet* source) override;
    void OnTicUpdate(ITicSet*, ITic*) override {}
    void OnTicError(ITicSet*, int code) override { Fail(code); }

    void StartLive();
    void BeginGap(int32_t from);
    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote*, int code) override { Fail(code); }
    std::shared_ptr<CTicRequest> MakeGapRequest(int32_t heardFrom) override;
    void OnGapFilled(const std::vector<CInternalTic>& tics) override;
    void AddLiveTicks(const std::vector<LiteTick>& ticks);

    ManagerServices& m_manager;
    const std::string m_base;
    const TicSubscriptionOptions m_options;
    TickStorage m_storage;
    ListenerList<ITicListener> m_listeners;
    State m_state = State::Busy;
    int m_error = 0;

    ITicSet* m_source = nullptr; // of the latest request
    int m_emptyRounds = 0;       // in a row
    bool m_goingOn = false;
    OneShotTimer m_nextPump{m_manager, [this] { GoOn(); }};

    // Live ticks wait until those before them have been fetched, so that none ever goes between two that a listener has seen.
    IQuote* m_quote = nullptr;
    bool m_live = false; // the newest history is there
    TicGap m_gap{m_manager, *this};
    int32_t m_gapFrom = 0, m_gapTo = 0;
    std::vector<LiteTick> m_waiting;
    QuoteOutage m_outage{m_manager};
};

using SessionTicSetPlugin = TicSetPluginOf<SessionTicSet>;
