#include "client/operators/OperatorMgr.h"

#include "ECommon/Globals.h"
#include "client/operators/LevelTwoOperator.h"
#include "client/operators/MySymbolEventLog.h"
#include "client/operators/OpSnapshotBase.h"
#include "client/operators/SessionServices.h"
#include "client/operators/SymbolSetOperator.h"
#include "client/operators/TimedOperator.h"
#include "client/operators/TopListOperator.h"
#include "client/refdata/Symbology.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Machine.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <typeinfo>

static constexpr int kDeepest = 250; // levels of an expression; each takes its part of the stack, also later with every change

OperatorMgr::OperatorMgr(SessionServices& session) : m_session(session) {}

OperatorMgr::~OperatorMgr() {
    if (m_turnTimer) KillThreadTimer(m_turnTimer);
    while (!m_owned.empty()) { // the newest first: operators let go of their inputs, which are older
        const std::unique_ptr<Operator> op = std::move(m_owned.back().op);
        m_owned.pop_back();
        op->yDeleted = true;
    }
}

// Creation

DataPath OperatorMgr::ChoosePath(const OpRequest& request) const {
    const CGlobals& globals = Globals();
    std::string exchange, symbol;
    Symbology::SplitExchangeAndSymbol(request.GetSymbol(), exchange, symbol);
    const bool served = CompareNoCase(exchange, "RV") != 0 && globals.m_LogonSettings.UseZentrik && globals.m_bMaintainZentrikConnection;
    // Tick charts take the server's way, only tabular views and exports read the data manager's ticks.
    const bool wanted = request.GetType() != OP_BASALES || globals.m_bRecordSetCreation;
    return served && wanted ? DataPath::DataManager : DataPath::Server;
}

static bool IsEnabled(uint16_t type) {
    const CGlobals& globals = Globals();
    const bool composites = globals.m_LogonSettings.UseZentrik ? globals.m_bEnableCompSymsForZentrik : globals.m_bEnableCompSymsForArkwell;
    return type != OP_DTFILTER || composites; // only composite symbols are cut to a span of time
}

void OperatorMgr::LogCreation(const OpRequest& request) const {
    const CGlobals& globals = Globals();
    if (!globals.m_bEnableMySymbolEventLog || !globals.m_pSymbolEventLog) return;
    std::string symbol = request.GetSymbol();
    std::tm fields{};
    UtcTime(Now(), fields);
    std::string shown = symbol, time = FormatTime("%m-%d-%Y %H:%M:%S", fields);
    for (std::string* text : {&shown, &time}) std::replace(text->begin(), text->end(), ' ', '_');
    globals.m_pSymbolEventLog->AddEvent(symbol, Format("\"%s\"\t%s\t%s\tgetOrCreateOperator", shown, OpTypeName(request.GetType()), time));
}

Operator* OperatorMgr::getOrCreateOperator(OpRequest& request) {
    struct Level {
        int& depth;
        explicit Level(int& d) : depth(d) { ++depth; }
        ~Level() { --depth; }
    } const level(m_depth);
    if (m_depth > kDeepest) return nullptr;
    LogCreation(request);
    const OperatorTypeRow* row = FindOperatorType(request.GetType());
    const OperatorMaker maker = row && IsEnabled(row->number) ? FindOperatorMaker(row->number, ChoosePath(request)) : nullptr;
    std::unique_ptr<Operator> op = maker ? maker(row->number, request, m_session) : nullptr;
    if (!op || !op->Parse(request)) return nullptr;

    if (Operator* other = row->shared ? FindEqual(*op) : nullptr) return other;

    if (!op->Create()) return nullptr;
    op->m_deletionId = m_nextDeletionId++;
    ++m_count;
    m_owned.push_back({std::move(op)});
    Share(m_owned.back());
    return m_owned.back().op.get();
}

static std::vector<size_t> HashesOf(const Operator& op) {
    const auto [text, symbol] = op.GetShareKeys();
    std::vector<size_t> hashes{std::hash<std::string>()(text) + op.GetType()};
    if (symbol) hashes.push_back(size_t(symbol) << 16 | op.GetType());
    return hashes;
}

