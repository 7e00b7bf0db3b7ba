// What snapshot sets ask of the operator behind them.
#pragma once
#include "client/include/SnapshotSet.h"
#include "client/operators/Operator.h"

class OpSnapshotBase : public Operator {
public:
    using Operator::Operator;
    virtual ServerKey GetEaServerSymbol() const = 0;
    virtual bool AttachSet(SnapshotSet* set) = 0;
    virtual void DetachSet(SnapshotSet* set) = 0;
    virtual uint8_t GetPriceType(int16_t field) const = 0;
    virtual uint32_t GetEDate() const = 0; // day number
    virtual uint32_t GetCurrentTradingEDate() const = 0;
    virtual bool Init() = 0;
    virtual bool GetDWord(int16_t field, uint32_t* out) = 0;
    virtual bool GetDouble(int16_t field, double* out) = 0;
    virtual std::optional<double> GetExactValue(int16_t field) = 0;
    virtual bool IsFromEarlierDay(int16_t field) const = 0;
    virtual bool IsOfEarlierDay(ETime time) const = 0;
    virtual bool WasKnownAt(int16_t field, ETime time) const = 0;
    virtual std::optional<double> GetValueAfterOpening(int16_t field, double price) = 0;
    virtual void SetWatching(SnapshotSet* set, bool watching) = 0; // whether it has watched fields
    virtual uint32_t RetDWord(int16_t field) = 0;
    virtual bool FillBuff(int16_t field, std::string& text) = 0;
    virtual bool GetSummary(ESummary* out) const = 0;
    virtual SymbolStatus GetSymbolStatus() const = 0;
    virtual bool IsFollowed() const { return true; }
    virtual void ForceRefresh() = 0;
    virtual void RequestChunkData() = 0;
    virtual void FlushChanges() = 0;           // tells the sets what changed since the last call
    virtual std::string GetExchangeList() = 0; // a comma behind each
    virtual void SubscribeServerDefinedField(int16_t) {}
    virtual void UnsubscribeServerDefinedField(int16_t) {}
};
