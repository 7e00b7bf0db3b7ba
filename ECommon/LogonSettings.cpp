#include "ECommon/LogonSettings.h"

#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"

namespace {

struct NumberRow {
    const char* name;
    int32_t LogonSettings::*member;
    bool written = true;
};
constexpr NumberRow kNumbers[] = {
    {"UseZentrik", &LogonSettings::UseZentrik, false},
    {"CancelRavolt", &LogonSettings::CancelRavolt},
    {"EnableBothFeedsInSingleSession", &LogonSettings::EnableBothFeedsInSingleSession},
    {"AutoFirstLogon_Arkwell", &LogonSettings::AutoFirstLogon_Arkwell},
    {"UserSupplied_TicSrv", &LogonSettings::UserSupplied_TicSrv},
    {"UserSupplied_HistSrv", &LogonSettings::UserSupplied_HistSrv},
    {"UserSupplied_DediRor", &LogonSettings::UserSupplied_DediRor},
    {"UserSupplied_IntlTicSrv", &LogonSettings::UserSupplied_IntlTicSrv},
    {"UserSupplied_NL2Srv", &LogonSettings::UserSupplied_NL2Srv},
    {"UserSupplied_hotListSrv", &LogonSettings::UserSupplied_hotListSrv},
    {"Enable_SaveRestorePassword", &LogonSettings::Enable_SaveRestorePassword},
    {"OpenType", &LogonSettings::OpenType},
};

struct TextRow {
    const char* name;
    std::string LogonSettings::*member;
    const char* host;
};
constexpr TextRow kTexts[] = {
    {"TicSrv", &LogonSettings::TicSrv, kDataServerPattern},   {"HistSrv", &LogonSettings::HistSrv, kDataServerPattern},
    {"DediRor", &LogonSettings::DediRor, kDataServerPattern}, {"IntlTicSrv", &LogonSettings::IntlTicSrv, kDataServerPattern},
    {"NL2Srv", &LogonSettings::NL2Srv, kDataServerPattern},   {"hotListSrv", &LogonSettings::hotListSrv, kDataServerPattern},
};

} // namespace

LogonSettings::LogonSettings() {
    for (const TextRow& row : kTexts) this->*row.member = row.host;
}

void LogonSettings::Read(CRegKey& key) {
    for (const NumberRow& row : kNumbers) {
        DWORD value;
        if (key.GetDword(row.name, value)) this->*row.member = int32_t(value);
    }
    for (const TextRow& row : kTexts) {
        char16_t text[260] = {}; // with its zero
        DWORD type = 0, size = sizeof text;
        if (key.Query(row.name, type, text, size) == kRegOk && (type == kRegText || type == kRegExpand) && text[259] == 0)
            this->*row.member = From16(text);
    }
}

bool LogonSettings::Write(CRegKey& key) const {
    for (const NumberRow& row : kNumbers)
        if (row.written && key.SetDword(row.name, DWORD(this->*row.member)) != kRegOk) return false;
    for (const TextRow& row : kTexts)
        if (key.SetText(row.name, this->*row.member) != kRegOk) return false;
    return true;
}

std::string LogonSettings::ProfilePath(int major, int minor, int build) {
    return Format("Software\\Zentrik\\Ravolt_%d_%d_%d", major, minor, build);
}

bool LogonSettings::ReadFromProfile(const std::string& path) {
    CRegKey key;
    if (!key.Open(kRegUser, path)) return false;
    Read(key);
    return true;
}

bool LogonSettings::WriteToProfile() const {
    CRegKey key;
    return key.Create(kRegUser, ProfilePath()) && Write(key);
}

std::string InstalledAccount(const char* name) {
    CRegKey key;
    std::string value;
    if (key.Open(kRegMachine, "Software\\Kvr")) key.GetText(name, value);
    return value;
}
