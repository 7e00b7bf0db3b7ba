// The GUI thread's loop is the toolkit's. A helper object brings it round to the thread's line of messages.
#include "platform/core/loop/LoopApplication.h"

#include "platform/core/include/Process.h"
#include "platform/core/loop/Listeners.h"
#include "platform/core/loop/ThreadLine.h"
#include "platform/core/system/ProcessStart.h"

#include <QAbstractEventDispatcher>
#include <QBasicTimer>
#include <QEventLoop>
#include <QPointer>
#include <QThread>
#include <QTimer>

#include <algorithm>
#include <atomic>
#include <clocale>

using std::chrono::steady_clock;

namespace {

const auto kWake = QEvent::Type(QEvent::registerEventType());
const auto kIdle = QEvent::Type(QEvent::registerEventType());
constexpr int kStopEvery = 10; // ms between two questions whether a pump may stop

class GuiLoop : public QObject, public ThreadLoop {
public:
    explicit GuiLoop(ThreadLine& line) : m_line(line) {
        connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this, [this] { RanEmpty(); });
        m_line.SetLoop(this);
    }
    ~GuiLoop() override { m_line.SetLoop(nullptr); }

    void Wake() override { QCoreApplication::postEvent(this, new QEvent(kWake)); }
    void TimersChanged() override;
    int Run() override;
    bool PumpFor(DWORD ms, const std::function<bool()>& stop) override;
    void Quit(int code) override { QCoreApplication::exit(code); }

    void Before(QObject* receiver, QEvent* event, bool& swallowed);
    void EventCame(QEvent::Type type);
    bool IsEmpty() const;

    ThreadLine& m_line;
    QThread* const m_thread = QThread::currentThread();
    int m_level = 0;      // of the loop whose event is being handled
    uint64_t m_turns = 0; // events that loops have dispatched
    int m_pressLevel = 0; // of the loop in which a key or click waits for the messages before it

private:
    bool event(QEvent* event) override;
    void timerEvent(QTimerEvent*) override;
    void RanEmpty();

    QBasicTimer m_timer;
    Timers::Time m_armedFor = Timers::Time::max();
    bool m_pressSwallowed = false;
    bool m_idleDue = true;
};

GuiLoop* s_loop = nullptr;
std::function<void()> s_idleHandler;
Listeners<void()> s_idleHooks;

bool IsInput(QEvent::Type type) {
    switch (type) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::NonClientAreaMouseButtonPress:
    case QEvent::NonClientAreaMouseButtonRelease:
    case QEvent::NonClientAreaMouseButtonDblClick:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::ShortcutOverride:
    case QEvent::Wheel:
    case QEvent::ContextMenu: return true;
    default: return false;
    }
}

bool GuiLoop::IsEmpty() const { return m_line.IsEmpty() && !QAbstractEventDispatcher::instance()->hasPendingEvents(); }

void GuiLoop::EventCame(QEvent::Type type) {
    ++m_turns;
    m_line.TookMessage();
    if (type != QEvent::Timer && type != QEvent::Paint && type != QEvent::UpdateRequest && type != kIdle) m_idleDue = true;
}

void GuiLoop::Before(QObject* receiver, QEvent* event, bool& swallowed) {
    const QEvent::Type type = event->type();
    if (std::exchange(m_pressSwallowed, false) && type == QEvent::MouseButtonDblClick) { // comes right behind its press
        swallowed = true;
        return;
    }
    // A message may open a dialog. The toolkit's own work would stand still under it, and where a window is being activated the toolkit
    // goes on with that one, though it may have been deleted meanwhile.
    if (!IsInput(type) || m_line.IsEmpty()) return;
    const QPointer<QObject> stillThere = receiver;
    const uint64_t turns = m_turns;
    m_pressLevel = type == QEvent::KeyPress || type == QEvent::MouseButtonPress ? m_level : 0;
    m_line.DeliverPosted();
    m_pressLevel = 0;
    // A message may have opened a dialog over the place of a click.
    swallowed = !stillThere || m_turns != turns;
    m_pressSwallowed = swallowed && type == QEvent::MouseButtonPress;
}

bool GuiLoop::event(QEvent* event) {
    if (event->type() == kWake) {
        m_line.LoopCame();
        m_line.DeliverPosted();
        return true;
    }
    if (event->type() == kIdle) {
        if (s_idleHandler && m_line.IsEmpty()) s_idleHandler();
        s_idleHooks.Walk([this](const auto& hook) { return m_line.IsEmpty() && (hook(), true); });
        return true;
    }
    return QObject::event(event);
}

