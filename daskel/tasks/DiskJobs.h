// The work behind the disk tasks: sweeps, saving, loading. A task makes its job at its first slice and owns it.
#pragma once
#include "daskel/db/ND.h"
#include "daskel/subscriptions/Vesk.h"
#include "daskel/tasks/DiskRecord.h"

#include <functional>

class DiskJob {
public:
    virtual ~DiskJob() = default;
    virtual CDiskRecord::Result Step(int slice) = 0;
    virtual void Stop() {}
    int total = 0; // the items that it expects
};

struct Sweep {
    void (*handle)(const TaskGround& ground, CDBBase& record);
    std::vector<int> kinds;
    RecordWalk::Options options = RecordWalk::Options::BySeries;
    std::string startSymbol;
};

std::unique_ptr<DiskJob> MakeSweepJob(const TaskGround& ground, Sweep sweep);
std::unique_ptr<DiskJob> MakeEntryJob(const TaskGround& ground, CVesk::EntryOperation operation);

// All take a name in the data folder.
std::unique_ptr<DiskJob> MakeSaveDatabaseJob(const TaskGround& ground, const std::string& name);
std::unique_ptr<DiskJob> MakeLoadDatabaseJob(const TaskGround& ground, const std::string& name);
std::unique_ptr<DiskJob> MakeSaveSymbolsJob(const TaskGround& ground, const std::string& name);
std::unique_ptr<DiskJob> MakeLoadSymbolsJob(const TaskGround& ground, const std::string& name);
