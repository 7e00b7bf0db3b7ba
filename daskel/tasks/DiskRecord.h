// Long jobs over the whole database or symbol list, done a slice a tick so that the program never stands still. The main window owns
// their queue.
#pragma once
#include <deque>
#include <memory>
#include <optional>
#include <string>

// Each code is also the number of the task's text in the string table.
enum class DiskTask {
    EraseDatabase = 1651,
    SaveDatabase = 1652,
    SaveSymbols = 1655,
    LoadDatabase = 1656,
    LoadSymbols = 1659,
    Exit = 1660,
    RemoveSymbols = 1661,
    InsertSymbols = 1662,
    NewDay = 1663,
    RemovePassiveSymbols = 1664,
    DeleteHeadlines = 1681,
    DeleteNewsAlerts = 1682,
    EndDde = 1691,
    EndOfMidnightJob = 1692,
    PurgeStocks = 1693,
    PurgeFutures = 1694,
    PurgeIndices = 1695,
    PurgeMoneyFunds = 1696,
    PurgeMutualFunds = 1697,
    PurgeStockOptions = 1698,
    PurgeFutureOptions = 1699,
    PurgeCurrencyOptions = 1700,
    DeleteNewsGroup = 1701,
    DeleteHeadlineGroup = 1702,
    PurgeGainers = 1703,
    PerformClose = 1704,
    PerformCloseFlag = 1705,
    SaveTempDatabase = 1706,
    MarkStocksWithOptions = 1707,
    PurgeSpreads = 1708,
    InsertNewsSymbols = 1766,
    SaveDayDatabase = 1767
};

class CND;
class CVesk;
class DiskJob;

// The shell's part in some tasks.
class TaskHost {
public:
    virtual ~TaskHost() = default;
    virtual void RequestHeadlines() {} // of the news server, as far as there is one
    virtual void EndDde() {}
    virtual void OnExitTask() {}
};

// What the tasks work on.
struct TaskGround {
    CND& db;
    CVesk& subscriptions;
    TaskHost& host;
};

class CDiskRecord {
public:
    enum Result { Finished = 0, GoesOn = 1, BadHead = -2, FileError = -3 };

    CDiskRecord(const TaskGround& ground, DiskTask task, int slice, int recordKind, std::string startSymbol);
    ~CDiskRecord();

    int DoFunction(); // one slice; above 0 while work remains
    void Stop() { m_stop = true; }
    bool IsWaiting() const { return !m_job && !m_stop; }

    const TaskGround ground;
    const DiskTask task;
    const int slice;
    const int recordKind;          // of the tasks that are told their kind
    const std::string startSymbol; // of the purges
    int total = 0, done = 0;

private:
    std::unique_ptr<DiskJob> m_job;
    bool m_stop = false;
};

class DiskTaskQueue {
public:
    explicit DiskTaskQueue(const TaskGround& ground) : m_ground(ground) {}

    // Without a slice size the task takes its own. An equal waiting task is not added twice.
    void QueueTask(DiskTask task, int slice = 0, int recordKind = 0, std::string startSymbol = "");
    void QueuePurge(std::optional<int> symbolKind = {}); // drops what nobody wants, by default of every kind
    void QueueStartTasks(); // with KeepSymbols: the symbols, then the database; always clears away what a killed save left
    bool IsTaskQueued(DiskTask task) const;
    bool IsEmpty() const { return m_tasks.empty(); }
    const CDiskRecord* Running() const { return m_tasks.empty() ? nullptr : m_tasks.front().get(); }

    void RunSlice(); // of the first task
    void StopAll();

private:
    const TaskGround m_ground;
    std::deque<std::unique_ptr<CDiskRecord>> m_tasks;
};
