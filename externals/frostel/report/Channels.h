// Mail and FTP. Both carry the archive unencrypted, block until they are done, and answer what went wrong, or nothing.
#pragma once
#include <optional>
#include <string>

namespace frostel {

// Opens the desktop's mail program with a copy of the archive attached. Commas stand between the recipients.
std::optional<std::string> SendReportMail(const std::string& recipients, const std::string& subject, const std::string& text,
                                          const std::string& archive, const std::string& attachmentName);

struct FtpAccount {
    std::string server; // "host" or "host:port"
    std::string login, password, folder;
};
std::optional<std::string> FtpUpload(const FtpAccount& account, const std::string& archive, int patienceSeconds = 30);

} // namespace frostel
