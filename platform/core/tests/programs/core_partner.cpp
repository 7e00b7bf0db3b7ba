// A second program for tests of what programs do to each other: core_partner <verb> <arguments>.
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Threads.h"

#include <cstdio>
#include <cstdlib>

int main(int argc, char** argv) {
    const std::string verb = argc > 1 ? argv[1] : "", name = argc > 2 ? argv[2] : "";
    const auto say = [](const std::string& text) {
        std::puts(text.c_str());
        std::fflush(stdout);
    };
    if (verb == "arguments") {
        for (const std::string& arg : CommandArgs()) say("[" + arg + "]");
        say(CommandLineText() + " show " + std::to_string(StartShow()));
        return 7;
    }
    if (verb == "hold") { // the named mutex, until killed
        CMutex mutex(name);
        say(mutex.Lock() ? "locked" : "not locked");
        CEvent().Wait(INFINITE);
    }
    if (verb == "memory") {
        CSharedMemory memory(name, 0);
        if (!memory.Data()) return 1;
        say(static_cast<const char*>(memory.Data()));
        return 0;
    }
    if (verb == "leave") { // a program that runs on
        CProcess loop;
        if (!loop.Start({.commandLine = "core_partner loop"})) return 1;
        say(std::to_string(loop.Id()));
        return 0;
    }
    if (verb == "loop") {
        CCoreApplication application(argc, argv);
        return RunLoop();
    }
    return 100;
}
