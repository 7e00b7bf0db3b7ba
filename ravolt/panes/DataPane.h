// A pane that shows data: a curve of the chart, studies over it, and the user's drawings. The price pane and the study panes derive from
// it.
#pragma once
#include "ravolt/panes/ChartHost.h"
#include "ravolt/panes/CursorLabel.h"
#include "ravolt/panes/HScalePane.h"
#include "ravolt/panes/LabelRect.h"
#include "ravolt/panes/PaneLines.h"
#include "ravolt/panes/PaneStudies.h"
#include "ravolt/panes/VScalePane.h"

class StreamData;

constexpr double kNoCursorValue = 2.2250738585072014e-308; // no line there

class CDataPane : public CPane {
public:
    CDataPane(ChartHost& view, int curve); // makes its price scale too
    ~CDataPane() override;

    // For studies and drawing tools
    ChartHost& GetView() const { return m_view; }
    TRecSetCurve* GetCurve() const { return m_view.GetCurve(m_nCurve); } // null when there is none, like the next two
    TRecordSet* GetTRecordSet() const;
    CHScalePane* GetHScale() const { return m_view.m_pHScale.get(); }
    CVScalePane* GetVScale() const { return m_pVScale.get(); }
    int GetLabelHeight() const { return m_view.m_sizeLabel.cy; }
    COLORREF GetChartBackColor() const { return m_view.m_crBack; }
    CLabelRectArray& GetLabelRects() { return m_labelRects[m_nLabelArray]; }
    void AddLineAlert() override; // at the levels of the drawing that was clicked
    int GetCurveIndex() const { return m_nCurve; }
    PaneStudies& Studies() { return m_studies; }
    const PaneStudies& Studies() const { return m_studies; }
    PaneLines& Lines() { return m_lines; }

    // Kinds
    virtual bool IsBarPane() const { return false; }
    virtual bool IsVolumePane() const { return false; }
    virtual bool HasPriceValues() const { return true; }
    virtual size_t LeastDecimals() const { return 2; } // of an indicator's values

    // The chart tells, for its curve `curve`
    virtual void ChangeExpr(const std::string& expr, int curve, bool ticks) = 0;
    virtual void RefreshAll() = 0;
    virtual void OnReset() = 0;
    virtual void OnCursorRecordChanged(int32_t) {}
    virtual void MarkClickedPrice() {} // on the scale: it is the one under the cursor
    virtual void RenewReference() {}   // "Csr %" and "# Bars" count from the next price under the cursor
    virtual void AddCursorLabels(int32_t, std::vector<CursorLabel>&) {}
    virtual void OnCursorLabelClick(int, int) {}
    virtual bool EditMainStudy() { return false; }
    void RecordsChanged(int32_t first, int32_t last);
    void AddChange(const ChartChange& change) { m_change.Merge(change); } // for the next CheckRescale
    virtual void CheckRescale();                                          // marks what changed records make due
    void OnLButtonDblClk(CPoint point);
    void ChooseAt(CPoint point);   // a study there; its lines are let go
    bool IsPulled(CPoint release); // with the button that is down, or has just gone up there
    void EndPress();               // which was for something else

    // The price scale asks: its range (mode: of ChartSettings::m_nAutoScale), and one marker for each instance
    virtual bool GetScaleInfo(ScaleInfo& info, int mode) const = 0;
    virtual int GetTotalInstances() const = 0;
    virtual bool GetInstanceValue(int instance, double& value, uint8_t& priceType, LinearTransform& transform) const = 0;
    virtual bool GetLegendColors(int instance, COLORREF& text, COLORREF& back) const = 0;
    virtual void StoreScale() {} // the user has set it

    virtual void Save(StreamData& stream) const = 0;
    void SaveContent(StreamData& stream) const; // without the drawings
    virtual void Load(StreamData& stream, int version) = 0;

    // Cursor lines
    void SetCursorRecord(int32_t record);
    void ClearCursor(bool keepRecord);
    void KeepCursorUnder(CPoint mouse); // where another value may lie since the scale has changed
    void InvalidateCursorColumn();
    void InvalidateCursorRow();
    int32_t GetCursorRecord() const { return m_nCursorRec; }
    int GetHeightPercent() const { return m_nHeightPercent; }
    void SetHeightPercent(int percent) { m_nHeightPercent = percent; }