Operator* OperatorMgr::FindEqual(const Operator& op) const {
    for (const size_t hash : HashesOf(op)) {
        const auto candidates = m_shared.find(hash);
        if (candidates == m_shared.end()) continue;
        for (Operator* other : candidates->second)
            if (other->m_type == op.m_type && typeid(*other) == typeid(op) && other->Compare(op) == 0) return other;
    }
    return nullptr;
}

void OperatorMgr::Share(DeleteOpCache& entry) {
    entry.keys = HashesOf(*entry.op);
    for (const size_t hash : entry.keys) m_shared[hash].push_back(entry.op.get());
}

void OperatorMgr::Unshare(DeleteOpCache& entry) {
    for (const size_t hash : std::exchange(entry.keys, {})) {
        std::erase(m_shared[hash], entry.op.get());
        if (m_shared[hash].empty()) m_shared.erase(hash);
    }
}

// The type of the request tells the base class of its operator.
template <class Set, class Base> static Set* MakeSet(Operator* op) { return op ? new Set(static_cast<Base*>(op)) : nullptr; }

void OperatorMgr::NoteRefusal(std::string why) {
    if (m_refusal.empty()) m_refusal = std::move(why);
}

TRecordSet* OperatorMgr::CreateTRecordSet(const char* expr, int mode) {
    m_refusal.clear();
    m_doubt.clear();
    OpRequest request(m_session.GetServerETime());
    if (!request.Parse(expr)) return nullptr;
    auto* op = dynamic_cast<TimedOperator*>(getOrCreateOperator(request));
    if (!op) return nullptr;
    ETimeRange range = request.GetTimeRange();
    const uint32_t delay = op->GetMinutesDelayed() * ETime::kMinute;
    range.eTime0 -= delay;
    range.eTimeZ -= delay;
    return new TRecordSet(op, range, mode);
}

TRecordSet* OperatorMgr::CreateTRecordSetFromExpr(const OpRequest& request, int mode) {
    OpRequest copy = request;
    auto* op = dynamic_cast<TimedOperator*>(getOrCreateOperator(copy));
    return op ? new TRecordSet(op, request.GetTimeRange(), mode) : nullptr;
}

SnapshotSet* OperatorMgr::CreateSnapshotSet(const char* symbol) {
    OpRequest request(m_session.GetServerETime());
    if (!request.Parse(m_session.MapOfficialSymbol(symbol).c_str())) return nullptr;
    request.SetType(OP_SNAPSHOT);
    return CreateSnapshotSetFromExpr(request);
}

SnapshotSet* OperatorMgr::CreateSnapshotSetFromExpr(OpRequest& request) {
    return MakeSet<SnapshotSet, OpSnapshotBase>(getOrCreateOperator(request));
}

void OperatorMgr::RebindSnapshotSet(const SnapshotSetRequest& entry) {
    OpRequest request(m_session.GetServerETime());
    if (!request.Parse(m_session.MapOfficialSymbol(entry.symbol.c_str()).c_str())) return;
    request.SetType(OP_SNAPSHOT);
    if (auto* op = static_cast<OpSnapshotBase*>(getOrCreateOperator(request))) {
        entry.set->Init(op);
        op->ForceRefresh();
    }
}

TopListSet* OperatorMgr::CreateTopListSet(const char* name) {
    OpRequest request(m_session.GetServerETime());
    request.SetSymbol(name);
    request.SetType(OP_TOPLIST);
    return MakeSet<TopListSet, TopListOperator>(getOrCreateOperator(request));
}

SymbolSet* OperatorMgr::CreateSymbolSet(const char* name) {
    OpRequest request(m_session.GetServerETime());
    request.SetSymbol(name);
    request.SetType(OP_SYMBOLSET);
    return MakeSet<SymbolSet, SymbolSetOperator>(getOrCreateOperator(request));
}

LevelIISet* OperatorMgr::CreateDepthSet(const char* expr, uint16_t type) {
    OpRequest request(m_session.GetServerETime());
    if (!request.Parse(expr)) return nullptr;
    request.SetType(type);
    return MakeSet<LevelIISet, LevelTwoOperator>(getOrCreateOperator(request));
}

// Deletion

