// The price pane: the chart's own series in its style, with overlay studies and drawings. Its scale is the only one that can be dragged.
#pragma once
#include "ravolt/panes/DataPane.h"

class CBarPane : public CDataPane {
public:
    explicit CBarPane(ChartHost& view, int curve = 0);

    bool IsBarPane() const override { return true; }
    void ChangeExpr(const std::string& expr, int curve, bool ticks) override;
    void RefreshAll() override;
    void OnReset() override;
    void CheckRescale() override;
    void OnCursorRecordChanged(int32_t record) override;
    void MarkClickedPrice() override;
    void RenewReference() override { m_dClickPrice = kNoCursorValue; }
    void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) override;
    void OnCursorLabelClick(int line, int y) override;
    bool GetScaleInfo(ScaleInfo& info, int mode) const override;
    int GetTotalInstances() const override;
    bool GetInstanceValue(int instance, double& value, uint8_t& priceType, LinearTransform& transform) const override;
    bool GetLegendColors(int instance, COLORREF& text, COLORREF& back) const override;
    void StoreScale() override;
    void Save(StreamData& stream) const override;
    void Load(StreamData& stream, int version) override;

protected:
    void DrawContents(CDC& dc) override;

private:
    void DrawSeries(CDC& dc);
    bool LastBarFalls() const;
    bool IsOutgrown(const ScaleInfo& scale) const;

    std::string m_strExpr;                 // under which its scale is remembered
    ETime m_scaleDay;                      // whose shares the scale was made for
    double m_dClickPrice = kNoCursorValue; // what "Csr %" refers to
    int32_t m_nClickRecord = 0;            // and "# Bars"
};
