// The folder of a product's packet files: one ".pkt" a session, and one ".pkz" that holds the earlier ones for the upload.
#pragma once
#include "platform/core/include/File.h"

#include <optional>

namespace statlib {

// Open for its holder alone, which keeps a running session's packet out of the archives of others. Null when it couldn't be opened.
using PacketFile = std::unique_ptr<CFile>;

std::optional<std::string> ReadAll(CFile& file);

std::string MakeDataFolder(const std::string& productName);
PacketFile CreatePacketFile(const std::string& dataFolder);
void DeleteArchives(const std::string& dataFolder);

struct PacketArchive {
    PacketFile file;                 // null when there is nothing to upload
    std::vector<PacketFile> packets; // its members, held until it is known whether they have been delivered
};
PacketArchive ArchivePackets(const std::string& dataFolder); // of the newest 50; older ones are deleted

} // namespace statlib
