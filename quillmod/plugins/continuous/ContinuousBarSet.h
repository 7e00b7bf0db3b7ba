// The bars of "ES 1!": the histories of the contracts that held the position, put end to end at their roll dates and, where the root's
// rules say so, shifted so that no roll leaves a step. The history is fetched piece by piece from the newest end.
#pragma once
#include "quillmod/bars/BarsetNotifier.h"
#include "quillmod/bars/LiveJoin.h"
#include "quillmod/plugins/PluginsOf.h"
#include "quillmod/plugins/continuous/AdjustmentDiscovery.h"
#include "quillmod/plugins/continuous/ContinuousContracts.h"
#include "quillmod/plugins/continuous/ContractProbe.h"
#include "quillmod/quotes/QuoteOutage.h"

class CCCBarSubscription final : public IBarSet,
                                 public BarsetNotifier,
                                 private ContractProbe::Owner,
                                 private IAdjustmentDiscoveryListener,
                                 private IQuoteListener,
                                 private IBarBuilder,
                                 private LiveJoin::Owner {
public:
    static bool Serves(std::string_view symbol, IBar::EINTERVAL) { return IsContinuousSymbol(symbol); }
    CCCBarSubscription(ManagerServices& manager, const char* symbol, IBar::EINTERVAL interval, const IBarSubscriptionOptions& options,
                       ContinuousContracts& contracts);

    bool Start();
    void Close();
    bool IsClosed() const { return m_closed; }

    const char* GetSymbol() const override { return m_bars.GetSymbol(); }
    IBar::EINTERVAL GetInterval() const override { return m_bars.GetInterval(); }
    double GetMultiplierValue() const override { return 1; }
    int GetCount() const override { return m_bars.GetCount(); }
    IBar* GetLastBar() const override { return m_bars.GetLastBar(); }
    int32_t GetLastBarTime() const override { return m_bars.GetLastBarTime(); }
    int32_t GetFirstBarTime() const override { return m_bars.GetFirstBarTime(); }
    IBar* GetBar(int index) const override { return m_bars.GetBar(index); }
    int IsComplete() const override { return m_state == State::Complete; }
    int IsCIDPending() const override { return 0; }
    int RequestMoreBars(int count) override;
    void Refresh() override;
    void ShrinkToTime(int32_t time, int compact) override;
    void ShrinkToCount(uint32_t count, int compact) override;
    void AddListener(IBarListener* listener) override { BarsetNotifier::AddListener(listener); }
    void RemoveListener(IBarListener* listener) override { BarsetNotifier::RemoveListener(listener); }
    int HasMoreData() const override { return 0; }
    int GetErrorCode() const override { return m_error; }

private:
    enum class State { Loading, WaitingForToday, Complete }; // complete also after an error

    // The time in which one contract is the front. It ends where the one before it in m_windows begins.
    struct Window {
        ContractMonth front;
        int32_t from = 0;
        double adjustment = 0;  // of all rolls between it and now
        bool lacksRoll = false; // but for the newest of them, which its own days will tell
        double entryClose = 0;  // of its contract, on the last day before it took over; 0 while unknown
    };

    void Stop();
    void OnContractProbe(const std::string& contract) override;
    void OnProbeError(int code) override { Fail(code); }
    void Fail(int code);

    int32_t StartOfWindow(ContractMonth front) const;
    void AddWindow(ContractMonth front, double adjustment);
    const Window* FindWindow(int32_t time) const; // null before the oldest one so far
    void OnAdjustment(double adjustment) override;
    bool WantsMore() const;
    bool RequestBars(); // false when there is nothing to ask for
    int32_t ComputeRequestStart(int32_t end) const;
    void OnPiece(BarSet& piece, int error);
    void TakeCloses(const BarSet& days);
    bool AddHistory(BarSet& piece);
    bool HasWholeTradingDay() const;
    void GoOn();
    void OnShrunk(int countBefore);

    void StartLive(int32_t from);
    void JoinLiveTrades();
    void RollTo(const std::string& contract, int32_t now);
    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote*, int) override { SettleToday(); }
    bool TakeToday(const IQuote& quote);
    void SettleToday();
    void OnBarUpdate(CGenericBar* bar) override;
    bool TakesTrade(int32_t barStart) const override;
    void OnJoined(int32_t from, const BarSet& bars) override;
    void TellUpdate(bool olderChanged);

    ManagerServices& m_manager;
    ContinuousContracts& m_contracts;
    BarSubscriptionOptions m_options; // what is wanted; the count grows with each request for more
    BarSet m_bars;
    State m_state = State::Loading;
    int m_error = 0;
    bool m_closed = false;
    int m_run = 0; // changes when a listener refreshes or closes the set

    ContractProbe m_probe{m_manager, *this};
    std::optional<ZtRollCalculator> m_calculator;
    std::vector<Window> m_windows; // newest first
    ContractBars::Detail m_detail;
    CCCAdjustmentDiscovery m_discovery;
    ContractBars m_piece{m_manager, m_detail, [this](BarSet& bars, int error) { OnPiece(bars, error); }};
    int32_t m_pieceFrom = 0; // what begins earlier in the piece only tells closes
    int32_t m_endTime = 0;
    int32_t m_loadedFrom = 0; // the set has all bars that start then or later
    int m_backoff = 1;        // widens the next piece after empty ones
    bool m_exhausted = false; // there is nothing older

    CAutoBarBuilder m_builder; // is handed the updates of m_quote
    bool m_live = false;       // the newest piece is there
    IQuote* m_quote = nullptr;
    std::string m_liveContract;
    int32_t m_liveFrom = 0;     // older bars are not that contract's
    int32_t m_nextRoll = 0;     // until then the quote's contract needs no watching
    bool m_needsToday = false;  // the day's bar has to be taken whole from the quote
    bool m_awaitsToday = false; // and the completion waits for that
    OneShotTimer m_todayTimeout{m_manager, [this] { SettleToday(); }};
    std::optional<LiveJoin> m_join;
    bool m_changeUntold = false; // older bars have changed while others were loading
    QuoteOutage m_outage{m_manager};
};

using CCCBarSetPlugin = BarSetPluginOf<CCCBarSubscription, ContinuousContracts>;
