// Programs of the suite find each other's top-level windows, exchange messages of numbers, and hand over texts as atoms or on the
// clipboard. Only programs of the same user are heard.
#pragma once
#include "platform/core/include/Types.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

HWND FindWindow(const std::string& windowClass, const std::string& title = ""); // exact texts; an empty one fits all
std::vector<HWND> EnumWindows(const std::string& windowClass = "");             // of all programs, own ones included

// Kept by the window classes of the layer, so that other programs see a top-level frame under its class and current title.
struct TopLevelWindow {
    HWND window = 0;
    std::string windowClass, title;
    bool visible = true;
};
void PublishWindow(const TopLevelWindow& window); // again after each change
void WithdrawWindow(HWND window);

// What a foreign program may ask of a top-level window besides messages; ui answers them for its frames.
struct WindowPlacementData {
    int32_t values[11] = {44}; // length, flags, show, minimised point, maximised point, normal rectangle
};
struct ForeignWindowCalls {
    std::function<std::string(HWND)> getText;
    std::function<bool(HWND, WindowPlacementData&)> getPlacement;
    std::function<bool(HWND, const WindowPlacementData&)> setPlacement;
    std::function<bool(HWND, int)> show;
    std::function<bool(HWND)> setForeground;
    std::function<bool(HWND)> takesInput; // false behind a dialog: commands and keys of other programs are dropped then
};
void SetForeignWindowCalls(ForeignWindowCalls calls);

std::string GetWindowClass(HWND window);
std::string GetWindowText(HWND window);
bool GetWindowPlacement(HWND window, WindowPlacementData& out);
bool SetWindowPlacement(HWND window, const WindowPlacementData& placement);
bool ShowWindow(HWND window, int how);
bool SetForegroundWindow(HWND window);
uint32_t GetWindowProcessId(HWND window);

void BroadcastMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0); // to all top-level frames of all programs, 5 s for each

// Verbs that a program answers to another one under a name: the driver for tests and tools stands on this.
void ServeRequests(const std::string& name, std::function<std::string(const std::string&)> handler); // runs on the GUI thread
bool AskProgram(uint32_t process, const std::string& name, const std::string& request, std::string& answer, DWORD ms = 30000);

WORD GlobalAddAtom(const std::string& text); // 0 = failed; counted; one table for all programs
std::string GlobalGetAtomName(WORD atom);
bool GlobalDeleteAtom(WORD atom);

bool SetClipboardText(const std::string& text); // readable by another program at once, also during a blocking send
bool GetClipboardText(std::string& out);
