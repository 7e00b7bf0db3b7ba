#include "platform/core/bus/Foreign.h"

#include "platform/core/bus/BusPeer.h"
#include "platform/core/bus/ProgramEntry.h"
#include "platform/core/bus/Published.h"
#include "platform/core/include/HungProgram.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/loop/ThreadLine.h"
#include "platform/core/loop/WindowTable.h"

#include <algorithm>
#include <csignal>
#include <map>
#include <poll.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

constexpr DWORD kPatience = 5000; // ms, for a window whose program may hang

struct ForeignWindow {
    std::shared_ptr<BusPeer> program;
    HWND there = 0; // its handle in its own program
    std::string windowClass;
};

struct Known {
    std::mutex lock;
    std::map<std::string, std::shared_ptr<BusPeer>> programs;
    std::map<HWND, ForeignWindow> windows;
    std::map<std::pair<std::string, HWND>, HWND> handles;
};
Known& All() {
    static Known& known = *new Known;
    return known;
}

ForeignWindow Find(HWND window) {
    std::lock_guard guard(All().lock);
    const auto found = All().windows.find(window);
    return found == All().windows.end() ? ForeignWindow() : found->second;
}

// The living programs other than this one, known from now on; what dead ones had is forgotten.
std::vector<ProgramWindows> OtherPrograms() {
    std::vector<ProgramWindows> programs = ProgramEntry::Living();
    std::erase_if(programs, [own = Published::ProgramId()](const ProgramWindows& p) { return p.id == own; });
    Known& known = All();
    std::lock_guard guard(known.lock);
    const auto isDead = [&](const std::string& id) {
        return std::none_of(programs.begin(), programs.end(), [&](const ProgramWindows& p) { return p.id == id; });
    };
    std::erase_if(known.programs, [&](const auto& program) { return isDead(program.first); });
    std::erase_if(known.handles,
                  [&](const auto& handle) { return !known.programs.contains(handle.first.first) && known.windows.erase(handle.second); });
    for (const ProgramWindows& program : programs)
        if (auto& peer = known.programs[program.id]; !peer) peer = std::make_shared<BusPeer>(program.id, program.process);
    return programs;
}

HWND HandleFor(const std::string& program, const TopLevelWindow& window) {
    Known& known = All();
    std::lock_guard guard(known.lock);
    HWND& handle = known.handles[{program, window.window}];
    if (!handle) {
        handle = WindowTable::NewNumber();
        known.windows[handle] = {known.programs[program], window.window, window.windowClass};
    }
    return handle;
}

ByteWriter Request(BusCall call, HWND there, std::span<const uint8_t> arguments = {}) {
    ByteWriter out;
    out.U8(uint8_t(call));
    out.U32(there);
    out.Write(arguments.data(), arguments.size());
    return out;
}

ByteWriter MessageRequest(BusCall call, HWND there, UINT message, WPARAM wParam, LPARAM lParam) {
    ByteWriter out = Request(call, there);
    out.U32(message);
    out.U64(wParam);
    out.U64(uint64_t(lParam));
    return out;
}

// One road for own and foreign windows: the answer comes from the GUI thread of the program that has the window.
std::vector<uint8_t> Ask(HWND window, BusCall call, const ByteWriter& arguments = {}) {
    std::vector<uint8_t> answer;
    if (const ForeignWindow foreign = Find(window); foreign.program) {
        foreign.program->Ask(Request(call, foreign.there, arguments.Bytes()).Bytes(), answer, kPatience);
    } else if (WindowTable::LineOf(window)) {
        auto ask = [&] {
            answer = Published::AnswerCall(window, call, arguments.Bytes()).Release();
            return LRESULT(1);
        };
        if (IsGuiThread())
            ask();
        else
            ThreadLine::Gui().SendAndWait({.function = ask});
    }
    return answer;
}

bool AskYesNo(HWND window, BusCall call, const ByteWriter& arguments = {}) { return ByteReader(Ask(window, call, arguments)).U8() != 0; }

bool Fits(const TopLevelWindow& window, const std::string& windowClass, const std::string& title) {
    return (windowClass.empty() || window.windowClass == windowClass) && (title.empty() || window.title == title);
}

std::vector<HWND> FindWindows(const std::string& windowClass, const std::string& title) {
    std::vector<HWND> found;
    for (const TopLevelWindow& window : Published::Windows())
        if (Fits(window, windowClass, title)) found.push_back(window.window);
    for (const ProgramWindows& program : OtherPrograms())
        for (const TopLevelWindow& window : program.windows)
            if (Fits(window, windowClass, title)) found.push_back(HandleFor(program.id, window));
    return found;
}

} // namespace

