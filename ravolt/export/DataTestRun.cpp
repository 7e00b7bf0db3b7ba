#include "ravolt/export/DataTestRun.h"

#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "platform/ui/include/MessageBoxHook.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/IntervalText.h"
#include "ravolt/base/PendingExpression.h"
#include "ravolt/base/Profile.h"

#include <algorithm>

constexpr UINT kStartMs = 500, kFinishMs = 1000, kReadyMs = 5 * 60 * 1000;
constexpr int kStartTicks = 10, kLookupTicks = 120, kFinishTicks = 3600;

static DataTestRun* s_current = nullptr;

DataTestRun* DataTestRun::Current() { return s_current; }

// A box that nobody sees would keep the run from ending.
static bool TellWithoutBox(const std::string& text, UINT type, int& answer) {
    answer = AnswerOfNobody(type);
    if (s_current) s_current->Fail(text);
    return true;
}

// Without some for its own files the data service never gets ready, and nobody would say why.
static bool HasRoom(const std::string& folder) {
    constexpr size_t kNeeded = 64 << 10;
    const std::string probe = PathJoin(folder, "room.tmp");
    const bool written = WriteWholeFile(probe, std::string(kNeeded, ' '));
    std::ignore = DeleteFile(probe);
    return written;
}

DataTestRun::DataTestRun(const std::string& path) : m_list(path) {
    s_current = this;
    SetMessageBoxHook(TellWithoutBox);
    if (!HasRoom(GetProgramFolder())) {
        Fail("No file is written: the disk is full, or nearly so, at " + GetProgramFolder());
        return;
    }
    CFile list;
    if (IsFolder(path) || !list.Open(path, CFile::typeText)) {
        Fail(IsFolder(path) ? "/out needs a list of exports behind it" : path + " cannot be read");
        return;
    }
    int number = 0;
    for (std::string line; list.ReadLine(line);) Read(++number, DecodeText(Trim(line)));
    if (m_pending.empty())
        Fail(path + " names no file to write");
    else
        StartTimer(kReadyMs, &DataTestRun::EndProgram); // the data service may never come
}

// A window shows what was made of a mistyped expression; a file that nobody watches must not hold other bars than were meant.
static std::string SlipIn(const std::string& expression) {
    if (std::ranges::count(expression, '(') != std::ranges::count(expression, ')')) return "a round bracket is missing.";
    const size_t comma = FindTopLevelComma(expression);
    const std::string behind = comma == std::string::npos ? "" : expression.substr(comma + 1);
    if (const size_t second = FindTopLevelComma(behind); second != std::string::npos && behind.compare(second + 1, 1, "&") != 0)
        return Format("\"%s\" stands behind the interval.", behind.substr(second + 1));
    return IntervalRefusal(IntervalPart(expression));
}

void DataTestRun::Read(int line, const std::string& text) {
    if (text.empty() || text.starts_with('#')) return;
    auto spec = DataTestSpec::Parse(text);
    if (!spec) return FailLine(line, Format("\"%.200s\" must read file=expression[count] or file=expression[count,h:m:s]", text));
    spec->line = line;
    const std::string name = PathTail(spec->outputPath);
    const auto sameFile = [&](const Pending& other) {
        return CompareNoCase(PathTail(other.spec.outputPath), name) == 0 && SamePath(other.spec.outputPath, spec->outputPath);
    };
    if (const auto first = std::ranges::find_if(m_pending, sameFile); first != m_pending.end())
        return FailFile(*spec, Format("line %d writes that file.", first->spec.line));
    if (const std::string slip = SlipIn(spec->expression); !slip.empty()) return FailFile(*spec, slip);
    if (!IsFolder(PathFolder(spec->outputPath))) return FailFile(*spec, SystemErrorText(kFolderMissing)); // not only after hours of loading
    m_pending.push_back({*spec});
}

void DataTestRun::FailLine(int line, const std::string& why) { Fail(Format("%s, line %d: %s", m_list, line, why)); }

void DataTestRun::FailFile(const DataTestSpec& spec, const std::string& why) {
    FailLine(spec.line, Format("%s is not written: %s", spec.outputPath, why));
}

