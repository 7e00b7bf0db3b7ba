// The quote of one symbol: its fields by their Snap::Id.
#pragma once
#include "client/include/Ids.h"
#include "client/include/SnapshotIds.h"

#include <span>
#include <vector>

class ESummary;
class OpSnapshotBase;
class SnapshotSet;

struct ISSSetSink {
    virtual ~ISSSetSink() {}
    virtual void OnReserved(SnapshotSet*) {}
    virtual void OnUpdate(SnapshotSet*, uint8_t /*count*/, const uint8_t* /*ids*/) {} // several calls for more than 255 ids
};

class SnapshotSet {
public:
    void SetSink(ISSSetSink* sink) { m_sink = sink; }
    ISSSetSink* GetSink() const { return m_sink; }
    bool Init();
    void EnterRead() const;
    void LeaveRead() const;
    bool GetDWord(int16_t id, uint32_t* out) const;
    bool GetDouble(int16_t id, double* out) const;
    double RetDouble(int16_t id) const;
    bool FillBuff(int16_t id, char* buffer, int size) const;
    uint8_t GetPriceType(int16_t id) const;
    bool GetSummary(ESummary* out) const;
    bool GetTitle(char* buffer, int size) const;
    bool GetExpr(char* buffer, int size, bool flag, uint32_t* out) const;
    uint32_t GetETime() const;
    int GetSymbolStatus() const; // 0 known, 1 looking up, 2 not found
    ServerKey GetEaServerSymbol() const;
    bool IsRequestPending() const;
    void ForceRefresh();
    void RequestChunkData();
    void SubscribeServerDefinedField(int16_t id);
    void UnsubscribeServerDefinedField(int16_t id);
    int DoesCleardownFilterApplyToThisField(int16_t id) const;

    // For operators; hosts use CreateSnapshotSet and DeleteSnapshotSet.
    explicit SnapshotSet(OpSnapshotBase* source); // null: bound later by Init(source)
    ~SnapshotSet();
    SnapshotSet(const SnapshotSet&) = delete;
    SnapshotSet& operator=(const SnapshotSet&) = delete;
    bool Init(OpSnapshotBase* source);
    OpSnapshotBase* GetOperator() const { return m_operator; }
    void SkFieldChange(std::span<const uint8_t> ids);
    void OperatorGone() { m_operator = nullptr; }

private:
    void Detach();

    ISSSetSink* m_sink = nullptr;
    OpSnapshotBase* m_operator;
    bool m_started = false;
    std::vector<int16_t> m_serverFields; // subscribed through this set, and given back when it leaves its operator
    uint32_t m_counter = 0;              // sink calls so far, Snap::NoticeCount
};
