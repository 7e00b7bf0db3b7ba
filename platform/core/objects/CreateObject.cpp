#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/core/objects/ClassRegistry.h"
#include "platform/core/objects/ObjectPeer.h"

#include <fcntl.h>
#include <unistd.h>

namespace {

constexpr DWORD kStartMs = 30000, kLookAgainMs = 20;

// A program that serves a class keeps an empty file of this name, followed by the number of its process.
std::string NotesOf(const std::string& classId) { return RunFolder() + "class." + classId + '.'; }

DispatchResult CreateIn(uint32_t process, const std::string& classId) {
    const auto peer = ObjectPeer::Of(process);
    const CVariant wanted(classId);
    return peer ? peer->Ask(ObjectCall::Create, 0, {&wanted, 1}, kStartMs) : DispatchResult::Failure("the program is not on the bus");
}

DispatchResult CreateInRunningOrNew(const std::string& program, const std::string& classId) {
    for (const FoundFile& note : FindFiles(NotesOf(classId) + '*')) {
        const auto process = uint32_t(ParseInt(note.name.substr(note.name.rfind('.') + 1)));
        if (DispatchResult made = CreateIn(process, classId)) return made;
        if (!ObjectPeer::Of(process)) DeleteFile(note.path); // it has crashed
    }

    CProcess started;
    if (!started.Start({.commandLine = Format("\"%s\" /Automation", program), .servesOthers = true}))
        return DispatchResult::Failure("cannot start " + program);
    const uint64_t begun = TickCount64();
    while (!started.Wait(kLookAgainMs)) {
        if (DispatchResult made = CreateIn(started.Id(), classId)) return made;
        if (TickCount64() - begun > kStartMs) return DispatchResult::Failure(program + " does not answer");
    }
    return DispatchResult::Failure(program + " has ended at once");
}

} // namespace

DispatchResult CreateObject(const std::string& id) {
    const std::string classId = ClassIdOf(id), program = classId.empty() ? "" : ProgramOfClass(classId);
    if (program.empty())
        return DispatchResult::Failure(Format("no class \"%s\" is registered; a program registers its classes when it is started", id));
    ObjectPeer::ServeRequestsOnce(); // the server finds this program on the bus, and sees there when it ends

    CMutex starting("object server " + PathTail(program)); // of two clients at once only one starts it
    const bool alone = starting.Lock(kStartMs);
    const DispatchResult made = CreateInRunningOrNew(program, classId);
    if (alone) starting.Unlock();
    return made;
}

void ServeClass(const std::string& classId, std::function<CVariant::Object()> make) {
    const std::string id = Upper(classId), note = NotesOf(id) + std::to_string(CurrentProcessId());
    if (!make) {
        ObjectPeer::Classes().erase(id);
        DeleteFile(note);
        return;
    }
    ObjectPeer::Classes()[id] = std::move(make);
    ObjectPeer::ServeRequestsOnce();
    if (CFile file; !file.Open(note, CFile::modeCreate | CFile::modeWrite))
        OutputDebugString("Clients will not find this program: " + note);
}

void LeaveStandardOutput() {
    const int nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
    if (nowhere < 0) return;
    dup2(nowhere, STDOUT_FILENO);
    dup2(nowhere, STDERR_FILENO);
    close(nowhere);
}
