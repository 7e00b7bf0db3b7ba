#include "ravolt/depth/DepthSettings.h"

#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/StreamBlock.h"

#include <algorithm>

namespace {

constexpr int16_t kFirstVersion = 100, kVersionWithHiddenColumns = 101;
constexpr size_t kMakerWidth = 40, kMostTrackers = 1000;
constexpr int kFewestDecimals = 2, kMostDecimals = 4, kLastPairMode = 2;

using C = DepthColors;
constexpr COLORREF C::*kStoredColors[] = {&C::text, &C::best, &C::second, &C::third, &C::fourth, &C::back, &C::empty, &C::grid, &C::change};
using S = DepthSettings;
constexpr bool S::*kStoredSwitches[] = {&S::showQuote, &S::showMeter, &S::traditional, &S::spareSwitch};

DepthColors Tints(const GridColors& plain) {
    constexpr COLORREF kAmber = RGB(0xF0, 0xB4, 0x1E), kTeal = RGB(0x1E, 0xB4, 0xDC);
    constexpr int kLevelPercent = 32, kChangePercent = 10;
    const auto level = [&](COLORREF hue) { return MixColors(plain.back, hue, kLevelPercent); };
    return {.text = plain.text,
            .best = level(kAmber),
            .second = level(plain.high),
            .third = level(kTeal),
            .fourth = level(plain.low),
            .back = plain.back,
            .empty = plain.empty,
            .grid = plain.grid,
            .change = MixColors(plain.back, plain.change, kChangePercent)};
}

void SaveTrackers(StreamData& stream, const std::vector<CMMTracker>& trackers) {
    stream.PutLong(int32_t(trackers.size()));
    for (const CMMTracker& tracker : trackers) {
        char maker[kMakerWidth] = {};
        tracker.maker.copy(maker, kMakerWidth - 1);
        stream.PutChar(maker, kMakerWidth);
        stream.PutDWord(tracker.back);
        stream.PutDWord(tracker.text);
    }
}

void LoadTrackers(StreamData& stream, DepthSettings& settings) {
    for (int32_t left = stream.GetLong(); left > 0 && stream.BytesLeft(); --left) {
        char maker[kMakerWidth] = {};
        stream.GetChar(maker, kMakerWidth - 1);
        if (!*maker) return; // the count was too high
        settings.SetTracker({maker, stream.GetDWord(), stream.GetDWord()});
    }
}

// False when nothing that was read names a column.
bool LoadColumnOrder(StreamData& stream, DepthColumns& columns) {
    constexpr int16_t kNoField = -1;
    for (DepthColumn& column : columns) column = {DepthField(stream.GetShort(kNoField))};
    const bool any = std::ranges::find_first_of(columns, kFactoryDepthColumns) != columns.end();
    if (!std::ranges::is_permutation(columns, kFactoryDepthColumns)) columns = kFactoryDepthColumns;
    return any;
}

void LoadLaterSettings(StreamData& stream, DepthSettings& settings) {
    const StreamBlock later(stream);
    settings.sortByTime = stream.GetLong();
    {
        const StreamBlock decimals(stream);
        settings.forceDecimals = stream.GetLong();
        settings.decimals = stream.GetLong(settings.decimals);
        if (settings.decimals < kFewestDecimals || settings.decimals > kMostDecimals) settings.decimals = kFewestDecimals;
    }
    const StreamBlock staling(stream);
    settings.showStaling = stream.GetLong(settings.showStaling);
    settings.pairMode = stream.GetLong();
    if (settings.pairMode < 0 || settings.pairMode > kLastPairMode) settings.pairMode = 0;
}

} // namespace

DepthColors DepthColors::Factory() { return Tints(GridColors::Factory()); }

DepthColors DepthColors::ForPaper() const {
    return GridColors{.back = back}.ForPaper(false).back == back ? *this : Tints(GridColors::Light());
}

COLORREF DepthColors::OfLevel(int level) const {
    return level < kLevels ? std::array{best, second, third, fourth}[size_t(level)] : kNoColor;
}

