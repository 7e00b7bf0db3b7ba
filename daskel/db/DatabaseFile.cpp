#include "daskel/db/DatabaseFile.h"

#include "daskel/base/CmdLine.h"
#include "daskel/db/ND.h"
#include "platform/core/include/Bytes.h"

namespace {

constexpr size_t kLongestSavedRecord = 1 << 20;

bool WriteHead(CFile& file, uint32_t length, uint32_t groups) {
    ByteWriter head;
    head.U16(kBlockTag);
    head.U16(0);
    head.U32(length);
    head.U32(groups);
    return file.Write(head.Data(), int(head.Size()));
}

} // namespace

bool DatabaseWriter::Open(const std::string& path) {
    m_block.resize(kLongestSavedRecord);
    m_length = kBlockHeadSize;
    m_groups = 0;
    return m_file.Open(path) && WriteHead(m_file, 0, 0);
}

bool DatabaseWriter::Write(const CDBBase& record) {
    const int length = record.MakeSaved(m_block);
    if (length <= int(kBlockHeadSize)) return true;
    const auto block = std::span(m_block).first(size_t(length));
    uint32_t groups = 0;
    RecordGroup group;
    for (FlatBlockReader reader(block); reader.Next(group); ++groups) {
        // The reader takes a longer record for damage, and all behind it would be lost.
        if (group.records.size() <= CND::kLongestRecord) continue;
        WriteLog("DISK: The record of " + record.GetSymbol() + " is too long to be saved");
        return true;
    }
    const auto bytes = block.subspan(kBlockHeadSize);
    m_groups += groups;
    m_length += uint32_t(bytes.size());
    return m_file.Write(bytes.data(), int(bytes.size()));
}

bool DatabaseWriter::Commit() { return m_file.Seek(0, CFile::begin) == 0 && WriteHead(m_file, m_length, m_groups) && m_file.Commit(); }

DatabaseReader::Result DatabaseReader::Open(const std::string& path) {
    if (!m_file.Open(path, CFile::modeRead)) return FileError;
    std::array<uint8_t, kBlockHeadSize> head;
    if (const Result result = ReadExactly(head); result != More) return result;
    ByteReader in(head);
    if (in.U16() != kBlockTag) return Damaged;
    in.Skip(sizeof(uint16_t) + sizeof(uint32_t)); // the groups tell their own lengths
    m_groups = in.U32();
    m_read = 0;
    return m_groups ? More : Done;
}

DatabaseReader::Result DatabaseReader::ReadDatabaseGroups(CND& database, uint32_t most) {
    for (; most > 0 && m_read < m_groups; --most, ++m_read) {
        std::array<uint8_t, kGroupHeadSize> head;
        if (const Result result = ReadExactly(head); result != More) return result;
        ByteReader in(head);
        RecordGroup group{.type = in.U16()};
        const size_t length = in.U16(), nameSize = in.U16();
        group.count = in.U16();
        if (nameSize > kMostNameSize || length < kGroupHeadSize + nameSize) return Damaged;

        m_group.resize(length - kGroupHeadSize);
        if (const Result result = ReadExactly(m_group); result != More) return result;
        const std::string name = ByteReader(m_group).Text(nameSize);
        group.name = name;
        group.records = std::span(m_group).subspan(nameSize);
        if (!database.LoadGroup(group, kFromFile)) return Damaged;
    }
    return m_read < m_groups ? More : Done;
}

DatabaseReader::Result DatabaseReader::ReadExactly(std::span<uint8_t> bytes) {
    const int count = m_file.Read(bytes.data(), int(bytes.size()));
    if (count < 0) return FileError;
    return count == std::ssize(bytes) ? More : Damaged;
}
