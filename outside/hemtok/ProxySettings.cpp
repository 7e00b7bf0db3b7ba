#include "outside/hemtok/hemtok.h"
#include "outside/implode/implode.h"
#include "platform/core/include/Registry.h"

namespace {

constexpr char kKey[] = "Software\\Kvr";
constexpr char kUse[] = "UseProxy", kHost[] = "ProxyHostName", kPort[] = "ProxyPort", kUser[] = "ProxyUserName",
               kPassword[] = "ProxyPassword";
constexpr size_t kLongestPassword = 255;

} // namespace

const char* GetHemtokBuildNumber() { return "12"; }
const char* GetHemtokVersion() { return "1.0"; }
const char* GetHemtokBuildDate() { return "12/26/2026"; }

ProxySettings ReadProxySettings() {
    ProxySettings settings;
    CRegKey key;
    if (!key.Open(kRegMachine, kKey)) return settings;
    DWORD number = 0;
    settings.use = key.GetDword(kUse, number) && number != 0;
    if (key.GetDword(kPort, number)) settings.port = LOWORD(number);
    key.GetText(kHost, settings.host);
    key.GetText(kUser, settings.user);
    std::vector<uint8_t> stored;
    if (key.GetBinary(kPassword, stored) && !ExplodeText(std::string(stored.begin(), stored.end()), settings.password, kLongestPassword))
        settings.password.clear();
    return settings;
}

bool WriteProxySettings(const ProxySettings& settings) {
    CRegKey key;
    std::string password;
    // The switch comes last, so that no reader finds it on beside half of the values.
    return key.Create(kRegMachine, kKey) && ImplodeText(settings.password, password, kImplodeText)
           && key.SetText(kHost, settings.host) == kRegOk && key.SetDword(kPort, DWORD(settings.port)) == kRegOk
           && key.SetText(kUser, settings.user) == kRegOk && key.SetBinary(kPassword, password.data(), DWORD(password.size())) == kRegOk
           && key.SetDword(kUse, settings.use) == kRegOk;
}
