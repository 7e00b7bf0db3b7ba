#include "ravolt/export/DataTestRun.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Profile.h"

constexpr UINT kStartMs = 500, kFinishMs = 1000, kReadyMs = 5 * 60 * 1000;
constexpr int kStartTicks = 10, kLookupTicks = 120, kFinishTicks = 3600;

static DataTestRun* s_current = nullptr;

DataTestRun* DataTestRun::Current() { return s_current; }

DataTestRun::DataTestRun(const std::string& path) {
    s_current = this;
    CFile list;
    if (IsFolder(path) || !list.Open(path, CFile::typeText)) {
        Fail(path + " cannot be read");
        return;
    }
    int number = 0;
    for (std::string line; list.ReadLine(line);) {
        ++number;
        if (line = Trim(line); line.empty() || line.starts_with('#')) continue;
        if (const auto spec = DataTestSpec::Parse(line))
            m_pending.push_back(*spec);
        else
            Fail(Format("%s, line %d: \"%.200s\" must read file=expression[count] or file=expression[count,h:m:s]", path, number, line));
    }
    if (m_pending.empty())
        Fail(path + " names no file to write");
    else
        StartTimer(kReadyMs, &DataTestRun::EndProgram); // the data service may never come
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
    std::erase_if(m_pending, [&](const DataTestSpec& spec) {
        TRecordSet* set = pArkwellClient->CreateTRecordSet(spec.expression.c_str());
        if (set) m_running.push_back(std::make_unique<DataTest>(spec, *set));
        lookingUp |= !set && pArkwellClient->WasRefusedForNow();
        return set != nullptr;
    });
    if (!m_pending.empty() && ++m_ticks <= (lookingUp ? kLookupTicks : kStartTicks)) return;
    FailPending();
    StartTimer(kFinishMs, &DataTestRun::FinishTests);
}

void DataTestRun::FinishTests() {
    std::erase_if(m_running, [this](const std::unique_ptr<DataTest>& test) {
        test->Poll();
        if (!test->HasEnded()) return false;
        if (!test->HasRecords())
            Fail(test->OutputPath() + " is not written, since no records came");
        else if (!WriteWholeFile(test->OutputPath(), test->Output()))
            Fail(test->OutputPath() + " cannot be written");
        return true;
    });
    if (m_running.empty() || ++m_ticks > kFinishTicks) EndProgram();
}

void DataTestRun::EndProgram() {
    Stop();
    Frame().PostToFrame(WM_CLOSE);
}

void DataTestRun::Stop() {
    if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
    FailPending();
    std::vector<std::string> paths;
    for (const auto& test : std::exchange(m_running, {})) paths.push_back(test->OutputPath());
    FailAll(paths, "UnStoppedDataTests.txt");
}

void DataTestRun::FailPending() {
    std::vector<std::string> paths;
    for (const DataTestSpec& spec : std::exchange(m_pending, {})) paths.push_back(spec.outputPath);
    FailAll(paths, "UnStartedDataTests.txt");
}

void DataTestRun::FailAll(const std::vector<std::string>& outputPaths, const char* listName) {
    if (outputPaths.empty()) return;
    std::string lines;
    for (const std::string& path : outputPaths) lines += path + '\n';
    m_failures += lines;
    if (const std::string list = PathJoin(GetProgramFolder(), listName); !WriteWholeFile(list, lines)) Fail(list + " cannot be written");
}
