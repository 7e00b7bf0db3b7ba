// What a montage keeps in layouts, workspaces and lists. Reading fills values and a pane of their own, so that a file that turns out to be
// no good leaves the window as it was.
#pragma once
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/TableWriter.h"
#include "ravolt/options/ColumnSet.h"
#include "ravolt/options/OptionChain.h"

class CSingleQuotePane;

struct OptionSwitches {
    bool leadingZeros = true, paneShown = true, showsInactive = false;
    std::array<int32_t, 20> reserved{}; // only stored
};

struct OptionLayout {
    LOGFONT font = FactoryGridFont();
    ColumnSets sets;
    int standardWidth = 0;
    bool grid = true;
    GridColors colors = GridColors::Factory();
    MontageSettings settings;
    OptionSwitches switches;
};

struct OptionState {
    OptionLayout layout;
    int16_t link = kLinkWhenActive;
    std::string underlying, chosen;                     // chosen: the option in the frame
    bool chosenIsLatest = true;                         // the expression bar named it
    int32_t lastDayOfChosen = 0;                        // behind which its name means another one
    std::vector<OptionEntries<SheetRows::Row>> entries; // only read; the chain has them
};

// The readers keep what an older file doesn't have, and answer false for one that is cut or foreign.
void WriteOptionLayout(StreamData& stream, const OptionLayout& layout, const CSingleQuotePane& pane);
[[nodiscard]] bool ReadOptionLayout(StreamData& stream, OptionLayout& layout, CSingleQuotePane& pane);
void WriteOptionState(StreamData& stream, const OptionState& state, const CSingleQuotePane& pane, const OptionChain& chain);
[[nodiscard]] bool ReadOptionState(StreamData& stream, OptionState& state, CSingleQuotePane& pane, SheetRows& maker);

TableWriter WriteOptionData(const SheetRows& rows, std::span<const FieldId> shownFields, char separator);
