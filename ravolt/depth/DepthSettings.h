// What the user has chosen for a depth window, and its record in workspaces and layout files. Plain values.
#pragma once
#include "ravolt/base/ExprLink.h"
#include "ravolt/depth/PenaltyBox.h"
#include "ravolt/grid/GridColors.h"

#include <array>
#include <functional>
#include <vector>

class StreamData;

constexpr BookSide kBookSides[] = {BookSide::Bid, BookSide::Ask};

template <class T> struct PerSide {
    T bid{}, ask{};
    T& operator[](BookSide side) { return side == BookSide::Bid ? bid : ask; }
    const T& operator[](BookSide side) const { return side == BookSide::Bid ? bid : ask; }
    bool operator==(const PerSide&) const = default;
};

enum class DepthField : int16_t { Time = 0, Price = 1, Size = 2, Maker = 3, Indicator = 5 }; // numbered as the set's fields

struct DepthColumn {
    DepthField field;
    bool visible = true;
    bool operator==(const DepthColumn&) const = default;
};
using DepthColumns = std::array<DepthColumn, 5>;
constexpr DepthColumns kFactoryDepthColumns{
    {{DepthField::Indicator}, {DepthField::Maker}, {DepthField::Price}, {DepthField::Size}, {DepthField::Time}}};

struct DepthColors {
    COLORREF text = 0, best = 0, second = 0, third = 0, fourth = 0, back = 0, empty = 0, grid = 0, change = 0;

    static constexpr int kLevels = 4;
    static DepthColors Factory();      // fit the desktop as it is now
    DepthColors ForPaper() const;      // the light ones in place of a dark desktop's
    COLORREF OfLevel(int level) const; // from 0; kNoColor beyond the fourth
    bool operator==(const DepthColors&) const = default;
};

// A market maker whose id has colours of its own.
struct CMMTracker {
    std::string maker;
    COLORREF back = RGB(0, 0, 0x80), text = RGB(0xFF, 0xFF, 0xFF);
    bool operator==(const CMMTracker&) const = default;
};

struct DepthSettings {
    static constexpr size_t kLongestExpression = 255;

    ExprLink link; // only that of the symbol
    LOGFONT font = FactoryGridFont();
    bool showQuote = true, showMeter = true;
    bool traditional = true; // else asks and bids are one list
    bool spareSwitch = true; // only stored
    bool sortByTime = false, showStaling = true, forceDecimals = false;
    int decimals = 3;
    int pairMode = 0; // for BuildPairExpression
    DepthColors colors = DepthColors::Factory();
    PerSide<DepthColumns> columns{kFactoryDepthColumns, kFactoryDepthColumns};
    std::vector<CMMTracker> trackers;

    bool IsVisible(DepthField field) const;
    void SetVisible(DepthField field, bool visible); // on both sides
    const CMMTracker* FindTracker(const std::string& maker) const;
    void SetTracker(const CMMTracker& tracker); // in place of one of the same maker

    // The quote pane's own record lies within this one. A record that is cut or foreign answers false and changes only the link.
    void Save(StreamData& stream, const std::string& expression, const std::function<void()>& savePane) const;
    [[nodiscard]] bool Load(StreamData& stream, std::string& expression, const std::function<void()>& loadPane);
};
