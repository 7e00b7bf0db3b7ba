#include "ravolt/grid/SortRuns.h"

#include <algorithm>
#include <cmath>

namespace {

enum class Rank { Number, Text, Missing, Trailing, Blank };

// Small enough to be moved about; the entry is looked at only for texts, and for ties that their beginnings leave open.
struct Item {
    double number;     // turned round for a descending order
    uint64_t tieBreak; // its first eight bytes
    Rank rank;
    int index;
};

uint64_t FirstBytes(std::string_view text) {
    uint64_t bytes = 0;
    for (size_t i = 0; i < sizeof bytes; ++i) bytes = bytes << 8 | (i < text.size() ? uint8_t(text[i]) : 0);
    return bytes;
}

Item ItemOf(const SortEntry& entry, int index, bool ascending) {
    const uint64_t tieBreak = FirstBytes(entry.tieBreak);
    if (entry.place != SortEntry::Place::Sorted)
        return {0, tieBreak, entry.place == SortEntry::Place::Blank ? Rank::Blank : Rank::Trailing, index};
    if (const double* number = std::get_if<double>(&entry.key); number && !std::isnan(*number))
        return {ascending ? *number : -*number, tieBreak, Rank::Number, index};
    return {0, tieBreak, std::holds_alternative<std::string>(entry.key) ? Rank::Text : Rank::Missing, index};
}

} // namespace

std::vector<int> SortRuns(std::span<const SortEntry> entries, bool ascending) {
    std::vector<Item> items;
    items.reserve(entries.size());
    for (const SortEntry& entry : entries) items.push_back(ItemOf(entry, int(items.size()), ascending));

    const auto before = [&](const Item& a, const Item& b) {
        if (a.rank != b.rank) return a.rank < b.rank;
        if (a.number != b.number) return a.number < b.number;
        const auto entryOf = [&](const Item& item) -> const SortEntry& { return entries[size_t(item.index)]; };
        if (a.rank == Rank::Text)
            if (const int order = std::get<std::string>(entryOf(a).key).compare(std::get<std::string>(entryOf(b).key)))
                return (order < 0) == ascending;
        return a.tieBreak != b.tieBreak ? a.tieBreak < b.tieBreak : entryOf(a).tieBreak < entryOf(b).tieBreak;
    };
    const auto fixed = [&](const Item& item) { return entries[size_t(item.index)].place == SortEntry::Place::Fixed; };
    for (auto run = items.begin(); run != items.end();) {
        const auto end = std::find_if(run, items.end(), fixed);
        std::stable_sort(run, end, before);
        run = std::find_if_not(end, items.end(), fixed);
    }

    std::vector<int> order(items.size());
    std::ranges::transform(items, order.begin(), &Item::index);
    return order;
}
