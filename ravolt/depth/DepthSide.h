// The bids or the asks of a depth window, copied from the set after a change and put in the order in which they are shown.
#pragma once
#include "ravolt/depth/DepthSettings.h"

#include <optional>
#include <span>

class LevelIISet;

struct LevelIIFooer {
    struct Numbers {
        uint32_t code = 0; // tells the rows of a side apart
        uint32_t time = 0, size = 0;
        int32_t units = 0, sizeTick = 0, priceTick = 0;
        uint8_t priceType = 0;
        char indicator = 0;
        bool operator==(const Numbers&) const = default;
    } numbers;
    double price = 0;
    std::string maker, priceText, sizeText, timeText;

    Staleness staleness = Staleness::None;
    bool changed = false; // within the last seconds
    int level = 0;        // of its price, from 0; all that have no colour share the last one

    bool IsStaleInData() const { return numbers.indicator == 'L'; }
    MakerQuote Quote(BookSide side, std::string_view expression) const; // refers to this row's texts
    bool operator==(const LevelIIFooer&) const = default;
};

// What one sort does about stale quotes.
struct StalingPass {
    std::string_view expression;
    bool staleAll = false, resort = false;
    PerSide<std::optional<double>> best; // of the quote; set while rows beyond them are staled automatically
};

class DepthSide {
public:
    using LevelSizes = std::array<int64_t, DepthColors::kLevels + 1>;

    explicit DepthSide(BookSide side) : m_side(side) {}

    // Takes over the texts of rows that are as they were.
    void Read(const LevelIISet& set, const std::string& symbol, std::optional<int> decimals);
    void ForgetRows();
    void Sort(bool byTime, const StalingPass* staling);

    void NoteChange(uint32_t code, uint32_t tick);
    bool ExpireChanges(uint32_t tick); // true when a mark has ended

    int Count() const { return int(m_order.size()); }
    const LevelIIFooer* At(int position) const { return position >= 0 && position < Count() ? m_order[size_t(position)] : nullptr; }
    const LevelSizes& Sizes() const { return m_sizes; }

private:
    void Stale(const StalingPass& pass);
    void AssignLevels();

    BookSide m_side;
    std::vector<LevelIIFooer> m_rows, m_rowsBefore; // by their codes
    std::vector<LevelIIFooer*> m_order;
    std::unordered_map<uint32_t, uint32_t> m_markEnds; // tick counts by code
    LevelSizes m_sizes{};
};
