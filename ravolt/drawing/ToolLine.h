// The class of the user's drawings, for every tool. Only the note and the regression channel add to it.
#pragma once
#include "ravolt/drawing/Tool.h"

class ToolLine : public CLine {
public:
    explicit ToolLine(const ToolRow& row);

    bool Derive(const ChartAxes& axes) override;
    int EditProperties(const CDataPane* pane, bool forSeveral) override;
    void ApplyProperties(const CLine& edited, bool withText) override;
    void CatchUp(const ChartAxes& axes) override { Derive(axes); }
    std::string GetToolName() const override;
    std::unique_ptr<CLine> Clone() const override { return std::make_unique<ToolLine>(*this); }
    void Save(StreamData& stream) const override;
    bool Load(StreamData& stream) override;

protected:
    bool HasFactoryColor(size_t piece) const override;
    bool CountsFromLaterPoint() const override { return m_tool.CountsFromLaterPoint(*this); }
    [[nodiscard]] virtual bool Complete(int piecesRead); // after loading; false when too little was there

    const ToolRow& m_row;
    const Tool& m_tool;

private:
    const ToolRow& PresentRow() const; // a trend line may have become a ray
};
