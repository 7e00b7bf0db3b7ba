#include "brimlet/documents/ListOptions.h"

#include "brimlet/base/Settings.h"
#include "platform/ui/include/WinApp.h"

constexpr char kFlagged[] = "Flagged", kRead[] = "Readen", kSorted[] = "Sorted", kOrderBy[] = "Order By",
               kDescending[] = "Sorted Descending";
constexpr int kNoField = -1;

ListOptions ListOptions::From(const Stored& values) {
    const auto [flagged, read, sorted, descending, orderBy] = values;
    ListOptions options{.flaggedOnly = flagged != 0, .sorted = sorted != 0, .descending = descending != 0};
    if (const auto filter = ReadFilter(read); filter == ReadFilter::Unread || filter == ReadFilter::Read) options.readFilter = filter;
    if (const auto field = HeadlineField(orderBy); HeadlineRecord::PlaceOf(field)) options.sortField = field;
    return options;
}

ListOptions::Stored ListOptions::ToStored() const {
    return {flaggedOnly, int(readFilter), sorted, descending, sortField ? int(*sortField) : kNoField};
}

ListOptions ListOptions::Load() {
    const auto stored = [](const char* entry, int otherwise) { return Profile().GetInt(kListSection, entry, otherwise); };
    return From(
        {stored(kFlagged, 0), stored(kRead, int(ReadFilter::All)), stored(kSorted, 0), stored(kDescending, 0), stored(kOrderBy, kNoField)});
}

static void Store(const char* entry, int value) { AfxGetApp()->WriteProfileInt(kListSection, entry, value); }

void ListOptions::SaveFilter() const {
    Store(kFlagged, flaggedOnly);
    Store(kRead, int(readFilter));
}

void ListOptions::SaveOrder() const {
    Store(kOrderBy, sortField ? int(*sortField) : kNoField);
    Store(kSorted, sorted);
    Store(kDescending, descending);
}

void ListOptions::SortBy(HeadlineField field, bool down) {
    if (!HeadlineRecord::PlaceOf(field)) return;
    sorted = true;
    sortField = field;
    descending = down;
}

void ListOptions::CycleOrder(HeadlineField field) {
    if (IsSortedBy(field) && descending)
        sorted = false;
    else
        SortBy(field, sortField == field && !descending);
}

std::string ListOptions::ShownMarks() const {
    std::string marks = flaggedOnly ? "flagged" : "";
    if (readFilter != ReadFilter::All) {
        if (flaggedOnly) marks += " and ";
        marks += readFilter == ReadFilter::Read ? "read" : "unread";
    }
    return marks;
}

std::string ListOptions::ShownOrder() const {
    constexpr std::pair<HeadlineField, const char*> kOrders[] = {{HeadlineField::Headline, "by headline"},
                                                                 {HeadlineField::Source, "by service"},
                                                                 {HeadlineField::Symbols, "by symbol"},
                                                                 {HeadlineField::Flagged, "by flag"}};
    for (const auto& [field, order] : kOrders)
        if (IsSortedBy(field)) return order;
    return IsSortedBy(HeadlineField::Time) && !descending ? "oldest first" : "";
}

std::string ListOptions::WhyEmpty(int headlines) const {
    const std::string marks = ShownMarks();
    if (marks.empty()) return "";
    return headlines == 1 ? Format("The only headline is not %s.", marks) : Format("None of the %d headlines is %s.", headlines, marks);
}

std::string ListOptions::Selection(int32_t queryNumber, std::span<const int32_t> beingRead, std::span<const int32_t> justMarked) const {
    const std::string whateverItsMarks = Format("%d==%d", HeadlineField::Query, queryNumber);
    std::string text = whateverItsMarks;
    if (flaggedOnly) text += Format(" AND %d==1", HeadlineField::Flagged);
    const std::string whetherReadOrNot = text;
    if (readFilter != ReadFilter::All) text += Format(" AND %d==%d", HeadlineField::Read, readFilter == ReadFilter::Read);
    if (readFilter == ReadFilter::Unread)
        for (const int32_t headline : beingRead) text += Format(" OR %s AND %d==%d", whetherReadOrNot, HeadlineField::Id, headline);
    for (const int32_t headline : justMarked) text += Format(" OR %s AND %d==%d", whateverItsMarks, HeadlineField::Id, headline);
    text += ';';
    if (sorted && sortField) text += Format(descending ? "-%d " : "%d ", *sortField);
    return text + Format("-%d", HeadlineField::Arrival);
}
