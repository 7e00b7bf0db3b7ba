// A flat block: groups of records, each group with the symbol or list name to which its records belong. The unit in which records
// travel and in which the database is saved.
#pragma once
#include "formats/records/LastRecType.h"

#include <string>

constexpr uint16_t kBlockTag = 0x5555;
constexpr uint16_t kPacketTag = 0x7399; // the same content from a broadcast packet
constexpr size_t kBlockHeadSize = 12, kGroupHeadSize = 8;
constexpr size_t kMostNameSize = 256;

enum RecordKind : uint16_t {
    kIssueRecord = 1,
    kFundRecord = 3,
    kGainerRecord = 5,
    kMessageRecord = 7,
    kHeadlineRecord = 8,
    kLongIssueRecord = 10,
    kIssueUpdate = 51,
    kFundUpdate = 52,
    kLongIssueUpdate = 53,
    kRawRecord = 100,
    kTypedRecord = 101,
    kProcessedRecord = 102
};
size_t FixedRecordSize(uint16_t type); // 0 for types whose records have a length of their own

struct RecordGroup {
    uint16_t type = 0;
    uint16_t count = 0;
    std::string_view name;
    std::span<const uint8_t> records;
};

class FlatBlockReader {
public:
    explicit FlatBlockReader(std::span<const uint8_t> block); // must outlive the groups

    bool Next(RecordGroup& out);
    bool Damaged() const { return m_damaged; } // a length did not fit; the groups before it are good

private:
    std::span<const uint8_t> m_block;
    size_t m_position = 0;
    uint32_t m_left = 0;
    bool m_single = false, m_damaged = false;
};

// A notice about a symbol or a list: no data, end of a list, state of the feed.
struct MessageRecord {
    enum Kind : uint16_t { ListEnd = 1, FeedState = 2, NoData = 4, Text = 6, FileNotice = 7, OtherListEnd = 15, Disconnect = 16 };
    static constexpr uint32_t kMarks = 0xE0000000, kHasValue = 0x10000000, kHasLinkKey = 0x06000000;

    uint16_t kind = 0;
    std::string text;
    uint32_t flags = kMarks;
    int32_t value = 0, secondValue = 0;
    uint32_t linkKey = 0; // written when the flags tell of it

    bool Read(std::span<const uint8_t> record);
    std::vector<uint8_t> Write() const;
};

class FlatBlockWriter {
public:
    FlatBlockWriter() { Clear(); }

    bool AddGroup(uint16_t type, std::string_view name, std::span<const uint8_t> records, uint16_t count = 1); // false: too long
    bool AddMessage(std::string_view name, const MessageRecord& message) { return AddGroup(kMessageRecord, name, message.Write()); }

    const std::vector<uint8_t>& Block() const { return m_block; } // complete after every call
    void Clear();

private:
    std::vector<uint8_t> m_block;
};
