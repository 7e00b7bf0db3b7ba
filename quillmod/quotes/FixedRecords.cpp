// Quotes in fixed layouts: 202 bytes or their first 128 for most instruments, 106 for funds, 104 for each exchange that quotes a symbol.
#include "formats/records/BaseCode.h"
#include "formats/records/QuoteBlocks.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/manager/Logging.h"
#include "quillmod/manager/TimeHelpers.h"
#include "quillmod/quotes/QuoteMgr.h"

#include <algorithm>

using Quote = IQuote;
using Bytes = std::span<const uint8_t>;

namespace {

enum Form : uint8_t { kInt, kUnsigned, kIntUnlessZero, kWord, kByte, kText4, kText6, kDecimalText };

constexpr int kAlways = -1;
constexpr int A(int bit) { return bit; } // the two words of presence bits that open a record
constexpr int B(int bit) { return bit + 32; }

struct FixedField {
    uint8_t offset;
    Form form;
    int presence;
    int32_t fields[3]; // 0: no further one
};

constexpr FixedField kShortRecord[] = {
    {8, kInt, A(31), {Quote::FIELD_LAST, Quote::FIELD_TRADE, Quote::FIELD_EXTENDED_LAST}},
    {12, kInt, A(30), {Quote::FIELD_BID}},
    {16, kInt, A(29), {Quote::FIELD_ASK}},
    {20, kInt, A(28), {Quote::FIELD_HIGH}},
    {24, kInt, A(27), {Quote::FIELD_LOW}},
    {28, kInt, A(26), {Quote::FIELD_OPEN}},
    {36, kInt, A(24), {Quote::FIELD_PREVIOUS_CLOSE}},
    {40, kInt, A(23), {Quote::FIELD_NET_CHANGE}},
    {48, kInt, A(21), {Quote::FIELD_TRADE_SIZE}},
    {52, kUnsigned, A(20), {Quote::FIELD_TOTAL_VOLUME}},
    {56, kInt, A(19), {Quote::FIELD_OPEN_INTEREST}},
    {60, kInt, A(18), {Quote::FIELD_BID_SIZE}},
    {64, kInt, A(17), {Quote::FIELD_ASK_SIZE}},
    {68, kText4, A(16), {Quote::FIELD_BID_EXCHANGE}},
    {72, kText4, A(15), {Quote::FIELD_ASK_EXCHANGE}},
    {76, kText4, A(14), {Quote::FIELD_TRADE_EXCHANGE}},
    {80, kText4, A(13), {Quote::FIELD_EXCHANGE}},
    {94, kWord, A(3), {Quote::FIELD_TICK_VOLUME}},
    {96, kText4, A(2), {Quote::FIELD_TICK}},
    {100, kText6, A(1), {Quote::FIELD_STATUS_TEXT}},
    {106, kIntUnlessZero, kAlways, {Quote::FIELD_TRADE_TIME}},
    {117, kByte, B(20), {Quote::FIELD_HEADLINE_COUNT}},
    {120, kByte, B(19), {Quote::FIELD_DELAY}},
};

constexpr FixedField kFullRecord[] = {
    {128, kInt, B(18), {Quote::FIELD_COUPON}},
    {132, kInt, B(17), {Quote::FIELD_YIELD}},
    {190, kIntUnlessZero, kAlways, {Quote::FIELD_BID_TIME}},
    {194, kIntUnlessZero, kAlways, {Quote::FIELD_ASK_TIME}},
    {198, kInt, kAlways, {Quote::FIELD_MARKET_STATUS}},
};

constexpr FixedField kCompactRecord[] = {
    {8, kInt, A(31), {Quote::FIELD_LAST_SOURCE, Quote::FIELD_LAST}},
    {12, kInt, A(30), {Quote::FIELD_PREVIOUS_CLOSE}},
    {16, kInt, A(29), {Quote::FIELD_SECOND_ASK, Quote::FIELD_ASK}},
    {20, kInt, A(28), {Quote::FIELD_LAST_SOURCE_2}},
    {24, kInt, A(27), {Quote::FIELD_PRICE_27}},
    {28, kInt, A(26), {Quote::FIELD_MATURITY}},
    {32, kInt, A(25), {Quote::FIELD_NET_CHANGE}},
    {52, kInt, A(20), {Quote::FIELD_ASSETS}},
    {61, kText4, A(14), {Quote::FIELD_TRADE_EXCHANGE}},
    {65, kText4, A(13), {Quote::FIELD_EXCHANGE}},
    {70, kByte, A(10), {Quote::FIELD_CATEGORY}},
    {80, kText4, A(2), {Quote::FIELD_TICK}},
    {84, kText6, A(1), {Quote::FIELD_STATUS_TEXT}},
    {90, kDecimalText, B(31), {Quote::FIELD_CUSIP}},
};

// The entry's presence word and, behind it, its time flags.
constexpr int kFirstTime = 16, kSecondTime = 17;
constexpr FixedField kRegionalEntry[] = {
    {block_quote::kTicks, kUnsigned, kAlways, {Quote::FIELD_TICK_VOLUME}},
    {block_quote::kDelay, kUnsigned, kAlways, {Quote::FIELD_DELAY}},
    {block_quote::kStatus, kText6, kAlways, {Quote::FIELD_STATUS_TEXT}},
    {block_quote::kTickHistory, kText4, kAlways, {Quote::FIELD_TICK}},
    {block_quote::kUpdateTime, kInt, kSecondTime, {Quote::FIELD_SECOND_TIME, Quote::FIELD_SECOND_DATE}},
    {block_quote::kLast, kInt, quote_bit::kLast, {Quote::FIELD_LAST, Quote::FIELD_TRADE, Quote::FIELD_EXTENDED_LAST}},
    {regional_entry::kExchange, kText4, quote_bit::kLast, {Quote::FIELD_TRADE_EXCHANGE}},
    {block_quote::kBid, kInt, quote_bit::kBid, {Quote::FIELD_BID}},
    {regional_entry::kExchange, kText4, quote_bit::kBid, {Quote::FIELD_BID_EXCHANGE}},
    {block_quote::kAsk, kInt, quote_bit::kAsk, {Quote::FIELD_ASK}},
    {regional_entry::kExchange, kText4, quote_bit::kAsk, {Quote::FIELD_ASK_EXCHANGE}},
    {block_quote::kHigh, kInt, quote_bit::kHigh, {Quote::FIELD_HIGH}},
    {block_quote::kLow, kInt, quote_bit::kLow, {Quote::FIELD_LOW}},
    {block_quote::kPrevious, kInt, quote_bit::kPrevious, {Quote::FIELD_PREVIOUS_CLOSE}},
    {block_quote::kOpen, kInt, quote_bit::kOpen, {Quote::FIELD_OPEN}},
    {block_quote::kChange, kInt, quote_bit::kChange, {Quote::FIELD_NET_CHANGE}},
    {regional_entry::kLastSize, kInt, quote_bit::kLastSize, {Quote::FIELD_TRADE_SIZE}},
    {regional_entry::kBidSize, kInt, quote_bit::kBidSize, {Quote::FIELD_BID_SIZE}},
    {regional_entry::kAskSize, kInt, quote_bit::kAskSize, {Quote::FIELD_ASK_SIZE}},
    {regional_entry::kVolume, kUnsigned, quote_bit::kVolume, {Quote::FIELD_TOTAL_VOLUME}},
    {regional_entry::kConditions, kInt, kAlways, {Quote::FIELD_MARKET_STATUS}},
};

void SetUnsigned(FieldStore& record, int32_t field, uint32_t value) {
    if (value > INT32_MAX)
        record.SetDouble(field, value);
    else
        record.SetInt(field, int32_t(value));
}

void SetField(FieldStore& record, int32_t field, Form form, const uint8_t* data) {
    const char* const text = reinterpret_cast<const char*>(data);
    const int32_t number = form == kByte ? *data : form == kWord ? Get16le(data) : int32_t(Get32le(data));
    switch (form) {
    case kUnsigned: return SetUnsigned(record, field, uint32_t(number));
    case kText4: return record.SetText(field, {text, strnlen(text, 4)});
    case kText6: return record.SetText(field, {text, strnlen(text, 6)});
    case kDecimalText: return record.SetText(field, std::to_string(number));
    case kIntUnlessZero:
        if (number == 0) return;
        [[fallthrough]];
    default: return record.SetInt(field, number);
    }
}

void ReadFields(std::span<const FixedField> layout, Bytes data, uint64_t present, FieldStore& record, bool clearMissing = false) {
    for (const FixedField& row : layout) {
        const bool given = row.presence == kAlways || present >> row.presence & 1;
        if (!given && !clearMissing) continue;
        for (const int32_t field : row.fields) {
            if (!field) break;
            if (given)
                SetField(record, field, row.form, data.data() + row.offset);
            else
                record.ClearValue(field);
        }
    }
}

void ReadBaseCode(uint8_t code, FieldStore& record) {
    if (!IsBaseCode(char(code))) return;
    record.SetInt(Quote::FIELD_BASE_CODE, code);
    record.SetDouble(Quote::FIELD_UNIT_VALUE, BaseCodeUnit(char(code)));
}

struct RecordTime {
    int32_t time, date; // seconds; yyyymmdd
};
RecordTime ReadTime(const uint8_t* data) { // second, minute, hour, day, month, year
    const int year = Get16le(data + 5);
    return {DateTimeToEpochSeconds(year, data[4], data[3], data[2], data[1], data[0]), year * 10000 + data[4] * 100 + data[3]};
}

void SetSecondTime(FieldStore& record, int32_t time) {
    record.SetInt(Quote::FIELD_SECOND_TIME, time);
    record.SetInt(Quote::FIELD_SECOND_DATE, time);
}

bool HasAll(uint64_t present, uint64_t bits) { return (present & bits) == bits; }

constexpr uint64_t kTimeBits = 0x3F0, kSecondTimeBits = uint64_t(0x3F000000) << 32;

void ReadIssueRecord(Bytes data, FieldStore& record) {
    const uint64_t present = Get64le(data.data());
    const auto has = [&](int bit) { return present >> bit & 1; };
    const bool full = data.size() >= 202;
    const char category = char(data[86]);

    ReadFields(kShortRecord, data, present, record);
    if (has(A(31)) && Get32le(&data[8])) record.SetInt(Quote::FIELD_HAS_LAST, 1);
    if (has(A(12))) ReadBaseCode(data[84], record);
    if (has(A(10))) {
        record.SetInt(Quote::FIELD_CATEGORY, category);
        QuoteRecords::SetCategoryFlags(record, category);
    }
    if (HasAll(present, kTimeBits)) {
        const RecordTime time = ReadTime(&data[87]);
        record.SetInt(Quote::FIELD_RECORD_TIME, time.time);
        record.SetInt(Quote::FIELD_RECORD_DATE_TIME, time.time);
        record.SetInt(Quote::FIELD_RECORD_DATE, time.date);
    }
    if (HasAll(present, kSecondTimeBits)) SetSecondTime(record, ReadTime(&data[121]).time);
    if (full) {
        ReadFields(kFullRecord, data, present, record);
        const int32_t price = int32_t(Get32le(&data[44]));
        if (has(A(22)) && int32_t(Get32le(&data[198])) < 0) { // the market status marks a trade outside the main session
            for (const int32_t field : {Quote::FIELD_FORMT_TRADE, Quote::FIELD_TRADE, Quote::FIELD_EXTENDED_LAST})
                record.SetInt(field, price);
        } else if (has(A(22)) && has(A(10)) && category == 'B') {
            record.SetInt(Quote::FIELD_PRICE_15, price);
        }
        if (has(B(16))) {
            record.SetInt(Quote::FIELD_SUBCATEGORY, data[136]);
            record.SetInt(Quote::FIELD_SUBCATEGORY_Z, data[136] == 'Z');
        }
        const double wide = GetDoubleLe(&data[170]);
        if (category == 'I' || category == 'H') record.SetDouble(Quote::FIELD_VOLUME_10013, wide);
        if (has(A(20)) && has(B(2)) && Get32le(&data[52]) == UINT32_MAX) record.SetDouble(Quote::FIELD_TOTAL_VOLUME, wide);
    }
    if (has(A(1))) QuoteRecords::DeriveStatusFlags(record);
}

} // namespace

