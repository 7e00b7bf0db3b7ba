// Table files that the feed announces: which may be fetched, from where, and what follows their arrival. Owned by the main window.
#pragma once
#include <cstdint>
#include <memory>
#include <string>

class CDkHttp;
class FeedHost;
struct DownloadResult;

class FileRequests {
public:
    explicit FileRequests(FeedHost& host);
    ~FileRequests();

    // A file notice: fetches the file when the local copy is missing, empty or older.
    void OnFileNotice(std::string_view address, std::string_view name, int64_t time);
    // Without an address the file comes from the setting Url. False when name or host are refused.
    bool RequestFile(std::string_view name, int type, std::string_view address = "");

private:
    void OnArrival(const DownloadResult& result);

    bool IsTrustedUrl(const std::string& text) const;

    FeedHost& m_host;
    std::unique_ptr<CDkHttp> m_downloader;
};

// Eight hexadecimal digits that the file server can work out too; empty for a word that hasn't four characters.
std::string MakeAccessCode(std::string_view word, int64_t time);
