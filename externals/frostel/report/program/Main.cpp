// Started by the crash monitor's library; ReportProgram.h has the command line.
#include "externals/frostel/common/ReportProgram.h"
#include "externals/frostel/report/Reporter.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/WinApp.h"

#include <csignal>

using namespace frostel;

namespace {

using Details = std::span<const std::string>;

constexpr struct Task {
    std::string_view name;
    size_t details;
    ReportResult (*run)(Reporter& reporter, Details details);
} kTasks[] = {
    {kCrashTask, 3,
     [](Reporter& reporter, Details details) {
         return reporter.ReportCrash({.dumpFlags = uint32_t(ParseInt(details[0])), .archiveMade = details[1] == "1"},
                                     Split(details[2], ';', false));
     }},
    {kEarlierSessionsTask, 0, [](Reporter& reporter, Details) { return reporter.CheckEarlierSessions(); }},
    {kAssertionTask, 1, [](Reporter& reporter, Details details) { return reporter.AskAboutAssertion(details[0]); }},
};

class ReportApp : public CWinApp {
public:
    explicit ReportApp(std::function<int()> work) : CWinApp("Frostel"), m_work(std::move(work)) {}
    int Run() override { return m_work(); }

private:
    std::function<int()> m_work;
};

} // namespace

int main(int argc, char** argv) {
    enum { kTask, kHostProgram, kHostProcess, kFirstDetail };
    const std::vector<std::string> arguments = CommandArgs();
    const auto fits = [&](const Task& task) { return arguments.size() == kFirstDetail + task.details && arguments[kTask] == task.name; };
    const Task* const task = std::ranges::find_if(kTasks, fits);
    if (task == std::end(kTasks)) {
        PrintToStandardError("frostelreport belongs to the crash monitor and is started by it.\n");
        return kReportFailed;
    }
    const auto host = uint32_t(ParseInt(arguments[kHostProcess]));
    EndWithParent(host);
    std::signal(SIGXFSZ, SIG_IGN); // a file at its limit is a full disk
    const std::optional<MonitorSettings> settings = LoadSettings(arguments[kHostProgram], host);
    if (!settings) return kReportFailed;

    Reporter reporter(*settings);
    const auto work = [&] { return task->run(reporter, Details(arguments).subspan(kFirstDetail)); };
    if (!settings->guiAllowed || !HasDisplay()) {
        const CCoreApplication application(argc, argv);
        return work();
    }
    const ReportApp application(work);
    return RunApplication(argc, argv);
}
