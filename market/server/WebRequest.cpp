#include "market/server/WebRequest.h"

#include "market/server/Reports.h"
#include "market/server/WebPages.h"
#include "platform/core/include/Text.h"

std::string WebRequest::Query(std::string_view name) const {
    for (const std::string& item : Split(std::string_view(address).substr(std::min(Path().size() + 1, address.size())), '&'))
        if (item.starts_with(std::string(name) + '=')) return UrlDecode(item.substr(name.size() + 1));
    return "";
}

std::string WebRequest::Header(std::string_view name) const {
    for (const std::string& line : Split(head, '\n')) {
        const size_t colon = line.find(':');
        if (colon != line.npos && CompareNoCase(line.substr(0, colon), name) == 0) return Trim(line.substr(colon + 1));
    }
    return "";
}

std::optional<WebRequest> ReadWebRequest(Peer& peer) {
    constexpr size_t kLongestHead = 16384;
    constexpr DWORD kPatience = 10000;
    constexpr std::string_view kEndOfHead = "\r\n\r\n";
    size_t end;
    while ((end = peer.Input().find(kEndOfHead)) == std::string_view::npos) {
        const size_t before = peer.Input().size();
        if (before > kLongestHead || !peer.Await(kPatience)) return std::nullopt;
    }
    const std::string head(peer.Input().substr(0, end));
    peer.Use(end + kEndOfHead.size());
    const size_t from = head.find(' ') + 1, to = head.find_first_of(" \r", from);
    return WebRequest{head, head.substr(from, to - from)};
}

bool ServeWebRequest(Peer& peer, Market& market) {
    const bool wantsPage = peer.Input().starts_with("GET "), bringsReport = peer.Input().starts_with("PUT ");
    if (!wantsPage && !bringsReport) return false;
    const std::optional<WebRequest> request = ReadWebRequest(peer);
    if (request && wantsPage) ServePage(*request, peer, market);
    if (request && bringsReport) ReceiveReport(*request, peer);
    return true;
}
