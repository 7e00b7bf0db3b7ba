#include "daskel/feed/DkHttp.h"

#include "daskel/base/Texts.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Http.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int kHttpOk = 200;
constexpr size_t kMostWaiting = 100, kLongestName = 100;
constexpr int64_t kLargestFile = 256 << 20;
constexpr DWORD kConnectMs = 10000, kReceiveMs = 30000;

// clang-format off
constexpr struct { int code; const char* text; } kResultTexts[] = {
    {CDkHttp::Done, "InternetFile Successfully downloaded"},
    {301, "Object permanently moved."},
    {302, "Object temporatily moved."},
    {400, "Invalid syntax."},
    {401, "Access denied."},
    {402, "Payment required."},
    {403, "Request forbidden."},
    {404, "File not found."},
    {CDkHttp::BadUrl, "Bad Url"},
    {CDkHttp::CannotConnect, "Could not connect"},
    {CDkHttp::CannotSend, "Could not send request"},
    {CDkHttp::BadFileName, "Bad filename"},
    {CDkHttp::CannotCreate, "Directory not present, or could not create tmp file"},
    {CDkHttp::Stopped, "Quit before finished"},
    {CDkHttp::ReadFailed, "Fail during read"},
    {CDkHttp::WriteFailed, "Fail during write"},
    {CDkHttp::CannotInstall, "Fail renaming file"},
    {CDkHttp::InternetError, "Internet Exception occurred"},
};
// clang-format on

bool IsDownloadFolder(std::string_view folder) {
    const std::string upper = Upper(folder);
    return std::ranges::any_of(std::array{"FILE", "PEL", "KVR", "VUMBRA", "MC"}, [&](const char* word) { return Contains(upper, word); });
}

// The specifications begin and end with a marker, so that a table that was cut on its way to the server is noticed too.
bool HasBothMarkers(std::string_view table) {
    table = table.substr(0, table.find_last_not_of("\r\n") + 1);
    return Contains(Before(table, '\n'), "# make sure this is first line")
           && Contains(table.substr(table.rfind('\n') + 1), "# make sure this last line");
}

} // namespace

bool IsPlainFileName(std::string_view name) {
    const auto allowed = [](char c) { return IsLetter(c) || IsDigit(c) || Contains(".-_", c); };
    return !name.empty() && name.size() <= kLongestName && name[0] != '.' && !Contains(name, "..") && std::ranges::all_of(name, allowed);
}

CDkHttp::CDkHttp(Callback callback) : m_callback(std::make_shared<const Callback>(std::move(callback))) {
    m_worker.Start([this] { return Work(); });
}

CDkHttp::~CDkHttp() {
    {
        const std::lock_guard lock(m_lock);
        m_stop = true;
        if (m_current) m_current->Abort();
    }
    m_wake.Set();
    m_worker.Join();
}

bool CDkHttp::AddRequest(DownloadRequest request) {
    const std::lock_guard lock(m_lock);
    if (m_requests.size() >= kMostWaiting || std::ranges::find(m_requests, request) != m_requests.end()) return false;
    m_requests.push_back(std::move(request));
    m_wake.Set();
    return true;
}

std::string CDkHttp::GetResultText(int code) {
    for (const auto& row : kResultTexts)
        if (row.code == code) return row.text;
    return "Unknown Error";
}

int CDkHttp::Work() {
    std::unique_lock lock(m_lock);
    while (!m_stop) {
        if (m_requests.empty()) {
            lock.unlock();
            m_wake.Wait(INFINITE);
            lock.lock();
            continue;
        }
        const DownloadRequest request = m_requests.front();
        lock.unlock();
        const DownloadResult result{request.name, Download(request)};
        lock.lock();
        m_requests.pop_front();
        PostFunction([callback = std::weak_ptr(m_callback), result] {
            if (const auto living = callback.lock()) (*living)(result);
        });
    }
    return 0;
}

// Lets the destructor abort the answer. False when it is too late for another one.
bool CDkHttp::Watch(CHttpFile* answer) {
    const std::lock_guard lock(m_lock);
    m_current = m_stop ? nullptr : answer;
    return !m_stop;
}

int CDkHttp::Download(const DownloadRequest& request) {
    UrlParts url;
    if (!ParseUrl(Trim(request.url), url) || url.service != "http") return BadUrl;
    if (!IsPlainFileName(request.name) || !IsDownloadFolder(request.folder)) return BadFileName;

    CInternetSession session("KVR InternetFile Downloader 1.0");
    session.SetTimeouts(kConnectMs, kReceiveMs);
    std::unique_ptr<CHttpFile> answer;
    int result = Stopped, onFailure = CannotSend;
    try {
        answer = session.GetHttpConnection(url.server, url.port, request.user, request.password)
                     .OpenRequest("GET", url.object + url.extra, CHttpConnection::BasicLogOn);
        answer->AddHeader("Accept: */*", true);
        if (Watch(answer.get())) {
            answer->SendRequest();
            onFailure = ReadFailed;
            result = answer->QueryStatus() == kHttpOk ? Receive(*answer, PathJoin(request.folder, request.name)) : answer->QueryStatus();
        }
    } catch (const CInternetException& error) {
        const bool unreachable = error.m_dwError == kInternetCannotConnect || error.m_dwError == kInternetNameNotResolved;
        result = unreachable ? CannotConnect : onFailure;
    }
    return Watch(nullptr) || result == Done ? result : Stopped;
}

int CDkHttp::Receive(CHttpFile& answer, const std::string& path) {
    CSafeFile file;
    if (!file.Open(path)) return CannotCreate;
    const std::string body = answer.ReadAll(kLargestFile);
    if (Contains(Upper(PathTail(path)), "SPECS.TAB") && !HasBothMarkers(body)) return CannotInstall;
    if (!file.Write(body)) return WriteFailed;
    return file.Commit() ? Done : CannotInstall;
}
