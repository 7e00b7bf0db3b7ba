// The user's drawings on a data pane: a group for each symbol, of which the one of the shown symbol is current.
#pragma once
#include "platform/core/include/Geometry.h"

#include <memory>
#include <string>
#include <vector>

class CDataPane;
class CDC;
class CLine;
class CLineGroup;
class StreamData;

class PaneLines {
public:
    explicit PaneLines(CDataPane& pane);
    ~PaneLines();
    PaneLines(const PaneLines&) = delete;
    PaneLines& operator=(const PaneLines&) = delete;

    void Draw(CDC& dc);                                         // the current group, then the line being placed
    void SelectLineGroup(const std::string& expr);              // of the expression's symbol, or none
    CLineGroup* NewLineGroup();                                 // for the curve's symbol; null without one
    CLineGroup* FindLineGroup(const std::string& symbol) const; // in any case
    CLineGroup* GetCurrentGroup() const { return m_pLineGroup; }
    const std::vector<std::unique_ptr<CLineGroup>>& GetLineGroups() const { return m_lineGroups; }
    void MergeLineGroup(std::unique_ptr<CLineGroup> group);
    void DeleteLineGroups();
    void ClearLineGroups(); // the same as a change by the user

    void SaveLineGroups(StreamData& stream, bool all) const; // else an empty list
    void LoadLineGroups(StreamData& stream);

    void ForgetNewLine();       // the symbol has changed while a line was being placed
    void ReleaseSelectedLine(); // the pane loses the attention

private:
    CDataPane& m_pane;
    std::vector<std::unique_ptr<CLineGroup>> m_lineGroups;
    CLineGroup* m_pLineGroup = nullptr;
    std::unique_ptr<CLine> m_pNewLine;
    CLine* m_pSelLine = nullptr; // of the current group
};

void SetToolCursor(); // the pointer of the current drawing tool
