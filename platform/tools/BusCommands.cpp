#include "platform/tools/Command.h"

#include "platform/core/include/Bus.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"

#include <charconv>

namespace {

bool ParseNumber(const std::string& text, int64_t& value) { // decimal, or hexadecimal behind 0x
    const bool hex = text.starts_with("0x");
    const char* end = text.data() + text.size();
    const auto result = std::from_chars(text.data() + (hex ? 2 : 0), end, value, hex ? 16 : 10);
    return result.ec == std::errc() && result.ptr == end;
}

int Windows(const Arguments& args) {
    for (HWND window : EnumWindows(args.empty() ? "" : args[0]))
        Print(Format("%u\t%s\t%s", GetWindowProcessId(window), GetWindowClass(window), GetWindowText(window)));
    return 0;
}

int Send(const Arguments& args) {
    const size_t slash = std::min(args[0].find('/'), args[0].size());
    const HWND window = FindWindow(args[0].substr(0, slash), args[0].substr(std::min(slash + 1, args[0].size())));
    if (!window) return Fail("no such window; \"suite windows\" lists them");
    int64_t message, parameters[2] = {};
    if (!ParseNumber(args[1], message)) message = RegisterWindowMessage(args[1]);
    WORD atoms[2] = {}; // texts travel by number
    for (size_t i = 2; i < args.size(); ++i)
        if (!ParseNumber(args[i], parameters[i - 2])) parameters[i - 2] = atoms[i - 2] = GlobalAddAtom(args[i]);
    Print(Format("%d", SendMessage(window, UINT(message), WPARAM(parameters[0]), LPARAM(parameters[1]))));
    for (WORD atom : atoms)
        if (atom) GlobalDeleteAtom(atom);
    return 0;
}

int GetClip(const Arguments&) {
    std::string text;
    if (!GetClipboardText(text)) return Fail("the clipboard holds no text");
    Print(text);
    return 0;
}

int SetClip(const Arguments& args) { return SetClipboardText(args[0]) ? 0 : Fail("the clipboard cannot be written"); }

const Command kRows[] = {
    {"windows", "[class]", "process, class and title of the programs' windows", Windows},
    {"send", "<class/title> <message> [wparam] [lparam]", "sends a message by number or registered name; texts go as atoms", Send},
    {"clip get", "", "the text that a second start hands to the program that runs already", GetClip},
    {"clip set", "<text>", "puts a text there", SetClip},
};
const CommandRows s_rows(kRows);

} // namespace