bool DepthSettings::IsVisible(DepthField field) const { return std::ranges::count(columns.bid, DepthColumn{field, true}); }

void DepthSettings::SetVisible(DepthField field, bool visible) {
    for (const BookSide side : kBookSides) std::ranges::find(columns[side], field, &DepthColumn::field)->visible = visible;
}

const CMMTracker* DepthSettings::FindTracker(const std::string& maker) const {
    const auto found = std::ranges::find(trackers, maker, &CMMTracker::maker);
    return found == trackers.end() ? nullptr : &*found;
}

void DepthSettings::SetTracker(const CMMTracker& tracker) {
    if (const auto old = std::ranges::find(trackers, tracker.maker, &CMMTracker::maker); old != trackers.end())
        *old = tracker;
    else if (trackers.size() < kMostTrackers)
        trackers.push_back(tracker);
}

void DepthSettings::Save(StreamData& stream, const std::string& expression, const std::function<void()>& savePane) const {
    {
        const StreamBlock linkBlock(stream);
        stream.PutShort(link.m_nSymbolLink);
    }
    const StreamBlock state(stream);
    stream.PutShort(kVersionWithHiddenColumns);
    stream.PutLong(int32_t(expression.size()));
    if (!expression.empty()) stream.PutChar(expression.c_str(), uint32_t(expression.size() + 1));
    stream.PutChar(reinterpret_cast<const char*>(&font), sizeof font);
    for (const auto on : kStoredSwitches) stream.PutLong(this->*on);
    for (const auto color : kStoredColors) stream.PutDWord(colors.*color);
    for (const BookSide side : kBookSides)
        for (const DepthColumn& column : columns[side]) stream.PutShort(int16_t(column.field));
    SaveTrackers(stream, trackers);
    {
        const StreamBlock pane(stream);
        savePane();
    }
    for (const BookSide side : kBookSides)
        for (const DepthColumn& column : columns[side]) stream.PutLong(column.visible);
    const StreamBlock later(stream);
    stream.PutLong(sortByTime);
    for (const auto& [on, number] : {std::pair(forceDecimals, decimals), std::pair(showStaling, pairMode)}) {
        const StreamBlock block(stream);
        stream.PutLong(on);
        stream.PutLong(number);
    }
}

bool DepthSettings::Load(StreamData& stream, std::string& expression, const std::function<void()>& loadPane) {
    {
        const StreamBlock linkBlock(stream);
        link.m_nSymbolLink = stream.GetShort(kLinkWhenActive);
    }
    const StreamBlock state(stream);
    const int16_t version = stream.GetShort();
    if (version < kFirstVersion || stream.IsCut()) return false;

    char text[kLongestExpression + 1] = "";
    const int32_t length = stream.GetLong();
    if (length > 0) stream.GetChar(text, kLongestExpression);
    expression = size_t(length) <= kLongestExpression ? text : "";

    DepthSettings read = *this;
    stream.GetChar(reinterpret_cast<char*>(&read.font), sizeof read.font);
    read.font = SafeFont(read.font);
    for (const auto on : kStoredSwitches) read.*on = stream.GetLong(1);
    for (const auto color : kStoredColors) read.colors.*color = stream.GetDWord(colors.*color) & RGB(0xFF, 0xFF, 0xFF);
    FollowDesktop(read.colors, kStoredColors, Tints);
    bool hasColumns = false;
    for (const BookSide side : kBookSides) hasColumns |= LoadColumnOrder(stream, read.columns[side]);
    LoadTrackers(stream, read);
    {
        const StreamBlock pane(stream);
        if (!hasColumns || !pane) return false;
        loadPane();
    }
    if (version >= kVersionWithHiddenColumns)
        for (const BookSide side : kBookSides)
            for (DepthColumn& column : read.columns[side]) column.visible = stream.GetLong(1) || column.field == DepthField::Price;
    LoadLaterSettings(stream, read);
    *this = std::move(read);
    return true;
}
