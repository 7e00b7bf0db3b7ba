#include "daskel/delivery/HeadlineCount.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/TypedText.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkSockSv.h"
#include "daskel/records/Headline.h"
#include "formats/records/FieldIds.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Bytes.h"

namespace {

constexpr int kLastBuildWithoutOwnCount = 92;

// In a binary stock record.
constexpr size_t kSecondFlagsAt = 4, kLetterAt = 86, kCountAt = 118;
constexpr uint32_t kHasCountFlag = 0x100000;
constexpr char kStockLetter = 'B';

struct CountPlace {
    std::string_view symbol;
    Bytes count; // 16 or 32 bits
};

std::optional<CountPlace> FindCount(Bytes block) {
    RecordGroup group;
    if (!FlatBlockReader(block).Next(group)) return std::nullopt;
    if (group.type == kTypedRecord || group.type == kProcessedRecord) {
        const auto key = FindTypedField(group.records, fields::Key), count = FindTypedField(group.records, fields::HeadlineCount);
        if (!key || !count || count->type != kFieldLong || count->data.size() < sizeof(uint32_t)) return std::nullopt;
        return CountPlace{key->Text(), count->data.first(sizeof(uint32_t))};
    }
    const bool issue =
        group.type == kIssueRecord || group.type == kIssueUpdate || group.type == kLongIssueRecord || group.type == kLongIssueUpdate;
    if (!issue || group.name.empty() || group.records.size() < kCountAt + sizeof(uint16_t)) return std::nullopt;
    if (group.records[kLetterAt] != kStockLetter || !(Get32le(&group.records[kSecondFlagsAt]) & kHasCountFlag)) return std::nullopt;
    return CountPlace{group.name, group.records.subspan(kCountAt, sizeof(uint16_t))};
}

bool ReadsCountFromRecords(const CDkSockSv& client) {
    return !client.IsLocal() && client.Build() <= kLastBuildWithoutOwnCount && Options().DataSourceMode() != 0;
}

int CountVisibleHeadlines(std::string_view symbol, const CDkSockSv& client) {
    const CND& db = client.Home().db;
    int count = 0;
    for (size_t index = 0; const CHeadline* headline = GetHeadlineForSymbol(db, symbol, index); ++index)
        count += client.Rights().CanSendRecord(db.tables, *headline);
    return count;
}

} // namespace

bool NeedsHeadlineCount(Bytes block, const CDkSockSv& client) { return ReadsCountFromRecords(client) && FindCount(block); }

void UpdateHeadlineCount(std::span<uint8_t> block, const CDkSockSv& client) {
    const std::optional<CountPlace> place = ReadsCountFromRecords(client) ? FindCount(block) : std::nullopt;
    if (!place) return;
    const int count = CountVisibleHeadlines(place->symbol, client);
    uint8_t* const at = &block[size_t(place->count.data() - block.data())];
    if (place->count.size() == sizeof(uint16_t))
        Put16le(at, uint16_t(count));
    else
        Put32le(at, uint32_t(count));
}
