// A broadcast receiver on a serial line, for a data-manager program without an internet link. The line is a pseudo-terminal, entered as
// COM1 in ports.ini. It takes commands line by line and sends what the data server would.
#pragma once
#include "market/server/BlockCoder.h"
#include "market/server/DataService.h"
#include "platform/core/include/PseudoTerminal.h"

class Receiver {
public:
    explicit Receiver(Market& market);
    ~Receiver();
    std::string Start(); // answers what is wrong, "" when it serves

private:
    void Run(); // until the market ends
    void Obey(std::string_view command);

    Market& m_market;
    BlockCoder m_coder;
    DataService m_service;
    CPseudoTerminal m_line;
    CThread m_thread;
};
