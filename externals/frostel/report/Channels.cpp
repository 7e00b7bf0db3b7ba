#include "externals/frostel/report/Channels.h"

#include "platform/core/include/Crash.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

#include <curl/curl.h>

namespace frostel {

std::optional<std::string> SendReportMail(const std::string& recipients, const std::string& subject, const std::string& text,
                                          const std::string& archive, const std::string& attachmentName) {
    const std::string mailer = SearchPath("xdg-email");
    if (mailer.empty()) return "The report cannot be mailed: xdg-email is not installed.";
    // The mail program reads the copy whenever it likes, so it stays beside the archive and is cleared away with it.
    const std::string folder = archive.substr(0, archive.size() - PathExt(archive).size());
    const std::string copy = PathJoin(folder, SafeFileName(attachmentName));
    if (!CreateFolders(folder) || CopyFile(archive, copy) != kFileOk) return "The report cannot be mailed: cannot write " + copy;

    std::vector<std::string> arguments = {"--utf8", "--subject", subject, "--attach", FromUtf8(NativePath(copy))};
    if (!text.empty()) arguments.insert(arguments.end(), {"--body", text});
    for (const std::string& recipient : Split(recipients, ',', false))
        if (!recipient.starts_with('-')) arguments.push_back(recipient); // that would be an option
    if (RunProgram(mailer, arguments) != 0) return "The report was not mailed: the mail program could not be opened.";
    return std::nullopt;
}

static size_t ReadPiece(char* buffer, size_t size, size_t count, void* file) {
    const int got = static_cast<CFile*>(file)->Read(buffer, int(size * count));
    return got < 0 ? CURL_READFUNC_ABORT : size_t(got);
}

std::optional<std::string> FtpUpload(const FtpAccount& account, const std::string& archive, int patienceSeconds) {
    const auto failure = [](const std::string& reason) { return "The report was not delivered by FTP: " + reason; };
    CFile file;
    if (!file.Open(archive, CFile::modeRead)) return failure("cannot read " + archive);
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> session(curl_easy_init(), curl_easy_cleanup);
    if (!session) return failure("out of memory");

    // With its slashes encoded the folder is one step, also when it begins at the root.
    const std::string folder = account.folder.empty() ? "" : UrlEncode(account.folder) + "/";
    const std::string url = "ftp://" + account.server + "/" + folder + UrlEncode(PathTail(archive));
    char reason[CURL_ERROR_SIZE] = {};
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(session.get(), option, value); };
    set(CURLOPT_URL, url.c_str());
    set(CURLOPT_PROTOCOLS_STR, "ftp");
    set(CURLOPT_PROXY, ""); // none that the environment names
    set(CURLOPT_FTP_SKIP_PASV_IP, 1L);
    if (!account.login.empty()) {
        set(CURLOPT_USERNAME, account.login.c_str());
        set(CURLOPT_PASSWORD, account.password.c_str());
    }
    set(CURLOPT_UPLOAD, 1L);
    set(CURLOPT_READFUNCTION, ReadPiece);
    set(CURLOPT_READDATA, &file);
    set(CURLOPT_INFILESIZE_LARGE, curl_off_t(file.GetLength()));
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    for (const CURLoption limit : {CURLOPT_CONNECTTIMEOUT, CURLOPT_SERVER_RESPONSE_TIMEOUT, CURLOPT_LOW_SPEED_TIME})
        set(limit, long(patienceSeconds));
    set(CURLOPT_ERRORBUFFER, reason);
    const CURLcode result = curl_easy_perform(session.get());
    set(CURLOPT_ERRORBUFFER, static_cast<char*>(nullptr)); // the session outlives it, and still says goodbye
    if (result != CURLE_OK) return failure(*reason ? reason : curl_easy_strerror(result));
    return std::nullopt;
}

} // namespace frostel
