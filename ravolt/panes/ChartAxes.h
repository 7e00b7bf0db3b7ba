// Turns the times and prices of drawings into places on one pane, and back. Places are doubles, as anchors may lie years away. Each pane
// has one (PaneLines::Axes); its stamps tell drawings whether what they have worked out still holds.
#pragma once
#include "platform/ui/include/DC.h"
#include "ravolt/panes/ChartLine.h"
#include "ravolt/panes/Region.h"

#include <map>
#include <optional>

class CDataPane;
class TRecordSet;

using BarIndex = int64_t; // a record's number; the calendar continues them beyond the data

struct Place { // in the chart window's client area
    double x = 0, y = 0;
};

constexpr int kLongestLabel = 600; // pixels; labels of places farther from the pane are not even composed

class ChartAxes {
public:
    explicit ChartAxes(const CDataPane& pane);
    void Update();
    bool IsReady() const { return m_set; } // the pane has a series; nothing else may be asked without one

    BarIndex BarOf(const CCharPoint& anchor) const;
    [[nodiscard]] bool MoveToBar(CCharPoint& anchor, BarIndex bar) const;   // false, and unchanged, beyond the calendar
    [[nodiscard]] bool MoveByBars(CCharPoint& anchor, BarIndex bars) const; // like that, but it stays as far behind its bar's opening
    double X(BarIndex bar) const { return m_xOfBar0 + double(bar) * m_scale.spacing; }
    double Y(double price) const;
    Place PlaceOf(const CCharPoint& anchor) const { return {X(BarOf(anchor)), Y(anchor.pr)}; }
    bool IsLog() const { return m_scale.log; }
    bool CanShow(double price) const { return !m_scale.log || price > 0; }

    BarIndex BarAt(int x) const;
    std::optional<CCharPoint> AnchorAt(CPoint point) const;    // on a price of the bar, when the magnet draws it there
    double MovedPrice(double price, int fromY, int toY) const; // keeps its distance to the mouse

    const CDataPane& Pane() const { return m_pane; }
    const CRect& Rect() const { return m_scale.rect; }
    std::string PriceText(double price) const;
    bool HasFractions() const;                                                              // prices in 32nds and their kin
    CSize TextExtent(std::string_view text) const { return m_measure.GetTextExtent(text); } // in the chart's font
    int TextAscent() const { return m_textAscent; }
    COLORREF Readable(COLORREF factoryColor, double contrast) const; // on the chart's ground

    // Drawings are laid out on a sheet that is a little wider than the pane and moves with the bars. So a scroll only shifts what was laid
    // out, until the pane reaches the sheet's end and gets the next one.
    CRect Sheet() const { return {Rect().left, Rect().top, Rect().right + kSheetStep, Rect().bottom}; }
    int SheetShift() const { return m_sheetShift; } // from a place on the sheet to that in the window
    double XOnSheet(BarIndex bar) const { return X(bar) - m_sheetShift; }
    const Region& Surroundings() const { return m_surroundings; } // the sheet, and all places whose labels could reach into it

    // A stamp changes with what it stands for, and no two panes have the same.
    uint64_t NumberingStamp() const { return m_numberingStamp; } // which bar holds which time
    uint64_t SheetStamp() const { return m_sheetStamp; }         // everything that places on the sheet and looks follow from
    uint64_t PictureStamp() const { return m_pictureStamp; }     // that, and where the sheet lies
    // On a tick chart the anchors from the newest tick's time on move while ticks arrive.
    bool IsSettled(const CCharPoint& anchor) const { return !m_numbering.ticks || anchor.tm < m_scale.lastTime; }

private:
    static constexpr int kSheetStep = 256; // pixels from a sheet to the next
    struct Numbering {
        uint64_t ofCurve = 0;
        bool ticks = false;
        int32_t first = 0; // the oldest loaded tick; of bars, any one
        ETime firstTime;
        bool operator==(const Numbering&) const = default;
    };
    struct Scale {
        CRect rect;
        double sheet = 0, spacing = 1; // the sheet's number, counted from bar 0
        double yOf1 = 0, yOf10 = 0;    // two prices fix the scale
        bool log = false;
        uint8_t priceType = 0;
        int32_t last = 0; // the newest tick
        ETime lastTime;
        LOGFONT font;
        COLORREF ground = 0;
        bool operator==(const Scale&) const = default;
    };
    struct Landmark {
        BarIndex bar = 0;
        ETime time;
    };
    bool LandmarksStand() const;
    void WidenLandmarks(BarIndex bar) const;
    ETime TimeOf(BarIndex bar, int which) const; // 0: unknown
    BarIndex NearestBar(ETime time, BarIndex before) const;
    BarIndex FirstTickOf(ETime time) const;
    Region FindSurroundings() const;
    double MagnetPrice(BarIndex bar, int y, double price) const;

    const CDataPane& m_pane;
    const TRecordSet* m_set = nullptr;
    Numbering m_numbering;
    mutable Landmark m_earliest, m_latest; // around all bars that were found under this numbering
    Scale m_scale;
    double m_xOfBar0 = 0;
    int m_sheetShift = 0;
    Region m_surroundings;
    uint64_t m_numberingStamp = 0, m_sheetStamp = 0, m_pictureStamp = 0;
    CFont m_font;
    CDC m_measure;
    int m_textAscent = 0;
    mutable std::map<std::pair<COLORREF, double>, COLORREF> m_readable;
};

std::string DrawingPriceText(double price, uint8_t priceType);
