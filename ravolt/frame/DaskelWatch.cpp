#include "ravolt/frame/DaskelWatch.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/HungProgram.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/export/DataTestRun.h"
#include "ravolt/frame/Closing.h"
#include "ravolt/frame/Connection.h"
#include "ravolt/frame/ConnectionDialogs.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "ravolt/frame/MainFrame.h"

#include <algorithm>
#include <cstring>

constexpr UINT kTimerCheck = 12, kTimerStarted = 1285, kTimerPlace = 1286;
constexpr UINT kStartMs = 4000, kLookMs = 100, kPlaceMs = 1000;
enum PlaceStep : WPARAM { kMinimize, kRestore, kCentre };

DaskelWatch::DaskelWatch(CMainFrame& frame) : FramePart(frame), m_strDaskelPath(CGlobalsHelper::GetDataManagerStartPath() + "daskel") {
    OnCommand(ID_DATA_MANAGER, &DaskelWatch::ShowOrStart);
    OnUpdateCommand(ID_DATA_MANAGER, &DaskelWatch::OnUpdateDataManager);
    OnMessage(WM_PLACE_DASKEL_WINDOW, &DaskelWatch::OnPlaceWindow);
    OnMessage(WM_CHECK_DASKEL, &DaskelWatch::OnCheck);
}

HWND DaskelWatch::FindDaskelWindow() {
    constexpr char kClass[] = "AfxFrameOrView42";
    const HWND window = FindWindow(kClass, "Data Manager");
    return window ? window : FindWindow(kClass, "Zentrik Data Manager");
}

bool DaskelWatch::ServesOthers() {
    constexpr DWORD kAnswerMs = 1000;
    std::string programs;
    if (!AskProgram(GetWindowProcessId(FindDaskelWindow()), "served programs", "", programs, kAnswerMs)) return false;
    return std::ranges::any_of(Split(programs, '\n', false),
                               [](const std::string& program) { return program != CGlobalsHelper::kHostName; });
}

// ---- Showing it

void DaskelWatch::OnUpdateDataManager(CCmdUI& ui) { ui.Enable(FileExists(m_strDaskelPath) || FindDaskelWindow()); }

void DaskelWatch::ShowOrStart() {
    if (const HWND window = FindDaskelWindow()) {
        if (IsHungWindow(window)) return AskToRestart(true);
        m_frame.PostMessage(WM_PLACE_DASKEL_WINDOW, kMinimize, window);
        return;
    }
    if (!CProcess().Start({.application = m_strDaskelPath})) return;
    if (!m_frame.IsReady()) Frame().SetStatusText("Starting the data manager...");
    // Placed as soon as it is there: later it would take the keyboard from a user who has gone on working.
    m_frame.StartTimer(kTimerStarted, kLookMs, [&frame = m_frame, end = TickCount64() + kStartMs] {
        const HWND window = FindDaskelWindow();
        if (window) frame.PostMessage(WM_PLACE_DASKEL_WINDOW, kRestore, window);
        if (window || TickCount64() >= end) frame.KillTimer(kTimerStarted);
    });
}

// It comes up from the task bar, so that it is seen wherever it was before.
LRESULT DaskelWatch::OnPlaceWindow(WPARAM step, LPARAM window) {
    constexpr CSize kSize{700, 500};
    WINDOWPLACEMENT placement;
    if (!window || step > kCentre || !m_frame.GetWindowPlacement(placement)) return 1;
    const CRect screen = GetMonitorRect({});
    const auto centred = [&](CSize size) {
        return CRect(CPoint{screen.left + (screen.Width() - size.cx) / 2, screen.top + (screen.Height() - size.cy) / 2}, size);
    };
    WindowPlacementData data;
    if (step == kCentre) {
        if (!::GetWindowPlacement(HWND(window), data)) return 1;
        std::memcpy(&placement, data.values, sizeof placement);
        placement.rcNormalPosition = centred(CRect(placement.rcNormalPosition).Size());
    } else {
        placement.showCmd = step == kMinimize ? SW_SHOWMINIMIZED : SW_SHOWNORMAL;
        placement.rcNormalPosition = centred(kSize);
    }
    std::memcpy(data.values, &placement, sizeof placement);
    if (!::SetWindowPlacement(HWND(window), data)) return 1; // it hangs, and each further call would hold up the charts
    if (step == kMinimize)
        m_frame.StartTimer(
            kTimerPlace, kPlaceMs, [&frame = m_frame, window] { frame.PostMessage(WM_PLACE_DASKEL_WINDOW, kRestore, window); }, true);
    if (step == kRestore && !::SetForegroundWindow(HWND(window)))
        Frame().SetNote("The data manager was started without a screen, so it has no window to show.");
    return 1;
}

// Out of the way of a user who has gone on working, or isn't there.
void DaskelWatch::StartQuietly() {
    if (m_started.ExitCode() != CProcess::kStillRunning)
        std::ignore = m_started.Start({.application = m_strDaskelPath, .show = SW_MINIMIZE});
}

// ---- Watching it