OperatorMgr::DeleteOpCache* OperatorMgr::FindOwned(const Operator* op) {
    const auto it = std::lower_bound(m_owned.begin(), m_owned.end(), op->m_deletionId,
                                     [](const DeleteOpCache& entry, int32_t id) { return entry.op->m_deletionId < id; });
    return it != m_owned.end() && it->op.get() == op ? &*it : nullptr;
}

bool OperatorMgr::DeleteOperator(Operator* op) {
    DeleteOpCache* entry = FindOwned(op);
    if (!entry || entry->dwExpire) {
        E_LOG("Error deleting operator\n");
        return false;
    }
    Unshare(*entry);
    --m_count;
    op->yQueuedForDeletion = true;
    entry->dwExpire = ClockMs();
    return true;
}

static bool IsLongSeries(const std::unique_ptr<Operator>& op) {
    constexpr int32_t kManyRecords = 100'000; // minutes of a year
    const auto* series = dynamic_cast<const TimedOperator*>(op.get());
    return series && series->GetDataCount() >= kManyRecords;
}

void OperatorMgr::deleteExpiredOperators() {
    const uint32_t now = ClockMs();
    std::vector<std::unique_ptr<Operator>> expired;
    for (DeleteOpCache& entry : m_owned)
        if (entry.dwExpire && TickDiff(now, entry.dwExpire) >= 0 && !entry.op->yDispatching) expired.push_back(std::move(entry.op));
    if (expired.empty()) return;
    const size_t count = expired.size();
    if (std::ranges::any_of(expired, IsLongSeries)) m_longSeriesEnd = now;
    std::erase_if(m_owned, [](const DeleteOpCache& entry) { return !entry.op; });
    while (!expired.empty()) {
        expired.back()->yDeleted = true;
        expired.pop_back();
    }
    E_LOG("Deleted %d expired operators, size=%d\n", count, m_owned.size());
}

void OperatorMgr::RestampPendingDeletions() {
    for (DeleteOpCache& entry : m_owned)
        if (entry.dwExpire) entry.dwExpire = ClockMs();
}

// The walk survives whatever the operators do in it, also a message loop of the host that runs further timer steps.
template <class F> void OperatorMgr::ForEach(F work, int type) {
    std::vector<OpId> ids;
    ids.reserve(m_owned.size());
    for (auto it = m_owned.rbegin(); it != m_owned.rend(); ++it)
        if (!it->dwExpire && (type == 0 || it->op->m_type == type)) ids.push_back(it->op->m_id);
    for (OpId id : ids)
        if (Operator* op = FindOperator(id)) {
            const DispatchGuard guard(*op);
            work(*op);
        }
}

// Not at once: a chart's next study or symbol takes the memory over, and fresh pages would cost it more than the study itself.
void OperatorMgr::ReturnMemoryOfLongSeries(uint32_t clock) {
    constexpr int32_t kCalmMs = 5000;
    if (!m_longSeriesEnd || TickDiff(clock, m_longSeriesEnd) < kCalmMs) return;
    m_longSeriesEnd = 0;
    ReturnFreeMemory();
}

void OperatorMgr::OnTimer() {
    deleteExpiredOperators();
    const uint32_t clock = ClockMs();
    ReturnMemoryOfLongSeries(clock);
    ForEach([&](Operator& op) { op.OnTimer(clock); });
}

// Long work

void OperatorMgr::WorkInTurns(const Operator& op, std::function<bool()> part) {
    m_longWork.push_back({op.GetId(), std::move(part)});
    if (!m_turnTimer) m_turnTimer = SetThreadTimer(1, [this] { TakeTurn(); });
}

bool OperatorMgr::TakeTurn() {
    if (!m_longWork.empty()) {
        LongWork work = std::move(m_longWork.front());
        m_longWork.pop_front(); // a host that is told of the end may run a loop of its own
        if (FindOperator(work.op) && work.part()) m_longWork.push_front(std::move(work));
    }
    if (m_longWork.empty() && m_turnTimer) KillThreadTimer(std::exchange(m_turnTimer, 0));
    return !m_longWork.empty();
}

// Broadcasts

