// How blocks of the feed and of the database file become updates of records.
#include "daskel/base/Schedule.h"
#include "daskel/db/ND.h"
#include "daskel/records/KindTable.h"
#include "daskel/records/Ping.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/TypedText.h"
#include "daskel/records/BinaryRecords.h"
#include "daskel/records/Gainer.h"
#include "formats/records/ShortUnits.h"

namespace {

constexpr size_t kLongestFeedText = 400, kLongestMessage = 2000;
constexpr size_t kTextHead = 4; // of gainers, headlines and messages: two words, of which the second never passes the group's length

SymbolKind KindOfLetter(char letter) {
    for (const KindRow& row : KindRows())
        if (letter && row.letter == letter) return row.kind;
    return kNoSymbol;
}

SymbolKind KindOfOption(std::string_view symbol) {
    const SymbolKind kind = symbol.starts_with("O:") ? GetSymbolKind(symbol) : kStockOption;
    return IsOptionKind(kind) ? kind : kStockOption;
}

CShortCid::Letters LettersOf(std::string_view symbol) {
    const RecordLetters letters = KindToRecordLetters(symbol, ClassifySymbolWithExchange(symbol));
    return {letters.letter, letters.subType};
}

bool HasSoundTextHead(std::span<const uint8_t> record, const RecordGroup& group) {
    return record.size() >= kTextHead && Get16le(&record[2]) <= kGroupHeadSize + group.name.size() + 1 + group.records.size();
}

} // namespace

void CND::Apply(CDBBase& record, UpdateMode mode) {
    if ((record.issue.source & kFromFile) && IsPastDailyCutoff(record.issue.updateTime)) record.NewDay();
    if (record.kind == kPing) m_news->OnPing(static_cast<const CPing&>(record));
    record.Update(*this, mode);
}

int CND::LoadFlatDB(std::span<const uint8_t> block, uint32_t source) {
    if (block.size() < kShortestUnit) return 0;
    if (IsShortUnit(block[0])) {
        const size_t length = ShortUnitLength(block).value_or(SIZE_MAX);
        if (length > block.size()) return kBadBlock;
        if (block[0] >= 'v')
            LoadShortRecord(block.first(length));
        else if (!LoadExpandedRecord(block.first(length)))
            return kBadBlock;
        return int(length);
    }
    if (Get16le(block.data()) != kBlockTag && Get16le(block.data()) != kPacketTag) return 0;

    const uint8_t* end = block.data() + std::min(kBlockHeadSize, block.size());
    FlatBlockReader reader(block);
    for (RecordGroup group; reader.Next(group); end = group.records.data() + group.records.size())
        if (!LoadGroup(group, source)) return kBadBlock;
    return reader.Damaged() ? kBadBlock : int(end - block.data());
}

bool CND::LoadExpandedRecord(std::span<const uint8_t> block) {
    CShortCid reader(CShortCid::Side::DataManager, LettersOf);
    CLastRecType record;
    if (!reader.Expand(block, record)) return false;
    HandleTypedRecord(record.FieldArea(), reader.HadStatus() ? kFromLink : kFromShortRecord);
    return true;
}

