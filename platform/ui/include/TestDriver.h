// Drives the windows of a program as a user would: in tests by these functions, from outside by `suite drive` when RAVOLT_DRIVE is set.
// Dialogs are found by number, controls by id, message boxes by their text; everything works while modal loops run.
#pragma once
#include "platform/ui/include/Wnd.h"

#include <functional>
#include <string>
#include <vector>

class CDialog;

namespace drive {
std::vector<std::string> Windows();                 // one line each: handle, class, number, title
std::vector<std::string> Controls(HWND window);     // id, kind, text, state
CWnd* Find(const std::string& classOrDialogNumber); // the topmost visible one
std::string Get(CWnd& window, UINT control);
bool Set(CWnd& window, UINT control, const std::string& text); // as if typed
bool Click(CWnd& window, UINT control);
bool Select(CWnd& window, UINT control, const std::string& item); // by text, or "#3" by index; lists, choices, tabs
void Key(const std::string& keys);                                // "Ctrl+S", "F1", "a"
// "move", "press", "release", "click", "double", "right", "wheel 120"
void Mouse(CWnd& window, const std::string& action, CPoint client, UINT flags = 0);
void Command(UINT id);
std::vector<std::string> Menu(UINT resource); // texts and states, updated first
std::string Update(UINT command);             // "enabled checked"
bool Picture(const std::string& file, CWnd* window = nullptr);
void KeepMenus();   // a picture of each popup of every menu, for RAVOLT_PICTURES
bool CloseDialog(); // turns through the pages of the topmost dialog or box, and closes it; false without one
bool Wait(const std::string& classOrDialogNumber, DWORD ms = 5000);
bool AnswerBox(const std::string& text, int answer); // the open message box that begins with the text; 6 is yes, 7 no
COLORREF Pixel(CWnd& window, CPoint client);

void OnNextDialog(UINT number, std::function<void(CDialog&)> action); // runs once it is shown
void OnNextMessageBox(int answer, std::string* text = nullptr);       // answered without being shown; the text is handed over
} // namespace drive
