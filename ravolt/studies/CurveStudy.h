// What the two forms of studies share: it passes the pane's calls on to its instances.
#pragma once
#include "ravolt/studies/StudyInstance.h"

class CurveStudy : public CStudy {
public:
    const StudyKind& Kind() const { return m_kind; }
    const std::vector<std::unique_ptr<StudyInstance>>& Instances() const { return m_instances; }

    std::string GetTitle() const override;
    void DrawBackground(CDC& dc) override;
    void Draw(CDC& dc) override;
    void DrawForeground(CDC& dc) override;
    bool TakeRefitted() override;
    void Hover(std::optional<CPoint> mouse) override;
    void GetValueRange(double& max, double& min, const ScaleInfo& scale) const override;
    int GetExtraPixMin() const override;
    uint8_t GetPriceType() const override;
    void Request(const std::string& expr, bool tickChart) override;
    void SetNRecs(int nRecs) override;
    void Scroll(int32_t delta) override;
    void Slide(int32_t count) override;
    bool IsRequestPending() const override;
    int GetInstanceCount() const override { return int(Markers().size()); }
    bool GetLastDouble(int marker, double& value, uint8_t& priceType, LinearTransform& transform) const override;
    bool KeepsDecimals(int marker) const override;
    bool GetLegendColors(int marker, COLORREF& text, COLORREF& back) const override;
    void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const override;

protected:
    CurveStudy(const StudyKind& kind, CDataPane& pane) : CStudy(kind.type, pane), m_kind(kind) {}
    void Append(StudySettings settings);
    void LoadInstance(StreamData& stream);

    const StudyKind& m_kind;
    std::vector<std::unique_ptr<StudyInstance>> m_instances;

private:
    struct Marker {
        const StudyInstance* instance;
        const StudyCurve* curve;
    };
    std::vector<Marker> Markers() const;
    std::optional<Marker> FindMarker(int index) const;
    template <class Visit> void ForEachFeed(Visit visit) const;
};
