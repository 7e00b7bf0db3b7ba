// A running data-manager program in this test's suite folder, where hosts find it. Gone with the object, and with a test that crashes.
// Settings go into daskel.ini before it is made; without any it takes the folder's market, so make a MarketProcess first.
// The room names `daskel` under TEST_RUNS.
#pragma once
#include "platform/core/include/Process.h"

#include <memory>
#include <string>

class DaskelProcess {
public:
    explicit DaskelProcess(const std::string& options = "");
    ~DaskelProcess() { Kill(); }
    DaskelProcess(const DaskelProcess&) = delete;
    DaskelProcess& operator=(const DaskelProcess&) = delete;

    void Start(); // again; back when it listens
    void Kill();  // as when it crashes
    bool Close(); // as a user does; true when it has ended
    bool IsRunning() const;

    uint32_t Id() const { return m_process->Id(); }
    int Port() const;
    static constexpr char kServer[] = "127.0.0.1"; // as a host's quote server
    static std::string Folder();                   // of its log, users, database and tables

private:
    const std::string m_options;
    std::unique_ptr<CProcess> m_process;
};
