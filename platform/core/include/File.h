// Files with the sharing rules the suite's programs rely on between each other.
#pragma once
#include "platform/core/include/Types.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

// What Error() and the free functions answer.
// clang-format off
enum FileError { kFileOk = 0, kFileMissing = 2, kFolderMissing = 3, kFileRefused = 5, kFileShared = 32, kDiskFull = 112, kFileExists = 183 };
// clang-format on

class CFile {
public:
    // clang-format off
    enum { modeRead = 0, modeWrite = 1, modeReadWrite = 2, shareExclusive = 0x10, shareDenyWrite = 0x20, shareDenyRead = 0x30,
           shareDenyNone = 0x40, modeCreate = 0x1000, modeNoTruncate = 0x2000, typeText = 0x4000 };
    // clang-format on
    enum { begin = 0, current = 1, end = 2 };

    CFile();
    virtual ~CFile();
    CFile(const CFile&) = delete;
    CFile& operator=(const CFile&) = delete;

    [[nodiscard]] virtual bool Open(const std::string& path,
                                    UINT flags);            // without a sharing flag a reader denies nothing, a writer other writers
    [[nodiscard]] virtual int Read(void* buffer, int size); // the count tells a short read; -1 for an error
    [[nodiscard]] virtual bool Write(const void* data, int size);
    [[nodiscard]] bool Write(std::string_view text) { return Write(text.data(), int(text.size())); }
    [[nodiscard]] bool ReadLine(std::string& line, int max = 0, bool keepEnd = false); // a line longer than `max` comes in pieces
    virtual int64_t Seek(int64_t offset, int from);
    virtual int64_t GetPosition();
    virtual int64_t GetLength();
    [[nodiscard]] virtual bool SetLength(int64_t length);
    [[nodiscard]] virtual bool Flush();
    virtual void Close();
    int Error() const { return m_error; }
    virtual bool IsOpen() const;
    const std::string& GetFilePath() const { return m_path; }

protected:
    virtual std::string_view Ahead(size_t least); // the bytes from the position on: at least so many, unless the file ends
    virtual void Skip(size_t count);              // over bytes that Ahead has shown
    void Attach(int descriptor, UINT flags, bool writeBehind);

    int m_error = 0;
    std::string m_path;

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

// Writes beside the target and takes its place with Commit. Settings, layouts, tables and lists are all written through it.
class CSafeFile : public CFile {
public:
    ~CSafeFile() override;
    [[nodiscard]] bool Open(const std::string& path, UINT flags = modeCreate | modeWrite) override;
    // A failed write is remembered, so it is enough to look at the result of Commit.
    bool Write(const void* data, int size) override;
    bool Write(std::string_view text) { return CFile::Write(text); }
    [[nodiscard]] bool Commit(); // true when every write succeeded and the target now holds them
    void Close() override;       // without Commit the target stays as it was

private:
    std::string m_target, m_beside;
    bool m_failed = false;
};

// A file in memory, over a buffer that it owns or only borrows.
class CMemFile : public CFile {
public:
    CMemFile() = default;
    CMemFile(const void* borrowed, size_t size);
    explicit CMemFile(std::vector<uint8_t> bytes) : m_bytes(std::move(bytes)) {}

    bool Open(const std::string&, UINT) override { return true; }
    int Read(void* buffer, int size) override;
    bool Write(const void* data, int size) override; // a borrowed buffer is copied first
    bool Write(std::string_view text) { return CFile::Write(text); }
    int64_t Seek(int64_t offset, int from) override;
    int64_t GetPosition() override { return int64_t(m_position); }
    int64_t GetLength() override;
    bool SetLength(int64_t length) override;
    bool Flush() override { return true; }
    void Close() override {}
    bool IsOpen() const override { return true; }
    std::vector<uint8_t> Detach(); // hands the bytes back and is empty afterwards

private:
    std::string_view Ahead(size_t least) override;
    void Skip(size_t count) override { m_position += count; }
    void Own();
    std::vector<uint8_t> m_bytes;
    const uint8_t* m_borrowed = nullptr;
    size_t m_borrowedSize = 0;
    size_t m_position = 0;
};

struct FileStatusInfo {
    int64_t size = 0;
    int64_t write = 0, create = 0, access = 0;                 // seconds since 1970 UTC
    uint64_t write100ns = 0, create100ns = 0, access100ns = 0; // since 1601 UTC
    bool readOnly = false;                                     // no write permission for the owner, also when run as root
};
struct FoundFile {
    std::string name, path;
    bool folder = false, hidden = false, system = false;
    int64_t size = 0, write = 0;
};

bool FileExists(const std::string& path); // a folder counts too
bool IsFolder(const std::string& path);
bool FileStatus(const std::string& path, FileStatusInfo& out);
bool SetFileTimes(const std::string& path, const FileStatusInfo& times); // a time of 0 stays as it is
[[nodiscard]] bool KeepPrivate(const std::string& path);                 // from now on only its owner can read it
int CreateFolder(const std::string& path);                               // kFileOk, kFileExists or kFolderMissing
bool CreateFolders(const std::string& path);
int RemoveFolder(const std::string& path);                                    // only an empty one
int DeleteFile(const std::string& path);                                      // kFileShared while it is open anywhere
[[nodiscard]] int RenameFile(const std::string& from, const std::string& to); // replaces; readers of the old file keep its content
[[nodiscard]] int CopyFile(const std::string& from, const std::string& to);
int64_t DiskFree(const std::string& path);
std::vector<FoundFile> FindFiles(const std::string& pattern); // in name order
std::string SearchPath(const std::string& name);              // program folder, current folder, Windows folder, PATH; "" when nowhere
std::string TempFile(const std::string& prefix, const std::string& folder = ""); // made exclusively, empty
[[nodiscard]] bool ReadWholeFile(const std::string& path, std::string& out);
[[nodiscard]] bool WriteWholeFile(const std::string& path, std::string_view text); // through CSafeFile
std::string CurrentFolder();                                                       // ends in "/"
