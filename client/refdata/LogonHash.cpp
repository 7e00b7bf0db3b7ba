#include "client/refdata/LogonHash.h"

#include "platform/core/include/IniFile.h"

#include <crypt.h>

namespace {

constexpr char kSection[] = "Deployment", kFile[] = "ArkwellClient.ini";
constexpr char kSaltAlphabet[] = "./0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
constexpr size_t kDistance = 47;

std::string Setting(const char* key, const std::string& standard) { return GetPrivateProfileString(kSection, key, standard, 0, kFile); }

// What a character is replaced by stands a fixed distance behind it.
std::string ScrambleTable() {
    std::string all;
    for (char c = 33; c < 127; ++c) all += c;
    return Setting("ScrambleTable", all + all);
}

} // namespace

// Servers compute the same, so a deployment fixes factors and alphabet.
std::string ComputeLogonHash(const std::string& user, const std::string& password) {
    const uint32_t factor1 = uint32_t(GetPrivateProfileInt(kSection, "HashFactor1", 33, kFile));
    const uint32_t factor2 = uint32_t(GetPrivateProfileInt(kSection, "HashFactor2", 1, kFile));
    std::string alphabet = Setting("SaltAlphabet", kSaltAlphabet);
    if (alphabet.size() != 64) alphabet = kSaltAlphabet;
    uint32_t sum = 0;
    for (const char c : user) sum = sum * factor1 + uint32_t(int32_t(c)) * factor2;
    const char salt[] = {alphabet[sum >> 6 & 63], alphabet[sum & 63], 0};
    crypt_data work{};
    const char* hash = crypt_r(password.c_str(), salt, &work);
    return hash && hash[0] != '*' ? hash : "";
}

std::string ScramblePassword(const std::string& text) {
    const std::string table = ScrambleTable();
    std::string out;
    for (const char c : text) {
        const size_t at = table.find(c);
        if (at == std::string::npos || at + kDistance >= table.size()) break;
        out += table[at + kDistance];
    }
    return out;
}

std::string UnscramblePassword(const std::string& text) {
    const std::string table = ScrambleTable();
    std::string out;
    for (const char c : text) {
        const size_t at = table.find(c, kDistance);
        if (at == std::string::npos) break;
        out += table[at - kDistance];
    }
    return out;
}
