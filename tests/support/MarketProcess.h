// A running market server on free ports, in this test's suite folder, where the data-access library finds it. Gone with the object.
#pragma once
#include "platform/core/include/Process.h"

#include <cstdint>
#include <memory>
#include <string>

class MarketProcess {
public:
    // With a time, the market and this process live from then on, faster if wished; else they share the real one.
    explicit MarketProcess(int64_t time = 0, int speed = 1, const std::string& options = "");
    ~MarketProcess();
    MarketProcess(const MarketProcess&) = delete;
    MarketProcess& operator=(const MarketProcess&) = delete;

    void Start();  // again, on other ports
    void Kill();   // as when it crashes
    void Freeze(); // as when its machine hangs, until it thaws
    void Thaw();
    std::string DataServer() const; // for quotes
    std::string LineServer() const; // for everything else; an empty server text finds it too

private:
    std::string Place(const char* port) const;
    const std::string m_options;
    const bool m_ownTime;
    std::unique_ptr<CProcess> m_process;
};