// The handler runs from an event of its own: from inside this signal a nested loop could lose the wake-up of the outer one.
void GuiLoop::RanEmpty() {
    m_line.WaitsForMessages();
    if (!m_idleDue || !IsEmpty()) return;
    m_idleDue = false;
    ReportFirstIdle();
    if (s_idleHandler || !s_idleHooks.IsEmpty()) QCoreApplication::postEvent(this, new QEvent(kIdle), Qt::LowEventPriority - 1);
}

void GuiLoop::timerEvent(QTimerEvent*) {
    m_timer.stop(); // it repeats, and nothing would stop it once the last timer has been killed
    m_armedFor = Timers::Time::max();
    TimersChanged(); // posted messages come before the first tick, and may run a loop of their own
    m_line.TickTimers();
}

// The toolkit doesn't tick a timer inside its own handler. Started anew it is another timer to it, so nested loops get their ticks.
void GuiLoop::TimersChanged() {
    const Timers::Time due = m_line.NextTimer();
    if (due == m_armedFor) return;
    m_armedFor = due;
    if (due == Timers::Time::max()) return m_timer.stop();
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(due - steady_clock::now()).count();
    m_timer.start(int(std::clamp<int64_t>(left, 0, INT32_MAX)), Qt::PreciseTimer, this);
}

int GuiLoop::Run() {
    if (m_thread->loopLevel()) {
        QEventLoop().exec();
        return m_line.quitCode;
    }
    // Only a main loop that runs and ends lets the toolkit forget an earlier quit.
    if (m_line.quitting)
        QMetaObject::invokeMethod(
            this, [this] { Quit(m_line.quitCode); }, Qt::QueuedConnection);
    QCoreApplication::exec();
    m_line.quitting = false;
    return m_line.quitCode;
}

bool GuiLoop::PumpFor(DWORD ms, const std::function<bool()>& stop) {
    QEventLoop loop;
    QTimer end, ask;
    if (ms != INFINITE) {
        end.setTimerType(Qt::PreciseTimer);
        end.setSingleShot(true);
        connect(&end, &QTimer::timeout, &loop, [&loop] { loop.exit(0); });
        end.start(int(std::min<DWORD>(ms, INT32_MAX)));
    }
    if (stop) {
        const int level = m_thread->loopLevel() + 1;
        auto stopWhenTold = [this, &loop, &stop, level] {
            if (m_thread->loopLevel() == level && loop.isRunning() && stop()) loop.exit(1);
        };
        connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, &loop, stopWhenTold);
        connect(&ask, &QTimer::timeout, &loop, stopWhenTold);
        ask.start(kStopEvery);
    }
    return loop.exec() == 1 && !m_line.quitting;
}

} // namespace

EventTurn::EventTurn(QObject* receiver, QEvent* event) {
    GuiLoop* loop = s_loop;
    if (!loop || QThread::currentThread() != loop->m_thread) return; // the toolkit has threads of its own
    const int level = loop->m_thread->loopLevel();
    if (level <= loop->m_level) return; // sent by a handler, not dispatched by a loop
    m_outerLevel = std::exchange(loop->m_level, level);
    loop->EventCame(event->type());
    loop->Before(receiver, event, m_swallowed);
}

EventTurn::~EventTurn() {
    if (m_outerLevel >= 0 && s_loop) s_loop->m_level = m_outerLevel;
}

void StartGuiLoop() {
    std::setlocale(LC_NUMERIC, "C");             // the toolkit has taken the user's, and stored numbers need their point
    s_loop = new GuiLoop(ThreadLine::Current()); // also lets the waits of this thread serve it
}

static std::atomic<void (*)()> s_endCall = nullptr;
void SetLoopEndCall(void (*call)()) { s_endCall = call; }

void EndGuiLoop() {
    if (const auto call = s_endCall.load()) call();
    delete std::exchange(s_loop, nullptr);
    ThreadLine::Gui().DropAll();
}

bool IsPressWaiting() { return s_loop && s_loop->m_pressLevel && s_loop->m_pressLevel == s_loop->m_thread->loopLevel(); }
bool IsLoopIdle() { return !s_loop || s_loop->IsEmpty(); }

void SetIdleHandler(std::function<void()> handler) { s_idleHandler = std::move(handler); }
int AddIdleHook(std::function<void()> hook) { return s_idleHooks.Add(std::move(hook)); }
void RemoveIdleHook(int id) { s_idleHooks.Remove(id); }

struct CCoreApplication::Impl {
    Impl(int argc, char** argv) : count(argc), application(count, argv) {}
    int count; // the toolkit keeps a reference
    LoopApplication<QCoreApplication> application;
};

CCoreApplication::CCoreApplication(int argc, char** argv) {
    SetCommandArgs(argc, argv);
    m_impl = std::make_unique<Impl>(argc, argv);
}
CCoreApplication::~CCoreApplication() = default;
