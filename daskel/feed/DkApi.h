// The program's attachment to the data-access library, and what that and the proxy library tell of themselves. Owned by the main window.
#pragma once
#include <cstdint>
#include <string>

class CDkApi {
public:
    CDkApi();
    ~CDkApi();
    CDkApi(const CDkApi&) = delete;
    CDkApi& operator=(const CDkApi&) = delete;

    const std::string& LibraryText() const { return m_libraryText; } // both empty while it is not attached
    const std::string& ProxyLibraryText() const { return m_proxyLibraryText; }

private:
    bool m_attached = false;
    std::string m_libraryText, m_proxyLibraryText;
};

// Before each connection: hands the machine's proxy to the library. Answers the flag for opening, 0 without a proxy.
uint32_t PassProxyToLibrary();
