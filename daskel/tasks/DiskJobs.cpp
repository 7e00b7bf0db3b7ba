#include "daskel/tasks/DiskJobs.h"

#include "daskel/Daskel.h"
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
    KindsWalk(std::vector<int> kinds, RecordWalk::Options options, std::string_view firstKey = "")
        : m_kinds(std::move(kinds)), m_walk{.kind = m_kinds.front(), .options = options, .cursor = KeyCursor(firstKey)} {}

    CDBBase* Next() {
        for (;;) {
            if (CDBBase* record = g_db->NextRecord(m_walk)) return record;
            if (m_next == m_kinds.size()) return nullptr;
            m_walk = {.kind = m_kinds[m_next++], .options = m_walk.options};
        }
    }

    int Count() const {
        int count = 0;
        for (int kind : m_kinds) count += g_db->Count(kind);
        return count;
    }

private:
    const std::vector<int> m_kinds;
    RecordWalk m_walk;
    size_t m_next = 1;
};

class SweepJob : public DiskJob {
public:
    explicit SweepJob(Sweep sweep) : m_handle(sweep.handle), m_records(std::move(sweep.kinds), sweep.options, sweep.startSymbol) {
        total = m_records.Count();
    }

    Result Step(int slice) override {
        for (; slice > 0; --slice) {
            CDBBase* record = m_records.Next();
            if (!record) return Result::Finished;
            m_handle(*record);
        }
        return Result::GoesOn;
    }

private:
    void (*const m_handle)(CDBBase&);
    KindsWalk m_records;
};

class EntryJob : public DiskJob {
public:
    explicit EntryJob(CVesk::EntryOperation operation) : m_operation(operation) { total = g_vesk->CountUserSymbols(false); }
    Result Step(int slice) override {
        return g_vesk->ForEachEntry(nullptr, slice, m_position, m_operation) ? Result::GoesOn : Result::Finished;
    }

private:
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
        ReportFileProblem(Format("%s could not be saved and stays as it was. Is the disk full?", m_name));
        return Result::FileError;
    }

    const std::string m_name, m_path;
    const bool m_open;
    std::future<bool> m_commit; // the last member: its end waits for the thread that uses the writer
};

class SaveDatabaseJob : public SaveJob<DatabaseWriter> {
public:
    explicit SaveDatabaseJob(const std::string& name) : SaveJob(name) { total = m_records.Count(); }

private:
    Result WriteSlice(int slice) override {
        for (; slice > 0; --slice) {
            const CDBBase* record = m_records.Next();
            if (!record) return Result::Finished;
            if (!m_writer.Write(*record)) return Result::FileError;
        }
        return Result::GoesOn;
    }

    KindsWalk m_records{kSavedKinds, RecordWalk::Options::ByMonth};
};

class SaveSymbolsJob : public SaveJob<CSafeFile> {
public:
    explicit SaveSymbolsJob(const std::string& name) : SaveJob(name) { total = g_vesk->CountUserSymbols(false); }

private:
    // A line that could not be written ends the walk, and the file then refuses to be committed.
    Result WriteSlice(int slice) override {
        if (m_position.empty() && !m_writer.Write(Format("%s%s%d\r\n", kSymbolListTitle, kGearWord, g_vesk->GetGear())))
            return Result::FileError;
        return g_vesk->ForEachEntry(&m_writer, slice, m_position, CVesk::EntryOperation::Write) ? Result::GoesOn : Result::Finished;
    }

    std::string m_position;
};

class LoadDatabaseJob : public DiskJob {
public:
    explicit LoadDatabaseJob(const std::string& name) : m_name(name), m_state(m_reader.Open(Options().DataFolder() + name)) {
        total = int(m_reader.Groups());
    }

    Result Step(int slice) override {
        if (m_state == DatabaseReader::More) m_state = m_reader.ReadDatabaseGroups(*g_db, uint32_t(slice));
        if (m_state == DatabaseReader::More) return Result::GoesOn;
        if (m_state == DatabaseReader::Done) return Result::Finished;
        const bool damaged = m_state == DatabaseReader::Damaged;
        ReportFileProblem(Format("%s %s. Records loaded: %d.", m_name, damaged ? "is damaged" : "cannot be read", m_reader.GroupsRead()));
        return damaged ? Result::BadHead : Result::FileError;
    }

private:
    const std::string m_name;
    DatabaseReader m_reader;
    DatabaseReader::Result m_state;
};

class LoadSymbolsJob : public DiskJob {
public:
    explicit LoadSymbolsJob(const std::string& name) : m_name(name) {
        std::string title;
        m_isList = m_file.Open(Options().DataFolder() + name, CFile::modeRead) && m_file.ReadLine(title, kLongestTitle)
                   && Contains(title, kSymbolListTitle) && Contains(title, kGearWord);
        const int gear = m_isList ? ParseInt(title.substr(title.find(kGearWord) + kGearWord.size())) : 1;
        g_vesk->SetGear(gear >= 1 && gear <= kHighestGear ? gear : 1);
        total = m_isList ? int(m_file.GetLength() / kUsualLineLength) : 0;
    }

    Result Step(int slice) override {
        if (!m_isList) {
            ReportFileProblem(m_name + " is damaged or cannot be read. No symbols were loaded.");
            return Result::BadHead;
        }
        if (g_vesk->LoadSubscriptions(m_file, slice, m_badLines)) return Result::GoesOn;
        if (m_badLines) ReportFileProblem(Format("%s is damaged. Lines passed over: %d.", m_name, m_badLines));
        return Result::Finished;
    }

private:
    const std::string m_name;
    CFile m_file;
    bool m_isList = false;
    int m_badLines = 0;
};

} // namespace

std::unique_ptr<DiskJob> MakeSweepJob(Sweep sweep) { return std::make_unique<SweepJob>(std::move(sweep)); }
std::unique_ptr<DiskJob> MakeEntryJob(CVesk::EntryOperation operation) { return std::make_unique<EntryJob>(operation); }
std::unique_ptr<DiskJob> MakeSaveDatabaseJob(const std::string& name) { return std::make_unique<SaveDatabaseJob>(name); }
std::unique_ptr<DiskJob> MakeLoadDatabaseJob(const std::string& name) { return std::make_unique<LoadDatabaseJob>(name); }
std::unique_ptr<DiskJob> MakeSaveSymbolsJob(const std::string& name) { return std::make_unique<SaveSymbolsJob>(name); }
std::unique_ptr<DiskJob> MakeLoadSymbolsJob(const std::string& name) { return std::make_unique<LoadSymbolsJob>(name); }
