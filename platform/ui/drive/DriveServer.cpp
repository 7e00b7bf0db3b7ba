#include "platform/ui/drive/DriveServer.h"

#include "platform/core/include/Bus.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/dialogs/DialogEngine.h"
#include "platform/ui/drawing/ReadableCanvas.h"
#include "platform/ui/drive/Screen.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/window/Gallery.h"

namespace {

using Words = std::vector<std::string>;

std::string Lines(const Words& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\n";
    return text;
}
std::string Done(bool done) { return done ? "done" : "failed"; }
UINT Number(const std::string& text) { return UINT(ParseInt(text)); }

// Verbs that begin with a window get it as their first word: its class, dialog number or handle.
struct Verb {
    const char* name;
    size_t words;
    bool window;
    std::string (*run)(CWnd* window, const Words& words);
};
constexpr Verb kVerbs[] = {
    {"windows", 0, false, [](CWnd*, const Words&) { return Lines(drive::Windows()); }},
    {"screen", 0, false, [](CWnd*, const Words&) { return Lines(drive::Screen()); }},
    {"controls", 1, true, [](CWnd* window, const Words&) { return Lines(drive::Controls(window->m_hWnd)); }},
    {"get", 2, true, [](CWnd* window, const Words& w) { return drive::Get(*window, Number(w[1])); }},
    {"set", 3, true, [](CWnd* window, const Words& w) { return Done(drive::Set(*window, Number(w[1]), w[2])); }},
    {"click", 2, true, [](CWnd* window, const Words& w) { return Done(drive::Click(*window, Number(w[1]))); }},
    {"select", 3, true, [](CWnd* window, const Words& w) { return Done(drive::Select(*window, Number(w[1]), w[2])); }},
    {"answer", 2, false, [](CWnd*, const Words& w) { return Done(drive::AnswerBox(w[0], ParseInt(w[1]))); }},
    {"key", 1, false, [](CWnd*, const Words& w) { return drive::Key(w[0]), Done(true); }},
    {"mouse", 4, true,
     [](CWnd* window, const Words& w) {
         return drive::Mouse(*window, w[1], {ParseInt(w[2]), ParseInt(w[3])}), Done(true);
     }},
    {"command", 1, false, [](CWnd*, const Words& w) { return drive::Command(Number(w[0])), Done(true); }},
    {"menu", 1, false, [](CWnd*, const Words& w) { return Lines(drive::Menu(Number(w[0]))); }},
    {"update", 1, false, [](CWnd*, const Words& w) { return drive::Update(Number(w[0])); }},
    {"picture", 1, false, [](CWnd*, const Words& w) { return Done(drive::Picture(w[0], w.size() > 1 ? drive::Find(w[1]) : nullptr)); }},
    {"keep-menus", 0, false,
     [](CWnd*, const Words&) {
         drive::KeepMenus();
         return Done(gallery::IsOpen());
     }},
    {"close", 0, false, [](CWnd*, const Words&) { return Done(drive::CloseDialog()); }},
    {"shown", 1, false, [](CWnd*, const Words& w) { return Done(drive::Find(w[0]) != nullptr); }},
    {"pixel", 3, true,
     [](CWnd* window, const Words& w) {
         return Format("%06X", drive::Pixel(*window, {ParseInt(w[1]), ParseInt(w[2])}));
     }},
};

std::string Answer(const std::string& request) {
    Words words = Split(request, '\t');
    const std::string name = words[0];
    words.erase(words.begin());
    for (const Verb& verb : kVerbs) {
        if (name != verb.name) continue;
        if (words.size() < verb.words) return "too few words";
        if (verb.window && DialogEngine::IsOneEnding()) return "a dialog is still closing"; // no user is that quick
        CWnd* window = verb.window ? drive::Find(words[0]) : nullptr;
        if (verb.window && !window) return "no such window";
        return verb.run(window, words);
    }
    return "no such verb";
}

} // namespace

void StartDriveServer() {
    if (Environment("RAVOLT_DRIVE").empty()) return;
    ReadableCanvas::KeepTexts();
    ServeRequests("drive", Answer);
}
