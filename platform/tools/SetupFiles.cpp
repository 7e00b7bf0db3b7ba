#include "platform/tools/SetupFiles.h"

#include "outside/implode/implode.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/tools/Command.h"

#include <filesystem>
#include <zlib.h>

namespace fs = std::filesystem;

namespace {

constexpr char kSample[] = "sample";
constexpr char kChecksumFile[] = "Delivered.ini", kChecksums[] = "Checksums";

// Tables that their readers expect imploded.
bool IsImploded(const std::string& name) { return name == "dksvcice.tab" || name == "indices.tab"; }

std::string Checksum(std::string_view content) {
    return Format("%08x", uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(content.data()), content.size())));
}

bool DeliverFile(const std::string& folder, const std::string& name, const std::string& content) {
    const std::string path = PathJoin(folder, name), checksums = PathJoin(folder, kChecksumFile);
    const std::string noted = GetPrivateProfileString(kChecksums, name, "", 0, checksums);
    std::string present;
    const bool exists = FileExists(path);
    if (exists && !ReadWholeFile(path, present)) return false;
    if (!exists || present != content) {
        if (exists && Checksum(present) != noted) return true; // the user's by now
        if (!WriteWholeFile(path, content)) return false;
    }
    return noted == Checksum(content) || WritePrivateProfileString(kChecksums, name, Checksum(content), checksums);
}

bool DeliverFolder(const std::string& folder, const std::string& inner) {
    if (!CreateFolders(PathJoin(folder, inner))) return Fail("cannot make the folder " + PathJoin(folder, inner)), false;
    const std::string source = PathJoin(InstallFolder() + kSample, inner);
    const std::vector<FoundFile> found = FindFiles(PathJoin(source, "*"));
    if (found.empty()) return Fail("the sample tables are missing: " + source), false;
    for (const FoundFile& file : found) {
        const std::string name = PathJoin(inner, file.name);
        if (file.folder) {
            if (!DeliverFolder(folder, name)) return false;
            continue;
        }
        std::string text, imploded;
        if (!ReadWholeFile(file.path, text) || (IsImploded(file.name) && !ImplodeText(text, imploded, kImplodeText))
            || !DeliverFile(folder, name, IsImploded(file.name) ? imploded : text))
            return Fail("cannot write " + PathJoin(folder, name)), false;
    }
    return true;
}

// Programs, libraries and what is delivered with them.
bool BelongsToPrograms(const fs::directory_entry& entry) {
    const fs::path& path = entry.path();
    const bool runs = entry.is_regular_file() && (entry.status().permissions() & fs::perms::owner_exec) != fs::perms::none;
    return runs || entry.is_symlink() || path.filename() == kSample || path.filename() == "ravolt.png" || path.extension() == ".so"
           || path.extension() == ".ver" || path.extension() == ".chm" || path.string().ends_with(".frostel.ini");
}

// Real paths, since the layer would find a name that the program folder lacks beside the programs, which may be where it comes from.
// Tables like those in `sample` are dropped: they were written anew at every start, so they hold nothing of the user's.
void Move(const fs::path& from, const fs::path& to, const fs::path& sample) {
    if (fs::is_directory(from)) {
        fs::create_directories(to);
        for (const fs::path& inner : std::vector<fs::path>(fs::directory_iterator(from), {}))
            Move(inner, to / inner.filename(), sample / inner.filename());
        if (fs::is_empty(from)) fs::remove(from);
        return;
    }
    if (!fs::exists(sample)) {
        if (fs::exists(to)) return;
        std::error_code otherDisk;
        fs::rename(from, to, otherDisk);
        if (!otherDisk) return;
        fs::copy_file(from, to);
    }
    fs::remove(from);
}

bool FollowInRegistry(const std::string& path, const std::string& from, const std::string& to) {
    CRegKey key;
    if (!key.Open(kRegUser, path)) return true;
    bool good = true;
    std::string name, text;
    DWORD type;
    std::vector<uint8_t> data;
    for (DWORD i = 0; key.EnumValue(i, name, type, data) == kRegOk; ++i)
        if (key.GetText(name, text) && text.starts_with(from)) good &= key.SetText(name, to + text.substr(from.size())) == kRegOk;
    for (DWORD i = 0; key.EnumKey(i, name) == kRegOk; ++i) good &= FollowInRegistry(path + "\\" + name, from, to);
    return good;
}

} // namespace

bool DeliverTables(const std::string& folder) { return DeliverFolder(folder, ""); }

bool TakeOverEarlierFolder(const std::string& earlier) {
    if (earlier.empty() || SamePath(earlier, ProgramFolder())) return true;
    const fs::path from = fs::path(NativePath(earlier)) / "", to = ToUtf8(ProgramFolder());
    try {
        if (!fs::is_directory(from / kSample)) return true; // gone, or a folder of tables only
        for (const fs::directory_entry& entry : std::vector<fs::directory_entry>(fs::directory_iterator(from), {})) {
            const fs::path name = entry.path().filename();
            if (!BelongsToPrograms(entry)) Move(entry.path(), to / name, from / kSample / name);
        }
    } catch (const fs::filesystem_error& error) {
        return Fail("cannot move your files to " + ProgramFolder() + ": " + FromUtf8(error.what())), false;
    }
    return FollowInRegistry("Software", FromUtf8(from.string()), ProgramFolder());
}
