#include "quillmod/quotes/QuoteRecords.h"

#include "formats/records/BaseCode.h"
#include "formats/records/FieldIds.h"
#include "formats/records/Fields.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "quillmod/manager/Environment.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/manager/Logging.h"
#include "quillmod/manager/TextSplit.h"
#include "quillmod/manager/TimeHelpers.h"
#include "quillmod/quotes/ContractCode.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "quillmod/quotes/RecordFields.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <array>

using Quote = IQuote;

// Record fields without a name in the format's own list.
enum RecordField { kSubcategory = 48, kOtherStrikes = 206, kSecondExpiryDate = 276, kRecordCode = 330, kBeaconTime = 418 };

static constexpr struct {
    uint16_t record;
    int32_t quote;
} kFieldPairs[] = {
    {1, 20002},   {13, 60074},  {15, 30003},  {16, 30001},  {17, 60082},  {19, 2},      {20, 9},      {21, 8},      {22, 5},
    {23, 6},      {24, 4},      {25, 7},      {26, 10},     {27, 15},     {28, 10003},  {29, 10001},  {30, 10006},  {31, 10005},
    {32, 60008},  {33, 60009},  {34, 60010},  {35, 60007},  {36, 20001},  {39, 60075},  {40, 60011},  {46, 60077},  {47, 60030},
    {48, 20003},  {50, 18},     {51, 19},     {52, 47},     {53, 45},     {54, 30032},  {55, 60012},  {56, 60013},  {57, 60014},
    {58, 60016},  {86, 30029},  {87, 30028},  {88, 60015},  {109, 10004}, {110, 60021}, {111, 43},    {112, 23},    {113, 60029},
    {119, 60031}, {120, 20012}, {122, 60002}, {123, 40},    {131, 60103}, {132, 60024}, {134, 24},    {135, 20011}, {141, 60078},
    {160, 60033}, {161, 48},    {162, 60034}, {163, 60035}, {164, 60036}, {165, 60037}, {194, 10007}, {198, 60023}, {200, 60022},
    {201, 60076}, {202, 14},    {203, 60025}, {204, 3},     {215, 30005}, {216, 30004}, {217, 30006}, {219, 49},    {220, 60038},
    {221, 60039}, {222, 60040}, {223, 60041}, {224, 60042}, {225, 52},    {226, 53},    {227, 50},    {228, 54},    {229, 55},
    {230, 51},    {231, 56},    {232, 60043}, {233, 60044}, {234, 60045}, {235, 60046}, {236, 60047}, {238, 46},    {241, 60048},
    {242, 30034}, {246, 60049}, {247, 60050}, {248, 60051}, {249, 30033}, {250, 21},    {251, 30036}, {252, 10009}, {253, 22},
    {254, 30035}, {255, 10010}, {259, 12},    {260, 25},    {262, 26},    {263, 27},    {264, 60026}, {265, 60020}, {266, 10013},
    {267, 17},    {268, 42},    {269, 41},    {270, 10002}, {273, 11},    {274, 60002}, {275, 60003}, {276, 60004}, {277, 30031},
    {279, 10002}, {283, 30007}, {331, 2},     {332, 9},     {333, 8},     {334, 28},    {335, 29},    {336, 30},    {337, 60069},
    {338, 60070}, {339, 60071}, {345, 60072}, {346, 20},    {348, 60087}, {349, 60088}, {350, 60089}, {362, 31},    {363, 32},
    {364, 33},    {365, 34},    {366, 35},    {367, 36},    {368, 37},    {369, 38},    {370, 39},    {371, 30016}, {372, 30017},
    {373, 30018}, {374, 30019}, {375, 30020}, {376, 30021}, {377, 30022}, {378, 30023}, {379, 30024}, {380, 60091}, {381, 30026},
    {389, 60092}, {397, 60090}, {406, 60005}, {407, 60006}, {408, 30025}, {410, 60095}, {411, 60094}, {412, 60096}, {414, 60093},
    {417, 60098}, {418, 60099},
};

static constexpr auto kQuoteFields = [] {
    std::array<int32_t, 1024> map{};
    map.fill(Quote::FIELD_NONE);
    for (const auto& pair : kFieldPairs) map[pair.record] = pair.quote;
    return map;
}();

QuoteRecords::QuoteRecords(CInternalManager& manager, CQuoteMgr& feed) : m_manager(manager), m_feed(feed) {}

int QuoteRecords::ProcessRecordMessage(const void* data, int length) {
    tolbrin::Block* block;
    if (tolbrin::CreateBlock(length, &block) != tolbrin::kOk) return 0;
    const bool loaded = tolbrin::LoadBlock(block, data, length) == tolbrin::kOk;
    if (loaded) ProcessRecordBlock(block);
    tolbrin::FreeBlock(block);
    return loaded;
}

