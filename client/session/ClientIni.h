// ArkwellClient.ini: the last logon that the Arkwell servers accepted, and what the user has settled about the connection.
#pragma once
#include <optional>
#include <string>

struct StoredLogon {
    std::string user;
    std::string hash; // the password itself is nowhere kept
};
StoredLogon ReadStoredLogon();
void StoreLogon(const StoredLogon& logon);
std::optional<bool> IsNetworkSetFast(); // nothing: as it is found to be
std::string GetForcedServer();          // host[:port], or ""
bool AreStreamsVerified();              // for trying a server whose compressed trades are followed by the whole ones
