#include "daskel/tasks/DiskJobs.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/SavedFiles.h"
#include "daskel/base/Texts.h"
#include "daskel/db/DatabaseFile.h"
#include "daskel/db/ND.h"
#include "platform/core/include/Text.h"

#include <future>

namespace {

using Result = CDiskRecord::Result;

// Spreads and the options with long symbols have no saved form.
const std::vector<int> kSavedKinds = {kStock,          kFuture,       kIndex,  kMoneyFund, kMutualFund, kStockOption,
                                      kCurrencyOption, kFutureOption, kGainer, kHeadline,  kNewsAlert};

constexpr std::string_view kSymbolListTitle = "Kvr Symbol List: ", kGearWord = "DASKEL_GEAR";
constexpr int kLongestTitle = 80, kHighestGear = 4, kUsualLineLength = 12;

// The records of several kinds, one kind after the other.
class KindsWalk {
public:
    KindsWalk(const CND& db, std::vector<int> kinds, RecordWalk::Options options, std::string_view firstKey = "")
        : m_db(db), m_kinds(std::move(kinds)), m_walk{.kind = m_kinds.front(), .options = options, .cursor = KeyCursor(firstKey)} {}

    CDBBase* Next() {
        for (;;) {
            if (CDBBase* record = m_db.NextRecord(m_walk)) return record;
            if (m_next == m_kinds.size()) return nullptr;
            m_walk = {.kind = m_kinds[m_next++], .options = m_walk.options};
        }
    }

    int Count() const {
        int count = 0;
        for (int kind : m_kinds) count += m_db.Count(kind);
        return count;
    }

private:
    const CND& m_db;
    const std::vector<int> m_kinds;
    RecordWalk m_walk;
    size_t m_next = 1;
};

class SweepJob : public DiskJob {
public:
    SweepJob(const TaskGround& ground, Sweep sweep)
        : m_ground(ground), m_handle(sweep.handle), m_records(ground.db, std::move(sweep.kinds), sweep.options, sweep.startSymbol) {
        total = m_records.Count();
    }

    Result Step(int slice) override {
        for (; slice > 0; --slice) {
            CDBBase* record = m_records.Next();
            if (!record) return Result::Finished;
            m_handle(m_ground, *record);
        }
        return Result::GoesOn;
    }

private:
    const TaskGround m_ground;
    void (*const m_handle)(const TaskGround&, CDBBase&);
    KindsWalk m_records;
};

class EntryJob : public DiskJob {
public:
    EntryJob(CVesk& subscriptions, CVesk::EntryOperation operation) : m_subscriptions(subscriptions), m_operation(operation) {
        total = m_subscriptions.CountUserSymbols(false);
    }
    Result Step(int slice) override {
        return m_subscriptions.ForEachEntry(nullptr, slice, m_position, m_operation) ? Result::GoesOn : Result::Finished;
    }

private:
    CVesk& m_subscriptions;
    const CVesk::EntryOperation m_operation;
    std::string m_position;
};

// Writes beside the old file, which is replaced only by a whole new one.
template <class Writer> class SaveJob : public DiskJob {
public:
    explicit SaveJob(const std::string& name) : m_name(name), m_path(Options().DataFolder() + name), m_open(m_writer.Open(m_path)) {}

    Result Step(int slice) final {
        if (m_commit.valid()) {
            if (m_commit.wait_for(kCommitWait) != std::future_status::ready) return Result::GoesOn;
            return m_commit.get() ? Result::Finished : Fail();
        }
        const Result written = m_open ? WriteSlice(slice) : Result::FileError;
        if (written == Result::FileError) return Fail();
        // Waiting for the disk may take longer than many ticks.
        if (written == Result::Finished) m_commit = std::async(std::launch::async, [this] { return m_writer.Commit(); });
        return Result::GoesOn;
    }

    // A part is better than nothing, but not better than an older whole.
    void Stop() final {
        const bool kept = m_commit.valid() ? m_commit.get() : FileExists(m_path) || (m_open && m_writer.Commit());
        if (!kept) Fail();
    }

protected:
    virtual Result WriteSlice(int slice) = 0;
    Writer m_writer;

private:
    static constexpr std::chrono::milliseconds kCommitWait{1};

    Result Fail() {
        ReportProblem(Format("%s could not be saved and stays as it was. Is the disk full?", m_name));
        return Result::FileError;
    }

    const std::string m_name, m_path;
    const bool m_open;
    std::future<bool> m_commit; // the last member: its end waits for the thread that uses the writer
};

class SaveDatabaseJob : public SaveJob<DatabaseWriter> {
public:
    SaveDatabaseJob(const CND& db, const std::string& name) : SaveJob(name), m_records(db, kSavedKinds, RecordWalk::Options::ByMonth) {
        total = m_records.Count();
    }

private:
    Result WriteSlice(int slice) override {
        for (; slice > 0; --slice) {
            const CDBBase* record = m_records.Next();
            if (!record) return Result::Finished;
            if (!m_writer.Write(*record)) return Result::FileError;
        }
        return Result::GoesOn;
    }

