// Texts at level lines: each moves right until it covers none that was placed before, goes below its line when there is no room above, and
// is left out when there is none either.
#pragma once
#include "platform/core/include/Geometry.h"

#include <climits>
#include <string>
#include <vector>

class CDC;
class CPane;

struct CLabelRect {
    CRect rect;
    CPoint from, to; // the level line
    std::string text;
    COLORREF textColor = 0, backColor = 0; // the line has the text's
    int penWidth = 1, penStyle = 0;
    int roomEnd = INT_MAX; // where the next piece of the line begins
    bool operator==(const CLabelRect&) const = default;
};

class CLabelRectArray {
public:
    void SetPane(CPane& pane) { m_pane = &pane; }
    void AddLabel(CLabelRect label);
    void Reset() { m_labels.clear(); }
    void Draw(CDC& dc) const; // lines first
    int GetCount() const { return int(m_labels.size()); }
    const CLabelRect* GetLabel(int index) const;
    bool IsSameAs(const CLabelRectArray& other) const { return m_labels == other.m_labels; }

private:
    CRect Beside(CRect rect) const; // the nearest place to the right that covers no other text

    CPane* m_pane = nullptr;
    std::vector<CLabelRect> m_labels;
};
