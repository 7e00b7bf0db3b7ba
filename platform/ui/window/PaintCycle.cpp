#include "platform/ui/window/PaintCycle.h"

#include "platform/ui/include/Activity.h"
#include "platform/ui/include/ControlBar.h"
#include "platform/ui/window/SurfacePeer.h"

#include <QAbstractEventDispatcher>
#include <QBasicTimer>
#include <QCoreApplication>
#include <QEvent>

#include <algorithm>

namespace {

const auto kStep = QEvent::Type(QEvent::registerEventType());

class Stepper : public QObject {
public:
    // Posted messages are delivered before the step's event. When one of them opens a dialog, that event waits until the dialog has
    // gone, so the dialog's loop needs a step of its own.
    Stepper() {
        connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this, [this] {
            if (m_asked) m_timer.start(0, this);
        });
    }
    void Ask() {
        if (m_asked) return;
        m_asked = true;
        // Windows that paint in answer to their own paint must let timers and input through.
        if (m_running)
            m_timer.start(0, this);
        else
            QCoreApplication::postEvent(this, new QEvent(kStep));
    }
    void Run() {
        m_timer.stop();
        m_asked = false;
        m_running = true;
        std::vector<SurfacePeer*> turn;
        turn.swap(waiting);
        m_turn = &turn;
        for (size_t i = 0; i < turn.size(); ++i)
            if (turn[i]) turn[i]->PaintNow();
        for (SurfacePeer* peer : turn)
            if (peer) peer->ShowNow();
        if (std::ranges::any_of(turn, [](SurfacePeer* peer) { return peer && !dynamic_cast<CControlBar*>(&peer->Wnd()); })) NoteActivity();
        m_turn = nullptr;
        m_running = false;
    }
    void Forget(SurfacePeer* peer) {
        std::erase(waiting, peer);
        if (m_turn) std::replace(m_turn->begin(), m_turn->end(), peer, static_cast<SurfacePeer*>(nullptr));
    }
    bool IsRunning() const { return m_running; }
    std::vector<SurfacePeer*> waiting;

protected:
    bool event(QEvent* event) override {
        if (event->type() == kStep || event->type() == QEvent::Timer) {
            if (m_asked) Run();
            return true;
        }
        return QObject::event(event);
    }

private:
    QBasicTimer m_timer;
    std::vector<SurfacePeer*>* m_turn = nullptr;
    bool m_asked = false, m_running = false;
};

Stepper& TheStepper() {
    static Stepper& stepper = *new Stepper;
    return stepper;
}

} // namespace

void PaintCycle::Request(SurfacePeer& peer) {
    Stepper& stepper = TheStepper();
    if (std::find(stepper.waiting.begin(), stepper.waiting.end(), &peer) == stepper.waiting.end()) stepper.waiting.push_back(&peer);
    stepper.Ask();
}

void PaintCycle::Forget(SurfacePeer& peer) { TheStepper().Forget(&peer); }

void PaintCycle::RunNow() {
    if (!TheStepper().IsRunning()) TheStepper().Run();
}
