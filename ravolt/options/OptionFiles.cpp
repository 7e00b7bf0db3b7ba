#include "ravolt/options/OptionFiles.h"

#include "ravolt/base/StreamBlock.h"
#include "ravolt/quotes/FieldText.h"
#include "ravolt/quotes/SingleQuotePane.h"
#include "ravolt/sheet/SheetFiles.h"

#include <algorithm>
#include <span>

constexpr uint8_t kLayoutVersion = 2; // since then the exercise style follows, and states have no rows
constexpr int16_t kStateVersion = 100;
constexpr int kLongestUnderlying = 64;

using C = GridColors;
static constexpr COLORREF C::*kColors[] = {&C::text, &C::back,      &C::empty,        &C::grid,         &C::change,       &C::high,
                                           &C::low,  &C::alternate, &C::selectedText, &C::selectedBack, &C::selectedEmpty};
static constexpr auto kCellColors = std::span(kColors).first<8>();
static constexpr auto kSelectedColors = std::span(kColors).last<3>();

// ---- Layouts

// Older versions don't know "Near the Money", and count the ranges behind it one lower.
static int32_t OnOlderScale(int strikes) { return strikes - (strikes >= MontageSettings::kNearTheMoney); }
static int FromOlderScale(int32_t stored) {
    return stored + (stored >= MontageSettings::kNearTheMoney && stored < MontageSettings::kAllStrikes);
}

static void WritePane(StreamData& stream, const CSingleQuotePane& pane) {
    const StreamBlock block(stream);
    pane.Save(stream, false);
}

// An empty block leaves the pane as it is.
static bool ReadPane(StreamData& stream, CSingleQuotePane& pane) {
    const StreamBlock block(stream);
    return block && (!stream.BytesLeft() || pane.Load(stream, false));
}

static void WriteSwitchesAndColors(StreamData& stream, const OptionLayout& layout) {
    const MontageSettings& settings = layout.settings;
    const GridColors& colors = layout.colors;
    for (const int value : {int(layout.switches.showsInactive), 0, settings.type, OnOlderScale(settings.strikes), settings.style,
                            settings.detail, int(layout.switches.leadingZeros)})
        stream.PutLong(value);
    stream.PutShort(int16_t(layout.standardWidth));
    for (const int value : {int(layout.grid), colors.colorSelected, int(colors.highlightMode), int(layout.switches.paneShown)})
        stream.PutLong(value);
    for (const int32_t value : layout.switches.reserved) stream.PutLong(value);
    for (const auto color : kCellColors) stream.PutDWord(colors.*color);
    stream.PutLong(colors.alternateEvery);
    for (const auto color : kSelectedColors) stream.PutDWord(colors.*color);
}

static void ReadSwitchesAndColors(StreamData& stream, OptionLayout& layout) {
    const auto readSwitch = [&](bool& on) { on = stream.GetLong(on) != 0; };
    MontageSettings& settings = layout.settings;
    GridColors& colors = layout.colors;
    readSwitch(layout.switches.showsInactive);
    stream.GetLong();
    settings.type = stream.GetLong(settings.type);
    settings.strikes = FromOlderScale(stream.GetLong(OnOlderScale(settings.strikes)));
    settings.style = stream.GetLong(settings.style);
    settings.detail = stream.GetLong(settings.detail);
    readSwitch(layout.switches.leadingZeros);
    layout.standardWidth = stream.GetShort();
    readSwitch(layout.grid);
    colors.colorSelected = stream.GetLong() != 0;
    colors.highlightMode = stream.GetLong() ? HighlightMode::Text : HighlightMode::Background;
    readSwitch(layout.switches.paneShown);
    for (int32_t& value : layout.switches.reserved) value = stream.GetLong();
    for (const auto color : kCellColors) colors.*color = stream.GetDWord(colors.*color);
    colors.alternateEvery = std::clamp(stream.GetLong(), 0, GridColors::kMostBandLines);
    for (const auto color : kSelectedColors) colors.*color = stream.GetDWord(colors.*color);
    FollowDesktop(colors, kColors);
}

void WriteOptionLayout(StreamData& stream, const OptionLayout& layout, const CSingleQuotePane& pane) {
    {
        const StreamBlock all(stream);
        stream.PutByte(kLayoutVersion);
        WritePane(stream, pane);
        stream.PutChar(reinterpret_cast<const char*>(&layout.font), sizeof layout.font);
        for (const ColumnSet& set : layout.sets) set.Save(stream);
        WriteSwitchesAndColors(stream, layout);
        const StreamBlock strikes(stream);
        stream.PutLong(layout.settings.strikes);
        const StreamBlock months(stream);
        layout.settings.months.Save(stream);
    }
    const StreamBlock exercise(stream);
    stream.PutLong(layout.settings.exercise);
}

