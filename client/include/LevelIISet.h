// The order book of one symbol, or its regional quotes: a bid and an ask side of rows. They aren't sorted by price, so row 0 is seldom the
// best one: in a book, the row that has changed last stands last.
#pragma once
#include "client/include/Ids.h"

class LevelIISet;
class LevelTwoOperator;

struct ILevelIISetSink { // code 0 state, 1 the whole book, 2 one row (position -1: removed), 3 refused; side 1 is bid, 0 ask
    virtual void OnChange(LevelIISet* set, int code, int side, int32_t pos, int32_t flags) = 0;

protected:
    ~ILevelIISetSink() = default;
};

class LevelIISet {
public:
    void SetSink(ILevelIISetSink* sink) { m_sink = sink; }
    ILevelIISetSink* GetSink() const { return m_sink; }
    bool Init();
    void EnterRead() const;
    void LeaveRead() const;
    int GetNBids() const;
    int GetNAsks() const;
    int GetNFields() const; // 8
    bool GetBidRecDWord(int32_t row, int16_t field, uint32_t* out) const;
    bool GetAskRecDWord(int32_t row, int16_t field, uint32_t* out) const;
    bool GetBidRecString(int32_t row, int16_t field, char* buffer, int size) const;
    bool GetAskRecString(int32_t row, int16_t field, char* buffer, int size) const;
    bool GetTitle(char* buffer, int size) const;
    bool GetExpr(char* buffer, int size, bool flag, uint32_t* out) const;
    bool IsRequestPending() const;

    // For operators; hosts use CreateLevelIISet or CreateRegionalsSet and the Delete call of the same name.
    explicit LevelIISet(LevelTwoOperator* source);
    ~LevelIISet();
    LevelIISet(const LevelIISet&) = delete;
    LevelIISet& operator=(const LevelIISet&) = delete;
    void Notify(int code, int side, int32_t pos, int32_t flags) {
        if (m_sink) m_sink->OnChange(this, code, side, pos, flags);
    }
    void OperatorGone() { m_operator = nullptr; }

private:
    ILevelIISetSink* m_sink = nullptr;
    LevelTwoOperator* m_operator;
};
