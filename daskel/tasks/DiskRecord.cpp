#include "daskel/tasks/DiskRecord.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/SavedFiles.h"
#include "daskel/db/ND.h"
#include "daskel/tasks/DiskJobs.h"
#include "daskel/tasks/Sweeps.h"
#include "platform/core/include/File.h"

namespace {

using Job = std::unique_ptr<DiskJob>; // none: the task was done at once
using Task = const CDiskRecord&;
using Operation = CVesk::EntryOperation;

constexpr char kDatabaseFile[] = "DASKEL.FDB", kSymbolFile[] = "DASKEL.SYM", kTempFile[] = "temp.fdb";
constexpr int kUsualSlice = 200, kNewsSlice = 50;

// Headlines come behind the quotes, since some stay only while their symbols do.
const std::vector<int> kDayKinds = {kStock,        kFuture, kIndex,    kMoneyFund, kMutualFund, kStockOption, kCurrencyOption,
                                    kFutureOption, kGainer, kHeadline, kNewsAlert, kSpread,     kOtherOption, kIndexOption};

Job EraseDatabase(Task task) {
    std::vector<int> kinds = kDayKinds;
    kinds.insert(kinds.end(), {kHeadlineSymbol, kForward});
    return MakeSweepJob(task.ground, {sweeps::Delete, kinds, RecordWalk::Options::ByMonth});
}

SymbolKind PurgedKind(DiskTask task);

Job Purge(Task task) {
    const SymbolKind kind = PurgedKind(task.task);
    if (!task.startSymbol.empty() && !task.ground.db.Index(kind).Find(task.startSymbol)) return nullptr;
    return MakeSweepJob(task.ground, {.handle = sweeps::DropUnwanted, .kinds = {kind}, .startSymbol = task.startSymbol});
}

Job RefreshAtClose(Task task) {
    const int kind = task.recordKind;
    const bool closes = kind == kStock || kind == kIndex || kind == kMutualFund || kind == kMoneyFund;
    return closes ? MakeSweepJob(task.ground, {sweeps::Refresh, {kind}}) : nullptr;
}

Job InsertNewsSymbols(Task task) {
    task.ground.host.RequestHeadlines();
    return MakeEntryJob(task.ground, Operation::QueueStocks);
}

template <void (TaskHost::*step)()> Job TellShell(Task task) {
    (task.ground.host.*step)();
    return nullptr;
}

Job CleanHeadlines(Task task) { return MakeSweepJob(task.ground, {sweeps::CleanHeadline, {kHeadline}}); }
Job CleanNewsAlerts(Task task) { return MakeSweepJob(task.ground, {sweeps::CleanNewsAlert, {kNewsAlert}}); }
Job OnlyShown(Task) { return nullptr; }

constexpr struct TaskRow {
    DiskTask task;
    Job (*start)(Task);
    int slice = kUsualSlice;
    SymbolKind purged = kNoSymbol;
} kTasks[] = {
    {DiskTask::EraseDatabase, EraseDatabase},
    {DiskTask::SaveDatabase, [](Task task) { return MakeSaveDatabaseJob(task.ground, kDatabaseFile); }},
    {DiskTask::SaveTempDatabase, [](Task task) { return MakeSaveDatabaseJob(task.ground, kTempFile); }},
    {DiskTask::SaveDayDatabase, [](Task task) { return MakeSaveDatabaseJob(task.ground, CCmdLine::GetWeekday() + ".fdb"); }},
    {DiskTask::LoadDatabase, [](Task task) { return MakeLoadDatabaseJob(task.ground, kDatabaseFile); }},
    {DiskTask::SaveSymbols, [](Task task) { return MakeSaveSymbolsJob(task.ground, kSymbolFile); }},
    {DiskTask::LoadSymbols, [](Task task) { return MakeLoadSymbolsJob(task.ground, kSymbolFile); }},
    {DiskTask::RemoveSymbols, [](Task task) { return MakeEntryJob(task.ground, Operation::Remove); }},
    {DiskTask::InsertSymbols, [](Task task) { return MakeEntryJob(task.ground, Operation::Queue); }},
    {DiskTask::RemovePassiveSymbols, [](Task task) { return MakeEntryJob(task.ground, Operation::RemovePassive); }},
    {DiskTask::InsertNewsSymbols, InsertNewsSymbols},
    {DiskTask::NewDay,
     [](Task task) {
         return MakeSweepJob(task.ground, {sweeps::NewDay, kDayKinds});
     }},
    {DiskTask::DeleteHeadlines, CleanHeadlines, kNewsSlice},
    {DiskTask::DeleteHeadlineGroup, CleanHeadlines, kNewsSlice},
    {DiskTask::DeleteNewsAlerts, CleanNewsAlerts, kNewsSlice},
    {DiskTask::DeleteNewsGroup, CleanNewsAlerts, kNewsSlice},
    {DiskTask::PurgeStocks, Purge, kUsualSlice, kStock},
    {DiskTask::PurgeFutures, Purge, kUsualSlice, kFuture},
    {DiskTask::PurgeIndices, Purge, kUsualSlice, kIndex},
    {DiskTask::PurgeMoneyFunds, Purge, kUsualSlice, kMoneyFund},
    {DiskTask::PurgeMutualFunds, Purge, kUsualSlice, kMutualFund},
    {DiskTask::PurgeStockOptions, Purge, kUsualSlice, kStockOption},
    {DiskTask::PurgeFutureOptions, Purge, kUsualSlice, kFutureOption},
    {DiskTask::PurgeCurrencyOptions, Purge, kUsualSlice, kCurrencyOption},
    {DiskTask::PurgeGainers, Purge, kUsualSlice, kGainer},
    {DiskTask::PurgeSpreads, Purge, kUsualSlice, kSpread},
    {DiskTask::PerformCloseFlag, RefreshAtClose},
    {DiskTask::MarkStocksWithOptions,
     [](Task task) {
         return task.recordKind == kStock ? MakeSweepJob(task.ground, {sweeps::MarkOptions, {kStock}}) : nullptr;
     }},
    {DiskTask::EndDde, TellShell<&TaskHost::EndDde>},
    {DiskTask::Exit, TellShell<&TaskHost::OnExitTask>},
    {DiskTask::EndOfMidnightJob, OnlyShown},
    {DiskTask::PerformClose, OnlyShown},
};

const TaskRow* FindTask(DiskTask task) {
    const auto row = std::ranges::find(kTasks, task, &TaskRow::task);
    return row == std::end(kTasks) ? nullptr : row;
}

SymbolKind PurgedKind(DiskTask task) { return FindTask(task)->purged; }

bool HasContent(const std::string& path) {
    FileStatusInfo status;
    return FileStatus(path, status) && status.size > 0;
}

} // namespace