template <class Read> int QuoteRecords::ProcessFixedRecord(const char* symbol, Read read) {
    const std::string key = symbol;
    if (m_manager.GetIntSettingOrZero(kSettingSubscribedOnly) && !m_feed.FindQuote(key)) return 0;
    m_record.Clear();
    read(m_record);
    std::string recordKey;
    const UpdateKind kind = GetRecordSymbol(m_record, recordKey);
    return m_feed.DeliverRecord(key, kind, m_record, false);
}

int QuoteRecords::ProcessShortRecord(const char* symbol, Bytes data) {
    return ProcessFixedRecord(symbol, [&](FieldStore& record) { ReadIssueRecord(data.first(128), record); });
}
int QuoteRecords::ProcessFullRecord(const char* symbol, Bytes data) {
    return ProcessFixedRecord(symbol, [&](FieldStore& record) { ReadIssueRecord(data.first(202), record); });
}

int QuoteRecords::ProcessCompactRecord(const char* symbol, Bytes data) {
    return ProcessFixedRecord(symbol, [&](FieldStore& record) {
        record.SetText(Quote::FIELD_SYMBOL, symbol);
        const uint64_t present = Get64le(data.data());
        ReadFields(kCompactRecord, data, present, record);
        if (present >> A(12) & 1) ReadBaseCode(data[69], record);
        if (present & kTimeBits) record.SetInt(Quote::FIELD_RECORD_TIME, ReadTime(&data[71]).time);
        if (present & kSecondTimeBits) SetSecondTime(record, ReadTime(&data[99]).time);
    });
}

