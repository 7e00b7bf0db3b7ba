#include "ravolt/options/OptionLines.h"

#include "ravolt/quotes/FieldText.h"

#include <cmath>
#include <unordered_map>

namespace {

// Months and strikes as whole numbers below this, so that a double holds both of them and the side exactly.
constexpr int64_t kMonthRange = 1 << 18, kStrikeRange = int64_t(1) << 31;

int64_t StrikeNumber(const OptionRecord& row) {
    constexpr double kUnitsInPoint = 1000;
    return std::llround(std::min(row.Contract().strike * kUnitsInPoint, double(kStrikeRange - 1)));
}

// Whichever way the first number goes, what is within it ascends.
SortKey NestedKey(int64_t first, int64_t within, int64_t range, bool ascending) {
    return double(range * first + (ascending ? within : -within));
}

// One order for both styles, so that nothing moves when a montage changes between them or is opened again: a call, then its put.
SortKey ContractKey(const OptionRecord& row, const OptionOrder& order) {
    if (!row.Contract().IsKnown()) return {};
    const int64_t month = row.MonthNumber(), strike = StrikeNumber(row);
    const bool put = !row.Contract().call;
    if (order.fIxSort == Field::Strike) return NestedKey(strike, 2 * month + put, 2 * kMonthRange, order.bSortAscending);
    return NestedKey(month, 2 * strike + put, 2 * kStrikeRange, order.bSortAscending);
}

} // namespace

void Rows::RebuildLines(const SheetRows& rows, bool sideBySide, bool withInactive) {
    std::vector<Line> lines;
    std::unordered_map<int64_t, int> lineOfContract;
    lineOfContract.reserve(sideBySide ? size_t(rows.Count()) : 0);
    for (int index = 0; index < rows.Count(); ++index) {
        OptionRecord* row = OptionAt(rows, index);
        if (row) row->m_shownLine = -1;
        const bool isHidden = row && row->IsInactive() && !withInactive && !row->HasEntries();
        if (isHidden || (sideBySide && (!row || row->Side() == OpRectype_None))) continue;

        const auto side = sideBySide && row->Side() == OpRecType_Put ? &Line::put : &Line::call;
        int line = int(lines.size());
        if (sideBySide) {
            int& paired = lineOfContract.try_emplace(StrikeNumber(*row) * kMonthRange + row->MonthNumber(), line).first->second;
            if (paired != line && lines[size_t(paired)].*side >= 0) paired = line; // a second option with the same terms
            line = paired;
        }
        if (line == std::ssize(lines)) lines.emplace_back();
        lines[size_t(line)].*side = index;
        if (row) row->m_shownLine = line;
    }
    m_sideBySide = sideBySide;
    m_lines = std::move(lines);
}

int Rows::RowIndexAt(int line, int side) const {
    if (line < 0 || line >= Count()) return -1;
    const auto [call, put] = m_lines[size_t(line)];
    if (!m_sideBySide || side == OpRecType_Call) return call;
    return side == OpRecType_Put || call < 0 ? put : call;
}

void SortOptionRows(SheetRows& rows, const OptionOrder& order, bool sideBySide) {
    if (!order.bSort) return;
    const auto sortBy = [&](auto entryOf) {
        rows.Sort([&](const QuoteRecord& row) { return entryOf(static_cast<const OptionRecord&>(row)); }, order.bSortAscending);
    };
    const FieldId field = order.fIxSort;
    if (order.IsByContract()) return sortBy([&](const OptionRecord& row) { return SheetRows::EntryOf(row, ContractKey(row, order)); });
    if (!FindQuoteField(field).IsSortable()) return;
    SortOptionRows(rows, {}, sideBySide); // equal ones stay so
    const auto entryOf = [field](const OptionRecord& row) { return SortEntry{.key = FieldSortKey(row, field)}; };
    if (!sideBySide) return sortBy(entryOf);
    if (rows.HasGroups()) return; // a line may have its rows on both sides of a subtotal

    Rows lines;
    lines.RebuildLines(rows, true, true);
    std::vector<SortEntry> ofLine(size_t(lines.Count()), {.place = SortEntry::Place::Trailing});
    bool hasKeys = false;
    for (int line = 0; line < lines.Count(); ++line) {
        const OptionRecord* leader = OptionAt(rows, lines.RowIndexAt(line, order.recTypeSort));
        if (!leader) continue;
        ofLine[size_t(line)] = entryOf(*leader);
        hasKeys = true;
    }
    if (!hasKeys) return;
    sortBy([&](const OptionRecord& row) {
        return row.m_shownLine >= 0 ? ofLine[size_t(row.m_shownLine)] : SortEntry{.place = SortEntry::Place::Trailing};
    });
}
