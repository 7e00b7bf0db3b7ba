#include "client/web/WebServices.h"

#include "ECommon/Globals.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Secrets.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"

static WebAccount StoredAccount() {
    constexpr char kFile[] = "daskel.ini", kSection[] = "DASKEL";
    constexpr int kLongestName = 259;
    return {GetPrivateProfileString(kSection, "InternetUserName", InstalledAccount("DefaultUserName"), kLongestName, kFile),
            GetPrivateProfileSecret(kSection, "InternetPassword", InstalledAccount("DefaultPassword"), kFile)};
}

WebAccount CurrentWebAccount() {
    const CGlobals& globals = Globals();
    return globals.m_szUserName.empty() ? StoredAccount() : WebAccount{globals.m_szUserName, globals.m_szPassword};
}

// A password travels with every request, so a scheme in the setting doesn't count.
static std::string SecureAddress(std::string host) {
    host = Trim(host);
    if (const size_t scheme = host.find("://"); scheme != host.npos) host.erase(0, scheme + 3);
    while (host.ends_with('/')) host.pop_back();
    return "https://" + (host.empty() ? kDataServerPattern : host);
}

std::string HotListServer() {
    const LogonSettings& settings = Globals().m_LogonSettings;
    return SecureAddress(settings.UserSupplied_hotListSrv ? settings.hotListSrv : "");
}

std::string ContentServer() {
    return SecureAddress(GetPrivateProfileString("ArkwellClient", "ContentServerAddress", "", 0, "ArkwellClient.ini"));
}

std::string WithQuery(std::string address, const QueryItems& items) {
    for (const auto& [name, value] : items) address += (address.find('?') == address.npos ? '?' : '&') + name + '=' + UrlEncode(value);
    return address;
}

WebIntervals& TheWebIntervals() {
    static WebIntervals intervals;
    return intervals;
}
