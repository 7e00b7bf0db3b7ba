#include "daskel/feed/FileRequests.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Texts.h"
#include "daskel/feed/DkHttp.h"
#include "daskel/feed/DkSock.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Http.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int64_t kAccessCodeLead = 5 * kSecondsPerDay;

std::string MakeUrl(std::string_view name, std::string_view address) {
    if (!address.empty()) return std::string(address) + std::string(address.ends_with('/') ? name : "");
    return Options().url + std::string(name);
}

} // namespace

std::string MakeAccessCode(std::string_view word, int64_t time) {
    constexpr int kShifts[] = {0, 3, 5, 7};
    if (word.size() != std::size(kShifts)) return "";
    const auto day = uint32_t(time / kSecondsPerDay);
    uint32_t code = 0;
    for (size_t i = 0; i < word.size(); ++i) code |= uint32_t(uint8_t(uint8_t(word[i]) ^ day >> kShifts[i])) << 8 * i;
    return Format("%08x", code);
}

FileRequests::FileRequests(FeedHost& host) : m_host(host) {}
FileRequests::~FileRequests() = default;

// The feed names the address, and the account goes there; so only the host that the user has chosen is trusted.
bool FileRequests::IsTrustedUrl(const std::string& text) const {
    UrlParts url, configured;
    if (Contains(text, ',') || Contains(text, '@') || !ParseUrl(text, url) || url.service.empty()) return false;
    if (Options().url.empty()) return m_host.Link() && url.server == m_host.Link()->PeerAddress();
    return ParseUrl(Options().url, configured) && CompareNoCase(url.server, configured.server) == 0;
}

void FileRequests::OnFileNotice(std::string_view address, std::string_view name, int64_t time) {
    if (address.empty() || Contains(Upper(std::string(address) + std::string(name)), ".HTM")) return;
    FileStatusInfo local;
    const bool present = IsPlainFileName(name) && FileStatus(Options().FileFolder() + std::string(name), local) && local.size > 0;
    if (!present || !IsValidTimeValue(time) || local.write < time) RequestFile(name, 0, address);
}

bool FileRequests::RequestFile(std::string_view name, int type, std::string_view address) {
    const CCmdLine& options = Options();
    if (options.shuttingDown) return false;
    WriteLog(Format("INTERNETFILE: RequestFileFromServer for %s", name));
    DownloadRequest request{.url = MakeUrl(name, address), .folder = options.FileFolder(), .name = std::string(name)};
    if (!IsPlainFileName(name) || !IsTrustedUrl(request.url)) {
        WriteLog(Format("INTERNETFILE: %s is refused: %s", name, IsPlainFileName(name) ? "not the configured host" : "Bad filename"));
        return false;
    }
    if (const std::string code = MakeAccessCode(options.accessWord, Now() + kAccessCodeLead);
        !code.empty() && !options.accessAccount.empty()) {
        request.user = options.accessAccount;
        request.password = code;
    }
    if (!m_downloader) m_downloader = std::make_unique<CDkHttp>([this](const DownloadResult& result) { OnArrival(result); });
    WriteLog(Format("INTERNETFILE: Request->%s-Type- %d", name, type));
    return m_downloader->AddRequest(std::move(request));
}

void FileRequests::OnArrival(const DownloadResult& result) {
    const std::string text = result.name + ": " + CDkHttp::GetResultText(result.code);
    WriteLog("INTERNETFILE: " + text);
    if (result.code == CDkHttp::Done)
        m_host.OnFileArrived(result.name);
    else
        ReportProblem("Download of " + text);
}
