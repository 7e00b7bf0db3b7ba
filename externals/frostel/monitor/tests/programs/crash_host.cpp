// A host of the crash monitor that does what its arguments say, one after the other.
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"

#include <barrier>
#include <cstdio>
#include <malloc.h>
#include <sys/mman.h>
#include <sys/resource.h>

// The tests look for these names in stacks.
#define FAILS [[gnu::noipa, gnu::no_sanitize("address", "undefined")]]

static const FrostelClient::Entries& Monitor() { return FrostelClient::Instance().entries; }
static int* volatile s_null = nullptr;
static volatile int s_zero = 0, s_one = 1;

FAILS void WriteToNull() { *s_null = 1; }
FAILS void ReadBehindFile() { s_zero = *static_cast<char*>(mmap(nullptr, 4096, PROT_READ, MAP_SHARED, memfd_create("empty", 0), 0)); }
FAILS void DivideByZero() { s_zero = s_one / s_zero; }
FAILS void RunIllegal() { __builtin_trap(); }
FAILS void CallAbort() { std::abort(); }
FAILS void ThrowOut() { throw std::runtime_error("nobody catches this"); }
FAILS void FailCheck() {
    E_ASSERT(s_zero == 1);
    s_zero = 0; // a last call would leave no frame in an optimised build
}

FAILS void Recurse() {
    volatile char room[512];
    room[0] = 0;
    if (s_one) Recurse();
    s_zero = room[0];
}

struct Abstract {
    FAILS Abstract() { CallPure(); }
    FAILS void CallPure() {
        Pure();
        s_zero = 0;
    }
    virtual void Pure() = 0;
};
struct Concrete : Abstract {
    void Pure() override {}
};

// The allocator follows the links of a free block while it holds its lock.
FAILS void SpoilHeap() {
    constexpr size_t kTooLargeForThreadCache = 5000;
    void* volatile block = malloc(kTooLargeForThreadCache);
    [[maybe_unused]] void* volatile fence = malloc(kTooLargeForThreadCache);
    free(block);
    for (int link = 0; link < 2; ++link) static_cast<volatile uintptr_t*>(block)[link] = 8;
    for (;;) block = malloc(2 * kTooLargeForThreadCache);
}

static std::barrier s_together(2);
FAILS void FirstOfTwo() {
    s_together.arrive_and_wait();
    *s_null = 1;
}
FAILS void SecondOfTwo() {
    s_together.arrive_and_wait();
    *s_null = 2;
}

FAILS void HoldSecrets() {
    const std::string secret = Environment("MARKED");
    volatile char narrow[64] = {};
    volatile char16_t wide[64] = {};
    for (size_t i = 0; i < secret.size(); ++i) {
        narrow[i] = secret[i];
        wide[i] = secret[i];
    }
    *s_null = narrow[0] + wide[0];
}

static int64_t Hangs() {
    int64_t hangs = 0;
    FrostelClient::Instance().GetParameterValue("hangsCount", &hangs);
    return hangs;
}

FAILS void StandStill() {
    while (!FileExists(From16(Monitor().GetWorkingFolder()) + "snapshot1.dmp")) Sleep(50);
    std::puts(Hangs() > 0 ? "counted" : "overlooked");
    std::fflush(stdout);
    Sleep(INFINITE);
}

static void OnThread(void (*body)()) {
    CThread thread;
    thread.Start([body] {
        body();
        return 0;
    });
    thread.Abandon();
}

static void Say(const char* text) {
    std::puts(text);
    std::fflush(stdout);
}

// Another thread stays inside GenerateAssert, in an event callback.
static void EnterExport() {
    static CEvent inside;
    Monitor().AddEventCallback([](int32_t code, const char16_t*) {
        if (code != FrostelClient::kAssertionEvent) return;
        inside.Set();
        Sleep(INFINITE);
    });
    OnThread(FailCheck);
    inside.Wait(INFINITE);
}

static void AddContent() {
    Monitor().AddCustomRegistryKey(u" HKCU\\Software\\Shown ;nonsense");
    Monitor().AddCustomFileCallback([] { return u""; });
    Monitor().AddCustomFileCallback([] {
        static const std::u16string names = To16(TempFolder() + "Extra.TXT; " + TempFolder() + "layout.pg;/missing");
        E_LOG("from a callback");
        return names.c_str();
    });
}

static void HangWithWindow() {
    CMsgWnd window;
    window.CreateMessageWindow("Host", "");
    PublishWindow({window.m_hWnd, "Host", ""});
    PostFunction(StandStill);
    RunLoop();
}

static void FillDisk() {
    constexpr rlimit kRoom = {20000, 20000};
    setrlimit(RLIMIT_FSIZE, &kRoom);
}

static const std::map<std::string, void (*)()> kActions = {
    {"null", WriteToNull},
    {"bus", ReadBehindFile},
    {"divide", DivideByZero},
    {"illegal", RunIllegal},
    {"abort", CallAbort},
    {"throw", ThrowOut},
    {"pure", [] { Concrete(); }},
    {"overflow", Recurse},
    {"overflow-thread", [] { OnThread(Recurse); }},
    {"heap", SpoilHeap},
    {"two",
     [] {
         OnThread(SecondOfTwo);
         FirstOfTwo();
     }},
    {"secrets", HoldSecrets},
    {"in-export", EnterExport},
    {"crashing-callback", [] { Monitor().AddEventCallback([](int32_t, const char16_t*) { WriteToNull(); }); }},
    {"endless-callback", [] { Monitor().AddEventCallback([](int32_t, const char16_t*) { Sleep(INFINITE); }); }},
    {"content", AddContent},
    {"check", FailCheck},
    {"fragile-static", [] { std::atexit(WriteToNull); }},
    {"log", [] { E_LOG("price of %s\n", "XYZ"); }},
    {"bad-pointer", [] { Monitor().WriteToLog(Monitor().DefineLog(u"bad", 4), nullptr, 0, u"", u"", 0, reinterpret_cast<char16_t*>(8)); }},
    {"hang", HangWithWindow},
    {"full-disk", FillDisk},
    {"cleanup", [] { FrostelClient::Instance().CleanupOutdatedReports(); }},
    {"say", [] { Say("going on"); }},
    {"wait", [] { Sleep(INFINITE); }},
};

int main(int argc, char** argv) {
    const CCoreApplication application(argc, argv);
    FrostelClient::Instance().InstallCheckHook();
    Monitor().SetSessionID(u"{the \"session\"}");
    for (int i = 1; i < argc; ++i) kActions.at(argv[i])();
}