LRESULT Foreign::Send(HWND window, UINT message, WPARAM wParam, LPARAM lParam, DWORD ms) {
    const ForeignWindow foreign = Find(window);
    std::vector<uint8_t> answer;
    if (!foreign.program) return 0;
    foreign.program->Ask(MessageRequest(BusCall::Send, foreign.there, message, wParam, lParam).Bytes(), answer, ms);
    return LRESULT(ByteReader(answer).U64());
}

bool Foreign::Post(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const ForeignWindow foreign = Find(window);
    return foreign.program && foreign.program->Post(MessageRequest(BusCall::Post, foreign.there, message, wParam, lParam).Bytes());
}

bool Foreign::IsAlive(HWND window) {
    const ForeignWindow foreign = Find(window);
    if (!foreign.program) return false;
    for (const ProgramWindows& program : OtherPrograms())
        for (const TopLevelWindow& other : program.windows)
            if (program.id == foreign.program->Id() && other.window == foreign.there) return true;
    return false;
}

bool Foreign::IsHung(HWND window) {
    const ForeignWindow foreign = Find(window);
    return foreign.program && foreign.program->IsSilent(Request(BusCall::GetText, foreign.there).Bytes());
}

HWND FindWindow(const std::string& windowClass, const std::string& title) {
    const std::vector<HWND> found = FindWindows(windowClass, title);
    return found.empty() ? 0 : found.front();
}

std::vector<HWND> EnumWindows(const std::string& windowClass) { return FindWindows(windowClass, ""); }

std::string GetWindowClass(HWND window) {
    const ForeignWindow foreign = Find(window);
    return foreign.program ? foreign.windowClass : WindowTable::ClassOf(window);
}

std::string GetWindowText(HWND window) { return ByteReader(Ask(window, BusCall::GetText)).TextZ(); }

bool GetWindowPlacement(HWND window, WindowPlacementData& out) {
    const std::vector<uint8_t> answer = Ask(window, BusCall::GetPlacement);
    ByteReader in(answer);
    if (!in.U8()) return false;
    WindowPlacementData placement;
    for (int32_t& value : placement.values) value = in.I32();
    if (!in.bad) out = placement;
    return !in.bad;
}

bool SetWindowPlacement(HWND window, const WindowPlacementData& placement) {
    ByteWriter arguments;
    for (int32_t value : placement.values) arguments.I32(value);
    return AskYesNo(window, BusCall::SetPlacement, arguments);
}

bool ShowWindow(HWND window, int how) {
    ByteWriter arguments;
    arguments.I32(how);
    return AskYesNo(window, BusCall::Show, arguments);
}

bool SetForegroundWindow(HWND window) { return AskYesNo(window, BusCall::SetForeground); }

uint32_t GetWindowProcessId(HWND window) {
    const ForeignWindow foreign = Find(window);
    return foreign.program ? foreign.program->Process() : WindowTable::LineOf(window) ? CurrentProcessId() : 0;
}

bool EndHungProgram(HWND window) {
    constexpr int kUsualEndMs = 2000;
    const ForeignWindow foreign = Find(window);
    if (!foreign.program || !IsHungWindow(window)) return false;
    pollfd process = {int(syscall(SYS_pidfd_open, foreign.program->Process(), 0)), POLLIN, 0};
    // Its number could have passed on to another process before it was opened, not since.
    const bool ended = process.fd >= 0 && ProgramEntry::IsLiving(foreign.program->Id())
                       && syscall(SYS_pidfd_send_signal, process.fd, SIGKILL, nullptr, 0) == 0 && poll(&process, 1, kUsualEndMs) == 1;
    if (process.fd >= 0) close(process.fd);
    return ended;
}

void BroadcastMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    for (HWND window : EnumWindows()) {
        ThreadLine* line = WindowTable::LineOf(window);
        if (!line)
            Foreign::Send(window, message, wParam, lParam, kPatience);
        else if (line->IsCurrent())
            SendMessage(window, message, wParam, lParam);
        else
            line->SendAndWait({window, message, wParam, lParam, {}, {}}, kPatience);
    }
}

bool AskProgram(uint32_t process, const std::string& name, const std::string& request, std::string& answer, DWORD ms) {
    ByteWriter out;
    out.U8(uint8_t(BusCall::Request));
    out.TextZ(name);
    out.Write(request.data(), request.size());
    for (const ProgramWindows& program : ProgramEntry::Living()) {
        if (program.process != process) continue;
        std::vector<uint8_t> bytes;
        if (!BusPeer(program.id, process).Ask(out.Bytes(), bytes, ms) || bytes.empty() || !bytes[0]) return false;
        answer.assign(bytes.begin() + 1, bytes.end());
        return true;
    }
    return false;
}
