// A report as the report server receives it: the archive under a fresh passphrase, and the passphrase under the server's public key.
// Keys are hexadecimal text of their DER form.
#pragma once
#include <string>

namespace frostel {

constexpr char kPublicKeyFile[] = "frostel.pub";  // with the ini files
constexpr char kPrivateKeyFile[] = "frostel.key"; // that of the sample market, in the suite folder

struct CryptResult {
    std::string bytes;
    std::string error; // empty on success

    explicit operator bool() const { return error.empty(); }
};

CryptResult EncryptReportFile(const std::string& path); // with the key in kPublicKeyFile
CryptResult EncryptReport(std::string_view archive, std::string_view publicKey);
bool IsCryptedReport(std::string_view bytes); // by its first bytes alone
CryptResult DecryptReport(std::string_view report, std::string_view privateKey);

struct ReportKeys {
    std::string publicKey, privateKey;
};
ReportKeys MakeReportKeys(std::string_view privateKey = ""); // a new pair, unless that is a usable private key

} // namespace frostel
