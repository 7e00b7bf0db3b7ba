// The proxy through which this computer's programs reach the data servers: its settings in the registry, and their dialog.
#pragma once
#include "platform/core/include/Types.h"

#include <string>

const char* GetHemtokBuildNumber();
const char* GetHemtokVersion();
const char* GetHemtokBuildDate();

struct ProxySettings {
    bool use = false;
    std::string host;
    int32_t port = 0;
    std::string user, password;
};
ProxySettings ReadProxySettings(); // a value that is missing or of another type stays empty
[[nodiscard]] bool WriteProxySettings(const ProxySettings& settings);

constexpr UINT kProxyDialog = 7100;
bool EditProxySettings(HWND owner); // true when they were saved
