#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/core/loop/ThreadLine.h"

#include <cstdio>
#include <mutex>

struct Screen {
    std::mutex lock;
    ScreenServices services;
    static Screen& Instance() {
        static auto& instance = *new Screen;
        return instance;
    }
};

void SetScreenServices(ScreenServices services) {
    Screen& screen = Screen::Instance();
    std::lock_guard lock(screen.lock);
    screen.services = std::move(services);
}

static ScreenServices Services() {
    Screen& screen = Screen::Instance();
    std::lock_guard lock(screen.lock);
    return screen.services;
}

// Waits for it, and answers what is sent to the calling thread meanwhile.
static LRESULT OnGuiThread(std::function<LRESULT()> function) {
    if (IsGuiThread()) return function();
    ThreadLine::Sent message;
    message.function = std::move(function);
    return ThreadLine::Gui().SendAndWait(std::move(message));
}

static int DefaultAnswer(UINT type) {
    static constexpr int kButtons[][3] = {{IDOK},        {IDOK, IDCANCEL},   {IDABORT, IDRETRY, IDIGNORE}, {IDYES, IDNO, IDCANCEL},
                                          {IDYES, IDNO}, {IDRETRY, IDCANCEL}};
    const UINT kind = type & 15, button = type >> 8 & 3;
    const int answer = kind < std::size(kButtons) && button < 3 ? kButtons[kind][button] : 0;
    return answer ? answer : IDOK;
}

int AfxMessageBox(const std::string& text, UINT type, const std::string& caption) {
    const auto show = Services().messageBox;
    if (!show) {
        std::fprintf(stderr, "%s%s%s\n", ToUtf8(caption).c_str(), caption.empty() ? "" : ": ", ToUtf8(text).c_str());
        return DefaultAnswer(type);
    }
    const int answer = int(OnGuiThread([&] { return show(text, type, caption); }));
    return answer ? answer : DefaultAnswer(type); // nobody shows it any more while the program ends
}

std::vector<DisplayDetails> Displays() {
    std::vector<DisplayDetails> list;
    if (const auto displays = Services().displays) OnGuiThread([&] { return list = displays(), 1; });
    return list;
}

void MessageBeep(UINT type) {
    const auto beep = Services().beep;
    if (!beep) return;
    if (IsGuiThread())
        beep(type);
    else
        PostFunction([beep, type] { beep(type); });
}