CDiskRecord::CDiskRecord(const TaskGround& where, DiskTask code, int recordsPerSlice, int kind, std::string symbol)
    : ground(where), task(code), slice(recordsPerSlice), recordKind(kind), startSymbol(std::move(symbol)) {}

CDiskRecord::~CDiskRecord() = default;

int CDiskRecord::DoFunction() {
    if (m_stop) {
        if (m_job) m_job->Stop();
        return Finished;
    }
    if (!m_job) {
        const TaskRow* row = FindTask(task);
        if (!row) WriteLog("ERROR: Invalid DiskTask in DoFunction.");
        m_job = row ? row->start(*this) : nullptr;
        if (!m_job) return Finished;
        total = m_job->total;
    }
    done = std::min(done + slice, total);
    return m_job->Step(slice);
}

void DiskTaskQueue::QueueTask(DiskTask task, int slice, int recordKind, std::string startSymbol) {
    const auto isEqual = [&](const auto& other) {
        return other->IsWaiting() && other->task == task && other->recordKind == recordKind && other->startSymbol == startSymbol;
    };
    if (std::ranges::any_of(m_tasks, isEqual)) return;
    if (slice <= 0) slice = FindTask(task) ? FindTask(task)->slice : kUsualSlice;
    m_tasks.push_back(std::make_unique<CDiskRecord>(m_ground, task, slice, recordKind, std::move(startSymbol)));
}

void DiskTaskQueue::QueuePurge(std::optional<int> symbolKind) {
    for (const TaskRow& row : kTasks)
        if (row.start == Purge && row.purged == symbolKind.value_or(row.purged)) QueueTask(row.task);
}

// The symbols come first, since records are stored only for symbols that somebody wants.
void DiskTaskQueue::QueueStartTasks() {
    const std::string folder = Options().DataFolder();
    RemoveUnfinishedSaves(folder + kDatabaseFile);
    if (!Options().keepSymbols) return;
    if (HasContent(folder + kSymbolFile)) QueueTask(DiskTask::LoadSymbols);
    if (HasContent(folder + kDatabaseFile)) QueueTask(DiskTask::LoadDatabase);
}

bool DiskTaskQueue::IsTaskQueued(DiskTask task) const {
    return std::ranges::any_of(m_tasks, [&](const auto& other) { return other->task == task; });
}

void DiskTaskQueue::RunSlice() {
    if (!m_tasks.empty() && m_tasks.front()->DoFunction() <= 0) m_tasks.pop_front();
}

// Loads run to their end: the save that follows would put a part of the file in the place of the whole.
void DiskTaskQueue::StopAll() {
    for (const auto& task : m_tasks)
        if (task->task != DiskTask::LoadSymbols && task->task != DiskTask::LoadDatabase) task->Stop();
}
