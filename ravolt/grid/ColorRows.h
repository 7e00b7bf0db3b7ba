// The groups that the colour dialogs of all windows with cells are made of. Their record is a GridColors, or begins with one:
//
//   static const DlgRows rows = CellColorRows({.grid = true}) + HighlightColorRows() + OkCancelRows();
#pragma once
#include "platform/core/include/Text.h"
#include "platform/ui/include/DlgRows.h"
#include "ravolt/grid/GridColors.h"

#include <array>
#include <optional>

using DlgRows = std::vector<DlgRow>;
DlgRows operator+(DlgRows a, const DlgRows& b);

struct CellColorChoice {
    bool empty = true, grid = false, bands = false;
};
DlgRows CellColorRows(CellColorChoice offered); // text and back are always there
DlgRows HighlightColorRows();                   // change, high, low and the mode
DlgRows SelectedRowColorRows();
DlgRows LabelColorRows();
DlgRows OkCancelRows();

// Values from `low` up to, but without, `high` get colours of their own; kNoColor leaves one as it is.
template <class T> struct ValueRange {
    int32_t on = 0;
    T low{}, high{};
    COLORREF text = kNoColor, back = kNoColor;
    bool operator==(const ValueRange&) const = default;
};
template <class T> using ValueRanges = std::array<ValueRange<T>, 3>;

template <class T> const ValueRange<T>* FindRange(const ValueRanges<T>& ranges, T value) { // the first that holds it
    for (const ValueRange<T>& range : ranges)
        if (range.on && value >= range.low && value < range.high) return &range;
    return nullptr;
}

// Losses are also typed as they grow, from -1000 to -100000.
template <class T> void PutEndsInOrder(ValueRanges<T>& ranges) {
    for (ValueRange<T>& range : ranges)
        if (range.high < range.low) std::swap(range.low, range.high);
}

// `noun` names the value in the check boxes: "Range 1: Size >=".
template <class Record, class T> DlgRows ValueRangeRows(const char* heading, const char* noun, ValueRanges<T> Record::*ranges,
                                                        std::optional<std::pair<double, double>> limits = {}) {
    using namespace dlg;
    static constexpr struct {
        UINT check, low, high, text, back;
    } kIds[] = {{2198, 2199, 2200, 1108, 1101}, {2206, 2207, 2209, 2218, 2216}, {2212, 2213, 2215, 2219, 2217}};
    DlgRows rows{Group(heading)};
    for (size_t i = 0; i < std::size(kIds); ++i) {
        const auto field = [&]<class M>(M ValueRange<T>::*member) {
            return DlgField([=](Record& record) -> M& { return (record.*ranges)[i].*member; });
        };
        const auto bound = [&](UINT id, const char* label, T ValueRange<T>::*member) {
            DlgRow row = Number(id, label, field(member)).If(kIds[i].check);
            return limits ? Limits(std::move(row), limits->first, limits->second) : row;
        };
        rows.insert(rows.end(), {Line(""), Check(kIds[i].check, Format("Range %d: %s >=", i + 1, noun), field(&ValueRange<T>::on)),
                                 bound(kIds[i].low, "", &ValueRange<T>::low), bound(kIds[i].high, "and <", &ValueRange<T>::high),
                                 Colour(kIds[i].text, "Text:", field(&ValueRange<T>::text)).Auto("-Text-").If(kIds[i].check),
                                 Colour(kIds[i].back, "Back:", field(&ValueRange<T>::back)).Auto("-Back-").If(kIds[i].check)});
    }
    return rows;
}
