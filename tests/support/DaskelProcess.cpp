#include "tests/support/DaskelProcess.h"

#include "outside/implode/implode.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"

#include <csignal>
#include <filesystem>
#include <stdexcept>

namespace {

constexpr DWORD kPatience = 30000;

int Noted(const char* key) { return GetPrivateProfileInt("daskel", key, 0, RunFolder() + "daskel"); }

// It writes where its tables lie, so it gets a copy of them.
void CopyTables(const std::string& folder) {
    namespace fs = std::filesystem;
    const std::string services = folder + "PelText/dksvcice.tab";
    if (fs::exists(NativePath(services))) return;
    fs::copy(NativePath(InstallFolder() + "sample"), NativePath(folder), fs::copy_options::recursive | fs::copy_options::skip_existing);
    std::string text, imploded;
    if (!ReadWholeFile(services, text) || !ImplodeText(text, imploded, kImplodeText) || !WriteWholeFile(services, imploded))
        throw std::runtime_error("The tables can't be copied to " + folder);
}

} // namespace

DaskelProcess::DaskelProcess(const std::string& options) : m_options(options) {
    CopyTables(Folder());
    for (const char* key : {"startpath", "FilePath"})
        if (!WritePrivateProfileString("DASKEL", key, Folder(), "daskel.ini")) throw std::runtime_error("daskel.ini can't be written");
    Start();
}

std::string DaskelProcess::Folder() { return ProgramFolder(); }

void DaskelProcess::Start() {
    m_process = std::make_unique<CProcess>();
    if (!m_process->Start({.commandLine = "/usr/bin/setpriv --pdeathsig KILL \"" + InstallFolder() + "daskel\" " + m_options}))
        throw std::runtime_error("The data-manager program can't be started");
    const uint64_t begun = TickCount64();
    while (uint32_t(Noted("process")) != Id() || !Port()) {
        if (TickCount64() - begun > kPatience || !IsRunning()) throw std::runtime_error("The data-manager program doesn't serve");
        Sleep(5);
    }
    m_process->WaitForInputIdle(kPatience); // hosts look for its window
}

void DaskelProcess::Kill() {
    if (!IsRunning()) return;
    m_process->Terminate();
    m_process->Wait(kPatience);
}

bool DaskelProcess::Close() {
    if (IsRunning()) kill(pid_t(Id()), SIGTERM);
    return m_process->Wait(kPatience);
}

bool DaskelProcess::IsRunning() const { return m_process->ExitCode() == CProcess::kStillRunning; }

int DaskelProcess::Port() const { return Noted("port"); }