bool CND::LoadGroup(const RecordGroup& group, uint32_t source) {
    const bool fromFile = source & kFromFile;
    const size_t longestText = fromFile ? kLongestRecord : kLongestFeedText;
    std::span<const uint8_t> records = group.records;
    if (!group.count) return true;
    switch (group.type) {
    case kTypedRecord:
    case kProcessedRecord:
        if (records.size() > kLongestRecord) {
            WriteLog("LRT record to long");
            return false;
        }
        if (records.empty()) WriteLog("InsertType->lrt->LoadData returned error");
        HandleTypedRecord(records, source);
        return true;
    case kIssueRecord:
    case kIssueUpdate:
    case kLongIssueRecord:
    case kLongIssueUpdate:
    case kFundRecord:
    case kFundUpdate:
    case kGainerRecord:
        for (int left = group.count; left; --left) {
            size_t size = FixedRecordSize(group.type);
            if (group.type == kGainerRecord) {
                if (!HasSoundTextHead(records, group)) return false;
                size = CGainer::kRecordSize + Get16le(records.data());
                if (size - kTextHead > longestText) return false;
            }
            if (size > records.size()) return false;
            InsertRecord(group.name, records.first(size), group.type, source);
            records = records.subspan(size);
        }
        return true;
    case kHeadlineRecord:
        if (records.size() > longestText || !HasSoundTextHead(records, group)) return false;
        InsertRecord(group.name, records, group.type, source);
        return true;
    case kMessageRecord: {
        if (fromFile) return records.size() <= kLongestFeedText;
        MessageRecord message;
        if (records.size() > kLongestMessage || !HasSoundTextHead(records, group) || !message.Read(records)) return false;
        if (!group.name.empty()) m_news->OnServerMessage(group.name, message);
        return true;
    }
    case kRawRecord: return true;
    default: WriteLog("LoadFlatDB: Unknown record type"); return records.size() <= kLongestFeedText;
    }
}

bool CND::InsertRecord(std::string_view symbol, std::span<const uint8_t> bytes, uint16_t recordType, uint32_t source) {
    if (symbol.empty() || bytes.size() < FixedRecordSize(recordType)) return false;
    SymbolKind kind = kNoSymbol;
    BinaryLayout layout = BinaryLayout::Issue;
    UpdateMode mode = UpdateMode::Store;
    const auto kindOfLetter = [&](size_t at, std::string_view letters) {
        return letters.find(char(bytes[at])) == std::string_view::npos ? kNoSymbol : KindOfLetter(char(bytes[at]));
    };
    switch (recordType) {
    case kLongIssueRecord:
    case kLongIssueUpdate: layout = BinaryLayout::LongIssue; [[fallthrough]];
    case kIssueRecord:
    case kIssueUpdate:
        if (source != kOnlyLoaded) kind = kindOfLetter(kIssueLetterAt, "ABGHIJMY");
        if (kind == kStockOption) kind = KindOfOption(symbol);
        break;
    case kFundRecord:
    case kFundUpdate:
        kind = kindOfLetter(kFundLetterAt, "KL");
        layout = BinaryLayout::Fund;
        break;
    case kGainerRecord:
        if (GetSymbolKind(NormalizeSymbol(symbol)) == kGainer) kind = kGainer;
        layout = BinaryLayout::Gainer;
        break;
    case kHeadlineRecord:
        kind = kHeadline;
        layout = BinaryLayout::Headline;
        if ((source & (kFromLink | kFromShortRecord)) && !Options().newsHeadlines && !Options().newsLists) mode = UpdateMode::Deliver;
        break;
    default: break;
    }
    if (kind == kNoSymbol) return false;

    CDBBase& record = Scratch(kind, source);
    record.SetSymbol(symbol);
    if (!record.LoadBinary(bytes, layout)) return false;
    Apply(record, mode);
    return true;
}

void CND::HandleTypedRecord(std::span<const uint8_t> fieldArea, uint32_t source) {
    char letter = 0;
    std::string_view symbol;
    bool correction = false;
    FieldCursor cursor(fieldArea);
    for (TypedField field; cursor.Next(field);) {
        if (field.id == fields::Letter) letter = char(field.Int());
        if (field.id == fields::Key) symbol = field.Text();
        if (field.id == fields::CorrectionKind) correction = true;
    }
    SymbolKind kind = correction ? kCorrection : KindOfLetter(letter);
    if (kind == kNoSymbol) return m_news->OnServerRecord(letter, fieldArea);
    if (kind == kHeadline || kind == kNewsAlert) return; // these come as binary records only
    if (kind == kStockOption) kind = KindOfOption(symbol);
    if (source == kOnlyLoaded && !IsOptionKind(kind) && kind != kMutualFund && kind != kMoneyFund) return;

    CDBBase& record = Scratch(kind, source);
    record.LoadTyped(fieldArea);
    Apply(record);
}
