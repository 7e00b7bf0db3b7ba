#include "client/session/ClientIni.h"

#include "client/refdata/LogonHash.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

namespace {

constexpr char kSection[] = "ArkwellClient", kFile[] = "ArkwellClient.ini";

std::string Read(const char* key) { return GetPrivateProfileString(kSection, key, "", 0, kFile); }

} // namespace

StoredLogon ReadStoredLogon() { return {Read("UserName"), UnscramblePassword(Read("Password"))}; }

void StoreLogon(const StoredLogon& logon) {
    if (const StoredLogon known = ReadStoredLogon(); known.user == logon.user && known.hash == logon.hash) return;
    TellIfSettingUnsaved(WritePrivateProfileString(kSection, "UserName", logon.user, kFile)
                         && KeepPrivate(WindowsFolder() + kFile) // before the password is in it
                         && WritePrivateProfileString(kSection, "Password", ScramblePassword(logon.hash), kFile));
}

std::optional<bool> IsNetworkSetFast() {
    const std::string network = Read("Network");
    if (CompareNoCase(network, "fast") == 0) return true;
    if (CompareNoCase(network, "slow") == 0) return false;
    return {};
}

std::string GetForcedServer() { return Trim(Read("ForcedServer")); }

bool AreStreamsVerified() { return ParseInt(Read("VerifyTrades")) != 0; }
