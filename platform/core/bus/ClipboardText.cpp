// The clipboard's text lies in the suite folder, so another program can read it while this one still waits for its answer.
#include "platform/core/files/Native.h"
#include "platform/core/include/Bus.h"

#include <mutex>

static std::mutex s_lock;
static std::function<void(const std::string&)> s_toDesktop;

static std::string ClipboardFile() { return NativeHome() + "clipboard"; }

bool SetClipboardText(const std::string& text) {
    if (!ReplaceNative(ClipboardFile(), text)) return false;
    std::function<void(const std::string&)> toDesktop;
    {
        std::lock_guard guard(s_lock);
        toDesktop = s_toDesktop;
    }
    if (toDesktop) toDesktop(text);
    return true;
}

bool GetClipboardText(std::string& out) {
    std::string text;
    if (!ReadNative(ClipboardFile(), text) || text.empty()) return false;
    out = std::move(text);
    return true;
}

void SetClipboardLink(std::function<void(const std::string&)> toDesktop) {
    std::lock_guard guard(s_lock);
    s_toDesktop = std::move(toDesktop);
}