// Each exchange's quote becomes a symbol of its own: the parent's, ending in the exchange's letter.
void QuoteRecords::ProcessRegionalEntries(const std::string& parent, const FieldStore& parentRecord, Bytes block) {
    if (block.size() < block_head::kSize) return;
    const size_t count = std::min<size_t>(Get32le(&block[block_head::kCount]), (block.size() - block_head::kSize) / regional_entry::kSize);
    ChainRequests& chains = m_feed.GetChains();
    for (size_t i = 0; i < count; ++i) {
        const Bytes entry = block.subspan(block_head::kSize + i * regional_entry::kSize, regional_entry::kSize);
        const uint64_t present = Get16le(&entry[regional_entry::kPresence])
                                 | uint64_t(entry[block_quote::kTimeFlags] & (block_quote::kHasTradeTime | block_quote::kHasUpdateTime))
                                       << kFirstTime;
        FieldStore record = parentRecord;
        ReadFields(kRegionalEntry, entry, present, record, true);
        if (!(present >> quote_bit::kLast & 1))
            record.ClearValue(Quote::FIELD_HAS_LAST);
        else if (Get32le(&entry[block_quote::kLast]))
            record.SetInt(Quote::FIELD_HAS_LAST, 1);
        for (const int32_t field : {Quote::FIELD_RECORD_TIME, Quote::FIELD_RECORD_DATE_TIME, Quote::FIELD_RECORD_DATE})
            record.ClearValue(field);
        if (present >> kFirstTime & 1) SetRecordTime(record, int32_t(Get32le(&entry[block_quote::kTradeTime])));
        ReadBaseCode(entry[regional_entry::kBaseCode], record);
        DeriveStatusFlags(record);

        std::string key;
        GetRecordSymbol(record, key);
        if (key.empty()) continue;
        std::string symbol = key;
        symbol.back() = char(entry[regional_entry::kExchangeLetter]);
        TraceMessage("Regional entry %s\n", symbol);
        if (const auto chain = chains.FindChain(key, kChainRegional)) chains.AddChainRecord(*chain, symbol, symbol, record);
        m_feed.DeliverRecord(symbol, UpdateKind::Full, record, true);
    }
    if (count == 0) return;
    if (const auto chain = chains.FindChain(parent, kChainRegional)) chain->Deliver();
}