void QuoteRecords::ProcessRecordBlock(tolbrin::Block* block) {
    // A reader leaves the cursor inside or at the end of its record, so the next letter belongs to the next one.
    for (int result = tolbrin::FirstField(block); result == tolbrin::kOk; result = tolbrin::NextField(block)) {
        if (tolbrin::FieldId(block) != fields::Letter) continue;
        const char category = char(tolbrin::FieldChar(block));
        switch (category) {
        case 'A':
        case 'B':
        case 'G':
        case 'H':
        case 'I':
        case 'K':
        case 'L':
        case 'U':
        case 'X':
        case 'Y': ProcessQuoteLrt(block, category); break;
        case 'P': m_feed.ProcessPingRecord(block); break;
        case 'Z': m_feed.GetChains().ProcessInfoLrt(block); break;
        default: TraceMessage("Unknown category %d\n", category);
        }
    }
}

// Hosts that read many symbols of one program want only their own.
bool QuoteRecords::IsWanted(tolbrin::Block* block) {
    if (tolbrin::FindField(block, fields::Key, kFieldText) != tolbrin::kOk || m_feed.FindQuote(ReadText(block))) return true;
    if (tolbrin::FindField(block, fields::Alias, kFieldText) == tolbrin::kOk && m_feed.FindQuote(ReadText(block))) return true;
    return tolbrin::FindField(block, fields::RequestNumber, kFieldLong) == tolbrin::kOk;
}

int QuoteRecords::ProcessQuoteLrt(tolbrin::Block* block, char category) {
    if (m_manager.GetIntSettingOrZero(kSettingSubscribedOnly) && !IsWanted(block)) return 0;
    m_record.Clear();
    std::vector<uint8_t> regionals;
    bool hasFields = false, strikesTaken = false;
    for (int result = tolbrin::FirstField(block); result == tolbrin::kOk; result = tolbrin::NextField(block)) {
        const int id = tolbrin::FieldId(block), format = tolbrin::FieldFormat(block);
        if (id == 0) break;
        if (id == fields::Regionals) {
            regionals = ReadBytes(block);
            continue;
        }
        if (id == fields::Strikes || id == kOtherStrikes) {
            if (const std::string key(m_record.TextOf(Quote::FIELD_SYMBOL)); !key.empty()) {
                strikesTaken = m_feed.GetChains().ProcessStrikes(ReadBytes(block), key);
                break;
            }
            TraceMessage("CQuoteMgr::ProcessQuoteLrt - option strikes LRT received w/o LRT_TYPE_KEY\n");
        }
        if (!ApplySpecialField(block, id, format, category)) ApplyField(block, id, format);
        hasFields = hasFields || id != fields::Letter;
    }
    ApplyQuoteOnlyRule();
    DeriveStatusFlags(m_record);
    ApplyOtherLastRule(category);
    ApplyContractMonthRule(category);
    if (char code; m_record.GetChar(Quote::FIELD_BASE_CODE, code)) m_record.SetDouble(Quote::FIELD_UNIT_VALUE, BaseCodeUnit(code));

    std::string symbol;
    int taken = 0;
    // A listener's dialog may read the next messages into the same record, so the regional entries get a copy.
    const FieldStore parent = regionals.empty() ? FieldStore() : m_record;
    if (hasFields && !strikesTaken) {
        const UpdateKind kind = GetRecordSymbol(m_record, symbol);
        taken = m_feed.DeliverRecord(symbol, kind, m_record, false);
    }
    if (!regionals.empty()) ProcessRegionalEntries(symbol, parent, regionals);
    return taken;
}

void QuoteRecords::ApplyField(tolbrin::Block* block, int id, int format) {
    const int32_t field = size_t(id) < kQuoteFields.size() ? kQuoteFields[size_t(id)] : int32_t(Quote::FIELD_NONE);
    if (field == Quote::FIELD_NONE) return;
    const auto report = [](const char* fault) { TraceMessage("quotemgr: %s\n", fault); };
    switch (format) {
    case kFieldEnd: return;
    case kFieldByte: return m_record.SetInt(field, tolbrin::FieldChar(block));
    case kFieldText: {
        char text[256];
        int size = sizeof text;
        if (tolbrin::FieldText(block, text, &size) == tolbrin::kOk) m_record.SetText(field, {text, size_t(size)});
        return;
    }
    case kFieldShort:
    case kFieldInt:
    case kFieldLong:
    case kFieldPrice: return m_record.SetInt(field, tolbrin::FieldInt(block));
    case kFieldDouble: return m_record.SetDouble(field, tolbrin::FieldDouble(block));
    case kFieldTime: return m_record.SetInt(field, tolbrin::FieldTime(block));
    case kFieldRecordId:
    case kFieldCorrection:
    case kFieldShortCorrection: return ApplyCorrectionField(block, field, format);
    case kFieldTexts: return report("LRT_FMT_CSTRINGARRAY not implemented.");
    case kFieldBytes: return report("LRT_FMT_BYTEARRAY not implemented.");
    case 13: return report("LRT_FMT_UI64 not implemented.");
    default: return report("LRT format not handled. Handle all cases.");
    }
}

