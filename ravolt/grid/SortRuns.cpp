#include "ravolt/grid/SortRuns.h"

#include <algorithm>
#include <cmath>

namespace {

enum class Rank { Number, Text, Missing, Trailing, Blank };

// Small enough to be moved about; the entry is looked at only for texts and ties.
struct Item {
    double number; // turned round for a descending order
    Rank rank;
    int index;
};

Item ItemOf(const SortEntry& entry, int index, bool ascending) {
    if (entry.place != SortEntry::Place::Sorted) return {0, entry.place == SortEntry::Place::Blank ? Rank::Blank : Rank::Trailing, index};
    if (const double* number = std::get_if<double>(&entry.key); number && !std::isnan(*number))
        return {ascending ? *number : -*number, Rank::Number, index};
    return {0, std::holds_alternative<std::string>(entry.key) ? Rank::Text : Rank::Missing, index};
}

} // namespace

std::vector<int> SortRuns(std::span<const SortEntry> entries, bool ascending) {
    std::vector<Item> items;
    items.reserve(entries.size());
    for (const SortEntry& entry : entries) items.push_back(ItemOf(entry, int(items.size()), ascending));

    const auto before = [&](const Item& a, const Item& b) {
        if (a.rank != b.rank) return a.rank < b.rank;
        if (a.number != b.number) return a.number < b.number;
        const SortEntry &first = entries[size_t(a.index)], &second = entries[size_t(b.index)];
        if (a.rank == Rank::Text)
            if (const int order = std::get<std::string>(first.key).compare(std::get<std::string>(second.key)))
                return (order < 0) == ascending;
        return first.tieBreak < second.tieBreak;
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
