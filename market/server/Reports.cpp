#include "market/server/Reports.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr int64_t kMostBytes = 256 << 20; // of all reports together, so also of one
constexpr size_t kMostReports = 50;
constexpr DWORD kPatience = 300000; // the sender pauses while its user is asked whether to cancel

constexpr struct Kind {
    std::string_view pathEnd;
    const char* extension;
} kKinds[] = {{"/2.0/upload", "report"}, {"/crashdb/1.0/xs", "pkz"}};

std::string ReportsFolder() { return SuiteFolder() + "reports/"; }

// Oldest first. A name is a running number, which no clock can bring out of order.
std::vector<FoundFile> StoredReports() {
    std::vector<FoundFile> files = FindFiles(ReportsFolder() + "*");
    std::erase_if(files, [](const FoundFile& file) {
        const auto isOfKind = [&](const Kind& kind) { return PathExt(file.name) == std::string(".") + kind.extension; };
        return file.folder || ParseInt64(file.name) <= 0 || std::ranges::none_of(kKinds, isOfKind);
    });
    std::ranges::sort(files, {}, [](const FoundFile& file) { return ParseInt64(file.name); });
    return files;
}

std::mutex s_folderLock;

std::string NewName(const Kind& kind) {
    static int64_t last = 0; // also of those that are still coming in
    const std::lock_guard lock(s_folderLock);
    const std::vector<FoundFile> stored = StoredReports();
    last = std::max(last, stored.empty() ? 0 : ParseInt64(stored.back().name)) + 1;
    return Format("%s%06d.%s", ReportsFolder(), last, kind.extension);
}

void DeleteOldest() {
    const std::lock_guard lock(s_folderLock);
    std::vector<FoundFile> stored = StoredReports();
    std::ranges::reverse(stored);
    int64_t bytes = 0;
    for (size_t i = 0; i < stored.size(); ++i) {
        bytes += stored[i].size;
        if (i >= kMostReports || bytes > kMostBytes) DeleteFile(stored[i].path);
    }
}

// Also after a failed write, as a sender only listens once it has sent everything. False when the body doesn't come whole.
bool ReadBody(Peer& peer, size_t length, CFile* file) {
    while (length > 0) {
        if (peer.Input().empty() && (!peer.Receive(kPatience) || peer.Input().empty())) return false;
        const std::string_view piece = peer.Input().substr(0, length);
        if (file && !file->Write(piece)) file = nullptr;
        peer.Use(piece.size());
        length -= piece.size();
    }
    return true;
}

const char* Store(const WebRequest& request, Peer& peer) {
    if (!request.Header("Origin").empty()) return "403 Forbidden"; // a web page's; programs name none
    const std::string stated = request.Header("Content-Length");
    if (stated.empty() || stated.find_first_not_of("0123456789") != stated.npos) return "411 Length Required";
    const int64_t length = ParseInt64(stated);
    if (length > kMostBytes) return "413 Content Too Large";
    const Kind* const kind = std::ranges::find_if(kKinds, [&](const Kind& known) { return request.address.ends_with(known.pathEnd); });
    const bool known = kind != std::end(kKinds);
    CSafeFile file;
    const bool open = known && CreateFolders(ReportsFolder()) && file.Open(NewName(*kind));
    if (!ReadBody(peer, size_t(length), open ? &file : nullptr)) return "400 Bad Request";
    if (!known) return "404 Not Found";
    if (!file.Commit()) return "507 Insufficient Storage";
    DeleteOldest();
    return "200 OK";
}

} // namespace

void ReceiveReport(const WebRequest& request, Peer& peer) {
    peer.Send(Format("HTTP/1.1 %s\r\nContent-Length: 0\r\nConnection: close\r\n\r\n", Store(request, peer)));
}
