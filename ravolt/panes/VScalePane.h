// The price scale of a data pane: values to pixel rows and back, round labels, and the markers of last prices and cursor.
#pragma once
#include "ravolt/panes/ScalePane.h"

class CDataPane;

// Remembered by the chart preference pool.
struct VScaleState {
    double logMin = 0, logMax = 1, logRange = 1;
    ScaleInfo info;
    int32_t autoscale = 0;
};

class CVScalePane : public CScalePane {
public:
    CVScalePane(ChartHost& view, CDataPane& pane);

    int YFromValue(double value) const;  // relative to the pane's top; callers add it
    double ValueFromY(int row) const;    // cut down to the step of the price type
    double ExactRow(double value) const; // the same two, neither rounded nor limited
    double ExactValue(double row) const;
    const ScaleInfo& GetInfo() const { return m_scale; }
    uint8_t GetPriceType() const { return m_scale.pricetype; }
    uint8_t NotationOf(uint8_t type) const; // of a study's prices: averages of 32nds are decimals, and are written as 32nds like the prices
    bool IsLogScale() const { return m_bLog; }
    bool IsAutoScale() const { return m_bAutoScale; }
    int RangeMode() const; // whose values the range holds: 1 prices and studies, 2 prices

    void SetLog(bool log);
    void SetAutoScale(bool on);
    void Refresh(bool force);
    bool Scroll(double delta); // refused while the scale follows the data
    void ScrollPercent(int percent);
    bool CompressScale(double delta);
    bool NeedsRescale(const ScaleInfo& info, bool loading); // after new records; loading: more of them are on their way
    VScaleState GetState() const;
    bool ApplyState(const VScaleState& state); // false: it isn't one for these prices
    std::string DumpScaleInfo() const;

    void SetCursorMarker(int32_t price, uint8_t type) { SetMarker(m_cursor, {price, type, true}); }
    void SetClickMarker(int32_t price, uint8_t type) { SetMarker(m_click, {price, type, true}); }
    void HideCursorMarker() { SetMarker(m_cursor, {}); }
    void HideClickMarker() { SetMarker(m_click, {}); }
    void UpdateMarkers();                // after new values; repaints when one has changed
    int GetMaxLabelWidth(CDC& dc) const; // of the texts alone

protected:
    void OnSize(int cx, int cy) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void BuildLabels(CDC& dc) override;
    void DrawLabels(CDC& dc) override;
    void ReScale() override;

private:
    struct Marker {
        int32_t price = 0; // in steps of its type
        uint8_t type = 255;
        bool shown = false;
        bool operator==(const Marker&) const = default;
    };
    void SetMarker(Marker& marker, const Marker& value);
    std::vector<Label> BuildMarkers() const;
    size_t SharedDecimals() const; // of an indicator's newest values
    size_t DecimalsOf(int64_t step) const;
    Label PlaceMarker(double value, std::string text, COLORREF textColor, COLORREF backColor) const;
    void SpreadMarkers(std::vector<Label>& markers, const std::vector<double>& values) const;
    bool SetRange(double min, double max); // by the user; false when it would turn over
    bool HasNegativePrices() const;
    void UpdateLogRange();
    void UpdateHeight();
    int UsedHeight() const { return m_nHeight > 0 ? m_nHeight : 1; }
    int GetIndent(CDC& dc) const;

    CDataPane& m_pane;
    ScaleInfo m_scale, m_scaleRequested;
    bool m_bAutoScale = true, m_bLogWanted = false, m_bLog = false, m_bNoData = true;
    bool m_bPartOfData = true; // the range is that of the records which had come then
    double m_logMax = 1, m_logMin = 0, m_logRange = 1;
    int m_nPaneHeight = 1, m_nTop = 0, m_nHeight = 1;
    int m_yDrag = 0;
    Marker m_click, m_cursor;
    std::vector<Label> m_markers; // as last drawn
};