    // Painters. Values pass through the transform; a set or field that is missing draws nothing.
    void DrawLevelLine(CDC& dc, double value, COLORREF color, int width);
    void DrawCurve(CDC& dc, TRecordSet* set, int16_t field, COLORREF color, int width, const LinearTransform& transform = {});
    void DrawStyledCurve(CDC& dc, TRecordSet* set, int16_t field, int style, COLORREF color, int width,
                         const LinearTransform& transform = {});
    void DrawFieldCurve(CDC& dc, TRecSetCurve* curve, TRecordSet* set, int16_t field, int style, COLORREF up, COLORREF down, int width,
                        const LinearTransform& transform = {}); // curve: null, or whose splits are marked
    void DrawStepCurve(CDC& dc, TRecordSet* set, int16_t field, COLORREF color, int width, const LinearTransform& transform = {});
    void DrawStateStepCurve(CDC& dc, TRecordSet* set, int16_t field, int16_t state, int style, const COLORREF (&colors)[4], int width,
                            const LinearTransform& transform = {});
    void DrawStateLine(CDC& dc, TRecSetCurve* curve, TRecordSet* set, int16_t field, int16_t state, int style, const COLORREF (&colors)[4],
                       int width, const LinearTransform& transform = {});
    void DrawStateDots(CDC& dc, TRecordSet* set, int16_t field, int16_t state, const COLORREF (&colors)[4], int width,
                       const LinearTransform& transform = {});
    void DrawMarkerLines(CDC& dc, TRecordSet* set, int16_t field);
    struct AveragedCurve {
        TRecordSet* set;
        int16_t field;
        LinearTransform transform;
    };
    void DrawAveragedCurves(CDC& dc, const std::vector<AveragedCurve>& curves, COLORREF color, int width);
    void DrawOHLCBars(CDC& dc, TRecSetCurve* curve, COLORREF up, COLORREF down, COLORREF filtered);
    void DrawCandles(CDC& dc, TRecSetCurve* curve, COLORREF outline, COLORREF down, COLORREF up, COLORREF filtered);
    void DrawHighLowHistogram(CDC& dc, TRecordSet* set, int16_t high, int16_t low, int16_t close, COLORREF above, COLORREF below);
    void DrawHistogram(CDC& dc, TRecordSet* set, int16_t field, COLORREF color);
    void DrawSignedHistogram(CDC& dc, TRecordSet* set, int16_t field, COLORREF above, COLORREF below);
    void DrawComparedHistogram(CDC& dc, TRecordSet* set, int16_t field, int16_t a, int16_t b, const COLORREF (&colors)[4]);
    void DrawVolumeHistogram(CDC& dc, TRecordSet* set, int16_t field, int16_t a, int16_t b, COLORREF up, COLORREF down, COLORREF clippedUp,
                             COLORREF clippedDown, int clipMode);
    void DrawStateBlocks(CDC& dc, TRecordSet* set, int16_t state, COLORREF color2, COLORREF color3);

protected:
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;

    void DrawGridAndCursor(CDC& dc);
    void DrawCursorLines(CDC& dc);
    void DrawSplits(CDC& dc, const TRecSetCurve& curve); // along the bottom
    void DrawStudiesAndLabels(CDC& dc);
    void InvalidateRecordRange(int32_t first, int32_t last);
    bool RescaleDue(); // at most three times a second
    void LoadContent(StreamData& stream);

    ChartHost& m_view;
    int m_nCurve;
    std::unique_ptr<CVScalePane> m_pVScale;
    PaneStudies m_studies;
    PaneLines m_lines;
    int32_t m_nCursorRec = kNoRecord;
    double m_dCursorValue = kNoCursorValue;
    ChartChange m_change; // of records

private:
    void DragChart(CPoint point);
    void OnDoubleClick(CPoint point);
    void TrackCursor(CPoint point);
    void SetCursorValue(double value);
    CLabelRectArray m_labelRects[2]; // used in turn, so that labels settle
    int m_nLabelArray = 0;
    CDragTracker m_tracker{8, 8};
    bool m_bDblClickPending = false, m_bBroadcasting = false;
    int m_nHeightPercent = 0;
    uint64_t m_lastRescaleCheck = 0;
};
