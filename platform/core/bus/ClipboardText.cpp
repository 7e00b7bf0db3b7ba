// The clipboard's text lies in the suite folder, so another program can read it while this one still waits for its answer.
#include "platform/core/files/Native.h"
#include "platform/core/include/Bus.h"

static std::string ClipboardFile() { return NativeHome() + "clipboard"; }

bool SetClipboardText(const std::string& text) { return ReplaceNative(ClipboardFile(), text); }

bool GetClipboardText(std::string& out) {
    std::string text;
    if (!ReadNative(ClipboardFile(), text) || text.empty()) return false;
    out = std::move(text);
    return true;
}
