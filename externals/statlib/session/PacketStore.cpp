#include "externals/statlib/session/PacketStore.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

namespace statlib {
namespace {

constexpr size_t kMostPacketFiles = 50;
constexpr int kMostNamesASecond = 999;

struct FileKind {
    const char *prefix, *extension;
};
constexpr FileKind kPacket = {"P", "pkt"}, kArchive = {"R", "pkz"};

PacketFile Open(const std::string& path, UINT flags = 0) {
    auto file = std::make_unique<CFile>();
    return file->Open(path, flags | CFile::modeReadWrite | CFile::shareExclusive) ? std::move(file) : nullptr;
}

PacketFile CreateUniqueFile(const std::string& folder, FileKind kind) {
    for (int number = 1; number <= kMostNamesASecond; ++number) {
        const std::string path = PathJoin(folder, Format("%s%d%d.%s", kind.prefix, Now(), number, kind.extension));
        if (!FileExists(path)) return Open(path, CFile::modeCreate);
    }
    return nullptr;
}

std::vector<std::string> ListFiles(const std::string& folder, FileKind kind) {
    std::vector<std::string> paths;
    for (const FoundFile& file : FindFiles(PathJoin(folder, std::string("*.") + kind.extension)))
        if (!file.folder && !file.system) paths.push_back(file.path);
    return paths;
}

void KeepNewestPacketFiles(std::vector<std::string>& paths) {
    if (paths.size() <= kMostPacketFiles) return;
    std::ranges::sort(paths, std::greater());
    for (; paths.size() > kMostPacketFiles; paths.pop_back()) DeleteFile(paths.back());
}

} // namespace

std::optional<std::string> ReadAll(CFile& file) {
    const int64_t length = file.GetLength();
    if (length < 0 || length > INT32_MAX || file.Seek(0, CFile::begin) != 0) return std::nullopt;
    std::string bytes(size_t(length), 0);
    if (file.Read(bytes.data(), int(length)) != length) return std::nullopt;
    return bytes;
}

std::string MakeDataFolder(const std::string& productName) {
    const std::string folder = PathJoin(PathJoin(Environment("AppData"), "counters"), SafeFileName(productName));
    CreateFolders(folder);
    return folder;
}

PacketFile CreatePacketFile(const std::string& dataFolder) { return CreateUniqueFile(dataFolder, kPacket); }

void DeleteArchives(const std::string& dataFolder) {
    for (const std::string& path : ListFiles(dataFolder, kArchive)) DeleteFile(path);
}

PacketArchive ArchivePackets(const std::string& dataFolder) {
    std::vector<std::string> paths = ListFiles(dataFolder, kPacket);
    KeepNewestPacketFiles(paths);
    PacketArchive archive;
    for (const std::string& path : paths)
        if (PacketFile packet = Open(path)) archive.packets.push_back(std::move(packet));
    if (archive.packets.empty()) return {};
    archive.file = CreateUniqueFile(dataFolder, kArchive);
    if (!archive.file) return {};
    CZipWriter zip(*archive.file);
    for (const PacketFile& packet : archive.packets)
        if (!zip.Add(PathTail(packet->GetFilePath()), *packet)) return {};
    if (!zip.Close()) return {}; // without its directory nobody could read it
    return archive;
}

} // namespace statlib
