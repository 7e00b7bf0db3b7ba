// A pane below the prices. One study gives it its title and its scale; others, such as an average of the volume, may lie over that one.
#pragma once
#include "ravolt/panes/DataPane.h"

class CStudyPane : public CDataPane {
public:
    CStudyPane(ChartHost& view, int curve, int studyType); // type 0: none, as a layout will bring it

    CStudy* GetDisplayedStudy() const; // null when there is none

    bool IsVolumePane() const override;
    bool HasPriceValues() const override;
    size_t LeastDecimals() const override;
    void ChangeExpr(const std::string& expr, int curve, bool ticks) override;
    void RefreshAll() override;
    void OnReset() override { RefreshAll(); }
    void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) override;
    bool EditMainStudy() override;
    bool GetScaleInfo(ScaleInfo& info, int mode) const override;
    int GetTotalInstances() const override;
    bool GetInstanceValue(int instance, double& value, uint8_t& priceType, LinearTransform& transform) const override;
    bool GetLegendColors(int instance, COLORREF& text, COLORREF& back) const override;
    void Save(StreamData& stream) const override { Save(stream, true); }
    void Save(StreamData& stream, bool withLines) const;
    void Load(StreamData& stream, int version) override;

protected:
    void DrawContents(CDC& dc) override;

private:
    bool LacksBars() const;

    int m_nStudy; // the displayed one in the list; -1: none
};
