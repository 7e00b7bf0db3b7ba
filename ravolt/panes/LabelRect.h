// Texts beside level lines: each moves aside until it covers none that was placed before, and is left out when its line has no room for it.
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
    int roomEnd = INT_MAX; // where the next piece of the line begins; the newest one has none, and its text may also move left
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
    CRect Beside(CRect rect, bool toLeft) const; // the nearest place that covers no other text

    CPane* m_pane = nullptr;
    std::vector<CLabelRect> m_labels;
};
