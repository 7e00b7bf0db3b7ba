// What the report program does for one host.
#pragma once
#include "externals/frostel/common/ReportProgram.h"
#include "externals/frostel/common/Sessions.h"

namespace frostel {

class Reporter {
public:
    explicit Reporter(MonitorSettings settings);

    ReportResult ReportCrash(SessionState state, const std::vector<std::string>& registryKeys); // and ends the host's session
    ReportResult CheckEarlierSessions();
    ReportResult AskAboutAssertion(const std::string& message);

private:
    bool CrashReport(SessionState& state, const std::vector<std::string>& registryKeys);
    void RemovePageFiles();
    std::optional<std::string> Pack(const std::vector<std::string>& folders, bool mayShow);
    bool DeliverReport(const std::string& archive, const std::string& text, bool afterRestart);
    bool Upload(const std::string& archive, bool afterRestart);
    void TellFailure(const std::string& text, bool mayShow);
    bool IsSilent(bool afterRestart) const { return !m_settings.guiAllowed || (afterRestart && m_settings.silentReport); }

    const MonitorSettings m_settings;
    EventLogs m_logs{m_settings};
};

} // namespace frostel