void OperatorMgr::BroadcastFirstFlag(bool loggedOn) {
    ForEach([&](Operator& op) { op.OnFirstFlag(loggedOn); });
}
void OperatorMgr::BroadcastSecondFlag(uint8_t lostServices) {
    ForEach([&](Operator& op) { op.OnSecondFlag(lostServices); });
}
void OperatorMgr::ReleaseDataManager() {
    ForEach([](Operator& op) { op.ReleaseDataManager(); });
}
void OperatorMgr::AskAnew(SymbolHandle symbol) {
    ForEach([symbol](Operator& op) { op.AskAnew(symbol); });
}
void OperatorMgr::RefreshSnapshotOperators() {
    ForEach([](Operator& op) { static_cast<OpSnapshotBase&>(op).ForceRefresh(); }, OP_SNAPSHOT);
}
void OperatorMgr::NoteSnapshotChange(OpId id) {
    m_changedSnapshots.push_back(id);
    if (m_changedSnapshots.size() == 1) m_session.PostSnapshotsChanged();
}
void OperatorMgr::PumpSnapshotOperators() {
    for (const OpId id : std::exchange(m_changedSnapshots, {})) // what is told may bring further changes, for the next call
        if (Operator* op = FindOperator(id)) {
            const DispatchGuard guard(*op);
            static_cast<OpSnapshotBase&>(*op).FlushChanges();
        }
}

bool OperatorMgr::DeliverHeadlineMsg(const void* message, int length) {
    bool handled = false;
    ForEach([&](Operator& op) { handled = op.OnMsgDataRcv(0, message, uint32_t(length)); }, OP_HEADLINES);
    return handled;
}

void OperatorMgr::RekeyOperator(OpId id, const char* lookup, SymbolHandle symbol, uint8_t delayed) {
    Operator* op = FindOperator(id);
    if (!op) return;
    const DispatchGuard guard(*op);
    Unshare(*FindOwned(op)); // the symbol decides which requests it can serve
    op->OnSymbolNotif(lookup, symbol, delayed);
    if (!op->yQueuedForDeletion && !FindEqual(*op)) Share(*FindOwned(op));
}

// Queries

Operator* OperatorMgr::FindOperator(OpId id) const {
    Operator* op = m_ids.Find(id);
    return op && op->m_deletionId >= 0 && !op->yQueuedForDeletion ? op : nullptr;
}

bool OperatorMgr::IsNonSnapshotOperator(OpId id) const {
    const Operator* op = FindOperator(id);
    return op && op->m_type != OP_SNAPSHOT;
}

Operator* OperatorMgr::LockOperator(OpId id) const {
    const Operator* op = m_ids.Find(id);
    if (op && op->yQueuedForDeletion) E_LOG("Tried to lock operator %d type %d queued for deletion\n", id, op->m_type);
    return FindOperator(id);
}

std::string OperatorMgr::DescribeOperator(OpId id) const {
    const Operator* op = FindOperator(id);
    if (!op) return Format("EXPIRED/INVALID OPERATOR %08X", id);
    std::string text;
    op->Dump(text);
    return text;
}

void OperatorMgr::GetStats(OPERATOR_STATISTICS& stats) const {
    stats = {};
    for (const DeleteOpCache& entry : m_owned)
        if (!entry.dwExpire) {
            ++stats.nTotal;
            ++(stats.*FindOperatorType(entry.op->m_type)->statistic);
        }
}

std::string OperatorMgr::GetStatsText() const {
    constexpr struct {
        const char* format;
        OperatorType type;
    } kColumns[] = {{"TR:%d", OP_TRACES},     {", BR:%d", OP_BAR},      {", BAS:%d", OP_BASALES}, {", DY:%d", OP_DAILYBAR},
                    {", ESA:%d", OP_ESARRAY}, {", SS:%d", OP_SNAPSHOT}, {", TB:%d", OP_TIMEBINS}, {" *:%d", OP_MUL},
                    {" /:%d", OP_DIV},        {" +:%d", OP_ADD},        {" -:%d", OP_SUB}};
    std::string text;
    for (const auto& column : kColumns)
        text += Format(column.format, std::count_if(m_owned.begin(), m_owned.end(), [&](const DeleteOpCache& entry) {
                           return !entry.dwExpire && entry.op->m_type == column.type;
                       }));
    return text + "\n";
}
