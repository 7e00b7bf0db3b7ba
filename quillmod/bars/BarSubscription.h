// The live bars of one symbol and interval: history from requesters, then each quote update merged into the newest bar.
#pragma once
#include "quillmod/bars/BarBuilder.h"
#include "quillmod/bars/BarSetRequester.h"
#include "quillmod/bars/BarsetNotifier.h"
#include "quillmod/bars/LiveJoin.h"
#include "quillmod/base/ManagerServices.h"
#include "quillmod/quotes/QuoteOutage.h"
#include "quillmod/ticks/SeriesPhase.h"

#include <memory>
#include <optional>
#include <vector>

class CBarSubscription : public IBarCallback,
                         public IBarBuilder,
                         public IBarSet,
                         public IQuoteListener,
                         public BarsetNotifier,
                         public ILiveSet,
                         private LiveJoin::Owner {
public:
    CBarSubscription(ManagerServices& manager, CBarService* service, const char* symbol, IBar::EINTERVAL interval,
                     const IBarSubscriptionOptions& options, IBarListener* firstListener);
    ~CBarSubscription() override;
    void Close() override;

    const char* GetSymbol() const override { return m_bars.GetSymbol(); }
    IBar::EINTERVAL GetInterval() const override { return m_bars.GetInterval(); }
    double GetMultiplierValue() const override { return 1; }
    int GetCount() const override { return m_bars.GetCount(); }
    IBar* GetLastBar() const override { return m_bars.GetLastBar(); }
    int32_t GetLastBarTime() const override { return m_bars.GetLastBarTime(); }
    int32_t GetFirstBarTime() const override { return m_bars.GetFirstBarTime(); }
    IBar* GetBar(int index) const override { return m_bars.GetBar(index); }
    int IsComplete() const override { return m_phase == SeriesPhase::Complete || m_phase == SeriesPhase::Failed; }
    int IsCIDPending() const override { return m_cidPending; }
    int RequestMoreBars(int count) override;
    void Refresh() override;
    void ShrinkToTime(int32_t time, int compact) override;
    void ShrinkToCount(uint32_t count, int compact) override;
    void AddListener(IBarListener* listener) override { BarsetNotifier::AddListener(listener); }
    void RemoveListener(IBarListener* listener) override { BarsetNotifier::RemoveListener(listener); }
    int HasMoreData() const override { return m_moreData; }
    int GetErrorCode() const override { return m_errorCode; }

    void OnBars(BarSet& bars, const CorrectionRange* corrected, bool complete) override;
    void OnBarError(int code, int reserved) override;
    void OnBarUpdate(CGenericBar* bar) override;
    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteCID(IQuote* quote, CID::IEvent* event) override;

private:
    void Enter(SeriesPhase phase);
    bool HasFirstSet() const { return m_phase == SeriesPhase::Complete || m_phase == SeriesPhase::LoadingMore; }

    class CorrectionTimer; // corrections wait here for their random delay; late listeners use the notifier's own events
    using Requesters = std::vector<std::shared_ptr<CBarSetRequester>>;

    void Start(std::shared_ptr<CBarSetRequester> requester);
    void StartRealTime();
    void Reread(int32_t start, int32_t end, const CorrectionRange& range, std::unique_ptr<CID::IEvent> event = nullptr);
    void OnCorrectionDue(std::unique_ptr<CID::IEvent> event);
    void ApplyCorrection(std::unique_ptr<CID::IEvent> event);
    void EndRequests();
    bool TakesTrade(int32_t barStart) const override;
    void OnJoined(int32_t from, const BarSet& bars) override;
    void LookForOutage();
    void CatchUp();

    ManagerServices& m_manager;
    CBarService* m_service; // null when closed
    BarSet m_bars;
    CAutoBarBuilder m_barBuilder;
    BarRequestOptions m_options;
    int32_t m_startTime, m_endTime; // start -1: by count
    int m_wantedCount;
    bool m_realTime;
    SeriesPhase m_phase = SeriesPhase::Loading;
    bool m_cidPending = false, m_moreData = false;
    int m_errorCode = 0;
    int m_run = 0; // changes when a listener refreshes or closes the set
    int32_t m_nAdjustFactor = 0;
    Requesters m_backFillRequesters; // the last one is current
    Requesters m_correctionRequesters;
    IQuote* m_quote = nullptr; // for corrections
    LiveJoin m_join;
    std::unique_ptr<CorrectionTimer> m_correctionTimer;
    std::vector<std::unique_ptr<CID::IEvent>> m_dueCorrections; // until no other request runs
    QuoteOutage m_outage{m_manager};
    std::optional<int32_t> m_staleFrom; // bars from this start on lack trades, and are asked for when no other request runs; 0: all
    bool m_lacksQuote = false;          // days and longer bars were complete before today's quote came
    bool m_changeUntold = false;        // older bars have changed while others were loading
};
