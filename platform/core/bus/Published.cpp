#include "platform/core/bus/Published.h"

#include "platform/core/bus/BusServer.h"
#include "platform/core/include/Crash.h"
#include "platform/core/loop/LoopApplication.h"
#include "platform/core/loop/WindowTable.h"

#include <algorithm>

namespace {

struct State {
    std::mutex lock;
    std::vector<TopLevelWindow> windows;
    std::unique_ptr<BusServer> server;

    std::mutex callsLock;
    ForeignWindowCalls calls;
    std::map<std::string, std::function<std::string(const std::string&)>> requests;

    auto Find(HWND window) {
        return std::find_if(windows.begin(), windows.end(), [=](const TopLevelWindow& w) { return w.window == window; });
    }
    BusServer& Server() {
        if (!server) {
            SetLoopEndCall(Published::End);
            server = std::make_unique<BusServer>();
        }
        return *server;
    }
};

State& All() {
    static State& state = *new State; // windows may still be withdrawn while static objects go
    return state;
}

ForeignWindowCalls Calls() {
    std::lock_guard guard(All().callsLock);
    return All().calls;
}

std::string TextOf(HWND window) {
    if (const auto calls = Calls(); calls.getText && Published::Has(window)) return calls.getText(window);
    std::lock_guard guard(All().lock);
    const auto found = All().Find(window);
    return found == All().windows.end() ? WindowTable::TitleOf(window) : found->title;
}

WindowPlacementData ReadPlacement(ByteReader& in) {
    WindowPlacementData placement;
    for (int32_t& value : placement.values) value = in.I32();
    return placement;
}

} // namespace

void PublishWindow(const TopLevelWindow& window) {
    State& state = All();
    std::lock_guard guard(state.lock);
    const auto found = state.Find(window.window);
    if (found == state.windows.end())
        state.windows.push_back(window);
    else
        *found = window;
    state.Server().Entry().Write(state.windows);
}

void WithdrawWindow(HWND window) {
    State& state = All();
    std::lock_guard guard(state.lock);
    const auto found = state.Find(window);
    if (found == state.windows.end()) return;
    state.windows.erase(found);
    if (state.server) state.server->Entry().Write(state.windows);
}

void SetForeignWindowCalls(ForeignWindowCalls calls) {
    std::lock_guard guard(All().callsLock);
    All().calls = std::move(calls);
}

void ServeRequests(const std::string& name, std::function<std::string(const std::string&)> handler) {
    State& state = All();
    {
        std::lock_guard guard(state.callsLock);
        state.requests[name] = std::move(handler);
    }
    std::lock_guard guard(state.lock);
    state.Server();
}

std::vector<TopLevelWindow> Published::Windows() {
    std::lock_guard guard(All().lock);
    return All().windows;
}

std::vector<HWND> OwnTopLevelWindows() {
    std::vector<HWND> windows;
    for (const TopLevelWindow& published : Published::Windows()) windows.push_back(published.window);
    return windows;
}

bool Published::Has(HWND window) {
    std::lock_guard guard(All().lock);
    return All().Find(window) != All().windows.end();
}

bool Published::IsVisible(HWND window) {
    std::lock_guard guard(All().lock);
    const auto found = All().Find(window);
    return found != All().windows.end() && found->visible;
}

std::string Published::ProgramId() {
    std::lock_guard guard(All().lock);
    return All().server ? All().server->Entry().Id() : "";
}

void Published::End() {
    std::unique_ptr<BusServer> ending; // its thread may just be asking for a window, so it ends outside the lock
    std::lock_guard guard(All().callsLock);
    All().requests.clear();
    {
        std::lock_guard windows(All().lock);
        ending = std::move(All().server);
        All().windows.clear();
    }
}

ByteWriter Published::AnswerCall(HWND window, BusCall call, std::span<const uint8_t> arguments) {
    const ForeignWindowCalls calls = Calls();
    ByteReader in(arguments);
    ByteWriter out;
    switch (call) {
    case BusCall::GetText: out.TextZ(TextOf(window)); break;
    case BusCall::GetPlacement: {
        WindowPlacementData placement;
        out.U8(calls.getPlacement && calls.getPlacement(window, placement));
        for (int32_t value : placement.values) out.I32(value);
        break;
    }
    case BusCall::SetPlacement: {
        const WindowPlacementData placement = ReadPlacement(in);
        out.U8(!in.bad && calls.setPlacement && calls.setPlacement(window, placement));
        break;
    }
    case BusCall::Show: {
        const int how = in.I32();
        out.U8(!in.bad && calls.show && calls.show(window, how));
        break;
    }
    case BusCall::SetForeground: out.U8(calls.setForeground && calls.setForeground(window)); break;
    default: break;
    }
    return out;
}

bool Published::TakesInput(HWND window) {
    const auto calls = Calls();
    return !calls.takesInput || calls.takesInput(window);
}

ByteWriter Published::AnswerRequest(const std::string& name, const std::string& text) {
    std::function<std::string(const std::string&)> handler;
    {
        std::lock_guard guard(All().callsLock);
        const auto found = All().requests.find(name);
        if (found != All().requests.end()) handler = found->second;
    }
    ByteWriter out;
    out.U8(handler != nullptr);
    if (!handler) return out;
    const std::string answer = handler(text);
    out.Write(answer.data(), answer.size());
    return out;
}
