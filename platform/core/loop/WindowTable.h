// All windows of this process by their handles. May be asked from any thread.
#pragma once
#include "platform/core/include/Types.h"

#include <string>

class CMsgWnd;
class ThreadLine;

namespace WindowTable {
HWND NewNumber(); // also for handles that stand for foreign windows
HWND Add(CMsgWnd* window, ThreadLine& line, const std::string& windowClass, const std::string& title);
void Remove(HWND window);
void RemoveAllOf(const ThreadLine& line);
ThreadLine* LineOf(HWND window);                    // null when the window is gone
CMsgWnd* Find(HWND window, const ThreadLine& line); // null when it belongs to another thread
std::string ClassOf(HWND window);
std::string TitleOf(HWND window);
bool HasWindowsOf(const std::string& windowClass);
} // namespace WindowTable
