// Quotes in fixed layouts: 202 bytes or their first 128 for most instruments, 106 for funds, 104 for each exchange that quotes a symbol.
#include "formats/records/BaseCode.h"
#include "formats/records/IssueLayout.h"
#include "formats/records/QuoteBlocks.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/Logging.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/quotes/QuoteMgr.h"

#include <algorithm>

using Quote = IQuote;
using Bytes = std::span<const uint8_t>;

namespace {

enum Form : uint8_t { kInt, kUnsigned, kIntUnlessZero, kWord, kByte, kText4, kText6, kDecimalText };

namespace issue = issue_layout;
using issue::A, issue::B;

struct FixedField {
    FixedPlace place;
    Form form;
    int32_t fields[3]; // 0: no further one
};

constexpr FixedField kShortRecord[] = {
    {issue::kLast, kInt, {Quote::FIELD_LAST, Quote::FIELD_TRADE, Quote::FIELD_EXTENDED_LAST}},
    {issue::kBid, kInt, {Quote::FIELD_BID}},
    {issue::kAsk, kInt, {Quote::FIELD_ASK}},
    {issue::kHigh, kInt, {Quote::FIELD_HIGH}},
    {issue::kLow, kInt, {Quote::FIELD_LOW}},
    {issue::kOpen, kInt, {Quote::FIELD_OPEN}},
    {issue::kPrevious, kInt, {Quote::FIELD_PREVIOUS_CLOSE}},
    {issue::kChange, kInt, {Quote::FIELD_NET_CHANGE}},
    {issue::kLastSize, kInt, {Quote::FIELD_TRADE_SIZE}},
    {issue::kVolume, kUnsigned, {Quote::FIELD_TOTAL_VOLUME}},
    {issue::kInterest, kInt, {Quote::FIELD_OPEN_INTEREST}},
    {issue::kBidSize, kInt, {Quote::FIELD_BID_SIZE}},
    {issue::kAskSize, kInt, {Quote::FIELD_ASK_SIZE}},
    {issue::kBidExchange, kText4, {Quote::FIELD_BID_EXCHANGE}},
    {issue::kAskExchange, kText4, {Quote::FIELD_ASK_EXCHANGE}},
    {issue::kLastExchange, kText4, {Quote::FIELD_TRADE_EXCHANGE}},
    {issue::kExchange, kText4, {Quote::FIELD_EXCHANGE}},
    {issue::kTicks, kWord, {Quote::FIELD_TICK_VOLUME}},
    {issue::kTickHistory, kText4, {Quote::FIELD_TICK}},
    {issue::kStatus, kText6, {Quote::FIELD_STATUS_TEXT}},
    {issue::kLastTime, kIntUnlessZero, {Quote::FIELD_TRADE_TIME}},
    {issue::kHeadlineCount, kByte, {Quote::FIELD_HEADLINE_COUNT}},
    {issue::kDelay, kByte, {Quote::FIELD_DELAY}},
};

constexpr FixedField kFullRecord[] = {
    {issue::kCoupon, kInt, {Quote::FIELD_COUPON}},
    {issue::kYield, kInt, {Quote::FIELD_YIELD}},
    {issue::kBidTime, kIntUnlessZero, {Quote::FIELD_BID_TIME}},
    {issue::kAskTime, kIntUnlessZero, {Quote::FIELD_ASK_TIME}},
    {issue::kConditions, kInt, {Quote::FIELD_MARKET_STATUS}},
};

constexpr FixedField kCompactRecord[] = {
    {{8, A(31)}, kInt, {Quote::FIELD_LAST_SOURCE, Quote::FIELD_LAST}},
    {{12, A(30)}, kInt, {Quote::FIELD_PREVIOUS_CLOSE}},
    {{16, A(29)}, kInt, {Quote::FIELD_SECOND_ASK, Quote::FIELD_ASK}},
    {{20, A(28)}, kInt, {Quote::FIELD_LAST_SOURCE_2}},
    {{24, A(27)}, kInt, {Quote::FIELD_PRICE_27}},
    {{28, A(26)}, kInt, {Quote::FIELD_MATURITY}},
    {{32, A(25)}, kInt, {Quote::FIELD_NET_CHANGE}},
    {{52, A(20)}, kInt, {Quote::FIELD_ASSETS}},
    {{61, A(14)}, kText4, {Quote::FIELD_TRADE_EXCHANGE}},
    {{65, A(13)}, kText4, {Quote::FIELD_EXCHANGE}},
    {{70, A(10)}, kByte, {Quote::FIELD_CATEGORY}},
    {{80, A(2)}, kText4, {Quote::FIELD_TICK}},
    {{84, A(1)}, kText6, {Quote::FIELD_STATUS_TEXT}},
    {{90, B(31)}, kDecimalText, {Quote::FIELD_CUSIP}},
};

// The entry's presence word and, behind it, its time flags.
constexpr int kFirstTime = 16, kSecondTime = 17;
constexpr FixedField kRegionalEntry[] = {
    {{block_quote::kTicks}, kUnsigned, {Quote::FIELD_TICK_VOLUME}},
    {{block_quote::kDelay}, kUnsigned, {Quote::FIELD_DELAY}},
    {{block_quote::kStatus}, kText6, {Quote::FIELD_STATUS_TEXT}},
    {{block_quote::kTickHistory}, kText4, {Quote::FIELD_TICK}},
    {{block_quote::kUpdateTime, kSecondTime}, kInt, {Quote::FIELD_SECOND_TIME, Quote::FIELD_SECOND_DATE}},
    {{block_quote::kLast, quote_bit::kLast}, kInt, {Quote::FIELD_LAST, Quote::FIELD_TRADE, Quote::FIELD_EXTENDED_LAST}},
    {{regional_entry::kExchange, quote_bit::kLast}, kText4, {Quote::FIELD_TRADE_EXCHANGE}},
    {{block_quote::kBid, quote_bit::kBid}, kInt, {Quote::FIELD_BID}},
    {{regional_entry::kExchange, quote_bit::kBid}, kText4, {Quote::FIELD_BID_EXCHANGE}},
    {{block_quote::kAsk, quote_bit::kAsk}, kInt, {Quote::FIELD_ASK}},
    {{regional_entry::kExchange, quote_bit::kAsk}, kText4, {Quote::FIELD_ASK_EXCHANGE}},
    {{block_quote::kHigh, quote_bit::kHigh}, kInt, {Quote::FIELD_HIGH}},
    {{block_quote::kLow, quote_bit::kLow}, kInt, {Quote::FIELD_LOW}},
    {{block_quote::kPrevious, quote_bit::kPrevious}, kInt, {Quote::FIELD_PREVIOUS_CLOSE}},
    {{block_quote::kOpen, quote_bit::kOpen}, kInt, {Quote::FIELD_OPEN}},
    {{block_quote::kChange, quote_bit::kChange}, kInt, {Quote::FIELD_NET_CHANGE}},
    {{regional_entry::kLastSize, quote_bit::kLastSize}, kInt, {Quote::FIELD_TRADE_SIZE}},
    {{regional_entry::kBidSize, quote_bit::kBidSize}, kInt, {Quote::FIELD_BID_SIZE}},
    {{regional_entry::kAskSize, quote_bit::kAskSize}, kInt, {Quote::FIELD_ASK_SIZE}},
    {{regional_entry::kVolume, quote_bit::kVolume}, kUnsigned, {Quote::FIELD_TOTAL_VOLUME}},
    {{regional_entry::kConditions}, kInt, {Quote::FIELD_MARKET_STATUS}},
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
        const bool given = row.place.IsIn(present);
        if (!given && !clearMissing) continue;
        for (const int32_t field : row.fields) {
            if (!field) break;
            if (given)
                SetField(record, field, row.form, data.data() + row.place.offset);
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

void ReadIssueRecord(Bytes data, FieldStore& record) {
    const uint64_t present = Get64le(data.data());
    const auto has = [&](FixedPlace place) { return place.IsIn(present); };
    const auto at = [&](FixedPlace place) { return &data[place.offset]; };
    const bool full = data.size() >= issue::kFullSize;
    const char category = char(*at(issue::kLetter));

    ReadFields(kShortRecord, data, present, record);
    if (has(issue::kLast) && Get32le(at(issue::kLast))) record.SetInt(Quote::FIELD_HAS_LAST, 1);
    if (has(issue::kBaseCode)) ReadBaseCode(*at(issue::kBaseCode), record);
    if (has(issue::kLetter)) {
        record.SetInt(Quote::FIELD_CATEGORY, category);
        QuoteRecords::SetCategoryFlags(record, category);
    }
    if (HasAll(present, issue::kTradeTimeFlags)) {
        const RecordTime time = ReadTime(&data[issue::kTradeTime]);
        record.SetInt(Quote::FIELD_RECORD_TIME, time.time);
        record.SetInt(Quote::FIELD_RECORD_DATE_TIME, time.time);
        record.SetInt(Quote::FIELD_RECORD_DATE, time.date);
    }
    if (HasAll(present, issue::kUpdateTimeFlags)) SetSecondTime(record, ReadTime(&data[issue::kUpdateTime]).time);
    if (full) {
        ReadFields(kFullRecord, data, present, record);
        const int32_t price = int32_t(Get32le(at(issue::kOtherPrice)));
        if (has(issue::kOtherPrice)
            && int32_t(Get32le(at(issue::kConditions))) < 0) { // the market status marks a trade outside the main session
            for (const int32_t field : {Quote::FIELD_FORMT_TRADE, Quote::FIELD_TRADE, Quote::FIELD_EXTENDED_LAST})
                record.SetInt(field, price);
        } else if (has(issue::kOtherPrice) && has(issue::kLetter) && category == 'B') {
            record.SetInt(Quote::FIELD_PRICE_15, price);
        }
        if (has(issue::kSubcategory)) {
            record.SetInt(Quote::FIELD_SUBCATEGORY, *at(issue::kSubcategory));
            record.SetInt(Quote::FIELD_SUBCATEGORY_Z, *at(issue::kSubcategory) == 'Z');
        }
        const double wide = GetDoubleLe(at(issue::kLargeVolume));
        if (category == 'I' || category == 'H') record.SetDouble(Quote::FIELD_VOLUME_10013, wide);
        if (has(issue::kVolume) && has(issue::kLargeVolume) && Get32le(at(issue::kVolume)) == UINT32_MAX)
            record.SetDouble(Quote::FIELD_TOTAL_VOLUME, wide);
    }
    if (has(issue::kStatus)) QuoteRecords::DeriveStatusFlags(record);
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
    return ProcessFixedRecord(symbol, [&](FieldStore& record) { ReadIssueRecord(data.first(issue::kShortSize), record); });
}
int QuoteRecords::ProcessFullRecord(const char* symbol, Bytes data) {
    return ProcessFixedRecord(symbol, [&](FieldStore& record) { ReadIssueRecord(data.first(issue::kFullSize), record); });
}

int QuoteRecords::ProcessCompactRecord(const char* symbol, Bytes data) {
    return ProcessFixedRecord(symbol, [&](FieldStore& record) {
        record.SetText(Quote::FIELD_SYMBOL, symbol);
        const uint64_t present = Get64le(data.data());
        ReadFields(kCompactRecord, data, present, record);
        if (present >> A(12) & 1) ReadBaseCode(data[69], record);
        if (present & issue::kTradeTimeFlags) record.SetInt(Quote::FIELD_RECORD_TIME, ReadTime(&data[71]).time);
        if (present & issue::kUpdateTimeFlags) SetSecondTime(record, ReadTime(&data[99]).time);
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
    chains.CompleteRegional(parent, parentRecord.IntOf(Quote::FIELD_CHAIN_REQUEST));
}
