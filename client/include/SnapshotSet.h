// The quote of one symbol: its fields by their Snap::Id.
#pragma once
#include "client/include/Ids.h"
#include "client/include/SnapshotIds.h"

#include <cmath>
#include <optional>
#include <span>
#include <utility>
#include <vector>

class ESummary;
class OpSnapshotBase;
class SnapshotSet;

enum class SymbolStatus { Known, LookingUp, NotFound };

struct ISSSetSink {
    virtual ~ISSSetSink() {}
    virtual void OnReserved(SnapshotSet*) {}
    virtual void OnUpdate(SnapshotSet*, uint8_t /*count*/, const uint8_t* /*ids*/) {} // several calls for more than 255 ids
};

// Values are those of ExactPrice, so they can be compared whatever their price types were.
struct FieldWatch {
    int16_t id;
    double low = -INFINITY, high = INFINITY; // values at or beyond these are kept
};
struct FieldReading {
    int16_t id;
    double value;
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
    SymbolStatus GetSymbolStatus() const;
    ServerKey GetEaServerSymbol() const;
    bool IsRequestPending() const;
    void ForceRefresh();
    void RequestChunkData();
    void SubscribeServerDefinedField(int16_t id);
    void UnsubscribeServerDefinedField(int16_t id);
    int DoesCleardownFilterApplyToThisField(int16_t id) const;
    bool IsClearedDown(int16_t id) const; // its value is not to be shown before the next session

    // A sink sees only a field's latest value. Of a watched field, every value that arrives is held against the limits.
    void Watch(std::vector<FieldWatch> watches); // in place of those before; subscribes to server-defined fields
    std::vector<FieldReading> TakeReadings() { return std::exchange(m_readings, {}); } // in the order of their arrival
    std::optional<double> GetExactValue(int16_t id) const;                             // nothing while it is cleared down

    // For operators; hosts use CreateSnapshotSet and DeleteSnapshotSet.
    explicit SnapshotSet(OpSnapshotBase* source); // null: bound later by Init(source)
    ~SnapshotSet();
    SnapshotSet(const SnapshotSet&) = delete;
    SnapshotSet& operator=(const SnapshotSet&) = delete;
    bool Init(OpSnapshotBase* source);
    OpSnapshotBase* GetOperator() const { return m_operator; }
    void SkFieldChange(std::span<const uint8_t> ids);
    std::span<const FieldWatch> Watches() const { return m_watches; }
    void AddReading(FieldReading reading) { m_readings.push_back(reading); }
    void OperatorGone() { m_operator = nullptr; }

private:
    void Detach();

    ISSSetSink* m_sink = nullptr;
    OpSnapshotBase* m_operator;
    bool m_started = false;
    std::vector<int16_t> m_serverFields; // subscribed through this set, and given back when it leaves its operator
    uint32_t m_counter = 0;              // sink calls so far, Snap::NoticeCount
    std::vector<FieldWatch> m_watches;
    std::vector<FieldReading> m_readings;
};