DataTestRun::~DataTestRun() {
    if (m_timer) KillThreadTimer(m_timer);
    s_current = nullptr;
}

void DataTestRun::Start() { StartTimer(kStartMs, &DataTestRun::StartTests); }

void DataTestRun::StartTimer(UINT ms, void (DataTestRun::*tick)()) {
    if (m_timer) KillThreadTimer(m_timer);
    m_ticks = 0;
    m_timer = SetThreadTimer(ms, [this, tick] { (this->*tick)(); });
}

void DataTestRun::StartTests() {
    bool lookingUp = false; // a slow service doesn't make a test fail
    std::erase_if(m_pending, [&](Pending& test) {
        if (test.refused) return false;
        const std::string& expression = test.spec.expression;
        if (TRecordSet* set = pArkwellClient->CreateTRecordSet(expression.c_str())) {
            const std::string doubt = GetRequestDoubt();
            test.refused = !doubt.empty();
            if (test.refused) {
                test.why = doubt;
                ArkwellClient::DeleteTRecordSet(set);
            } else {
                m_running.push_back(std::make_unique<DataTest>(test.spec, *set));
            }
            return !test.refused;
        }
        const bool forNow = pArkwellClient->WasRefusedForNow();
        test.why = forNow ? "the data service did not answer." : RefusalText(expression, SymbolPart(expression));
        lookingUp |= forNow;
        return false;
    });
    if (!m_pending.empty() && ++m_ticks <= (lookingUp ? kLookupTicks : kStartTicks)) return;
    FailPending();
    StartTimer(kFinishMs, &DataTestRun::FinishTests);
}

void DataTestRun::FinishTests() {
    std::erase_if(m_running, [this](const std::unique_ptr<DataTest>& test) {
        test->Poll();
        const bool hasEnded = test->HasEnded();
        if (hasEnded)
            SaveAtEnd(*test);
        else if (test->HasRowsToSave())
            test->Save(); // the last time tells whether the file can be written
        return hasEnded;
    });
    const bool anyCollects = std::ranges::any_of(m_running, [](const auto& test) { return test->IsCollecting(); });
    if (m_running.empty() || (++m_ticks > kFinishTicks && !anyCollects)) EndProgram();
}

void DataTestRun::SaveAtEnd(DataTest& test) {
    if (!test.HasRecords())
        FailFile(test.Spec(), SymbolsOf(test.Spec().expression).size() > 1 ? "no records came. Have its symbols bars of the same hours?"
                                                                           : "no records came.");
    else if (const int error = test.Save())
        FailFile(test.Spec(), SystemErrorText(error));
    else if (test.LacksRecords())
        FailLine(test.Spec().line, test.Spec().outputPath + " has a gap: the connection was lost, and what was missed did not come.");
}

void DataTestRun::Refuse(const std::string& why) {
    m_pending.clear();
    Fail(why);
}

void DataTestRun::GiveUp(const std::string& why) {
    for (Pending& test : m_pending) test.why = why;
    EndProgram();
}

void DataTestRun::EndProgram() {
    Stop();
    Frame().PostToFrame(WM_CLOSE);
}

void DataTestRun::Stop() {
    if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
    FailPending();
    std::string paths;
    for (const auto& test : std::exchange(m_running, {})) {
        if (!test->HasRecords())
            FailFile(test->Spec(), "its records did not come in time.");
        else if (const int error = test->Save())
            FailFile(test->Spec(), SystemErrorText(error));
        else
            FailLine(test->Spec().line, test->Spec().outputPath + " ends early: the program was asked to end.");
        paths += test->Spec().outputPath + '\n';
    }
    WriteFailed(paths, "UnStoppedDataTests.txt");
}

void DataTestRun::FailPending() {
    std::string paths;
    for (const Pending& test : std::exchange(m_pending, {})) {
        FailFile(test.spec, test.why);
        paths += test.spec.outputPath + '\n';
    }
    WriteFailed(paths, "UnStartedDataTests.txt");
}

void DataTestRun::WriteFailed(const std::string& outputPaths, const char* listName) {
    if (outputPaths.empty()) return;
    if (const std::string list = PathJoin(GetProgramFolder(), listName); !WriteWholeFile(list, outputPaths))
        Fail(list + " cannot be written");
}
