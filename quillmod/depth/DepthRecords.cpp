#include "quillmod/depth/DepthRecords.h"

#include "outside/tolbrin/BookRecords.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"
#include "quillmod/depth/DepthSources.h"
#include "quillmod/quotes/FeedPrice.h"
#include "quillmod/tables/SymbolDefaults.h"

namespace {

using Row = CSuperMontageData;
using tolbrin::BookRecord;

// One record, and where its parts lie.
class Record {
public:
    Record(std::span<const uint8_t> bytes, const BookRecord& layout, bool update) : at(layout), isUpdate(update), m_bytes(bytes) {}
    const BookRecord& at;
    const bool isUpdate;

    char Char(int place) const { return char(m_bytes[size_t(place)]); }
    int32_t Int(int place) const { return int32_t(Get32le(&m_bytes[size_t(place)])); }
    std::string Participant() const { return ByteReader(m_bytes.subspan(size_t(at.participant))).Text(size_t(at.participantWidth)); }

    // What the records of all exchanges have.
    Row ReadRow(Row::Side side) const {
        const int shift = side == Row::kAsk ? at.askShift : 0;
        Row row;
        row.side = side;
        row.price = Price(at.price + shift);
        row.size = Int(at.amount + shift);
        row.time = Int(at.time);
        if (at.action != at.kNone) row.action = Action();
        if (at.condition != at.kNone) row.condition = Char(at.condition);
        if (at.markA != at.kNone) row.markA = Char(at.markA);
        row.markB = 'Y'; // but for the few that say otherwise
        return row;
    }
    Row ReadRow() const { return ReadRow(Char(at.side) == 'B' ? Row::kBid : Row::kAsk); }

    // For records that may be about both sides at once.
    template <class F> void ForEachSide(F take) const {
        if (Int(at.sideBits) & at.kOnBid) take(ReadRow(Row::kBid));
        if (Int(at.sideBits) & at.kOnAsk) take(ReadRow(Row::kAsk));
    }

private:
    double Price(int place) const {
        if (at.unitCode == at.kNone) return GetDoubleLe(&m_bytes[size_t(place)]);
        return Char(at.unitCode) == ' ' ? Int(place) : FeedPrice(Int(place), Char(at.unitCode));
    }
    Row::Action Action() const {
        switch (Char(at.action)) {
        case 'D': return Row::kDelete;
        case 'U': return Row::kUpdate;
        default: return Row::kAdd;
        }
    }

