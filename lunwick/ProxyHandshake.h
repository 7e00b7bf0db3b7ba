// Asks a proxy, to which the socket is already connected, to open the way to a server.
#pragma once
#include "lunwick/include/ZtConnection.h"

struct ProxyRequest {
    ZtConnection::TProxyType type;
    std::string host; // the server's
    int32_t port;
    std::string user, password; // the proxy's
    DWORD answerMs;             // how long each answer may take
    CWaitable* stop;            // ends looking up the server's address
};

struct ProxyAnswer {
    bool open = false;
    int32_t code = 0;
    std::string text; // why not
};

ProxyAnswer AskProxy(CStreamSocket& proxy, const ProxyRequest& request);