// What a field means beyond its own value. True when that is all; else ApplyField stores it too.
bool QuoteRecords::ApplySpecialField(tolbrin::Block* block, int id, int format, char category) {
    // From month, day and year.
    const auto setDate = [&](int32_t field) {
        const int32_t date = tolbrin::FieldInt(block);
        m_record.SetInt(field, date % 10000 * 10000 + date / 1000000 * 100 + date / 10000 % 100);
        return true;
    };
    switch (id) {
    case fields::Letter: SetCategoryFlags(m_record, category); return false;
    case fields::UpdateTime: m_record.SetInt(Quote::FIELD_SECOND_DATE, tolbrin::FieldTime(block)); return false;
    case fields::TradeTime: SetRecordTime(m_record, tolbrin::FieldTime(block)); return true;
    case fields::Last:
    case fields::OuterPrice:
        if (id == fields::Last) m_record.SetInt(Quote::FIELD_HAS_LAST, 1);
        if (format == kFieldPrice)
            for (const int32_t field : {Quote::FIELD_TRADE, Quote::FIELD_EXTENDED_LAST}) m_record.SetInt(field, tolbrin::FieldInt(block));
        return false;
    case fields::Unit:
        if (const char code = char(tolbrin::FieldChar(block)); IsBaseCode(code)) m_record.SetInt(Quote::FIELD_BASE_CODE, uint8_t(code));
        return true;
    case kSubcategory: m_record.SetInt(Quote::FIELD_SUBCATEGORY_Z, tolbrin::FieldChar(block) == 'Z'); return false;
    case fields::ExpiryText: m_record.SetInt(Quote::FIELD_EXPIRATION_DATE, ParseInt(ReadText(block))); return true;
    case fields::ExpiryDate: return setDate(Quote::FIELD_EXPIRATION_DATE);
    case kSecondExpiryDate: return setDate(Quote::FIELD_EXPIRATION_DATE_2);
    case kRecordCode: ApplyRecordCode(block); return true;
    case fields::CorrectionKind: ApplyCorrectionKind(tolbrin::FieldInt(block)); return true;
    case fields::Symbol:
        if (category == 'U') m_record.SetText(Quote::FIELD_UNDERLYING, ReadText(block));
        return false;
    case kBeaconTime: m_record.SetInt(Quote::FIELD_BEACON_TIME, tolbrin::FieldTime(block)); return true;
    default: return false;
    }
}

void QuoteRecords::SetCategoryFlags(FieldStore& record, char category) {
    record.SetInt(Quote::FIELD_IS_FUTURE, category == 'H');
    record.SetInt(Quote::FIELD_IS_OPTION, category == 'G' || category == 'I' || category == 'J');
}

void QuoteRecords::SetRecordTime(FieldStore& record, int32_t time) {
    record.SetInt(Quote::FIELD_RECORD_TIME, time);
    record.SetInt(Quote::FIELD_RECORD_DATE_TIME, time);
    if (time >= 0) record.SetInt(Quote::FIELD_RECORD_DATE, EpochSecondsToYyyymmdd(time));
}

