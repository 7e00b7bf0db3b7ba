// The drawings of one symbol on one pane, in the order in which they are drawn and hit.
#pragma once
#include "ravolt/panes/Line.h"

#include <optional>

class CLineGroup {
public:
    int AddLine(std::unique_ptr<CLine> line);
    void AddLinesOf(CLineGroup& other); // which is empty afterwards
    std::unique_ptr<CLineGroup> Clone() const;
    std::unique_ptr<CLine> RemoveAt(int index); // null for an index outside, like the next
    void DeleteAt(int index, CDataPane& pane);
    void Delete(const CLine* line);
    void DeleteAllLines() { m_Lines.clear(); }
    void SetMinimizedAll(bool minimized);
    bool OnArrowKey(CDataPane& pane, UINT key);
    std::vector<CLine*> GetLinesOfSameType(const CLine* line) const;
    void ApplyProperties(std::optional<int> width, std::optional<COLORREF> color, std::optional<int> penStyle);
    void Save(StreamData& stream) const;
    bool Load(StreamData& stream); // false when no line could be loaded

    std::string m_strSymbol; // as the chart writes it
    int32_t m_nIndex = 0;    // the pane's curve
    std::vector<std::unique_ptr<CLine>> m_Lines;
};
