#include "platform/core/include/Dde.h"

#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"

namespace {

struct CountedText {
    std::string text;
    int uses = 0;
};
std::unordered_map<HSZ, CountedText> s_texts;
std::unordered_map<std::string, HSZ> s_handles; // by the text in capitals
HSZ s_lastHandle = 0;

} // namespace

UINT RegisterClipboardFormat(const std::string& name) { return RegisterWindowMessage("Clipboard format " + Upper(name)); }

HSZ DdeCreateStringHandle(std::string_view text) {
    if (text.empty()) return 0;
    HSZ& handle = s_handles[Upper(text)];
    if (!handle) {
        handle = ++s_lastHandle;
        s_texts[handle].text = text;
    }
    ++s_texts[handle].uses;
    return handle;
}

std::string DdeQueryString(HSZ handle, size_t most) {
    const auto found = s_texts.find(handle);
    return found == s_texts.end() ? "" : found->second.text.substr(0, most);
}

void DdeFreeStringHandle(HSZ handle) {
    const auto found = s_texts.find(handle);
    if (found == s_texts.end() || --found->second.uses > 0) return;
    s_handles.erase(Upper(found->second.text));
    s_texts.erase(found);
}
