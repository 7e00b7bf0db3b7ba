#include "quillmod/depth/DepthRecords.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"
#include "quillmod/depth/DepthSources.h"
#include "quillmod/manager/Environment.h"
#include "quillmod/quotes/FeedPrice.h"
#include "quillmod/tables/SymbolDefaults.h"

namespace {

using Row = CSuperMontageData;

// One record; its fields lie at fixed places.
class Record {
public:
    Record(std::span<const uint8_t> bytes, int kind, bool update) : kind(kind), isUpdate(update), m_bytes(bytes) {}
    const int kind;
    const bool isUpdate;

    char Char(size_t at) const { return char(m_bytes[at]); }
    int32_t Int(size_t at) const { return int32_t(Get32le(&m_bytes[at])); }
    double Double(size_t at) const { return GetDoubleLe(&m_bytes[at]); }
    std::string Text(size_t at, size_t width) const { return ByteReader(m_bytes.subspan(at)).Text(width); }
    double Units(size_t at, size_t codeAt) const { // a price as a whole number, with a code that tells its unit
        return Char(codeAt) == ' ' ? Int(at) : FeedPrice(Int(at), Char(codeAt));
    }
    Row::Side Side(size_t at) const { return Char(at) == 'B' ? Row::kBid : Row::kAsk; }
    Row::Action Action(size_t at) const { return Char(at) == 'D' ? Row::kDelete : Char(at) == 'U' ? Row::kUpdate : Row::kAdd; }

private:
    std::span<const uint8_t> m_bytes;
};

constexpr uint32_t Bit(DepthSource::Kind kind) { return 1u << kind; }
constexpr int kOnBid = 1, kOnAsk = 2; // of records for both sides at once

// A function for each family; it adds the rows of one record and names the list of sources in lots to which they belong.

const char* ReadLevel2(const Record& in, std::vector<Row>& rows) {
    const bool bulletinBoard = in.kind == 47;
    const int flags = in.Int(0);
    Row row;
    row.flagA = flags & 4;
    row.flagB = flags & 0x200;
    row.display = in.Text(4, 32);
    row.key = (bulletinBoard ? "NL2BB" : "NL2") + row.display;
    if (row.IsExcluded()) row.display = Lower(row.display);
    row.time = in.Int(52);
    row.markA = in.Char(56);
    row.markB = in.Char(57);
    row.condition = in.Char(59);
    row.action = !in.isUpdate || in.Char(58) ? Row::kAdd : Row::kDelete;
    for (const auto& [bit, side, price] : {std::tuple(kOnBid, Row::kBid, 36), std::tuple(kOnAsk, Row::kAsk, 44)}) {
        if (!(flags & bit)) continue;
        row.side = side;
        row.price = in.Units(size_t(price), 59);
        row.size = in.Int(size_t(price) + 4);
        rows.push_back(row);
    }
    return bulletinBoard ? "Level2BB" : "Level2";
}

const char* ReadTotalView(const Record& in, std::vector<Row>& rows) {
    constexpr char kUnmarked = char(0xD1);
    const bool older = in.kind == 50;
    Row row;
    row.side = in.Side(0);
    row.display = in.Text(1, 39);
    row.price = in.Double(40);
    row.key = Format("PRIME:%s%.2f", row.display, row.price);
    row.size = in.Int(48);
    row.markA = in.Char(older ? 52 : 56);
    row.time = in.Int(older ? 56 : 60);
    const size_t action = older ? 60 : 64;
    row.action = in.Char(action) == kUnmarked ? Row::kAddUnmarked : in.Action(action);
    row.markB = row.action == Row::kAddUnmarked ? 'N' : 'Y';
    rows.push_back(row);
    return "TotalView";
}

const char* ReadEcn(const Record& in, std::vector<Row>& rows) {
    const int flags = in.Int(52);
    const bool arca = flags & 0x20, singleBook = flags & 8;
    Row row;
    row.display = in.Text(0, 32);
    if (arca) row.display.erase(0, row.display.find('-') + 1); // the whole text when it has none
    row.key = (arca ? "ARCA" : singleBook ? "ISLD" : "") + row.display;
    row.price = in.Double(32);
    row.size = in.Int(40);
    row.time = in.Int(44);
    row.action = in.Char(48) == 'C' ? Row::kAddUnmarked : in.Action(48);
    row.markB = row.action == Row::kAddUnmarked ? 'N' : 'Y';
    for (const auto& [bit, side] : {std::pair(kOnBid, Row::kBid), std::pair(kOnAsk, Row::kAsk)}) {
        if (!(flags & bit)) continue;
        row.side = side;
        rows.push_back(row);
    }
    return arca ? "ARCA" : "ISLD";
}

const char* ReadNyse(const Record& in, std::vector<Row>& rows) {
    const bool withLiquidity = in.kind == 62;
    Row row;
    row.side = in.Side(withLiquidity ? 1 : 0);
    row.liquidity = withLiquidity && in.Char(0) == 'L';
    row.price = in.Double(8);
    row.display = row.liquidity ? "NYLQ*" : "NYOB";
    row.key = row.liquidity ? row.display : Format("NYOB%.2f", row.price);
    row.size = in.Int(16);
    row.time = in.Int(24);
    row.action = in.Action(28);
    rows.push_back(row);
    return withLiquidity ? "NYOBLQ" : "NYOB";
}

const char* ReadCbot(const Record& in, std::vector<Row>& rows) {
    Row row;
    row.side = in.Side(4);
    row.level = in.Int(0) ? in.Int(0) : 10;
    row.display = std::to_string(row.level);
    row.key = "CBT" + row.display;
    row.price = in.Units(8, 16);
    row.size = in.Int(12);
    row.condition = in.Char(16);
    row.time = in.Int(20);
    row.action = in.Action(24);
    rows.push_back(row);
    return "CBT";
}

const char* ReadCme(const Record& in, std::vector<Row>& rows) {
    Row row;
    row.side = in.Side(4);
    row.level = in.Int(0);
    row.display = Format("%d - %d", row.level, in.Int(16));
    row.key = Format("CME%d", row.level);
    row.price = in.Units(8, 20);
    row.size = in.Int(12);
    row.condition = in.Char(20);
    row.time = in.Int(24);
    row.action = in.Action(28);
    rows.push_back(row);
    return "CME";
}

const char* ReadLse(const Record& in, std::vector<Row>& rows) {
    Row row;
    row.side = in.Side(36);
    row.display = in.Text(4, 32);
    if (row.display.empty()) row.display = std::to_string(uint32_t(in.Int(0)));
    row.key = "LSE" + row.display;
    row.price = in.Double(40);
    row.size = in.Int(48);
    row.time = in.Int(52);
    row.condition = in.Char(72);
    row.action = in.Action(74);
    rows.push_back(row);
    return "LSE";
}

const char* ReadOtc(const Record& in, std::vector<Row>& rows) {
    Row row;
    row.side = in.Side(32);
    row.display = in.Text(0, 32);
    row.key = "PinkSheet" + row.display;
    row.price = in.Double(40);
    row.size = in.Int(48);
    row.condition = in.Char(52);
    row.time = in.Int(56);
    row.markB = in.Char(60);
    row.quoteKind = int8_t(in.Char(61));
    if (row.quoteKind == 2) row.display += " (Bid Wanted)";
    if (row.quoteKind == 4) row.display += " (Offer Wanted)";
    row.action = in.Action(62);
    rows.push_back(row);
    return "PinkSheets";
}

const char* ReadEuronext(const Record& in, std::vector<Row>& rows) {
    Row row;
    row.side = in.Side(0);
    row.display = std::to_string(in.Int(4));
    row.key = "EUN" + row.display;
    row.price = in.Double(8);
    row.size = in.Int(16);
    row.condition = in.Char(24);
    row.time = in.Int(28);
    row.action = in.Action(49);
    rows.push_back(row);
    return "EURONEXT";
}

const char* ReadTsx(const Record& in, std::vector<Row>& rows) {
    Row row;
    row.side = in.Side(8);
    row.price = in.Double(0);
    row.display = "CDN";
    row.key = Format("TSX%c%.04f", in.Char(8), row.price);
    row.size = in.Int(12);
    row.condition = in.Char(21);
    row.time = in.Int(24);
    row.action = in.Action(28);
    rows.push_back(row);
    return "TSX";
}

const char* ReadTsxBook(const Record& in, std::vector<Row>& rows) {
    Row row;
    row.side = in.Side(36);
    row.key = Format("%s%03d:%s", in.Char(53) == 'T' ? "TSXOB" : "CDNXOB", in.Int(0), in.Text(4, 32));
    row.price = in.Double(40);
    row.size = in.Int(48);
    row.condition = in.Char(54);
    row.time = in.Int(56);
    row.action = in.Action(60);
    rows.push_back(row);
    return "TSXBook";
}

constexpr uint32_t kTotalViews = Bit(DepthSource::kTotalView) | Bit(DepthSource::kOpenView);
constexpr struct Layout {
    int kind;
    size_t size;
    uint32_t sources;
    const char* (*read)(const Record&, std::vector<Row>&);
    size_t headSize = 8;
} kLayouts[] = {
    {36, 64, Bit(DepthSource::kNasdaq), ReadLevel2},
    {55, 64, Bit(DepthSource::kNasdaq), ReadLevel2, 12},
    {47, 68, Bit(DepthSource::kNasdaq), ReadLevel2},
    {50, 72, kTotalViews, ReadTotalView},
    {64, 72, kTotalViews, ReadTotalView},
    {56, 96, 0, ReadEcn}, // the record tells whose it is
    {57, 40, Bit(DepthSource::kNyseOpen), ReadNyse},
    {62, 48, Bit(DepthSource::kNyseOpen), ReadNyse},
    {59, 32, Bit(DepthSource::kCbot), ReadCbot},
    {61, 36, Bit(DepthSource::kCme), ReadCme, 12},
    {66, 80, Bit(DepthSource::kLse), ReadLse},
    {67, 72, Bit(DepthSource::kOtc), ReadOtc},
    {68, 56, Bit(DepthSource::kEuronext), ReadEuronext},
    {71, 40, Bit(DepthSource::kTsx), ReadTsx},
    {87, 72, Bit(DepthSource::kTsxBook), ReadTsxBook},
};

} // namespace

bool ReadDepthMessage(int kind, std::span<const uint8_t> data, DepthMessage& message) {
    const auto layout = std::find_if(std::begin(kLayouts), std::end(kLayouts), [&](const Layout& row) { return row.kind == kind; });
    if (layout == std::end(kLayouts) || data.size() < layout->headSize) return false;
    message = {kind, Get32le(&data[4]) != 0, {}, layout->sources};
    for (data = data.subspan(layout->headSize); data.size() >= layout->size; data = data.subspan(layout->size)) {
        const Record record(data.first(layout->size), kind, message.isUpdate);
        if (!message.sources) message.sources = record.Int(52) & 0x20 ? Bit(DepthSource::kArca) : Bit(DepthSource::kSingleBook);
        const size_t first = message.rows.size();
        const bool inLots = SymbolDefaults().IsMontageSourceInLots(layout->read(record, message.rows));
        for (size_t i = first; i < message.rows.size(); ++i) {
            Row& row = message.rows[i];
            row.inLots = inLots;
            if (row.markB == ' ') row.markB = 'Y';
        }
    }
    return true;
}