void DaskelWatch::Restart() {
    if (FindDaskelWindow()) m_seen = true; // it may be gone by the first check
    m_frame.StartTimer(
        kTimerCheck, UINT(Globals().m_nCheckDaskelIntervalMsec), [&frame = m_frame] { frame.PostMessage(WM_CHECK_DASKEL); }, true);
}

// It serves nobody, and keeps another from starting. But it may only be busy, so it gets half a minute.
bool DaskelWatch::HangsForGood(HWND window) {
    constexpr int kPatience = 10; // checks
    const bool hangs = window && !Session().zentrikReady && CGlobalsHelper::NeedsDataManagerProgram() && IsHungWindow(window);
    m_checksHung = hangs ? m_checksHung + 1 : 0;
    return m_checksHung > kPatience;
}

LRESULT DaskelWatch::OnCheck(WPARAM, LPARAM) {
    if (!Globals().m_bMaintainZentrikConnection || m_asking || m_frame.m_closing->IsClosing()) return 1;
    const HWND window = FindDaskelWindow();
    const bool running = window || m_frame.m_connection->HasQuotes(); // a busy one's window may not answer for a moment
    const bool starting = !Session().readyStepsDone, hangs = HangsForGood(window);
    const bool missed = !running && (m_seen || starting) && CGlobalsHelper::NeedsDataManagerProgram();
    // The start waits for it, so nobody needs to be asked. One that still comes up has no window yet.
    if (starting && missed && Globals().m_pQuillmod) StartQuietly();
    if (!hangs && (starting || !missed)) {
        if (running && !m_seen) m_frame.m_connection->AwaitQuotes(); // its server may be away
        m_seen = running;
        Restart();
        return 1;
    }
    m_frame.m_connection->OnQuotesLost();
    Globals().m_bDaskelVersionKnown = 0;
    if (TickCount64() - LastPress() < kSettledPause) { // he is typing; a longer pause would leave him without prices while he works
        Restart();
        return 1;
    }
    AskToRestart(hangs);
    return 1;
}

void DaskelWatch::AskToRestart(bool hangs) {
    using Question = CDlgRestartDataManager;
    if (std::exchange(m_asking, true)) return;
    const bool crashed = FileExists(RunFolder() + "daskel"); // it takes its note along when it is closed
    const auto state = hangs ? Question::Hangs : crashed ? Question::Crashed : Question::Closed;
    const int answer = DataTestRun::Current() ? IDYES : Question(state, &m_frame).DoModal(); // nobody is there to answer
    if (!GetMainFrame()) return;                                                             // the program has ended meanwhile
    m_asking = false;
    m_checksHung = 0;
    if (answer == IDNO) {
        Frame().SetStatusText(hangs ? "The data manager no longer responds. Zentrik Data Manager in the Tools menu restarts it."
                                    : "The data manager is closed. Zentrik Data Manager in the Tools menu starts it.");
        if (hangs) return;
    } else if (answer != IDOK) { // unless it is back by itself
        if (hangs) EndHungProgram(FindDaskelWindow());
        StartQuietly(); // its window would take the keys that are meant for a chart, or for a dialog below
    }
    m_seen = false; // until it has come up
    Restart();
}

void DaskelWatch::ReadVersion() {
    CGlobals& globals = Globals();
    globals.m_bDaskelVersionKnown = 0;
    const uint32_t own = GetWindowProcessId(FindDaskelWindow()); // another suite folder may have one too
    for (const ProcessInfo& process : ListProcesses()) {
        if (process.id != own || CompareNoCase(process.name, "daskel.exe") != 0) continue;
        VersionDetails version;
        if (!VersionInfo(process.path, version)) return;
        std::copy(std::begin(version.product), std::end(version.product), globals.m_nDaskelProductVersion.begin());
        std::copy(std::begin(version.file), std::end(version.file), globals.m_nDaskelFileVersion.begin());
        globals.m_sDaskelPath = process.path;
        globals.m_bDaskelVersionKnown = 1;
        return;
    }
}

// ---- The client library

// One that knows the lists of web addresses keeps them up to date. It holds on to the table.
bool DaskelWatch::CheckClientLibrary() {
    static constexpr auto kFile = [](const char* name) { return UrlFileEntry{sizeof(UrlFileEntry), 1, name, "", 0}; };
    static constexpr UrlFileEntry kFiles[] = {kFile("BrokerUrl.inf"),  kFile("RavoltUrls.inf"),      kFile("RavoltMessageBoardUrls.inf"),
                                              kFile("RavoltHelp.inf"), kFile("RavoltNamedUrls.inf"), {}};
    static UrlFileCheck check{0, kFiles};
    if (std::exchange(m_libraryChecked, true)) return true;
    pArkwellClient->SetParam(Param::FileNames, uintptr_t(&check));
    return check.acknowledge == 1
           || AfxMessageBox(
                  "ArkwellClient.dll does not support server-initiated\r\nupdating of Ravolt. Some features, such as the automatic\r\n"
                  "correction of URLs as they change, may not be available.\r\n\r\nPlease ensure the ArkwellClient.dll used by "
                  "Ravolt\r\nis the latest available.\r\n\r\nDo you wish to proceed?",
                  MB_YESNO | MB_ICONASTERISK, "ArkwellClient.dll version mismatch")
                  == IDYES;
}
