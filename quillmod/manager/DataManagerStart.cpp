// Finding the data-manager program, starting and ending it.
#include "platform/core/include/Bus.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "quillmod/include/Quillmod.h"
#include "quillmod/manager/Environment.h"

#include <algorithm>
#include <cstdio>

// Some hosts start on the thread of their windows. A program that takes longer, or hangs, is found by the feeds as soon as it serves.
static constexpr DWORD kUsualStartMs = 2000;

static constexpr const char* kProgramTitles[] = {"Data Manager", "Selvorn DataManager", "Zentrik Data Manager"};

static HWND FindDataManager() {
    for (const char* title : kProgramTitles)
        if (const HWND window = FindWindow("AfxFrameOrView42", title)) return window;
    return 0;
}

static std::string ReadSetting(const char* key, uint32_t flags) {
    return GetPrivateProfileString("DASKEL", key, "", 260, flags & kStartOwnIniFile ? ::ProgramFolder() + "daskel.ini" : "daskel.ini");
}

static ProcessStart DataManagerCommand(uint32_t flags) {
    std::string folder = ReadSetting("startpath", flags);
    if (folder.empty()) folder = ProgramFolder(); // never whatever lies in the current folder
    if (folder.back() != '\\' && folder.back() != '/') folder += '\\';

    ProcessStart start;
    start.application = folder + "daskel.exe";
    start.commandLine = '"' + start.application + '"';
    if (flags & kStartHidden) start.commandLine += " HIDE";
    if (flags & kStartOwnIniFile) start.commandLine += " NOSYSTEM";
    if (flags & kStartDebug) start.commandLine += " DEBUG";
    start.show = 6;
    start.servesOthers = true;
    return start;
}

std::string Environment::DirectQuoteServer() const {
    const std::string server = ReadSetting("QuoteServer", m_flags);
    return server == "127.0.0.1" ? "" : server;
}

bool Environment::StartDataManagerProcess(int pauseAfterStart) {
    IAutoLock lock(this);
    if (m_flags & kStartNoDataManager) return true;
    CMutex oneStarts("startUpDataManagerMutex"); // several programs may come up together
    if (!oneStarts.Lock()) return false;
    bool running = FindDataManager() != 0;
    if (const ProcessStart command = DataManagerCommand(m_flags); !running) {
        CProcess program;
        if (program.Start(command))
            running = program.WaitForInputIdle(kUsualStartMs) >= 0;
        else // a host elsewhere would wait for quotes without knowing why
            std::fprintf(stderr, "No data manager in %s (\"startpath\" in daskel.ini)\n",
                         command.application.substr(0, command.application.find_last_of("/\\")).c_str());
        if (running && pauseAfterStart) Sleep(2000);
    }
    oneStarts.Unlock();
    return running;
}

// One that hangs forgets what came over a connection that is closed by the time it wakes. What its window is told, it keeps.
void Environment::EndDataManagerProcess() const {
    if (!(m_flags & kStartNoDataManager)) PostMessage(FindDataManager(), WM_ENDSESSION, TRUE);
}
