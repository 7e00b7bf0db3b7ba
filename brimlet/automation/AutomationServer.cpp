#include "brimlet/automation/AutomationServer.h"

#include "brimlet/automation/GlimberObject.h"
#include "brimlet/base/NewsProgram.h"

constexpr UINT kFirstClientMs = 30000; // the client that has started the program may have died before it asked
constexpr UINT kSoonMs = 50;

AutomationServer::AutomationServer(NewsProgram& program) : m_program(program) {
    for (const ObjectClass& each : ObjectClasses())
        ServeClass(each.classId, [this, &each] {
            // A release is heard while the document waits for the answer to an event, so it is never ended on the spot.
            const auto released = [this] { SweepIn(kSoonMs); };
            return m_objects.emplace_back(std::make_shared<GlimberObject>(each, m_program.Documents().TemplateOf(each.kind), released));
        });
    SweepIn(kFirstClientMs);
}

AutomationServer::~AutomationServer() {
    StopServing();
    KillThreadTimer(m_timer);
    for (const auto& object : m_objects) object->End();
}

void AutomationServer::StopServing() {
    for (const ObjectClass& each : ObjectClasses()) ServeClass(each.classId, {});
}

void AutomationServer::SweepIn(UINT ms) {
    KillThreadTimer(m_timer);
    m_timer = SetThreadTimer(ms, [this] {
        KillThreadTimer(std::exchange(m_timer, 0));
        Sweep();
    });
}

void AutomationServer::Sweep() {
    for (const auto& object : std::vector(m_objects)) {
        if (!object->IsReleased()) continue;
        if (object->IsBusy()) {
            if (!m_program.IsUserInControl()) CancelTopDialog(); // nobody waits for its result any more
            SweepIn(kSoonMs);
        } else {
            std::erase(m_objects, object);
            object->End();
        }
    }
    EndIfUnused();
}

void AutomationServer::EndIfUnused() {
    if (HasObjects() || m_program.IsUserInControl()) return;
    StopServing(); // a client that comes now starts the program anew
    PostQuitMessage(0);
}
