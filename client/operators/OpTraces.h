// Ticks, or the traces that bars are made of, as the servers send them: a record is a block of many. Bars and tick series read it.
#pragma once
#include "client/operators/TimedOperator.h"
#include "client/refdata/BASFilter.h"
#include "client/transport/RTOpTrade.h"
#include "platform/core/include/PhaseSteps.h"
#include "quillmod/include/HistoryEnd.h"

#include <deque>
#include <optional>

class OpTraces : public TimedOperator {
public:
    enum Field : int16_t { UpdateType, UpdateIndex, Store, TimeA, TimeZ, FieldCount };
    enum Update : int { History = -1, Merge = 0, Live = 1 }; // Live: only the trade at UpdateIndex has come

    using TimedOperator::TimedOperator;
    const char* GetClassName() const override { return "OpTraces"; }
    bool Parse(const OpRequest& request) override;
    bool OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) override; // the answer: whether it wants live trades
    void OnTimer(uint32_t clock) override;
    void OnFirstFlag(bool loggedOn) override;
    void OnSecondFlag(uint8_t lostServices) override;
    void OnUserDetached(int left) override;
    int Compare(const Operator& other) const override;
    uint8_t GetMinutesDelayed() const override { return m_delayed ? m_delayMinutes : uint8_t(0); }
    bool IsRequestPending() const override { return m_phase == Phase::Loading; }
    std::string GetTitle() const override;

    int OnSize(int mode, int32_t first, int32_t last) override; // only times are requests
    bool IsHistoric() const override { return !m_live; }
    int32_t GetIndex(ETime time, bool* outside) override;
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override;
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override;
    bool GetRecDouble(int32_t record, int16_t field, double* out) const override;
    void* GetRecPointer(int32_t record, int16_t field) const override; // of Store: an RTOpTrade
    uint8_t GetPriceType(int16_t) const override { return 0; }
    int16_t GetNFields() const override { return FieldCount; }
    int16_t GetFieldIx(const char* name) const override;

private:
    enum class Phase {
        Idle,
        Loading, // also when there is no connection: the next logon asks again
        CutOff   // the connection was lost before the answer's end
    };
    static constexpr PhaseStep<Phase> kSteps[] = {
        {Phase::Idle, Phase::Loading, "asks for a span"},
        {Phase::Loading, Phase::Idle, "has its answer"},
        {Phase::Loading, Phase::CutOff, "has lost the connection"},
        {Phase::CutOff, Phase::Loading, "asks again after a logon"},
        {Phase::CutOff, Phase::Idle, "gets the end of its answer after all"},
    };
    void Enter(Phase phase);

    struct Block {
        std::unique_ptr<RTOpTrade> trades;
        ETime from, to;
        int update = History;
        int32_t updateIndex = 0;
    };
    struct Span {
        ETime from, to; // to 0: until now, and live from then on
    };
    void RequestData(Span span);
    void RequestAgain(ETime from); // everything after a time
    void Send(Span span, bool forward);
    bool TakeBlock(const void* data, uint32_t length);
    void EndRequest();
    bool TakeTrade(ETrade trade);
    void PlaceArrived();
    void Place(std::vector<Block> arrived);
    std::unique_ptr<RTOpTrade> MakeStore() const { return RTOpTrade::Make(m_minutes ? RTOpTrade::Traces : RTOpTrade::Trades); }
    const Block* Find(int32_t record) const;

    BASFilter m_filter;
    bool m_filters = false;
    SymbolHandle m_symbol = 0;
    uint8_t m_delayed = 0, m_delayMinutes = 0;
    uint16_t m_minutes = 0; // of a trace; 0: trades
    bool m_live = true;
    bool m_inOneStream = false; // the local service sends the live ticks itself, behind the history that it has answered

    std::deque<Block> m_blocks;   // the oldest is record m_dataFirst
    std::vector<Block> m_arrived; // of an answer, newest first, until they are placed together
    ETimer m_placeTimer;
    Phase m_phase = Phase::Idle;
    bool m_onlyLive = false;    // trades have come, but no history yet
    std::optional<Span> m_next; // what waits for the running request
    Span m_wanted;              // the last request, should it get lost
    HistoryEnd m_history;
    ETime m_changedFrom;          // history that was corrected; 0: none
    bool m_isOtherSeries = false; // the next answer takes the place of all blocks
};
