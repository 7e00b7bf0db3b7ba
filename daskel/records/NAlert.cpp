#include "daskel/records/NAlert.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/RecDiag.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/records/Headline.h"
#include "daskel/records/VeskText.h"
#include "formats/records/FlatBlock.h"
#include "formats/records/IssueLayout.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"

namespace {

constexpr char kLetter = 'M';
constexpr uint16_t kRealIssueRecord = 2;
constexpr size_t kRealIssueSize = 168, kRealShift = 40; // with doubles for its prices, all that follows them lies further back

// The counts lie where a stock has its source and its headline count.
constexpr FixedPlace kTime{114, issue_layout::B(22)}, kDay{116, issue_layout::B(21)}, kCount{117, issue_layout::B(23)};
constexpr FixedPlace kHeadlines{118, issue_layout::B(20)};
using issue_layout::kStatus;
using issue_layout::kSubcategory;

constexpr uint64_t FlagsOf(std::initializer_list<FixedPlace> places) {
    uint64_t flags = 0;
    for (const FixedPlace& place : places) flags |= uint64_t(1) << place.presence;
    return flags;
}

int LocalDayOf(int64_t time) {
    std::tm local;
    return IsValidTimeValue(time) && LocalTime(time, local) ? local.tm_mday : 0;
}

} // namespace

void CNAlert::Reset() {
    CDBBase::Reset();
    m_counts = {};
    m_status = {};
    m_subType = 0;
    m_headlines = 0;
}

bool CNAlert::LoadBinary(std::span<const uint8_t> record, BinaryLayout layout) {
    const bool extended = layout == BinaryLayout::LongIssue;
    if (record.size() < FixedRecordSize(extended ? kLongIssueRecord : kIssueRecord)) return false;
    const uint64_t present = Get64le(record.data());
    if (kDay.IsIn(present)) m_counts = {record[kCount.offset], Get16le(&record[kTime.offset]), record[kDay.offset]};
    if (kStatus.IsIn(present)) m_status = {record[kStatus.offset], record[kStatus.offset + 1]};
    if (extended && kSubcategory.IsIn(present)) m_subType = record[kSubcategory.offset];
    issue.LoadBinary(record, Options().timeZoneOffset, layout, issue.source);
    return m_counts.count != 0;
}

int CNAlert::Update(RecordStore& store, UpdateMode mode) {
    const int64_t time = ShiftTimeByMinutes(issue.updateTime, Options().timeZoneOffset);
    SetSymbol(NormalizeSymbol(GetSymbol()));
    if (GetSymbol().empty() || (m_counts.day && m_counts.day != LocalDayOf(time))) return kUpdateIgnored;
    const uint32_t wanted = store.Interest(GetSymbol(), kNewsAlertList);
    if (issue.source == kAskChanged && !wanted) return kUpdateChangesNothing;
    issue.StampUpdate(m_status[0], true);
    if (issue.source == kFromLink) ++store.counters.newsAlerts;
    if (!IsValidTimeValue(store.newsDay)) store.newsDay = time;
    m_headlines = GetHeadlineCount(store, GetSymbol());

    const bool keep = (wanted & interest::kEntries) && (mode == UpdateMode::Store || mode == UpdateMode::StoreForSockets);
    const auto* stored = keep ? static_cast<const CNAlert*>(store.Upsert(*this)) : nullptr;
    const CNAlert& newest = stored ? *stored : *this;
    if (!(newest.issue.status & CIssueRecord::kDeliver)) return kUpdateIgnored;
    store.Audience().Updated(newest, *this, wanted, mode);
    return kUpdateDone;
}

int CNAlert::Merge(const CDBBase& record) {
    const auto& incoming = static_cast<const CNAlert&>(record);
    if (incoming.issue.source & kFromFile) return kUpdateDone;
    const bool changed = (incoming.m_status[0] & kRealTimeBit) || (m_status[0] & ~kRealTimeBit) != incoming.m_status[0]
                         || m_status[1] != incoming.m_status[1] || m_counts != incoming.m_counts;
    issue.MergeStatus(incoming.issue);
    issue.RecordTick(0, 0, false, incoming.m_status[0], changed);
    m_counts = incoming.m_counts;
    m_status = incoming.m_status;
    m_subType = incoming.m_subType;
    m_headlines = incoming.m_headlines;
    return kUpdateDone;
}

int CNAlert::MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    if (outputFlags & kOutBinary) return MakeBinaryBlock(outputFlags, buffer, options);
    VeskText out(outputFlags);
    out.TextHead(options.letter ? options.letter : kLetter, MakeRootSymbol(GetSymbol()));
    return out.Int(m_counts.count).Int(m_counts.day).Int(m_counts.time).EndLine(buffer);
}

int CNAlert::MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    const bool processed = outputFlags & kOutProcessed, real = !IsExtended() && (outputFlags & kOutDecimal);
    uint16_t type = processed ? kIssueUpdate : kIssueRecord;
    BinaryLayout layout = BinaryLayout::Issue;
    if (IsExtended()) {
        type = processed ? kLongIssueUpdate : kLongIssueRecord;
        layout = BinaryLayout::LongIssue;
    } else if (real) {
        type = kRealIssueRecord;
        layout = BinaryLayout::IssueReal;
    }
    const std::span<uint8_t> record = BuildFlatBlockHeader(type, GetSymbol(), real ? kRealIssueSize : FixedRecordSize(type), buffer);
    if (record.empty()) return 0;

    Put64le(record.data(),
            FlagsOf({kStatus, issue_layout::kLetter, kTime, kDay, kCount, kHeadlines}) | (IsExtended() ? FlagsOf({kSubcategory}) : 0));
    const std::span<uint8_t> values = record.subspan(real ? kRealShift : 0);
    values[issue_layout::kLetter.offset] = uint8_t(options.letter ? options.letter : kLetter);
    std::ranges::copy(m_status, &values[kStatus.offset]);
    if (outputFlags & kOutImage) values[kStatus.offset] &= uint8_t(~kRealTimeBit);
    Put16le(&values[kTime.offset], uint16_t(m_counts.time));
    values[kDay.offset] = uint8_t(m_counts.day);
    values[kCount.offset] = uint8_t(m_counts.count);
    Put16le(&values[kHeadlines.offset], uint16_t(m_headlines));
    if (IsExtended()) values[kSubcategory.offset] = m_subType;
    issue.FillBinary(record, options.offsetMinutes, layout);
    return BlockLength(buffer);
}

NewsCounts GetNewsAlertCounts(const RecordStore& store, std::string_view symbol) {
    const auto* alert = static_cast<const CNAlert*>(store.FindKey(symbol, kNewsAlert));
    if (!alert || (alert->Counts().day && alert->Counts().day != LocalDayOf(Now()))) return {};
    return alert->Counts();
}
