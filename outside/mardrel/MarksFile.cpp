#include "outside/mardrel/MarksFile.h"

#include "outside/mardrel/Headline.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Threads.h"

#include <algorithm>

namespace mardrel {
namespace {

// Then, for each marked headline, its id and one byte.
constexpr std::string_view kSignature = "MRK1";
constexpr size_t kEntrySize = 5;

std::string Folder() { return AppDataFolder(AppData::Local) + "mardrel/"; }

class FolderLock {
public:
    FolderLock() { CreateFolders(Folder()); }
    ~FolderLock() {
        if (m_held) m_mutex.Unlock();
    }
    bool IsHeld() const { return m_held; }

private:
    static constexpr DWORD kPatience = 3000;
    CMutex m_mutex{"mardrel folder"};
    const bool m_held = m_mutex.Lock(kPatience);
};

MarksById MarksIn(std::string_view bytes) {
    MarksById marks;
    ByteReader in(bytes);
    if (in.Text(kSignature.size()) != kSignature) return marks;
    while (in.Left() >= kEntrySize) {
        const int32_t id = in.I32();
        marks[id] = in.U8() & (kRead | kFlagged | kDeleted);
    }
    return marks;
}

} // namespace

std::string MarksPath() { return Folder() + "marks.dat"; }

MarksById LoadMarks() {
    std::string bytes;
    return ReadWholeFile(MarksPath(), bytes) ? MarksIn(bytes) : MarksById();
}

bool SaveMarks(std::span<const MarkChange> changes, int firstDay) {
    const FolderLock lock;
    std::string bytes;
    if (!lock.IsHeld() || (!ReadWholeFile(MarksPath(), bytes) && FileExists(MarksPath()))) return false;
    MarksById marks = MarksIn(bytes);
    for (const MarkChange& change : changes) {
        uint8_t& bits = marks[change.id];
        bits = change.on ? bits | change.mark : bits & ~change.mark;
    }

    ByteWriter out;
    out.Write(kSignature.data(), kSignature.size());
    for (const auto& [id, bits] : marks) {
        if (!bits || Headline::DayOf(id) < firstDay) continue;
        out.I32(id);
        out.U8(bits);
    }
    CSafeFile file;
    return file.Open(MarksPath()) && file.Write(out.Data(), int(out.Size())) && file.Commit();
}

int32_t NewQueryNumber(int32_t last) {
    const FolderLock lock;
    const std::string path = Folder() + "queries.ini";
    const int stored = GetPrivateProfileInt("Queries", "Last", 0, path);
    const int32_t number = std::max(last, stored < INT32_MAX / 2 ? stored : 0) + 1; // a damaged count must not overflow
    if (!WritePrivateProfileString("Queries", "Last", std::to_string(number), path)) OutputDebugString("mardrel: cannot write " + path);
    return number;
}

} // namespace mardrel
