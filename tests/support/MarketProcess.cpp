#include "tests/support/MarketProcess.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <csignal>
#include <cstdlib>
#include <stdexcept>

static constexpr uint64_t kStartTime = 20000;

MarketProcess::MarketProcess(int64_t time, int speed, const std::string& options) : m_options(options), m_ownTime(time != 0) {
    if (!WritePrivateProfileString("market", "start", "0", "tolbrin.ini")) // whether one runs is the test's affair
        throw std::runtime_error("The test's settings can't be written");
    if (m_ownTime) {
        // To the millisecond: a hurried market would else be many seconds ahead of this process.
        setenv("RAVOLT_CLOCK", Format("%d@%.3fx%d", time, double(NowMs()) / 1000, speed).c_str(), 1);
        SetTestClock(time, speed);
    }
    Start();
}

MarketProcess::~MarketProcess() {
    Kill();
    DeletePrivateProfileKey("market", "start", "tolbrin.ini");
    if (!m_ownTime) return;
    unsetenv("RAVOLT_CLOCK");
    ClearTestClock();
}

void MarketProcess::Start() {
    m_process = std::make_unique<CProcess>();
    if (!m_process->Start({.commandLine = "market --port 0 --with-parent " + m_options}))
        throw std::runtime_error("The market can't be started");
    const uint64_t begun = TickCount64();
    while (!FileExists(RunFolder() + "market")) {
        if (TickCount64() - begun > kStartTime || m_process->ExitCode() != CProcess::kStillRunning)
            throw std::runtime_error("The market doesn't serve");
        Sleep(5);
    }
}

void MarketProcess::Kill() {
    if (!m_process) return;
    m_process->Terminate();
    m_process->Wait(kStartTime);
    m_process.reset();
    DeleteFile(RunFolder() + "market"); // a killed market leaves it behind
}

void MarketProcess::Freeze() { kill(pid_t(m_process->Id()), SIGSTOP); }
void MarketProcess::Thaw() { kill(pid_t(m_process->Id()), SIGCONT); }

std::string MarketProcess::Place(const char* port) const {
    return "127.0.0.1:" + std::to_string(GetPrivateProfileInt("market", port, 0, RunFolder() + "market"));
}
std::string MarketProcess::DataServer() const { return Place("data"); }
std::string MarketProcess::LineServer() const { return Place("line"); }
