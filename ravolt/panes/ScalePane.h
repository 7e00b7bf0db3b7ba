// What the price scales and the time scale share: labels, markers, and the positions of the grid, which the data panes draw.
#pragma once
#include "ravolt/base/MixColors.h"
#include "ravolt/panes/ChartChange.h"
#include "ravolt/panes/Pane.h"

#include <string>
#include <vector>

class ChartHost;

struct ScaleInfo {
    double dRange = 100, dMax = 100, dMin = 0;  // range: maximum less minimum
    int16_t iExtraPixMax = 0, iExtraPixMin = 0; // kept empty above and below
    uint8_t pricetype = 0;
    bool operator==(const ScaleInfo& other) const {
        return dMax == other.dMax && dMin == other.dMin && iExtraPixMax == other.iExtraPixMax && iExtraPixMin == other.iExtraPixMin
               && pricetype == other.pricetype;
    }
};

class CScalePane : public CPane {
public:
    struct Label {
        std::string text;
        COLORREF textColor = 0, backColor = 0; // of a marker
        CRect rect;
        bool operator==(const Label&) const = default;
    };

    explicit CScalePane(ChartHost& view);
    void SetDirty(ChartChange::Level level); // the next paint makes the labels anew, or first the range too
    bool IsDirty() const { return m_due.level != ChartChange::kNone; }
    const std::vector<Label>& Labels() const { return m_labels; }

    // Pixel rows of a price scale, from the top down; columns of the time scale, from the newest record back
    std::vector<int> m_separators, m_majorGrid, m_minorGrid, m_fineGrid;

protected:
    void DrawContents(CDC& dc) override;
    virtual void BuildLabels(CDC& dc) = 0;
    virtual void DrawLabels(CDC& dc) = 0;
    virtual void ReScale() {}
    bool IsRangeDue() const { return m_due.level == ChartChange::kScale; }
    void KeepRange();      // it was just set: only the labels are due, whatever was before
    void Prepare(CDC& dc); // what is due before drawing

    ChartHost& m_view;
    std::vector<Label> m_labels;

private:
    ChartChange m_due{ChartChange::kScale};
};

// The grid, from both scales' positions; `ticks` 1 along the top edge, 2 along the bottom.
void DrawChartGrid(CDC& dc, const CRect& pane, const CRect& paint, const CScalePane& vertical, const CScalePane& horizontal, int ticks,
                   COLORREF color);
