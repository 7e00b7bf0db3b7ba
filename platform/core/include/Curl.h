// What all users of libcurl share: its start, the desktop's proxy, and whom a transfer trusts.
#pragma once
#include <curl/curl.h>
#include <string>

CURLcode StartCurl(); // before any other call; the library then stays until the process ends

std::string DesktopProxy(const std::string& url); // "host:port", perhaps with a scheme and a logon; "" without one for such addresses

// Allows HTTP and HTTPS only and has certificates checked against the system's store. With `ownCertificate` (PEM) the server is one of
// this computer: only that certificate is accepted, and no proxy is asked.
void PrepareTransfer(CURL* transfer, const std::string& url, const std::string& ownCertificate = "");
