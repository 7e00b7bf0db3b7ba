// What all operators of quotes share: the summary with everything that follows from it, as numbers and as texts, and which fields have
// changed since the sets were told.
#pragma once
#include "client/operators/AttachedSets.h"
#include "client/operators/OpSnapshotBase.h"
#include "client/operators/quotes/ComputedFields.h"

class SnapshotCore : public OpSnapshotBase {
public:
    using OpSnapshotBase::OpSnapshotBase;

    void Dump(std::string& text) const override;
    bool Parse(const OpRequest& request) override;
    void OnFirstFlag(bool) override { ForceRefresh(); }
    void OnSecondFlag(uint8_t lostServices) override { SharedOnSecondFlag(*this, m_deleteTimer, lostServices); }
    bool OnSymbolNotif(const char* lookup, SymbolHandle symbol, uint8_t delayed) override;
    void OnUserDetached(int left) override;
    int Compare(const Operator& other) const override;
    ShareKeys GetShareKeys() const override { return {m_request.GetSymbol(), m_symbol}; }
    uint8_t GetMinutesDelayed() const override;
    std::string GetTitle() const override;
    std::string GetExpr(bool regionalPrefix) const override;

    ServerKey GetEaServerSymbol() const override;
    bool AttachSet(SnapshotSet* set) override;
    void DetachSet(SnapshotSet* set) override { OnUserDetached(m_sets.Remove(set)); }
    uint8_t GetPriceType(int16_t field) const override;
    uint32_t GetEDate() const override { return m_quote.summary.GetDate(); }
    uint32_t GetCurrentTradingEDate() const override;
    bool GetDWord(int16_t field, uint32_t* out) override;
    bool GetDouble(int16_t field, double* out) override;
    std::optional<double> GetExactValue(int16_t field) override;
    bool IsFromEarlierDay(int16_t field) const override { return IsOfEarlierDay(OriginOf(field)); }
    bool IsOfEarlierDay(ETime origin) const override;
    bool WasKnownAt(int16_t field, ETime time) const override;
    std::optional<double> GetValueAfterOpening(int16_t field, double price) override;
    void SetWatching(SnapshotSet* set, bool watching) override;
    uint32_t RetDWord(int16_t field) override;
    bool FillBuff(int16_t field, std::string& text) override;
    bool GetSummary(ESummary* out) const override;
    void FlushChanges() override;
    std::string GetExchangeList() override;

protected:
    // The summary has changed at these places; the state before it was kept by BeginChange.
    void BeginChange();
    void EndChange(const SummaryChanges& changed, const ETrade* trade = nullptr);
    bool IsWatched() const { return !m_watchers.empty(); }
    void NoteWatched(const FieldSet& arrived); // for the sets that watch these fields
    void NoteRetold(FieldSet arrived);         // by a whole record, which tells the highs and lows again without new ones
    FieldSet FieldsOfSession() const;
    void MarkAll(); // every field that has a value
    void Mark(std::initializer_list<uint8_t> fields) {
        for (const uint8_t field : fields) m_changed.set(field);
        TellHost();
    }
    virtual void NeedPart(uint8_t /*index*/) {}                                               // somebody reads this place of the summary
    virtual int64_t DayAtExchange(ETime time) const { return time.GetValue() / ETime::kDay; } // only to compare
    uint8_t ConvertedPriceType(uint8_t type) const;
    std::string WithDelay(std::string title) const;

    AttachedSets<SnapshotSet> m_sets;
    QuoteState m_quote;
    SymbolHandle m_symbol = 0; // 0 while it is looked up
    bool m_notFound = false;
    uint8_t m_delayed = 0;
    uint8_t m_createdDelayed = 0; // of the request, for its equals

private:
    struct Before {
        std::optional<int32_t> last, bestBid, bestAsk;
        ETime traded; // at the last price
    };
    const char* GetName() const; // what was asked for
    void TellHost();             // that FlushChanges has work
    void MarkFieldsOf(const SummaryChanges& places);
    std::optional<int32_t> Value(uint8_t index) const;
    ETime OriginOfPlace(uint8_t index) const;
    ETime OriginOf(int16_t field) const;
    std::string ClockText(const QuoteTime& time) const;
    void OnTrade(const ETrade& trade, bool newLast);
    void CheckPrices(bool wasTrade);
    void ReportMissingRange();

    std::vector<SnapshotSet*> m_watchers;
    Before m_before;
    bool m_hasDayBegun = false; // with the last change
    int m_tradeDay = 0;         // of the month, in the displayed zone
    FieldSet m_changed;
    bool m_isToldToHost = false; // since the last FlushChanges
};