// The six bytes of the status text say what the record is; two words of flags follow from them.
void QuoteRecords::DeriveStatusFlags(FieldStore& record) {
    enum Subject { kSpecialTrade = 1, kTrade = 8, kBid = 0x10, kAsk = 0x20 };
    uint8_t status[6] = {};
    record.TextOf(Quote::FIELD_STATUS_TEXT).copy(reinterpret_cast<char*>(status), sizeof status);
    const uint32_t word = uint32_t(record.IntOf(Quote::FIELD_MARKET_STATUS));
    const bool realTime = status[0] & 2;
    const uint8_t subject = realTime ? status[5] : 0;
    const bool unnamed = realTime && !(subject & (kSpecialTrade | kTrade | kBid | kAsk));

    for (int i = 0; i < 6; ++i) record.SetInt(Quote::FIELD_STATUS + i, int8_t(status[i]));
    const struct {
        IQuote::EFIELD field;
        int64_t bits;
    } kFlags[] = {
        {Quote::FIELD_REALTIME, realTime},
        {Quote::FIELD_DELAYED, !realTime},
        {Quote::FIELD_FORMT, subject & kTrade && word >> 31},
        {Quote::FIELD_SPECIAL_TRADE_CHANGED, (subject & (kTrade | kSpecialTrade)) == kSpecialTrade},
        {Quote::FIELD_TRADE_CHANGED, subject & kTrade || (unnamed && !(status[0] & 1))},
        {Quote::FIELD_IS_QUOTE_UPDATE, subject & (kBid | kAsk) || (unnamed && status[0] & 1)},
        {Quote::FIELD_STATUS_3_BIT_8, status[3] & 8},
        {Quote::FIELD_STATUS_4_BIT_4, status[4] & 4},
        {Quote::FIELD_STATUS_4_BIT_2, status[4] & 2},
        {Quote::FIELD_BID_CHANGED, status[5] & kBid},
        {Quote::FIELD_ASK_CHANGED, status[5] & kAsk},
        {Quote::FIELD_MARKET_BIT_12, word & 1 << 12},
        {Quote::FIELD_MARKET_BIT_11, word & 1 << 11},
        {Quote::FIELD_MARKET_BIT_14, word & 1 << 14},
        {Quote::FIELD_MARKET_BIT_13, word & 1 << 13},
        {Quote::FIELD_HAS_SETTLEMENT, status[0] & IQuote::kSettlementPresent},
    };
    for (const auto& flag : kFlags) record.SetInt(flag.field, flag.bits != 0);
}

void QuoteRecords::ApplyQuoteOnlyRule() {
    const std::string_view exchange = m_record.TextOf(Quote::FIELD_EXCHANGE);
    if (exchange.empty()) return;
    if (!m_quoteOnlyLoaded) {
        std::vector<std::string> names;
        SplitTokens(m_manager.GetStringSettingOr(kTextQuoteOnlyExchanges, ""), names, ",");
        m_quoteOnlyExchanges = {names.begin(), names.end()};
        m_quoteOnlyLoaded = true;
    }
    if (m_quoteOnlyExchanges.contains(exchange)) m_record.SetInt(Quote::FIELD_QUOTE_ONLY, 1);
}

// Funds and the like have no trades; a price of another kind stands for the last one.
void QuoteRecords::ApplyOtherLastRule(char category) {
    if (category != 'K' && category != 'L') return;
    if (m_record.CopyField(Quote::FIELD_LAST_SOURCE, Quote::FIELD_LAST)
        || m_record.CopyField(Quote::FIELD_LAST_SOURCE_2, Quote::FIELD_LAST))
        m_record.SetInt(Quote::FIELD_HAS_LAST, 1);
    else
        m_record.SetDouble(Quote::FIELD_LAST, 0);
}

void QuoteRecords::ApplyContractMonthRule(char category) {
    if (category != 'H' && category != 'I') return;
    const std::string key(m_record.TextOf(Quote::FIELD_SYMBOL));
    const std::string_view code = ContractCode(key);
    if (code.empty()) return;
    const char subcategory = char(m_record.IntOf(Quote::FIELD_SUBCATEGORY));
    const bool period = category == 'H' && (subcategory == 'W' || subcategory == 'F' || key.find("-LME") != key.npos || IsDateCode(code));
    if (period) {
        int32_t offset, noSummerTime;
        SymbolDefaults().GetSymbolExchangeOffsets(key, offset, noSummerTime);
        const std::string text = ContractPeriod(code, offset);
        if (!text.empty()) m_record.SetText(Quote::FIELD_CONTRACT_TEXT, text);
        return;
    }
    constexpr int kLastsTenYears = 3285; // days
    const ContractMonth contract = ReadContractMonth(code, m_record.IntOf(Quote::FIELD_EXPIRATION_STATE) >= kLastsTenYears);
    if (!contract.month) return;
    m_record.SetText(Quote::FIELD_CONTRACT_TEXT, Format("%s'%02d", MonthName(contract.month), contract.year % 100));
    m_record.SetInt(Quote::FIELD_CONTRACT_MONTH, contract.month);
    m_record.SetInt(Quote::FIELD_CONTRACT_YEAR, contract.year);
}

UpdateKind QuoteRecords::GetRecordSymbol(const FieldStore& record, std::string& symbol) {
    symbol = record.TextOf(Quote::FIELD_SYMBOL);
    if (record.HasValue(Quote::FIELD_CID_TYPE)) {
        if (!record.GetText(Quote::FIELD_CID_SYMBOL, symbol)) TraceMessage("CID received, but no LRT_TYPE_SYMBOL was found!\n");
        return UpdateKind::Correction;
    }
    int32_t trade;
    if (record.GetInt(Quote::FIELD_TRADE_CHANGED, trade)) return trade ? UpdateKind::Trade : UpdateKind::Full;
    return record.IntOf(Quote::FIELD_IS_QUOTE_UPDATE) ? UpdateKind::Ordinary : UpdateKind::Full;
}
