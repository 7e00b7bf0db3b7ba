// `suite object` with a script, as a process beside the test.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/Shell.h"

class ObjectScript {
public:
    explicit ObjectScript(const std::string& lines) {
        const std::string path = TempFile("script");
        if (WriteWholeFile(path, lines))
            m_process.Start({.commandLine = Format("/bin/sh -c \"exec %s object < %s\"", Quoted(InstallFolder() + "suite"), Quoted(path)),
                             .output = true});
    }
    ~ObjectScript() { Kill(); }

    bool Await(const std::string& text) {
        return PumpFor(30000, [&] { return Output().find(text) != std::string::npos; });
    }
    const std::string& Finish() {
        PumpFor(60000, [&] { return m_process.ExitCode() != CProcess::kStillRunning; });
        return Output();
    }
    void Kill() { m_process.Terminate(); }
    int ExitCode() { return m_process.ExitCode(); }
    const std::string& Output() { return m_output += m_process.ReadAvailable(); }

private:
    CProcess m_process;
    std::string m_output;
};