    KindsWalk m_records;
};

class SaveSymbolsJob : public SaveJob<CSafeFile> {
public:
    SaveSymbolsJob(CVesk& subscriptions, const std::string& name) : SaveJob(name), m_subscriptions(subscriptions) {
        total = m_subscriptions.CountUserSymbols(false);
    }

private:
    // A line that could not be written ends the walk, and the file then refuses to be committed.
    Result WriteSlice(int slice) override {
        if (m_position.empty() && !m_writer.Write(Format("%s%s%d\r\n", kSymbolListTitle, kGearWord, m_subscriptions.GetGear())))
            return Result::FileError;
        return m_subscriptions.ForEachEntry(&m_writer, slice, m_position, CVesk::EntryOperation::Write) ? Result::GoesOn : Result::Finished;
    }

    CVesk& m_subscriptions;
    std::string m_position;
};

class LoadDatabaseJob : public DiskJob {
public:
    LoadDatabaseJob(CND& db, const std::string& name) : m_db(db), m_name(name), m_state(m_reader.Open(Options().DataFolder() + name)) {
        total = int(m_reader.Groups());
    }

    Result Step(int slice) override {
        if (m_state == DatabaseReader::More) m_state = m_reader.ReadDatabaseGroups(m_db, uint32_t(slice));
        if (m_state == DatabaseReader::More) return Result::GoesOn;
        if (m_state == DatabaseReader::Done) return Result::Finished;
        const bool damaged = m_state == DatabaseReader::Damaged;
        ReportProblem(Format("%s %s. Records loaded: %d.", m_name, damaged ? "is damaged" : "cannot be read", m_reader.GroupsRead()));
        return damaged ? Result::BadHead : Result::FileError;
    }

private:
    CND& m_db;
    const std::string m_name;
    DatabaseReader m_reader;
    DatabaseReader::Result m_state;
};

class LoadSymbolsJob : public DiskJob {
public:
    LoadSymbolsJob(CVesk& subscriptions, const std::string& name) : m_subscriptions(subscriptions), m_name(name) {
        std::string title;
        m_isList = m_file.Open(Options().DataFolder() + name, CFile::modeRead) && m_file.ReadLine(title, kLongestTitle)
                   && Contains(title, kSymbolListTitle) && Contains(title, kGearWord);
        const int gear = m_isList ? ParseInt(title.substr(title.find(kGearWord) + kGearWord.size())) : 1;
        m_subscriptions.SetGear(gear >= 1 && gear <= kHighestGear ? gear : 1);
        total = m_isList ? int(m_file.GetLength() / kUsualLineLength) : 0;
    }

    Result Step(int slice) override {
        if (!m_isList) {
            ReportProblem(m_name + " is damaged or cannot be read. No symbols were loaded.");
            return Result::BadHead;
        }
        if (m_subscriptions.LoadSubscriptions(m_file, slice, m_badLines)) return Result::GoesOn;
        if (m_badLines) ReportProblem(Format("%s is damaged. Lines passed over: %d.", m_name, m_badLines));
        return Result::Finished;
    }

private:
    CVesk& m_subscriptions;
    const std::string m_name;
    CFile m_file;
    bool m_isList = false;
    int m_badLines = 0;
};

} // namespace

using Ground = const TaskGround&;
using Made = std::unique_ptr<DiskJob>;

Made MakeSweepJob(Ground ground, Sweep sweep) { return std::make_unique<SweepJob>(ground, std::move(sweep)); }
Made MakeEntryJob(Ground ground, CVesk::EntryOperation operation) { return std::make_unique<EntryJob>(ground.subscriptions, operation); }
Made MakeSaveDatabaseJob(Ground ground, const std::string& name) { return std::make_unique<SaveDatabaseJob>(ground.db, name); }
Made MakeLoadDatabaseJob(Ground ground, const std::string& name) { return std::make_unique<LoadDatabaseJob>(ground.db, name); }
Made MakeSaveSymbolsJob(Ground ground, const std::string& name) { return std::make_unique<SaveSymbolsJob>(ground.subscriptions, name); }
Made MakeLoadSymbolsJob(Ground ground, const std::string& name) { return std::make_unique<LoadSymbolsJob>(ground.subscriptions, name); }
