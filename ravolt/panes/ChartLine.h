// A piece of a drawing between two anchors. Anchors are times and prices, so a drawing stays on its bars whatever the chart does.
#pragma once
#include "ECommon/ETime.h"

class StreamData;

struct CCharPoint {
    ETime tm; // 0: not set, or beyond the calendar; its piece is not drawn
    double pr = 0;
    int32_t rank = 0; // among the ticks of that time, from the first

    bool IsSet() const { return tm != ETime(); }
    bool SameTime(const CCharPoint& other) const { return tm == other.tm && rank == other.rank; }
    bool IsBefore(const CCharPoint& other) const { return tm != other.tm ? tm < other.tm : rank < other.rank; }
    bool operator==(const CCharPoint&) const = default;
};

struct CChartLine {
    enum Kind {
        kSegment = 0,
        kRay = 1,
        kExtended = 2,
        kLevel = 3,
        kBox = 4,
        kPatternLevel = 5, // shown like kLevel
        kTimeLine = 7,
        kEllipse = 8,
        kHalfEllipse = 9,
        kLabelledLevel = 10
    };
    enum Flag : uint32_t {
        kVisible = 1,
        kPercentLabel = 2,
        kPriceLabel = 4,
        kOtherSide = 8,
        kPlainNumber = 0x40,
        kMinimized = 0x80, // of a first piece
        kShort = 0x100,    // levels and time lines don't run to the pane's edge
        kAlertLevel = 0x200,
        kThicker = 0x400,
        kNoHandles = 0x800,
        kAwaitsBars = 0x1000 // of a first piece: settings have changed while the drawing's series was not at hand
    };
    // The first piece's `factor` holds a number of six bits for each of these, for all pieces of its drawing.
    enum LabelCode { kCodeA, kCodeB, kCodeC, kCodeD, kCodeE };
    static constexpr int kWidest = 100;

    int32_t kind = kSegment;
    uint32_t flags = 0;
    int32_t width = 1;
    COLORREF color = 0;
    CCharPoint anchor1, anchor2;
    double percent = 0;
    double factor = 0; // a short level is so many times as long as its anchors are apart
    int32_t penStyle = 0;

    bool Has(uint32_t flag) const { return flags & flag; }
    void Set(uint32_t flag, bool on) { flags = on ? flags | flag : flags & ~flag; }
    bool IsLevel() const { return kind == kLevel || kind == kPatternLevel || kind == kLabelledLevel; }
    int GetLabelCode(LabelCode which) const;
    void SetLabelCode(LabelCode which, int code);
    void LimitPen(); // one from a file, to what can be drawn
    void Save(StreamData& stream) const;
    [[nodiscard]] bool Load(StreamData& stream); // false, and unchanged, when no piece stands there
    bool operator==(const CChartLine&) const = default;
};
