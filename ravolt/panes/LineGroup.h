// The drawings of one symbol on one pane, in the order in which they are drawn.
#pragma once
#include "ravolt/panes/Line.h"

class CLineGroup {
public:
    CLine& AddLine(std::unique_ptr<CLine> line) { return *m_Lines.emplace_back(std::move(line)); }
    void AddMissingLinesOf(CLineGroup& other); // which is empty afterwards
    std::unique_ptr<CLineGroup> Clone() const;
    CLine* Find(uint64_t id) const;
    void Delete(const CLine* line);
    void SetMinimizedAll(bool minimized);
    std::vector<CLine*> GetLinesOfSameType(const CLine* line) const;
    void ApplyProperties(std::optional<int> width, std::optional<COLORREF> color, std::optional<int> penStyle);
    void Save(StreamData& stream) const;
    bool Load(StreamData& stream); // false when no line could be loaded

    std::string m_strSymbol; // as the chart writes it
    int32_t m_nIndex = 0;    // the pane's curve
    std::vector<std::unique_ptr<CLine>> m_Lines;
    bool m_isUnseen = false; // came with a layout, and the chart hasn't shown its symbol since
};
