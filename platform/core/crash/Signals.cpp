// The signals of a crash, and the stacks on which they are handled.
#include "platform/core/bus/ProgramEntry.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Crash.h"

#include <atomic>
#include <csetjmp>
#include <csignal>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <ucontext.h>
#include <unistd.h>

namespace {

constexpr int kCrashSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP};

CrashHandlers s_handlers;
pid_t s_process = 0;
struct sigaction s_previous[std::size(kCrashSignals)];
std::atomic<bool> s_crashed = false;
std::atomic<int> s_tracingAllowed = 0;

// Other ways to reach a thread's variable may allocate.
[[gnu::tls_model("initial-exec")]] constinit thread_local sigjmp_buf* volatile s_guard = nullptr;

uintptr_t InstructionOf([[maybe_unused]] const ucontext_t& context) {
#if defined(__x86_64__)
    return uintptr_t(context.uc_mcontext.gregs[REG_RIP]);
#else
    return 0;
#endif
}

void OnSignal(int number, siginfo_t* info, void* context) {
    const auto& registers = *static_cast<const ucontext_t*>(context);
    const bool sentByProgram = info->si_code <= 0;
    if (s_guard && !sentByProgram) {
        pthread_sigmask(SIG_SETMASK, &registers.uc_sigmask, nullptr);
        siglongjmp(*s_guard, 1);
    }
    if (getpid() != s_process) { // a child between its fork and its new program
        signal(number, SIG_DFL);
        raise(number);
        return;
    }
    const auto thread = uint32_t(gettid());
    if (s_crashed.exchange(true)) {
        s_handlers.later(thread);
    } else {
        ProgramEntry::GiveUp();
        s_handlers.first({thread, info, context, InstructionOf(registers)});
    }
    Sleep(INFINITE);
}

class SignalStack {
public:
    SignalStack() {
        stack_t present{};
        if (sigaltstack(nullptr, &present) != 0 || !(present.ss_flags & SS_DISABLE)) return; // a sanitizer brings its own
        void* memory = mmap(nullptr, kSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0);
        if (memory == MAP_FAILED) return;
        m_memory = memory;
        const stack_t stack = {.ss_sp = memory, .ss_flags = 0, .ss_size = kSize};
        sigaltstack(&stack, nullptr);
    }
    ~SignalStack() {
        if (!m_memory || gettid() == getpid()) return; // the main thread still runs the destructors of the whole program
        const stack_t none = {.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
        sigaltstack(&none, nullptr);
        munmap(m_memory, kSize);
    }

private:
    static constexpr size_t kSize = 128 * 1024;
    void* m_memory = nullptr;
};

[[maybe_unused]] const SignalStack s_mainStack;

} // namespace

void PrepareSignalStack() { [[maybe_unused]] static thread_local const SignalStack stack; }

void InstallCrashHandlers(CrashHandlers handlers) {
    s_handlers = handlers;
    s_process = getpid();
    struct sigaction action {};
    action.sa_sigaction = OnSignal;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    // With all of them blocked, the system itself ends a process whose handler crashes.
    for (const int number : kCrashSignals) sigaddset(&action.sa_mask, number);
    for (size_t i = 0; i < std::size(kCrashSignals); ++i) sigaction(kCrashSignals[i], &action, &s_previous[i]);
}

void RemoveCrashHandlers() {
    for (size_t i = 0; i < std::size(kCrashSignals); ++i) sigaction(kCrashSignals[i], &s_previous[i], nullptr);
}

void WithOwnPlace(const std::function<void(const FailurePlace&)>& use) {
    ucontext_t context{};
    getcontext(&context);
    use({uint32_t(gettid()), nullptr, &context, InstructionOf(context)});
}

[[gnu::no_sanitize("address", "undefined")]] std::optional<std::u16string_view> GuardedText(const char16_t* text) {
    if (!text) return std::nullopt;
    sigjmp_buf unreadable;
    if (sigsetjmp(unreadable, 0)) {
        s_guard = nullptr;
        return std::nullopt;
    }
    s_guard = &unreadable;
    const volatile char16_t* const letters = text; // volatile keeps the reading between the two changes of the guard
    size_t length = 0;
    while (letters[length]) ++length;
    s_guard = nullptr;
    return std::u16string_view(text, length);
}

// Naming a tracer includes its descendants, so the permission stands before the helper has a number.
TracingAllowed::TracingAllowed() {
    ++s_tracingAllowed;
    prctl(PR_SET_PTRACER, getpid());
}

TracingAllowed::~TracingAllowed() {
    if (--s_tracingAllowed > 0) return;
    prctl(PR_SET_PTRACER, 0);
    if (s_tracingAllowed > 0) prctl(PR_SET_PTRACER, getpid()); // another thread came in between
}

void PrintToStandardError(std::string_view text) {
    if (write(STDERR_FILENO, text.data(), text.size()) < 0) return;
}
