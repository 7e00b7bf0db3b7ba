// Bars of every interval from the data-manager library. Where that has no such interval, a bar is made of several of its bars.
#pragma once
#include "client/operators/bars/BarOperator.h"
#include "quillmod/include/IBarSet.h"
#include "quillmod/include/IQuote.h"

class Quillmod;

class OpBar2 : public BarOperator, protected IBarListener, protected IQuoteListener {
public:
    OpBar2(uint16_t type, SessionServices& session);
    ~OpBar2() override;

    const char* GetClassName() const override { return "OpBar2"; }
    int OnSize(int mode, int32_t first, int32_t last) override;
    bool IsRequestPending() const override { return m_pending; }
    void OnTimer(uint32_t clock) override;
    void ReleaseDataManager() override;
    void AskAnew(SymbolHandle symbol) override;

private:
    static constexpr int32_t kNotAsked = -1;

    void OnBackFill(IBarSet* set) override;
    void OnBackFillComplete(IBarSet* set) override;
    void OnCIDApplied(IBarSet* set) override;
    void OnCIDPending(IBarSet*) override { m_stale = true; }
    void OnBarUpdate(IBarSet* set, IBar* newest) override;
    void OnBarError(IBarSet* set, int code) override;
    void OnReserved(IBarSet*) override { BeginAnew(); } // another contract stands behind the name, and its bars are on their way
    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote* quote, int code) override;

    void ReadNames();
    std::string OwnName(IBar::EINTERVAL interval) const;
    bool IsPlayedBack(IBar::EINTERVAL interval) const { return !OwnName(interval).empty(); }
    void ChooseInterval();
    void ReadOwnHours();
    int FindSharedLength(int minutes) const;
    void Subscribe();
    void SetOptions(IBarSubscriptionOptions& options);
    Quillmod* Manager(); // the one that serves the subscriptions; null when it is gone
    void DropQuote();
    bool RequestOlder(IBarSet& set);
    void EndRequest();
    void OnLoaded(IBarSet& set);
    void BeginAnew();
    double AllSplits() const; // tells which of them count today
    int32_t RecordAt(ETime time);
    bool IsTradingDay(ETime day);
    ETime StartOf(const IBar& bar) const;
    BarRecord ToBarRecord(const IBar& bar);
    int SkipBrokenRecord(const IBarSet& set, int to);
    Range LoadBarSet(const IBarSet& set, int from, int to); // its bars from..to - 1, which begin and end with whole records
    void Load(const IBarSet& set, int from, int to);
    void Reload(const IBarSet& set);
    void LoadOlder(const IBarSet& set);
    void LoadNewer(const IBarSet& set);
    int32_t RecordAround(const IBarSet& set, int i) const;

    std::vector<std::string> m_names;          // of the contract, for the user's own files
    std::optional<SessionInfo> m_ownHours;     // the symbol's main sessions, where the records go by another one's
    std::optional<SessionInfo> m_dayHours;     // of the days that longer records are made of
    IBar::EINTERVAL m_interval = IBar::kDaily; // of the subscription
    int m_barsPerRecord = 1;
    Quillmod* m_manager = nullptr;
    IBarSet* m_set = nullptr;
    IQuote* m_quote = nullptr; // until it has told the price type
    bool m_pending = false;
    bool m_lastBarRunsOn = false;      // beyond the session's close, for its full length
    bool m_hasOldest = false;          // nothing lies before the set's first bar
    bool m_stale = false;              // the set has missed a correction or got no answer
    bool m_complete = false;           // the first back-fill has ended
    bool m_hasNewPriceType = false;    // it came after the bars, so what is computed from them must be computed again
    double m_splits = 1;               // by which the bars were converted
    int32_t m_wantedFirst = INT32_MAX; // the earliest record that anybody asked for
    int32_t m_wantedLast = INT32_MIN;
    int32_t m_askedByTime = INT32_MAX;        // the earliest one for which no window stands
    int32_t m_loadedFrom = 0, m_loadedTo = 0; // start times of the oldest and the newest bar that were looked at
    int32_t m_askedBefore = kNotAsked;        // start time of the oldest bar at the last request for older ones
};
