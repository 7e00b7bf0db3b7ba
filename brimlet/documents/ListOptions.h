// Which of a query's headlines a list shows, and in what order. A new list begins with what was chosen last.
#pragma once
#include "brimlet/query/ItemName.h"
#include "outside/mardrel/HeadlineRecord.h"

#include <array>

constexpr char kListSection[] = "Filter Defaults";

struct ListOptions {
    enum class ReadFilter { All = -1, Unread = 0, Read = 1 };

    using Stored = std::array<int32_t, 5>; // in the profile and in templates; whatever they hold gives options that are valid
    static ListOptions From(const Stored& values);
    Stored ToStored() const;

    static ListOptions Load();
    void SaveFilter() const;
    void SaveOrder() const;

    void ToggleReadFilter(ReadFilter filter) { readFilter = readFilter == filter ? ReadFilter::All : filter; }
    void SortBy(HeadlineField field, bool down);
    void CycleOrder(HeadlineField field); // ascending, descending, unsorted
    bool IsSortedBy(HeadlineField field) const { return sorted && sortField == field; }

    // "4==17 AND 2==0;5 -10". The headlines that are being read stay among the unread ones, and those just marked whatever is shown.
    std::string Selection(int32_t queryNumber, std::span<const int32_t> beingRead = {}, std::span<const int32_t> justMarked = {}) const;
    std::string ShownMarks() const;            // "flagged and unread", or empty for all headlines
    std::string ShownOrder() const;            // "by symbol", or empty with the newest on top
    std::string WhyEmpty(int headlines) const; // told when none of a query's headlines passes

    bool flaggedOnly = false;
    ReadFilter readFilter = ReadFilter::All;
    bool sorted = false, descending = false;
    std::optional<HeadlineField> sortField; // kept while unsorted
};
