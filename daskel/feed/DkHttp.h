// Downloads files, one after the other on a thread of its own. A file takes the old one's place only when it has come whole.
#pragma once
#include "platform/core/include/Threads.h"

#include <deque>

class CHttpFile;

struct DownloadRequest {
    std::string url, folder, name;
    std::string user, password;
    bool operator==(const DownloadRequest&) const = default;
};

struct DownloadResult {
    std::string name;
    int code = 0; // a CDkHttp::Result, or the status of the HTTP answer
};

class CDkHttp {
public:
    // clang-format off
    enum Result {
        Done = 1, BadUrl = -1, CannotConnect = -2, CannotSend = -3, BadFileName = -5, CannotCreate = -6, Stopped = -7, ReadFailed = -8,
        WriteFailed = -9, CannotInstall = -11, InternetError = -12
    };
    // clang-format on
    using Callback = std::function<void(const DownloadResult&)>; // runs on the GUI thread, and never after the object's end

    explicit CDkHttp(Callback callback);
    ~CDkHttp(); // breaks off what is under way

    bool AddRequest(DownloadRequest request); // false when an equal one waits, or too many do
    static std::string GetResultText(int code);

private:
    int Work();
    int Download(const DownloadRequest& request);
    int Receive(CHttpFile& answer, const std::string& path);
    bool Watch(CHttpFile* answer);

    const std::shared_ptr<const Callback> m_callback;
    std::mutex m_lock;
    std::deque<DownloadRequest> m_requests;
    CHttpFile* m_current = nullptr;
    bool m_stop = false;
    CEvent m_wake;
    CThread m_worker;
};

bool IsPlainFileName(std::string_view name); // letters, digits, ".", "-" and "_"; nothing that leaves its folder
