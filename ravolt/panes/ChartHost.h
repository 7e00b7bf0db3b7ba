// A chart without its window: settings, curves, panes and the time scale, and what they ask of each other. EChartView is one; tests have a
// small one of their own.
#pragma once
#include "ravolt/panes/BarSelection.h"
#include "ravolt/panes/LastGesture.h"
#include "ravolt/panes/Pane.h"
#include "ravolt/panes/RecSetCurve.h"

#include <memory>
#include <vector>

class CBarPane;
class CDataPane;
class CHScalePane;

enum ChartStyle { kStyleBar = 1, kStyleLine = 2, kStyleHistogram = 3, kStyleCandle = 5 };

constexpr COLORREF kLightGround = RGB(0xFF, 0xFF, 0xFF), kLightGroundText = RGB(0x1D, 0x23, 0x29), kDarkGround = RGB(0x15, 0x18, 0x1C),
                   kDarkGroundText = RGB(0xE4, 0xE7, 0xEB);

// What the user chooses for one chart. Kept with layouts, so the flags are numbers.
struct ChartSettings {
    int m_nChartStyle = kStyleBar;
    int m_bCursorTracking = 0;
    int m_bGrid = 1;
    int m_bLogScale = 0;
    int m_nAutoScale = 1; // 0 by hand, 1 price and studies, 2 price
    int m_bShowPriceLabel = 1, m_bShowStudyLabels = 1;
    int m_bLeadingZeros = 1;
    int m_bRememberVScale = 0;
    int m_bShowCursorPriceLabel = 0, m_bShowClickPriceLabel = 0;
    int m_bExtCursorReceive = 0, m_bExtCursorSend = 0;
    int m_bCursorLocked = 0;
    LOGFONT m_lfChart, m_lfSymbol; // symbol: the same in the symbol face
    COLORREF m_crCandleUp = 0xFFFFFF, m_crCandleDown = 0x0000FF, m_crUp = 0, m_crDown = 0x0000FF, m_crFilteredTicks = 0x00FFFF,
             m_crText = 0, m_crBack = 0xFFFFFF, m_crGrid = 0xC0C0C0, m_crCursor = 0xC0C0C0;
    void UseFactoryColors(); // those of a new chart, on the ground of the desktop's palette
    void UseFactoryColors(COLORREF back, COLORREF text);
    bool HasFactoryGround() const; // of the light or the dark palette, or of the desktop's
    COLORREF TextColor() const;    // a factory colour is readable on every ground
};

class ChartHost : public PaneHost, public ChartSettings {
public:
    ChartHost();
    virtual ~ChartHost();
    ChartHost(const ChartHost&) = delete;
    ChartHost& operator=(const ChartHost&) = delete;

    TRecSetCurve* GetCurve(int index = 0) const; // null when there is none, like the next ones
    TRecordSet* GetMainRecordSet() const;
    CDataPane* GetPane(int index) const;
    CDataPane* GetPricePane() const { return GetPane(0); }
    int PaneAt(CPoint point) const;                        // -1: none
    CDataPane* PaneUnderMouse();                           // none while it rests where it has clicked something else, such as a dialog's OK
    bool IsCovered(const CRect& place);                    // as a whole by one of the chart's small windows, such as its quotes
    bool GetCurveExpr(int index, std::string& text) const; // with its interval

    void SetNRecsAll(); // after a change of width or spacing
    virtual void OnSpacingChanged() { SetNRecsAll(); }
    void ScrollBars(int32_t records); // positive: toward newer ones
    void ScrollAndRefresh(int32_t records);
    bool ScrollByPixels(int dx);
    void InvalidatePanes();
    void RefreshPane(int index, bool rescale);
    void RefreshPanes(bool rescale);
    bool HasPrices() const;                                           // in view
    int32_t MiddleIndex() const;                                      // of the visible records, kNoRecord without any
    virtual int GetCoveredHeight() const { return 0; }                // at the top of the prices, where something lies on them
    int GetTimeScaleHeight() const { return 2 * m_sizeLabel.cy + 9; } // two rows of labels that don't touch

    // Notices of the curves' record sets
    virtual void WindowSlid(TRecSetCurve& curve, int32_t count);
    virtual void RecordsChanged(TRecSetCurve& curve, int32_t first, int32_t last);
    virtual void RecordsReset(TRecSetCurve& curve);

    // For studies
    virtual TRecordSet* CreateStudySet(const std::string& expression); // as the client library answers
    virtual void StudyChanged(CDataPane& pane, int32_t first, int32_t last);
    int m_nOverlayScaleMethod = 0, m_nDDOScaleMethod = 0; // how typed expressions are fitted to the prices; kept with layouts

    // The cursor moves in all panes, and in the charts that follow
    virtual void SetCursorRecordAll(int32_t record);
    virtual void OnCursorRecordChanged(int32_t) {} // a pane's cursor is there now
    virtual void OnPulled(int32_t) {}              // by so many records, negative: to older ones
    virtual bool IsMouseInside() const { return true; }
    virtual bool LeavesOutTrades() const { return false; } // the newest one may be missing
    virtual bool HasSplitSince(ETime) const { return false; }
    virtual void RefreshCursorWindow() {} // the studies have changed

    std::vector<std::unique_ptr<TRecSetCurve>> m_arrCurves; // the first one is the chart's own expression
    std::vector<std::unique_ptr<CDataPane>> m_arrPanes;     // the first one is the price pane
    std::unique_ptr<CHScalePane> m_pHScale;

    // State that panes and scales share while the user works
    CSize m_sizeLabel, m_sizeVScale; // a price in the chart's font; width of the price scales and height of their markers
    double m_letterGrowth = 1;       // on paper, where those of the screen would be too small
    BarSelection m_selection;
    CHitTesterEllipse m_hitTester;
    int32_t m_nCursorRecord = 0;
    LastGesture m_lastGesture;
    bool m_bTickChart = false;
    bool m_bDragScrolling = false; // painting then leaves out grid and cursor lines

private:
    int32_t m_rightMargin = 0; // as it fitted when the chart was last laid out
};

// What all charts share.
struct ChartDisplay {
    int m_bMagnet = 1;            // drawing tools snap to prices
    UINT m_nTool = 32964;         // the current drawing tool, the pointer
    int m_nLastStyle = kStyleBar; // new charts begin with these
    LOGFONT m_lfLastChart, m_lfLastSymbol;
    void Load();
};
ChartDisplay& AllCharts();
