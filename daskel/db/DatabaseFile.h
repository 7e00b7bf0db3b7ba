// The database on disk: one flat block with a group for each record. Both ends work in slices, so that the feed goes on meanwhile.
#pragma once
#include "platform/core/include/File.h"

#include <span>

class CDBBase;
class CND;

// The file of that name stays as it is until Commit has succeeded.
class DatabaseWriter {
public:
    [[nodiscard]] bool Open(const std::string& path);
    [[nodiscard]] bool Write(const CDBBase& record); // false for a file error; a record without a saved form is passed over
    [[nodiscard]] bool Commit();

private:
    CSafeFile m_file;
    std::vector<uint8_t> m_block;
    uint32_t m_length = 0, m_groups = 0;
};

class DatabaseReader {
public:
    enum Result { Done = 0, More = 1, Damaged = -2, FileError = -3 };

    [[nodiscard]] Result Open(const std::string& path);
    // What was read before a damaged place stays loaded.
    [[nodiscard]] Result ReadDatabaseGroups(CND& database, uint32_t most);
    uint32_t Groups() const { return m_groups; }
    uint32_t GroupsRead() const { return m_read; }

private:
    Result ReadExactly(std::span<uint8_t> bytes);

    CFile m_file;
    std::vector<uint8_t> m_group;
    uint32_t m_groups = 0, m_read = 0;
};
