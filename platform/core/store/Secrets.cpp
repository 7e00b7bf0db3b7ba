#include "platform/core/include/Secrets.h"

#include "platform/core/include/IniFile.h"
#include "platform/core/include/Services.h"

#include <QByteArray>

static constexpr std::string_view kProtected = "protected:";
static constexpr char kMissing[] = "\n"; // no value can hold it

std::string ProtectText(const std::string& secret) {
    const std::vector<uint8_t> hidden = ProtectData(std::vector<uint8_t>(secret.begin(), secret.end()));
    const QByteArray text = QByteArray(reinterpret_cast<const char*>(hidden.data()), int(hidden.size())).toBase64();
    return hidden.empty() ? "" : std::string(kProtected) + text.toStdString();
}

bool IsProtectedText(const std::string& stored) { return stored.starts_with(kProtected); }

std::optional<std::string> UnprotectText(const std::string& stored) {
    if (!IsProtectedText(stored)) return {};
    const QByteArray hidden = QByteArray::fromBase64(stored.c_str() + kProtected.size());
    std::vector<uint8_t> secret;
    if (!UnprotectData(std::vector<uint8_t>(hidden.begin(), hidden.end()), secret)) return {};
    return std::string(secret.begin(), secret.end());
}

std::string GetPrivateProfileSecret(const std::string& section, const std::string& key, const std::string& fallback,
                                    const std::string& file) {
    const std::string stored = GetPrivateProfileString(section, key, kMissing, 0, file);
    if (stored == kMissing) return fallback;
    if (IsProtectedText(stored)) return UnprotectText(stored).value_or(fallback);
    if (!stored.empty()) (void)WritePrivateProfileSecret(section, key, stored, file); // a read-only file still gives its value
    return stored;
}

bool WritePrivateProfileSecret(const std::string& section, const std::string& key, const std::string& secret, const std::string& file) {
    const std::string stored = ProtectText(secret);
    return !stored.empty() && WritePrivateProfileString(section, key, stored, file);
}
