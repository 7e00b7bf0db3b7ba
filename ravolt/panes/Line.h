// A drawing on a chart: pieces, the first of which hold the points that the user has placed. A line group owns those of the user, which are
// of classes in ravolt/drawing. A study may keep plain ones to draw and hit pieces of its own.
#pragma once
#include "platform/core/include/Services.h"
#include "ravolt/panes/Figures.h"
#include "ravolt/panes/LineReach.h"

#include <functional>
#include <memory>

// How the drawings of a tool take the mouse and the keys.
struct LineTraits {
    enum Length { kPixels, kAnchors, kTimes }; // what must differ between two points for a release of the button to fix the second
    int points = 0;                            // 1 to 3
    int legs = 0;                              // so many first pieces show while it is placed or selected, though they are hidden
    Length length = kPixels;
    bool straight = false;   // Shift straightens it and the arrow keys move it
    bool keepsShape = false; // nothing is derived again when it moves as a whole
    bool hasAlerts = false;  // its menu offers alerts at its levels
};

constexpr int kRemoveLine = 1140; // ends a drawing's dialog, beside IDOK and IDCANCEL

class CLine {
public:
    enum State { kPlain, kBeingPlaced, kSelected, kBeingTyped };
    struct Note {
        std::string text;
        LOGFONT font;
    };

    explicit CLine(UINT type = 0, const LineTraits& traits = {});
    virtual ~CLine() = default;
    CLine& operator=(const CLine&) = delete;

    uint64_t Id() const { return m_id; } // finds it again after a menu or dialog; a clone has another
    int GetToolType() const;             // rays and extended lines are stored as trend lines, but have types of their own
    const LineTraits& Traits() const { return m_traits; }
    const std::vector<CChartLine>& Pieces() const { return m_Lines; }
    std::vector<CChartLine>& EditPieces(); // for changes at once; don't keep it

    // On a pane
    void SetState(State state);
    State GetState() const { return m_state; }
    void Select(bool selected) { SetState(selected ? kSelected : kPlain); }
    void SetHover(bool hovered); // one pixel wider
    const Figures& Layout(const ChartAxes& axes) const { return m_pictureStamp == axes.PictureStamp() ? m_figures : LayOutAgain(axes); }
    bool IsKnownOutOfView(const ChartAxes& axes) const { // which spares its layout
        if (m_missedSheet == axes.SheetStamp()) return true;
        if (m_numberingStamp != axes.NumberingStamp() || m_reach.IsLog() != axes.IsLog() || !m_reach.Misses(axes.Surroundings()))
            return false;
        m_missedSheet = axes.SheetStamp();
        return true;
    }
    void Draw(CDC& dc, const ChartAxes& axes, const CRect& paint) const {
        if (!IsKnownOutOfView(axes) && Overlap(Layout(axes).Bounds(), paint)) DrawFigures(dc, axes, paint);
    }
    int HitTestSegments(const ChartAxes& axes, CPoint point) const; // the nearest piece, -1: none
    bool IsVerticalTrendLine() const;                               // these run through all panes

    // The user's points
    const CCharPoint& GetPoint(int point) const;
    void SetPoint(int point, const CCharPoint& anchor);
    bool HasLength(const ChartAxes& axes, int leg) const;
    virtual bool Derive(const ChartAxes&) { return true; } // the other pieces; false when these points give none
    virtual void EndDrag() {}
    [[nodiscard]] bool MoveAll(const ChartAxes& axes, BarIndex bars, const std::function<double(double)>& movedPrice);
    bool OnArrowKey(const ChartAxes& axes, UINT key); // did it take the key?

    // Settings. The dialog changes a clone, from which the drawings that still exist afterwards take them.
    virtual int EditProperties(const CDataPane* /*pane*/, bool /*forSeveral*/) { return IDCANCEL; }
    virtual void ApplyProperties(const CLine& /*edited*/, bool /*withText*/) {}
    bool AwaitsBars() const { return FirstHas(CChartLine::kAwaitsBars); }
    virtual void CatchUp(const ChartAxes&) {} // derives what has awaited bars, when they are there
    void SetMinimized(bool minimized);
    bool IsMinimized() const { return FirstHas(CChartLine::kMinimized); }
    virtual const Note* GetNote() const { return nullptr; }
    virtual void SetText(const std::string&) {}
    COLORREF ShownColor(const ChartAxes& axes, size_t piece) const;
    COLORREF LabelColor(const ChartAxes& axes, size_t piece) const;
    std::vector<double> AlertPrices() const; // of the levels that are shown and marked

    virtual std::string GetToolName() const;
    std::string GetDescription(uint8_t priceType) const;
    virtual std::unique_ptr<CLine> Clone() const;
    virtual void Save(StreamData&) const {}                        // the tool, then a block
    [[nodiscard]] virtual bool Load(StreamData&) { return false; } // the block; false when it holds no drawing that could be shown

protected:
    CLine(const CLine& other);
    virtual void AddFigures(Figures& figures, const ChartAxes& axes) const;
    virtual void DrawFigures(CDC& dc, const ChartAxes& axes, const CRect& paint) const;
    virtual bool HasFactoryColor(size_t /*piece*/) const { return false; }
    virtual bool CountsFromLaterPoint() const { return false; } // the bars of its time lines' labels
    void ForgetLayout() { m_pictureStamp = m_sheetStamp = m_missedSheet = kNever; }
    BarIndex BarOfPoint(int point) const; // during layout

    const UINT m_nType;

private:
    static constexpr uint64_t kNever = UINT64_MAX;
    bool FirstHas(uint32_t flag) const { return !m_Lines.empty() && m_Lines[0].Has(flag); }
    bool IsShown(size_t piece) const;
    bool IsShown(size_t piece, const ChartAxes& axes) const; // on that scale
    const Figures& LayOutAgain(const ChartAxes& axes) const;
    void FillSheet(const ChartAxes& axes) const;
    void FindBars(const ChartAxes& axes) const;
    LineReach FindReach(const ChartAxes& axes) const;

    mutable uint64_t m_missedSheet = kNever, m_pictureStamp = kNever, m_sheetStamp = kNever, m_numberingStamp = kNever;
    mutable LineReach m_reach;
    mutable Figures m_figures;
    mutable std::vector<std::pair<BarIndex, BarIndex>> m_bars; // of each piece's anchors
    std::vector<CChartLine> m_Lines;
    const LineTraits m_traits;
    const uint64_t m_id;
    State m_state = kPlain;
};

// The table of tools announces itself, as studies do. Its maker answers null for a tool that is unknown or not allowed on the pane.
class LineMaker {
public:
    using Make = std::unique_ptr<CLine> (*)(const CDataPane* pane, UINT tool);
    explicit LineMaker(Make make);
};
std::unique_ptr<CLine> CreateLine(const CDataPane* pane, UINT tool); // with the user's defaults and no points yet; no pane: for loading