    std::span<const uint8_t> m_bytes;
};

constexpr uint32_t Bit(DepthSource::Kind kind) { return 1u << kind; }

// A function for each family; it adds the rows of one record and names the list of sources in lots to which they belong.

const char* ReadLevel2(const Record& in, std::vector<Row>& rows) {
    constexpr int kFlagA = 4, kFlagB = 0x200;
    const bool bulletinBoard = in.at.kind == tolbrin::kBulletinBoardRecord.kind;
    in.ForEachSide([&](Row row) {
        row.flagA = in.Int(in.at.sideBits) & kFlagA;
        row.flagB = in.Int(in.at.sideBits) & kFlagB;
        row.display = in.Participant();
        row.key = (bulletinBoard ? "NL2BB" : "NL2") + row.display;
        if (row.IsExcluded()) row.display = Lower(row.display);
        row.markB = in.Char(in.at.markB);
        row.action = !in.isUpdate || in.Char(in.at.present) ? Row::kAdd : Row::kDelete;
        rows.push_back(std::move(row));
    });
    return bulletinBoard ? "Level2BB" : "Level2";
}

void MarkUnless(bool unmarked, Row& row) {
    if (unmarked) row.action = Row::kAddUnmarked;
    row.markB = unmarked ? 'N' : 'Y';
}

const char* ReadTotalView(const Record& in, std::vector<Row>& rows) {
    constexpr char kUnmarked = char(0xD1);
    Row& row = rows.emplace_back(in.ReadRow());
    row.display = in.Participant();
    row.key = Format("PRIME:%s%.2f", row.display, row.price);
    MarkUnless(in.Char(in.at.action) == kUnmarked, row);
    return "TotalView";
}

bool IsFromArca(const Record& in) { return in.Int(in.at.sideBits) & BookRecord::kFromArca; }

const char* ReadEcn(const Record& in, std::vector<Row>& rows) {
    const bool arca = IsFromArca(in), singleBook = in.Int(in.at.sideBits) & BookRecord::kFromSingleBook;
    in.ForEachSide([&](Row row) {
        row.display = in.Participant();
        if (arca) row.display.erase(0, row.display.find('-') + 1); // the whole text when it has none
        row.key = (arca ? "ARCA" : singleBook ? "ISLD" : "") + row.display;
        MarkUnless(in.Char(in.at.action) == 'C', row);
        rows.push_back(std::move(row));
    });
    return arca ? "ARCA" : "ISLD";
}

const char* ReadNyse(const Record& in, std::vector<Row>& rows) {
    const bool withLiquidity = in.at.liquidity != BookRecord::kNone;
    Row& row = rows.emplace_back(in.ReadRow());
    row.liquidity = withLiquidity && in.Char(in.at.liquidity) == 'L';
    row.display = row.liquidity ? "NYLQ*" : "NYOB";
    row.key = row.liquidity ? row.display : Format("NYOB%.2f", row.price);
    return withLiquidity ? "NYOBLQ" : "NYOB";
}

const char* ReadCbot(const Record& in, std::vector<Row>& rows) {
    Row& row = rows.emplace_back(in.ReadRow());
    row.level = in.Int(in.at.level) ? in.Int(in.at.level) : 10;
    row.display = std::to_string(row.level);
    row.key = "CBT" + row.display;
    return "CBT";
}

const char* ReadCme(const Record& in, std::vector<Row>& rows) {
    Row& row = rows.emplace_back(in.ReadRow());
    row.level = in.Int(in.at.level);
    row.display = Format("%d - %d", row.level, in.Int(in.at.orders));
    row.key = Format("CME%d", row.level);
    return "CME";
}

const char* ReadLse(const Record& in, std::vector<Row>& rows) {
    Row& row = rows.emplace_back(in.ReadRow());
    row.display = in.Participant();
    if (row.display.empty()) row.display = std::to_string(uint32_t(in.Int(in.at.level)));
    row.key = "LSE" + row.display;
    return "LSE";
}

const char* ReadOtc(const Record& in, std::vector<Row>& rows) {
    constexpr int kBidWanted = 2, kOfferWanted = 4;
    Row& row = rows.emplace_back(in.ReadRow());
    row.display = in.Participant();
    row.key = "PinkSheet" + row.display;
    row.markB = in.Char(in.at.shown);
    row.quoteKind = int8_t(in.Char(in.at.quoteKind));
    if (row.quoteKind == kBidWanted) row.display += " (Bid Wanted)";
    if (row.quoteKind == kOfferWanted) row.display += " (Offer Wanted)";
    return "PinkSheets";
}

const char* ReadEuronext(const Record& in, std::vector<Row>& rows) {
    Row& row = rows.emplace_back(in.ReadRow());
    row.display = std::to_string(in.Int(in.at.level));
    row.key = "EUN" + row.display;
    return "EURONEXT";
}

const char* ReadTsx(const Record& in, std::vector<Row>& rows) {
    Row& row = rows.emplace_back(in.ReadRow());
    row.display = "CDN";
    row.key = Format("TSX%c%.04f", in.Char(in.at.side), row.price);
    return "TSX";
}

const char* ReadTsxBook(const Record& in, std::vector<Row>& rows) {
    Row& row = rows.emplace_back(in.ReadRow());
    row.key = Format("%s%03d:%s", in.Char(in.at.market) == 'T' ? "TSXOB" : "CDNXOB", in.Int(in.at.orderNumber), in.Participant());
    return "TSXBook";
}

constexpr uint32_t kTotalViews = Bit(DepthSource::kTotalView) | Bit(DepthSource::kOpenView);
constexpr struct Layout : BookRecord {
    uint32_t sources;
    const char* (*read)(const Record&, std::vector<Row>&);
} kLayouts[] = {
    {tolbrin::kLevel2Record, Bit(DepthSource::kNasdaq), ReadLevel2},
    {tolbrin::kLongHeadLevel2Record, Bit(DepthSource::kNasdaq), ReadLevel2},
    {tolbrin::kBulletinBoardRecord, Bit(DepthSource::kNasdaq), ReadLevel2},
    {tolbrin::kOlderTotalViewRecord, kTotalViews, ReadTotalView},
    {tolbrin::kTotalViewRecord, kTotalViews, ReadTotalView},
    {tolbrin::kEcnRecord, 0, ReadEcn}, // the record tells whose it is
    {tolbrin::kNyseRecord, Bit(DepthSource::kNyseOpen), ReadNyse},
    {tolbrin::kNyseLiquidityRecord, Bit(DepthSource::kNyseOpen), ReadNyse},
    {tolbrin::kCbotRecord, Bit(DepthSource::kCbot), ReadCbot},
    {tolbrin::kCmeRecord, Bit(DepthSource::kCme), ReadCme},
    {tolbrin::kLseRecord, Bit(DepthSource::kLse), ReadLse},
    {tolbrin::kOtcRecord, Bit(DepthSource::kOtc), ReadOtc},
    {tolbrin::kEuronextRecord, Bit(DepthSource::kEuronext), ReadEuronext},
    {tolbrin::kTsxRecord, Bit(DepthSource::kTsx), ReadTsx},
    {tolbrin::kTsxBookRecord, Bit(DepthSource::kTsxBook), ReadTsxBook},
};

} // namespace

bool ReadDepthMessage(int kind, std::span<const uint8_t> data, DepthMessage& message) {
    const auto layout = std::find_if(std::begin(kLayouts), std::end(kLayouts), [&](const Layout& row) { return row.kind == kind; });
    if (layout == std::end(kLayouts)) return false;
    const size_t headSize = size_t(layout->headSize), size = size_t(layout->size);
    if (data.size() < headSize) return false;
    message = {kind, Get32le(&data[BookRecord::kIsUpdateAt]) != 0, {}, layout->sources};
    for (data = data.subspan(headSize); data.size() >= size; data = data.subspan(size)) {
        const Record record(data.first(size), *layout, message.isUpdate);
        if (!message.sources) message.sources = IsFromArca(record) ? Bit(DepthSource::kArca) : Bit(DepthSource::kSingleBook);
        const size_t first = message.rows.size();
        const bool inLots = SymbolDefaults().IsMontageSourceInLots(layout->read(record, message.rows));
        for (size_t i = first; i < message.rows.size(); ++i) {
            Row& row = message.rows[i];
            row.sources = message.sources;
            row.inLots = inLots;
        }
    }
    return true;
}
