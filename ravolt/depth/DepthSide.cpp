#include "ravolt/depth/DepthSide.h"

#include "ECommon/EPrice.h"
#include "client/include/LevelIIIds.h"
#include "client/include/LevelIISet.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/SymbolText.h"

#include <algorithm>

using namespace LevelII;

namespace {

constexpr uint32_t kMarkMs = 3000;
constexpr double kSamePrice = 1e-9; // the quote and the book may count in different units

// One record of a set.
struct Record {
    const LevelIISet& set;
    BookSide side;
    int32_t index;

    uint32_t Number(Field field) const {
        uint32_t value = 0;
        return (side == BookSide::Bid ? set.GetBidRecDWord(index, field, &value) : set.GetAskRecDWord(index, field, &value)) ? value : 0;
    }
    std::string Text(Field field) const {
        char text[64];
        const auto read = side == BookSide::Bid ? &LevelIISet::GetBidRecString : &LevelIISet::GetAskRecString;
        return (set.*read)(index, field, text, sizeof text) ? text : "";
    }
    LevelIIFooer::Numbers Numbers() const {
        return {.code = Number(kId),
                .time = Number(kTime),
                .size = Number(kSize),
                .units = int32_t(Number(kPrice)),
                .sizeTick = int32_t(Number(kSizeDirection)),
                .priceTick = int32_t(Number(kPriceDirection)),
                .priceType = uint8_t(Number(kPriceType)),
                .indicator = char(Number(kIndicator))};
    }
    LevelIIFooer Row(const LevelIIFooer::Numbers& numbers, const std::string& symbol, std::optional<int> decimals) const {
        const double price = PriceToDouble(numbers.units, numbers.priceType);
        return {.numbers = numbers,
                .price = price,
                .maker = Text(kId),
                .priceText = decimals ? Format("%.*f", *decimals, price) : WithCurrencyDecimals(Text(kPrice), symbol, numbers.priceType),
                .sizeText = Text(kSize),
                .timeText = Text(kTime)};
    }
};

uint32_t CodeOf(const LevelIIFooer& row) { return row.numbers.code; }

} // namespace

// The lower half of a code is the maker; in some books one name stands for many rows.
MakerQuote LevelIIFooer::Quote(BookSide side, std::string_view expression) const {
    return {side, expression, maker, price, numbers.time, uint16_t(numbers.code >> 16)};
}

void DepthSide::Read(const LevelIISet& set, const std::string& symbol, std::optional<int> decimals) {
    const int count = m_side == BookSide::Bid ? set.GetNBids() : set.GetNAsks();
    std::vector<std::pair<uint32_t, int32_t>> indexes; // by code
    indexes.reserve(size_t(count));
    for (int32_t index = 0; index < count; ++index) indexes.emplace_back(Record{set, m_side, index}.Number(kId), index);
    std::ranges::sort(indexes);

    m_rows.swap(m_rowsBefore);
    ForgetRows();
    auto old = m_rowsBefore.begin();
    for (const auto& [code, index] : indexes) {
        const Record record{set, m_side, index};
        const LevelIIFooer::Numbers numbers = record.Numbers();
        while (old != m_rowsBefore.end() && CodeOf(*old) < code) ++old;
        m_rows.push_back(old != m_rowsBefore.end() && old->numbers == numbers ? std::move(*old++) : record.Row(numbers, symbol, decimals));
    }
    for (LevelIIFooer& row : m_rows) m_order.push_back(&row);
}

void DepthSide::ForgetRows() {
    m_rows.clear();
    m_order.clear();
    m_sizes = {};
}

void DepthSide::Stale(const StalingPass& pass) {
    CPenaltyBox& box = PenaltyBox();
    const std::optional<double> best = pass.best[m_side];
    for (LevelIIFooer& row : m_rows) {
        const MakerQuote quote = row.Quote(m_side, pass.expression);
        const CPenaltyBox::Item* item = box.Count() ? box.Lookup(quote) : nullptr;
        const bool beyond = best && (m_side == BookSide::Bid ? row.price - *best : *best - row.price) > kSamePrice;
        if (row.IsStaleInData() || (item && !item->IsAbout(quote) && !pass.staleAll)) {
            if (item) box.Unstale(quote);
        } else if (pass.staleAll || beyond) {
            row.staleness = pass.staleAll ? Staleness::Manual : Staleness::Automatic;
            box.Stale(quote, row.staleness);
        } else if (item) {
            row.staleness = item->staleness;
        }
    }
}

void DepthSide::Sort(bool byTime, const StalingPass* staling) {
    for (LevelIIFooer& row : m_rows) {
        row.staleness = Staleness::None;
        row.changed = m_markEnds.contains(CodeOf(row));
    }
    if (staling) Stale(*staling);

    const bool resort = staling && staling->resort;
    const auto key = [&](const LevelIIFooer* row) {
        const int64_t time = row->numbers.time, smallness = -int64_t(row->numbers.size);
        return std::tuple(row->IsStaleInData() || (resort && row->staleness != Staleness::None),
                          m_side == BookSide::Bid ? -row->price : row->price, byTime ? time : smallness, byTime ? smallness : time, row);
    };
    std::ranges::sort(m_order, {}, key);
    AssignLevels();
}

void DepthSide::AssignLevels() {
    m_sizes = {};
    const LevelIIFooer* above = nullptr;
    for (LevelIIFooer* row : m_order) {
        row->level = above ? std::min(above->level + (above->price != row->price), DepthColors::kLevels) : 0;
        m_sizes[size_t(row->level)] += row->numbers.size;
        above = row;
    }
}

void DepthSide::NoteChange(uint32_t code, uint32_t tick) { m_markEnds[code] = tick + kMarkMs; }

bool DepthSide::ExpireChanges(uint32_t tick) {
    return std::erase_if(m_markEnds, [&](const auto& mark) { return TickDiff(tick, mark.second) > 0; }) > 0;
}
