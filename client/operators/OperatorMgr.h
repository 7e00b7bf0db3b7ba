// The registry of operators. Finds or makes the operator of a request and wraps it in the set that the caller asked for.
#pragma once
#include "client/include/OperatorStats.h"
#include "client/operators/Operator.h"
#include "platform/core/include/IdTable.h"

#include <deque>
#include <functional>
#include <unordered_map>
#include <vector>

class LevelIISet;
class SnapshotSet;
class SymbolSet;
class TopListSet;
class TRecordSet;

struct SnapshotSetRequest { // a set that was handed out before its operator exists
    std::string symbol;
    SnapshotSet* set;
};

class OperatorMgr {
public:
    explicit OperatorMgr(SessionServices& session);
    ~OperatorMgr(); // frees every operator; their sets answer empty results from then on
    OperatorMgr(const OperatorMgr&) = delete;
    OperatorMgr& operator=(const OperatorMgr&) = delete;

    // Null when the request cannot be parsed, has no class or is refused. The caller owns the set.
    Operator* getOrCreateOperator(OpRequest& request);
    TRecordSet* CreateTRecordSet(const char* expr, int mode);
    TRecordSet* CreateTRecordSetFromExpr(const OpRequest& request, int mode);
    void NoteRefusal(std::string why); // by whoever refuses; the first reason of a request, from its innermost part, is the one that counts
    const std::string& GetRefusal() const { return m_refusal; }     // of the last CreateTRecordSet; may be empty
    void NoteDoubt(std::string what) { m_doubt = std::move(what); } // about a request that is served all the same
    const std::string& GetDoubt() const { return m_doubt; }
    SnapshotSet* CreateSnapshotSet(const char* symbol);
    SnapshotSet* CreateSnapshotSetFromExpr(OpRequest& request);
    void RebindSnapshotSet(const SnapshotSetRequest& entry);
    TopListSet* CreateTopListSet(const char* name);
    SymbolSet* CreateSymbolSet(const char* name);
    LevelIISet* CreateLevelIISet(const char* expr) { return CreateDepthSet(expr, OP_LEVELII); }
    LevelIISet* CreateRegionalsSet(const char* expr) { return CreateDepthSet(expr, OP_REGIONALS); }

    bool DeleteOperator(Operator* op); // by the operator itself; it is freed at the next timer step
    void deleteExpiredOperators();
    void OnTimer();
    void RestampPendingDeletions();

    // Work that would hold up keys and painting: a part in each turn of the loop, one operator after the other. `part` answers whether
    // more is left; it isn't called any more once the operator has lost its users.
    void WorkInTurns(const Operator& op, std::function<bool()> part);
    bool TakeTurn(); // by its timer, and by tests; false: nothing is left

    void BroadcastFirstFlag(bool loggedOn);
    void BroadcastSecondFlag(uint8_t lostServices);
    void ReleaseDataManager(); // at closing: every operator gives its subscriptions back
    void AskAnew(SymbolHandle symbol);
    void RefreshSnapshotOperators();
    void NoteSnapshotChange(OpId id); // once for each operator; the host is told at the first, and then runs the step below
    void PumpSnapshotOperators();
    bool DeliverHeadlineMsg(const void* message, int length);
    void RekeyOperator(OpId id, const char* lookup, SymbolHandle symbol, uint8_t delayed); // the answer of a symbol lookup

    Operator* FindOperator(OpId id) const; // registered ones; null for any other id
    bool IsOperator(OpId id) const { return FindOperator(id) != nullptr; }
    bool IsNonSnapshotOperator(OpId id) const;
    Operator* LockOperator(OpId id) const; // null, and logged, when it waits for its deletion; takes no lock
    std::string DescribeOperator(OpId id) const;
    size_t Count() const { return m_count; }
    void GetStats(OPERATOR_STATISTICS& stats) const;
    std::string GetStatsText() const;

    void DumpTypeArrays(std::vector<std::string>& lines) const;
    void DumpTimeouts(std::vector<std::string>& lines) const;
    void DumpSummary(std::vector<std::string>& lines) const;
    void DumpSnapshotCrosscheck(std::vector<std::string>& lines) const;
    void DumpDeletionOrder(std::vector<std::string>& lines) const;
    void DumpOperatorsOfSymbol(ServerKey key, std::vector<std::string>& lines) const;

    // By the Operator base, in its construction and destruction.
    OpId AddId(Operator* op) { return m_ids.Add(op); }
    void RemoveId(OpId id) { m_ids.Remove(id); }

private:
    struct DeleteOpCache {
        std::unique_ptr<Operator> op;
        uint32_t dwExpire = 0;    // clock of the deletion request; 0: registered
        std::vector<size_t> keys; // under which it stands in m_shared
    };
    struct LongWork {
        OpId op;
        std::function<bool()> part;
    };
    DataPath ChoosePath(const OpRequest& request) const;
    void LogCreation(const OpRequest& request) const;
    DeleteOpCache* FindOwned(const Operator* op);
    Operator* FindEqual(const Operator& op) const;
    void Share(DeleteOpCache& entry);
    void Unshare(DeleteOpCache& entry);
    void ReturnMemoryOfLongSeries(uint32_t clock);
    template <class F> void ForEach(F work, int type = 0); // newest first; type 0: all
    LevelIISet* CreateDepthSet(const char* expr, uint16_t type);

    SessionServices& m_session;
    CIdTable<Operator> m_ids;                                    // also operators that are just being made
    std::vector<DeleteOpCache> m_owned;                          // by deletion id
    std::unordered_map<size_t, std::vector<Operator*>> m_shared; // those that later requests may get, by the hashes of their keys
    size_t m_count = 0;
    int32_t m_nextDeletionId = 0;
    uint32_t m_longSeriesEnd = 0; // clock of the last one; 0: its memory has gone back
    int m_depth = 0;              // of requests that ask for their inputs
    std::string m_refusal, m_doubt;
    std::vector<OpId> m_changedSnapshots;
    std::deque<LongWork> m_longWork;
    UINT m_turnTimer = 0; // runs while there is long work
};
