// Writes a dump of the process that the crash monitor names, and one line about it to standard output.
#include "outside/trandle/Arguments.h"
#include "outside/trandle/CoreFile.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

using namespace trandle;

static int Fail(const std::string& what, int error) {
    std::printf("No dump: %s: %s\n", what.c_str(), std::strerror(error));
    return 1;
}

// A process has one tracer at a time, and one of its threads may crash while the failed check of another is being dumped.
static void AwaitOtherHelpers(const std::string& dumpFile) {
    const int folder = open((dumpFile.substr(0, dumpFile.rfind('/') + 1) + ".").c_str(), O_RDONLY | O_DIRECTORY);
    if (folder >= 0) flock(folder, LOCK_EX); // held until this program ends
}

int main(int count, char** words) {
    if (count != kArgumentCount + 1) {
        std::puts("trandle is the crash monitor's helper and is started by it.");
        return 2;
    }
    const std::vector<std::string> arguments(words + 1, words + count);
    const auto number = [&](Argument argument) { return std::strtoull(arguments[argument].c_str(), nullptr, 16); };
    const std::string& path = arguments[kDumpFile];
    std::signal(SIGXFSZ, SIG_IGN); // a file at its limit is a full disk

    AwaitOtherHelpers(path);
    Target target(pid_t(number(kProcess)));
    if (const int error = target.Stop()) return Fail("the process cannot be traced", error);
    const Failure failure = {pid_t(number(kThread)), number(kSignalInfo), number(kContext)};
    const Contents contents = ChooseContents(target, failure, number(kDumpType) & kWithAllMemory);

    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC, S_IRUSR | S_IWUSR);
    if (file < 0) return Fail("cannot create " + path, errno);
    const std::string remark = arguments[kProduct] + " " + arguments[kVersion] + " " + arguments[kSession];
    if (const int error = WriteCoreFile(file, target, contents, remark)) {
        unlink(path.c_str()); // half a dump would only take the room that the rest of the report needs
        return Fail("cannot write " + path, error);
    }
    std::printf("Dump of %zu threads in %lld bytes written for session %s\n", contents.threads.size(),
                static_cast<long long>(lseek(file, 0, SEEK_CUR)), arguments[kSession].c_str());
    return 0;
}
