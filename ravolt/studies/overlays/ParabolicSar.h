// The parabolic stop and reversal, with the trades that would have followed from it.
#pragma once
#include "ravolt/studies/FittedInstance.h"

class CParabolicSAR : public FittedInstance {
public:
    using FittedInstance::FittedInstance;

    LinearTransform MapOf(const StudyCurve& curve) const override;
    void DrawBackground(CDC& dc) override;
    void Draw(CDC& dc, bool selected) override;
    void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const override;
    void ShowReport() const override;
    std::string BuildTradeReport() const; // of the visible records, the newest first

private:
    std::optional<LinearTransform> FindMap() const override;
    Source Field(const char* name) const { return SourceOf({name, 0}); }
    std::string ReportRow(int32_t record, TRecordSet& bars, int decimals) const;
};
