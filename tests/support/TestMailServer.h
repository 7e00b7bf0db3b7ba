// A running mail_server.py, gone with the object. Its certificate is for "localhost", and this process trusts it.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/Shell.h"
#include "tests/support/SourcePath.h"

class TestMailServer {
public:
    explicit TestMailServer(const std::string& mode = "plain", int port = 0) : m_folder(TempFile("mail") + ".d/") {
        CreateFolders(m_folder);
        if (mode.ends_with("tls")) {
            Shell("cd " + Quoted(m_folder)
                  + "; openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=localhost"
                    " -addext subjectAltName=DNS:localhost -keyout key.pem -out certificate.pem");
            setenv("SSL_CERT_FILE", NativePath(m_folder + "certificate.pem").c_str(), 1);
        }
        m_process.Start({.application = "/usr/bin/python3",
                         .output = true,
                         .arguments = {SourcePath("tests/support/mail_server.py"), m_folder, std::to_string(port), mode}});
        std::string said;
        PumpFor(60000,
                [&] { return (said += m_process.ReadAvailable()).ends_with('\n') || m_process.ExitCode() != CProcess::kStillRunning; });
        m_port = uint16_t(ParseInt(said));
    }
    ~TestMailServer() {
        m_process.Terminate();
        m_process.Wait(INFINITE);
    }

    uint16_t Port() const { return m_port; } // 0 when it did not start
    std::vector<std::string> Mails() const { // in UTF-8
        std::vector<std::string> mails;
        for (std::string text; ReadWholeFile(m_folder + std::to_string(mails.size()), text);) mails.push_back(text);
        return mails;
    }

private:
    const std::string m_folder;
    CProcess m_process;
    uint16_t m_port = 0;
};