bool ReadOptionLayout(StreamData& stream, OptionLayout& layout, CSingleQuotePane& pane) {
    uint8_t version;
    {
        const StreamBlock all(stream);
        version = stream.GetByte(UINT8_MAX);
        if (!all || stream.IsCut() || version > kLayoutVersion || !ReadPane(stream, pane)) return false;
        stream.GetChar(reinterpret_cast<char*>(&layout.font), sizeof layout.font);
        for (ColumnSet& set : layout.sets)
            if (!set.Load(stream)) return false;
        ReadSwitchesAndColors(stream, layout);
        if (const StreamBlock strikes(stream); strikes) {
            layout.settings.strikes = stream.GetLong(layout.settings.strikes);
            if (const StreamBlock months(stream); months) layout.settings.months.Load(stream);
        }
    }
    if (version == kLayoutVersion) {
        const StreamBlock exercise(stream);
        if (!exercise) return false;
        layout.settings.exercise = stream.GetLong(layout.settings.exercise);
    }
    layout.settings.Bound();
    return !stream.IsCut();
}

// ---- What the user has entered

static void WriteEntries(StreamData& stream, const OptionChain& chain) {
    for (const auto& [underlying, rows] : chain.Entries()) {
        const StreamBlock entries(stream);
        stream.PutString(underlying);
        for (const QuoteRecord* row : rows) {
            const StreamBlock record(stream);
            stream.PutString(row->IsQuote() ? row->GetOpenedExpr() : row->Label());
            row->Save(stream);
        }
    }
}

static std::vector<OptionEntries<SheetRows::Row>> ReadEntries(StreamData& stream, SheetRows& maker) {
    std::vector<OptionEntries<SheetRows::Row>> all;
    while (stream.BytesLeft()) {
        const StreamBlock entries(stream);
        if (!entries) break;
        const std::string underlying = stream.GetString();
        while (stream.BytesLeft()) {
            const StreamBlock record(stream);
            if (!record) break;
            SheetRows::Row row = maker.Make(stream.GetString());
            if (!row) continue;
            row->Load(stream);
            const std::string future = NamesPosition(underlying) ? FutureOfOption(row->GetOpenedExpr()) : ""; // older files have "ES 1!"
            EntriesOf(future.empty() ? underlying : future, all).push_back(std::move(row));
        }
    }
    return all;
}

// ---- States

void WriteOptionState(StreamData& stream, const OptionState& state, const CSingleQuotePane& pane, const OptionChain& chain) {
    {
        const StreamBlock version(stream);
        stream.PutShort(kStateVersion);
    }
    WriteOptionLayout(stream, state.layout, pane);
    {
        const StreamBlock link(stream);
        stream.PutShort(state.link);
        stream.PutString(state.chosen); // older versions pass over this, too
        stream.PutLong(state.chosenIsLatest);
        stream.PutLong(state.lastDayOfChosen);
    }
    {
        const StreamBlock underlying(stream);
        const std::string text = state.underlying.substr(0, kLongestUnderlying - 1);
        stream.PutShort(int16_t(text.size()));
        stream.PutChar(text.c_str(), uint32_t(text.size() + 1));
        WriteEntries(stream, chain); // older versions pass over the rest of this block; behind the state the next window begins
    }
    WritePane(stream, pane);
}

// The rows that the oldest states have at their end are left unread.
bool ReadOptionState(StreamData& stream, OptionState& state, CSingleQuotePane& pane, SheetRows& maker) {
    if (const StreamBlock version(stream); !version) return false;
    if (!ReadOptionLayout(stream, state.layout, pane)) return false;
    {
        const StreamBlock block(stream);
        if (!block) return false;
        const int16_t link = stream.GetShort();
        state.link = link == kLinkWhenActive || link == kLinkAlways ? link : int16_t(kLinkNever);
        if (stream.BytesLeft()) state.chosen = stream.GetString();
        if (stream.BytesLeft()) state.chosenIsLatest = stream.GetLong() != 0;
        if (stream.BytesLeft()) state.lastDayOfChosen = stream.GetLong();
    }
    {
        const StreamBlock underlying(stream);
        const int length = stream.GetShort();
        if (!underlying || stream.IsCut()) return false;
        if (length < 0 || length > kLongestUnderlying) return true; // the window keeps its symbol
        char text[kLongestUnderlying + 1];
        stream.GetChar(text, uint32_t(length + 1));
        text[length] = 0;
        state.underlying = text;
        state.entries = ReadEntries(stream, maker);
    }
    return ReadPane(stream, pane) && !stream.IsCut();
}

// ---- Data

TableWriter WriteOptionData(const SheetRows& rows, std::span<const FieldId> shownFields, char separator) {
    // Side by side most fields are shown twice. Here each option has a line, which must tell its side.
    std::vector<FieldId> fields;
    const auto add = [&](FieldId field) {
        if (field != Field::None && std::ranges::count(fields, field) == 0) fields.push_back(field);
    };
    std::ranges::for_each(shownFields, add);
    if (fields.empty()) return TableWriter(separator);
    add(Field::OptionType);
    return WriteSheetData(rows, fields, separator, {.window = QuoteWindow::OptionView});
}
