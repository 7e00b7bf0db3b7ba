#include "daskel/records/DBBase.h"

#include "daskel/base/CmdLine.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Bytes.h"

#include <algorithm>

void CDBBase::Reset() {
    issue.Reset();
    flags = 0;
    values = {};
}

int CDBBase::MakeSaved(std::span<uint8_t> buffer) const {
    return MakeVesk(kOutBinary, buffer, {.offsetMinutes = -Options().timeZoneOffset});
}

std::span<uint8_t> BuildFlatBlockHeader(uint16_t recordType, std::string_view name, size_t recordSize, std::span<uint8_t> buffer) {
    const size_t nameSize = name.empty() ? 0 : name.size() + 1, groupSize = kGroupHeadSize + nameSize + recordSize;
    if (nameSize > kMostNameSize || groupSize > UINT16_MAX || kBlockHeadSize + groupSize > buffer.size()) return {};
    ByteWriter out(buffer.data(), buffer.size());
    out.U16(kBlockTag);
    out.U16(0);
    out.U32(uint32_t(kBlockHeadSize + groupSize));
    out.U32(1);
    out.U16(recordType);
    out.U16(uint16_t(groupSize));
    out.U16(uint16_t(nameSize));
    out.U16(1);
    if (nameSize) out.TextZ(name);
    const auto record = buffer.subspan(out.Size(), recordSize);
    std::ranges::fill(record, 0);
    return record;
}

int BuildRecordBlock(uint16_t recordType, std::string_view name, std::span<const uint8_t> record, std::span<uint8_t> buffer) {
    const auto place = BuildFlatBlockHeader(recordType, name, record.size(), buffer);
    if (place.empty()) return 0;
    std::ranges::copy(record, place.begin());
    return BlockLength(buffer);
}

int BlockLength(std::span<const uint8_t> block) { return int(Get32le(&block[4])); }

int CopyBlock(std::span<const uint8_t> block, std::span<uint8_t> buffer) {
    if (block.size() > buffer.size()) return 0;
    std::ranges::copy(block, buffer.begin());
    return int(block.size());
}
