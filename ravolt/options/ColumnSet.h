// The columns of a montage in one style and detail, with the order of its rows and its cursor. A plain value. Side by side the shared
// columns stay together, with those of the calls on their left and those of the puts on their right.
#pragma once
#include "ravolt/base/MontageSettings.h"
#include "ravolt/grid/ColumnStrip.h"
#include "ravolt/options/OptionLines.h"

#include <array>

class StreamData;

class ColumnSet : public ColumnStrip {
public:
    static constexpr int kLastColumn = kSlots - 2; // the slot behind it stays empty

    ColumnSet() = default;
    explicit ColumnSet(bool sideBySide) : m_sideBySide(sideBySide) {}
    int SideAt(int column) const { return Has(column) ? (*this)[column].side : OpRectype_None; }
    std::pair<int, int> SpanOf(int side) const; // the first and last column with it; all that are used when there is none

    void Save(StreamData& stream) const;
    [[nodiscard]] bool Load(StreamData& stream);
    void AdoptStandardWidth(int width); // the one that the loaded widths were stored with

    OptionOrder order;
    bool sortLocked = false;
    int cursorLine = -1, cursorRow = -1;
    int editRecordOpRecType = OpRectype_None; // the cursor's side

private:
    bool Allows(Change change, int column, int swappedWith) const override;
    void OnChanged() override;
    std::pair<int, int> SharedSpan() const; // both -1 without shared columns

    bool m_sideBySide = false;
    std::array<int32_t, 3> m_reserved{0, 1, 1}; // only stored
};

using ColumnSets = std::array<ColumnSet, 2 * MontageSettings::kDetailCount>; // side by side first
constexpr size_t SlotOf(const MontageSettings& settings) {
    return size_t(settings.style * MontageSettings::kDetailCount + settings.detail);
}

// `neededWidth` tells what a field's title and usual value take in the window's font.
ColumnSets DefaultColumnSets(const std::function<int(FieldId)>& neededWidth);
const char* UsualOptionText(FieldId field);
const char* OpRecTypeName(int side);
