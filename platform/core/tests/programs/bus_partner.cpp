// One of two programs that work with each other: bus_partner <own title> [<title of the partner>].
// Without a partner it shows a window and answers until it is told to end; with one it looks for that window, hands texts over and
// ends with 0 when all came back as sent.
#include "platform/core.h"
#include "platform/core/include/BusFilter.h"
#include "platform/core/include/Crash.h"

#include <csignal>
#include <cstdio>

namespace {

enum : UINT { kAtom = WM_USER + 1, kClipboard, kSetting, kAskBack, kEnd, kCrash };
constexpr char kClass[] = "BusPartner", kSection[] = "Software\\BusPartner";
const std::string kTexts[] = {"AAPL", " blanks at both ends ", "one & two\r\nthree\ttabs", "\"quotes\"",
                              "100% = \xA3"
                              "5"};

bool HasLineEnd(const std::string& text) { return text.find_first_of("\r\n") != std::string::npos; }

class Partner : public CMsgWnd {
public:
    explicit Partner(const std::string& title) {
        CreateMessageWindow(kClass, title.c_str());
        PublishWindow({m_hWnd, kClass, title});
        OnMessage(kAtom, &Partner::OnAtom);
        OnMessage(kClipboard, &Partner::OnClipboard);
        OnMessage(kAskBack, &Partner::OnAskBack);
        OnMessage(kEnd, &Partner::OnEnd);
        OnMessage(kCrash, &Partner::OnCrash);
    }
    ~Partner() override { WithdrawWindow(m_hWnd); }

private:
    LRESULT OnAtom(WPARAM, LPARAM atom) { return Keep(GlobalGetAtomName(WORD(atom))); }
    LRESULT OnClipboard(WPARAM, LPARAM) { // the sender is still inside its SendMessage
        std::string text;
        return GetClipboardText(text) && Keep(text);
    }
    LRESULT Keep(const std::string& text) { // where the other program reads it
        CRegKey key;
        const bool kept = key.Create(kRegUser, kSection) && key.SetText("Text", text) == kRegOk;
        return kept && (HasLineEnd(text) || WritePrivateProfileString("Partner", "Text", text, "partner.ini"));
    }
    LRESULT OnAskBack(WPARAM depth, LPARAM) { // each program asks the other from within its handler
        if (!depth) return 100;
        const HWND other = Other();
        return other ? ::SendMessage(other, kAskBack, depth - 1) + 1 : 0;
    }
    LRESULT OnEnd(WPARAM code, LPARAM) {
        PostQuitMessage(int(code));
        return 0;
    }
    LRESULT OnCrash(WPARAM, LPARAM) { // and stands still, as with an open report
        InstallCrashHandlers({.first = [](const FailurePlace&) {}});
        raise(SIGSEGV);
        return 1;
    }
    HWND Other() const {
        for (HWND window : EnumWindows(kClass))
            if (window != m_hWnd) return window;
        return 0;
    }
};

int failures = 0;
void Expect(bool good, const char* what, const std::string& text = "") {
    if (good) return;
    ++failures;
    std::printf("failed: %s '%s'\n", what, text.c_str());
}

void WorkWith(HWND partner, Partner& own) {
    for (const std::string& text : kTexts) {
        const WORD atom = GlobalAddAtom(text);
        Expect(SendMessage(partner, kAtom, 0, atom) == 1, "atom", text);
        GlobalDeleteAtom(atom);
        CRegKey key;
        std::string back;
        Expect(key.Open(kRegUser, kSection) && key.GetText("Text", back) && back == text, "registry", text);
        Expect(GlobalGetAtomName(atom).empty(), "atom is gone", text);

        Expect(SetClipboardText(text) && SendMessage(partner, kClipboard) == 1, "clipboard", text);
        if (!HasLineEnd(text)) Expect(GetPrivateProfileString("Partner", "Text", "", 0, "partner.ini") == text, "ini file", text);
    }
    Expect(SendMessage(partner, kAskBack, 8) == 108, "asking each other");
    Expect(own.SendMessage(kAskBack, 0) == 100, "own window");
    Expect(SendMessage(partner, WM_USER + 99) == 0, "unknown message");
}

} // namespace

int main(int argc, char** argv) {
    CCoreApplication application(argc, argv);
    TakeFromBus({kAtom, kClipboard, kSetting, kAskBack, kEnd, kCrash});
    Partner window(argc > 1 ? argv[1] : "");
    if (argc < 3) return RunLoop();
    HWND partner = 0;
    PumpFor(10000, [&] { return (partner = FindWindow(kClass, argv[2])) != 0; });
    Expect(partner != 0, "no partner", argv[2]);
    if (partner) WorkWith(partner, window);
    PostMessage(partner, kEnd, 5);
    return failures ? 1 : 0;
}
