// What the user chose before the program's windows exist. The pre-logon program writes it, the charting program reads it at its start.
#pragma once
#include "platform/core/include/Registry.h"

#include <string>

struct LogonSettings {
    int32_t UseZentrik = 1; // the Zentrik service is the primary one; never written
    int32_t AutoFirstLogon_Arkwell = 1;
    int32_t CancelRavolt = 1; // not 0: the charting program ends
    int32_t EnableBothFeedsInSingleSession = 0;
    int32_t UserSupplied_TicSrv = 0; // each of these: the host below replaces the default
    int32_t UserSupplied_HistSrv = 0;
    int32_t UserSupplied_DediRor = 0;
    int32_t UserSupplied_IntlTicSrv = 0;
    int32_t UserSupplied_NL2Srv = 0;
    int32_t UserSupplied_hotListSrv = 0;
    int32_t Enable_SaveRestorePassword = 1;
    int32_t OpenType = 2; // workspace at the first "Ready": 0 the last one, 1 the default one, 2 none
    std::string TicSrv, HistSrv, DediRor, IntlTicSrv, NL2Srv, hotListSrv; // with their default hosts

    LogonSettings();
    void Read(CRegKey& key); // what is missing or of another kind keeps its value
    [[nodiscard]] bool Write(CRegKey& key) const;

    static std::string ProfilePath(int major = 6, int minor = 2, int build = 1); // below the user root
    bool ReadFromProfile(const std::string& path = ProfilePath());               // false without that key
    [[nodiscard]] bool WriteToProfile() const;
};

// The account of a new installation: "DefaultUserName", "DefaultPassword", and "NewUserName" for who has none yet.
std::string InstalledAccount(const char* name);
