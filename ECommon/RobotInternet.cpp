#include "ECommon/RobotInternet.h"

#include "platform/core/include/Base64.h"
#include "platform/core/include/Http.h"
#include "platform/core/include/Text.h"

#include <cstring>

namespace {

constexpr const char* kResultTexts[] = {"Successful", "Invalid URL", "Invalid parameter", "Connection failed",
                                        "Timed out",  "Not found",   "Not authorized",    "Disk/file error"};
enum HttpStatus { kFirstRefusal = 400, kForbidden = 403, kMissing = 404, kProxyWantsLogon = 407 };

std::string WithScheme(const std::string& url) {
    if (url.find(':') != std::string::npos) return url;
    return (url.starts_with('/') ? "http:" : "http://") + url;
}

CRobotInternet::Result ResultOfRefusal(int status) {
    if (status == kForbidden || status == kProxyWantsLogon) return CRobotInternet::kNotAuthorized;
    return status == kMissing ? CRobotInternet::kNotFound : CRobotInternet::kConnectionFailed;
}

} // namespace

std::string CRobotInternet::ResultText(int result) {
    return result >= 0 && result < std::ssize(kResultTexts) ? kResultTexts[result] : Format("CRobotInternet error %d", result);
}

std::string CRobotInternet::BuildRequestHeaders() const {
    std::string headers = "Accept: */*\r\n";
    if (m_proxyScheme == "basic" && !m_proxyUser.empty())
        headers += "Proxy-authorization: Basic " + Base64Encode(m_proxyUser + ':' + m_proxyPassword) + "\r\n";
    if (!m_user.empty()) headers += "Authorization: Basic " + Base64Encode(m_user + ':' + m_password) + "\r\n";
    return headers + "\r\n";
}

bool CRobotInternet::GetUrlText(const std::string& url, std::string& text, int& result, std::string& resultText) const {
    text.clear();
    result = url.empty() ? kInvalidParameter : Fetch(WithScheme(Trim(url)), text);
    resultText = ResultText(result);
    return result == kSuccessful;
}

CRobotInternet::Result CRobotInternet::Fetch(const std::string& url, std::string& text) const {
    constexpr int kPieceSize = 1023;
    constexpr size_t kLongestText = 64 << 20;
    UrlParts parts;
    if (!ParseUrl(url, parts) || parts.service != "http") return kInvalidUrl;
    try {
        CInternetSession session(m_agent);
        const auto file = session.GetHttpConnection(parts.server, parts.port).OpenRequest("GET", parts.object + parts.extra);
        file->AddHeader(BuildRequestHeaders(), true);
        file->SendRequest();
        if (file->QueryStatus() >= kFirstRefusal) return ResultOfRefusal(file->QueryStatus());
        char piece[kPieceSize];
        for (int got; (got = file->Read(piece, kPieceSize)) > 0;) {
            if (text.size() > kLongestText) return kConnectionFailed;
            text.append(piece, strnlen(piece, size_t(got)));
        }
    } catch (const CInternetException&) { return kConnectionFailed; }
    return kSuccessful;
}
