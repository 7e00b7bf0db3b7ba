// Lets an application object of the toolkit carry the suite's messages: before the loop dispatches input, everything posted
// up to then is delivered. A program with windows runs on LoopApplication<QApplication>, one without on CCoreApplication.
#pragma once
#include <QCoreApplication>

// Stands around the dispatch of one event.
class EventTurn {
public:
    EventTurn(QObject* receiver, QEvent* event);
    ~EventTurn();
    EventTurn(const EventTurn&) = delete;
    EventTurn& operator=(const EventTurn&) = delete;
    bool IsSwallowed() const { return m_swallowed; } // the messages before it have made the event void

private:
    int m_outerLevel = -1;
    bool m_swallowed = false;
};

void StartGuiLoop();                 // from now on the toolkit's loop of this thread serves its messages and timers
void EndGuiLoop();                   // what is still in line is dropped
void SetLoopEndCall(void (*call)()); // for the bus, which must end while the loop still answers its thread
bool IsPressWaiting();               // a key or click comes right behind the message that is being handled
bool IsLoopIdle();                   // nothing posted, sent or pending in the toolkit's queues
void ReportHandlerException();

template <class Toolkit> class LoopApplication : public Toolkit {
public:
    LoopApplication(int& argc, char** argv) : Toolkit(argc, argv) { StartGuiLoop(); }
    ~LoopApplication() override { EndGuiLoop(); }

    bool notify(QObject* receiver, QEvent* event) override {
        EventTurn turn(receiver, event);
        if (turn.IsSwallowed()) return true;
        try {
            return Toolkit::notify(receiver, event);
        } catch (...) { // must not travel through the toolkit's frames
            ReportHandlerException();
            return true;
        }
    }
};
