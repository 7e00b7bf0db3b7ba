#include "platform/core/include/Curl.h"

#include "platform/core/include/Registry.h"
#include "platform/core/include/Text.h"

CURLcode StartCurl() {
    static const CURLcode started = curl_global_init(CURL_GLOBAL_ALL);
    return started;
}

// The desktop's settings stand where programs of the suite have always looked for them.
std::string DesktopProxy(const std::string& url) {
    const char* const scheme = CompareNoCase(url.substr(0, 6), "https:") == 0 ? "https" : "http";
    CRegKey key;
    DWORD enabled = 0;
    std::string text;
    if (!key.Open(kRegUser, "Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings") || !key.GetDword("ProxyEnable", enabled)
        || !enabled || !key.GetText("ProxyServer", text))
        return "";
    for (const std::string& part : Split(text, ';')) { // one for all, or "http=host:port;https=..."
        const size_t end = part.find_first_of("=:/");  // a password may have an equals sign too
        if (end == std::string::npos || part[end] != '=') return Trim(part);
        if (CompareNoCase(Trim(part.substr(0, end)), scheme) == 0) return Trim(part.substr(end + 1));
    }
    return "";
}

void PrepareTransfer(CURL* transfer, const std::string& url, const std::string& ownCertificate) {
    curl_easy_setopt(transfer, CURLOPT_URL, url.c_str());
    curl_easy_setopt(transfer, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(transfer, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(transfer, CURLOPT_QUICK_EXIT, 1L); // else the end of a transfer waits for a name server that doesn't answer
    if (ownCertificate.empty()) {
        // Without a proxy there, those of the environment count.
        if (const std::string proxy = DesktopProxy(url); !proxy.empty()) curl_easy_setopt(transfer, CURLOPT_PROXY, proxy.c_str());
        return;
    }
    curl_blob trusted{const_cast<char*>(ownCertificate.data()), ownCertificate.size(), CURL_BLOB_COPY};
    curl_easy_setopt(transfer, CURLOPT_CAINFO_BLOB, &trusted);
    curl_easy_setopt(transfer, CURLOPT_CAINFO, nullptr);
    curl_easy_setopt(transfer, CURLOPT_CAPATH, nullptr);
    curl_easy_setopt(transfer, CURLOPT_PROXY, "");
}
