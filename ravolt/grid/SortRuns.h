// Sorting rows by one key each, which is read once.
#pragma once
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// Missing, a number, or a text that is compared byte by byte. Where they meet, numbers stand before texts.
using SortKey = std::variant<std::monostate, double, std::string>;

struct SortEntry {
    // Sorted rows come first, then those that trail, then blank ones. A fixed row stays, and no other passes it.
    enum class Place { Sorted, Trailing, Blank, Fixed };
    Place place = Place::Sorted;
    SortKey key;
    std::string_view tieBreak; // always ascending
};

// The entries' indices in their new order. Missing keys go last in both directions, and equal entries keep their order.
std::vector<int> SortRuns(std::span<const SortEntry> entries, bool ascending);

template <class T> void Reorder(std::vector<T>& rows, const std::vector<int>& order) {
    std::vector<T> sorted;
    sorted.reserve(rows.size());
    for (const int index : order) sorted.push_back(std::move(rows[size_t(index)]));
    rows = std::move(sorted);
}
